// What the user gets of a stack of paper: colour pages in colour, the others in black and white, nothing of blank ones.
#include "drivers/wendrel/testing/fixture.h"

namespace {

using sim::ImageKind;
using sim::SheetSide;

namespace setting {
constexpr int AutoColour = 5792, RemoveBlankPages = 5440, Crop = 5718, Deskew = 1110, JoinSides = 1811,
              Pictures = 1708, PicturesOfBack = 1707, ColourRatio = 5793;
}

class Osprey : public Wendrel {
  protected:
    void SetUp() override {
        Wendrel::SetUp();
        WritePrivateProfileString("SupportFunction", "AutoColor", "1", "C:\\Windows\\orrinlt\\OSPREY.ini");
        Start("DT-R4826");
    }

    // "b" black and white, "g" grey, "c" colour
    static std::string Kinds(const std::vector<DeliveredPage>& pages) {
        std::string kinds;
        // Gives one letter a page, in the order of delivery. Samples are asked first, so three of
        // them make a colour page whatever its bits. A page without these tags makes at() throw,
        // and the test fails instead of guessing.
        for (const DeliveredPage& page : pages)
            kinds += page.tags.at(tag::SamplesPerPixel) == 3 ? 'c'
                     : page.tags.at(tag::BitsPerSample) == 1 ? 'b'
                                                             : 'g';
        return kinds;
    }

    // Both sides are allowed two pictures, and the first of each is set to three samples of eight
    // bits. The settings in the loop belong to the window chosen just before them, so Window has
    // to come first.
    void ChooseAutoColour() {
        host->Set(setting::Pictures, 2);
        host->Set(setting::PicturesOfBack, 2);
        for (const int window : {1, -1}) {
            host->Set(tag::Window, window);
            host->Set(tag::SamplesPerPixel, 3);
            host->Set(tag::BitsPerSample, 8);
        }
        host->Set(tag::Window, 0);
        host->Set(setting::AutoColour, 1);
        const Rational aTwentieth{1, 20};  // a letter's coloured head doesn't count
        host->driver.Send(message::SetRational, setting::ColourRatio, &aTwentieth);
    }
};

// The blank sheet adds no letter, so the four letters of the result come from three sheets, and at
// least one of these gives two pages.
TEST_F(Osprey, KeepsColourPagesAndLeavesBlankOnesOut) {
    ChooseAutoColour();
    host->Set(tag::ScanType, 4);
    host->Set(setting::RemoveBlankPages, 1);
    host->Set(tag::ScanAhead, 1);
    PutPaper("letter, blank, photo, barcode:4711");
    const auto pages = host->ScanAll();
    EXPECT_EQ(host->end, error::NoPage) << host->ErrorText(host->end);
    EXPECT_EQ(Kinds(pages), "bbcb");
}

TEST_F(Osprey, MakesCrookedSheetsUpright) {
    Choose(ImageKind::Grey, true);
    host->Set(setting::Deskew, 1);
    for (const int crops : {0, 1}) {
        SCOPED_TRACE(crops);
        host->Set(setting::Crop, crops);
        PutPaper("skewed, cheque");
        const auto pages = host->ScanAll();
        EXPECT_EQ(host->end, error::NoPage) << host->ErrorText(host->end);
        // The pages are indexed below, so a wrong count must end the test here. Two sheets give
        // four pages: 0 and 1 are the sides of the skewed one, 2 is the front of the cheque.
        ASSERT_EQ(pages.size(), 4u);
        for (int i = 0; i < 2; ++i) {
            const int width = pages[i].tags.at(tag::ImageWidth);
            const SheetSide side = i ? SheetSide::Back : SheetSide::Front;
            // Sheets are measured in 1200ths of an inch, and six of them make a dot here: 1700
            // dots are 10200 units, or 8.5 inches. The width comes from the page itself, so the
            // pictures to compare have lines of equal length.
            const auto upright = Photograph("letter", side, {.width = width * 6, .kind = ImageKind::Grey});
            const auto crooked = Photograph("skewed", side, {.width = width * 6, .kind = ImageKind::Grey});
            EXPECT_NEAR(width, 1700, 8);
            EXPECT_NEAR(pages[i].tags.at(tag::ImageLength), 2200, 8);
            // No exact match is asked for: if the crooked sheet differs from the upright one by
            // 40, the page has to stay below 20.
            EXPECT_LT(Difference(pages[i].data, upright, width), Difference(crooked, upright, width) / 2);
        }
        const sim::Sheet cheque = sim::ReadStack("cheque").front();
        // Cropped, the page has the cheque's own size; otherwise it keeps that of a full letter
        // page.
        EXPECT_NEAR(pages[2].tags.at(tag::ImageWidth), crops ? cheque.width / 6 : 1700, 8);
        EXPECT_NEAR(pages[2].tags.at(tag::ImageLength), crops ? cheque.length / 6 : 2200, 8);
    }
}

TEST_F(Osprey, JoinsBothSides) {
    Choose(ImageKind::Grey, false);
    host->Set(setting::JoinSides, 1);
    PutPaper("letter, form");
    const auto pages = host->ScanAll();
    EXPECT_EQ(host->end, error::NoPage) << host->ErrorText(host->end);
    ASSERT_EQ(pages.size(), 2u);
    const auto front = Photograph("letter", SheetSide::Front, {.kind = ImageKind::Grey});
    const auto back = Photograph("letter", SheetSide::Back, {.kind = ImageKind::Grey});
    constexpr int width = 1696;
    std::vector<std::uint8_t> both;
    // Grey takes a byte for each of the 1696 dots, so a joined line is 3392 bytes, the front's
    // half first.
    for (std::size_t line = 0; line < front.size(); line += width)
        for (const auto* side : {&front, &back})
            both.insert(both.end(), &(*side)[line], &(*side)[line] + width);
    EXPECT_TRUE(pages[0].data == both);
}

// The first of each side in colour and coarser than the second, which is black and white.
TEST_F(Osprey, TakesTwoPictures) {
    host->Set(setting::Pictures, 2);
    host->Set(setting::PicturesOfBack, 2);
    Choose(ImageKind::Colour, true);
    for (const int window : {2, -2}) {
        host->Set(tag::Window, window);
        host->Set(tag::Emphasis, 0);
    }
    PutPaper("letter");
    const auto pages = host->ScanAll();
    EXPECT_EQ(host->end, error::NoPage) << host->ErrorText(host->end);
    // Pages come as front colour, front black and white, then the same of the back, so 1 and 3 are
    // the ones compared to the byte.
    EXPECT_EQ(Kinds(pages), "cbcb");
    EXPECT_TRUE(pages[1].data == Photograph("letter", SheetSide::Front, {}));
    EXPECT_TRUE(pages[3].data == Photograph("letter", SheetSide::Back, {}));
}

}  // namespace
