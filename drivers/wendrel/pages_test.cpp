// Every scanner of the family delivers what a camera over the paper would see, whatever the way in which it sends it.
#include <set>

#include "drivers/wendrel/testing/fixture.h"

namespace {

using sim::ImageKind;
using sim::SheetSide;

// The parameter is the name that Start is given, so one test body runs once for each model in the
// list below.
class WendrelPages : public Wendrel, public testing::WithParamInterface<const char*> {};

TEST_P(WendrelPages, AreWhatACameraSees) {
    constexpr int coarse = 100;  // still more than one block of data a side
    Start(GetParam());
    // All twelve combinations run on one started driver, so a setting left over from the scan
    // before would show here too.
    for (const bool both : {false, true}) {
        for (const ImageKind kind : {ImageKind::Lineart, ImageKind::Grey, ImageKind::Colour}) {
            for (const bool ahead : {false, true}) {
                SCOPED_TRACE(testing::Message() << both << static_cast<int>(kind) << ahead);
                Choose(kind, both);
                host->Set(tag::XResolution, coarse);
                host->Set(tag::ScanAhead, ahead);
                PutPaper("letter, form");
                const auto pages = host->ScanAll();
                // An empty feeder ends a stack with NoPage, so this is the ordinary end and
                // anything else is a fault.
                EXPECT_EQ(host->end, error::NoPage) << host->ErrorText(host->end);
                ASSERT_EQ(pages.size(), both ? 4u : 2u);
                for (std::size_t i = 0; i < pages.size(); ++i) {
                    // Two-sided pages come as front and back of each sheet in turn: page 3 is
                    // sheet 3 / 2 = 1, the form, and as 3 % 2 is 1, its back.
                    const std::size_t sheet = both ? i / 2 : i;
                    const SheetSide side = both && i % 2 ? SheetSide::Back : SheetSide::Front;
                    EXPECT_TRUE(pages[i].data ==
                                Photograph(sheet == 0 ? "letter" : "form", side, {.kind = kind}, coarse))
                        << i;
                }
            }
        }
    }
}

// NextSide and HasSheetEnded go by the order in which a model sends its sides, so a model with
// another order is covered only once it is named here.
INSTANTIATE_TEST_SUITE_P(Models, WendrelPages,
                         testing::Values("MWF 3577", "MWF 3599", "DT-L3146", "DT-L3147", "DT-L3171",
                                         "DT-L3178", "DT-R4826", "DT-R4627"));

class WendrelTone : public Wendrel {};

// The lighter a picture is, the lighter is what lies behind the paper.
TEST_F(WendrelTone, PaperIsFoundWhateverItsTone) {
    constexpr int crop = 5718, deskew = 1110;
    const sim::Sheet cheque = sim::ReadStack("cheque").front();
    for (const char* name : {"DT-L3171", "DT-R4826"}) {
        Start(name);
        for (const ImageKind kind : {ImageKind::Lineart, ImageKind::Grey, ImageKind::Colour}) {
            for (const auto& [tag, value] :
                 {std::pair(tag::Brightness, 250), {tag::Brightness, 1}, {tag::Contrast, 60}}) {
                SCOPED_TRACE(testing::Message()
                             << name << " " << static_cast<int>(kind) << " " << tag << "=" << value);
                // Otherwise Brightness 1 would still hold when Contrast 60 has its turn.
                host->driver.Send(message::ResetTags);
                Choose(kind, true);
                host->Set(crop, 1);
                host->Set(deskew, 1);
                host->Set(tag, value);
                PutPaper("cheque");
                const auto pages = host->ScanAll();
                ASSERT_EQ(pages.size(), 2u) << host->ErrorText(host->end);
                for (const DeliveredPage& page : pages) {
                    const std::set levels(page.data.begin(), page.data.end());
                    // Only Brightness 1 has to leave at least two different byte values; the two
                    // lighter settings may well wash a page out.
                    EXPECT_TRUE(levels.size() > 1 || value > 1) << "the page is all black";
                    // Sheets are measured in 1/1200 inch and pages here in dots of 1/200 inch,
                    // hence the 6. Eight dots are about a millimetre.
                    EXPECT_NEAR(page.tags.at(tag::ImageWidth), cheque.width / 6, 8);
                    EXPECT_NEAR(page.tags.at(tag::ImageLength), cheque.length / 6, 8);
                }
            }
        }
        // The framework calls this only behind the whole test, so each model is put away by hand.
        // It then runs once more after the last one and has to bear that.
        TearDown();
    }
}

TEST_F(WendrelTone, NoBackingStaysBesideCroppedSides) {
    constexpr int crop = 5718;
    for (const char* name : {"DT-L3171", "DT-R4826"}) {
        Start(name);
        Choose(ImageKind::Grey, true);
        host->Set(crop, 1);
        PutPaper("cheque");
        const auto pages = host->ScanAll();
        ASSERT_EQ(pages.size(), 2u) << host->ErrorText(host->end);
        for (const DeliveredPage& page : pages) {
            const auto width = static_cast<std::size_t>(page.tags.at(tag::ImageWidth));
            for (const std::size_t column : {std::size_t{0}, width - 1}) {
                std::size_t ink = 0;
                // Steps of one page width stay in the same column, from the first line to the
                // last.
                for (std::size_t at = column; at < page.data.size(); at += width) ink += page.data[at];
                // size / width is the number of lines, so this is the mean of the column: with
                // 1200 dots and 600 lines, a sum of 24000 gives 40 and fails.
                EXPECT_LT(ink * width / page.data.size(), 40u) << name << column;
            }
        }
        TearDown();
    }
}

}  // namespace
