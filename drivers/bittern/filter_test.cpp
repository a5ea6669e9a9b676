// What the host makes of the pages of bittern's scanners.
#include "drivers/wendrel/testing/fixture.h"

namespace {

using sim::ImageKind;
using sim::SheetSide;

namespace setting {
constexpr int Crop = 5718, Deskew = 1110, BorderRemoval = 1796, Mirror = 1401, Reverse = 1405;
}

class BitternFilter : public Wendrel {
  protected:
    // Scans until the feeder is empty, so that nothing is left over for the next call, and hands
    // back the first page. A failed expectation doesn't stop the test here: with no page at all
    // the caller goes on with an empty DeliveredPage.
    DeliveredPage ScanOne(const char* paper) {
        PutPaper(paper);
        auto pages = host->ScanAll();
        EXPECT_EQ(host->end, error::NoPage) << host->ErrorText(host->end);
        EXPECT_FALSE(pages.empty());
        return pages.empty() ? DeliveredPage{} : std::move(pages.front());
    }
};

// Two sheets with two sides make four pages, front before back. Letter is 1700 by 2200 dots at 200
// to the inch; the width is 1696 here because models.cpp gives these scanners a WidthStep of 16
// (106 * 16 = 1696).
TEST_F(BitternFilter, TurnsCrookedSheetsUpright) {
    constexpr int width = 1696;
    for (const char* name : {"DT-L3146", "DT-L3171"}) {
        Start(name);
        Choose(ImageKind::Grey, true);
        for (const int crops : {0, 1}) {
            SCOPED_TRACE(testing::Message() << name << crops);
            host->Set(setting::Deskew, 1);
            host->Set(setting::Crop, crops);
            PutPaper("skewed*2");
            const auto pages = host->ScanAll();
            ASSERT_EQ(pages.size(), 4u) << host->ErrorText(host->end);
            for (std::size_t i = 0; i < pages.size(); ++i) {
                const SheetSide side = i % 2 ? SheetSide::Back : SheetSide::Front;
                const auto upright = Photograph("letter", side, {.kind = ImageKind::Grey});
                const auto crooked = Photograph("skewed", side, {.kind = ImageKind::Grey});
                EXPECT_EQ(pages[i].tags.at(tag::ImageWidth), width);
                EXPECT_NEAR(pages[i].tags.at(tag::ImageLength), 2200, 3);
                // Turning a page computes its dots anew, so an exact match can't be asked for. The
                // page has to be less than half as far from the upright sheet as the crooked one
                // is.
                EXPECT_LT(Difference(pages[i].data, upright, width), Difference(crooked, upright, width) / 2)
                    << i;
            }
        }
        // Start runs again for the second model, so the first one is shut before that. GoogleTest
        // calls TearDown once more after the test body, so it has to bear a repeated call.
        TearDown();
    }
}

// ---- Who does what must not show: the scanner in plain scans, the host in filtered ones

TEST_F(BitternFilter, PagesAreTheSameWhoeverMakesThem) {
    Start("DT-L3171");
    const struct {
        const char* name;
        ImageKind kind;
        std::vector<std::pair<int, int>> settings;
    } cases[] = {
        {"threshold", ImageKind::Lineart, {{tag::Brightness, 100}}},
        {"mirrored", ImageKind::Grey, {{setting::Mirror, 1}}},
        {"reversed", ImageKind::Lineart, {{setting::Reverse, 1}}},
        {"reversed colour", ImageKind::Colour, {{setting::Reverse, 1}}},
    };
    for (const auto& [name, kind, settings] : cases) {
        SCOPED_TRACE(name);
        Choose(kind, false);
        for (const auto& [tag, value] : settings) host->Set(tag, value);
        // This scan has to come before BorderRemoval is set, as that is what moves the work to the
        // host.
        const DeliveredPage byScanner = ScanOne("letter");
        host->Set(setting::BorderRemoval, 1);  // a filter that changes nothing here
        const DeliveredPage byHost = ScanOne("letter");
        EXPECT_EQ(byHost.tags.at(tag::BitsPerSample), byScanner.tags.at(tag::BitsPerSample));
        ASSERT_EQ(byHost.data.size(), byScanner.data.size());
        std::size_t different = 0;  // where a dot is exactly as light as the threshold
        for (std::size_t i = 0; i < byHost.data.size(); ++i) different += byHost.data[i] != byScanner.data[i];
        EXPECT_LE(different, kind == ImageKind::Lineart ? 200u : 0u);
        // Takes back the filter and the settings of this case; otherwise the next case would begin
        // with a page made by the host and compare the host with itself.
        host->driver.Send(message::ResetTags);
    }
}

}  // namespace
