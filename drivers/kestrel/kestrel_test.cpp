// Pages as applications get them.
#include "drivers/ruvudaz/testing/fixture.h"

namespace {

// The mean difference of a byte. Pages of different sizes get 255, the most there can be, so that
// they fail any sensible limit. Two empty ones give 0 / 0, which isn't less than anything and
// fails as well.
double Difference(const std::vector<std::uint8_t>& a, const std::vector<std::uint8_t>& b) {
    double sum = 0;
    for (std::size_t i = 0; i < std::min(a.size(), b.size()); ++i) sum += std::abs(a[i] - b[i]);
    return a.size() == b.size() ? sum / static_cast<double>(a.size()) : 255;
}

TEST_F(Kestrel, TakesThePageFromTheGlassWhenTheFeederIsEmpty) {
    Start("TK-38", "cheque");
    scanner->LayOnGlass("letter");
    // The first scan empties the feeder. The second has the same scan type and so has to turn to
    // the glass by itself.
    for (const char* paper : {"cheque", "letter"}) {
        host->Set(tag::ScanType, 0);
        const auto pages = host->ScanAll();
        ASSERT_THAT(pages, SizeIs(1)) << host->ErrorText(host->end);
        const int width = pages[0].tags.at(tag::ImageWidth);
        // Black and white comes without loss, so every byte has to match.
        EXPECT_TRUE(pages[0].data == Photograph(paper, SheetSide::Front, ImageKind::Lineart, width, 1100))
            << paper;
        testclock::Advance(1000);
    }
}

TEST_F(Kestrel, JpegPagesAreWholePicturesOfOneSide) {
    Start("TK-37");
    for (const LONG scanType : {Front, Duplex, Back}) {
        for (const bool findsLength : {false, true}) {
            for (const ImageKind kind : {ImageKind::Grey, ImageKind::Colour}) {
                SCOPED_TRACE(testing::Message() << "scan type " << scanType << ", finds length "
                                                << findsLength << ", kind " << int(kind));
                // Two sheets for each run, so that a second picture is checked too: two pages from
                // one side, four from both.
                PutPaper("cheque*2");
                host->Set(tag::ScanType, scanType);
                SetMode(kind);
                host->Set(tag::Compression, 6);
                host->Set(setting::DetectLength, findsLength);
                const auto pages = host->ScanAll();
                ASSERT_THAT(pages, SizeIs(scanType == Duplex ? 4 : 2)) << host->ErrorText(host->end);
                for (std::size_t i = 0; i < pages.size(); ++i) {
                    const DecodedJpeg picture = DecodeJpeg(pages[i].data);
                    EXPECT_EQ(picture.dotsPerInch, resolution);
                    // The simulated paper is measured in 1200ths of an inch: a length of 3300 at
                    // 100 dots per inch makes 275 lines. Without finding the length, the page
                    // keeps its full 1100.
                    EXPECT_EQ(picture.lines, findsLength
                                                 ? sim::ReadStack("cheque").front().length * resolution / 1200
                                                 : 1100);
                    // Applications go by the tags and viewers by the JPEG header, so both have to
                    // agree.
                    EXPECT_EQ(picture.lines, pages[i].tags.at(tag::ImageLength));
                    EXPECT_EQ(picture.width, pages[i].tags.at(tag::ImageWidth));
                    // Duplex pages come as front, back, front, back, so the odd ones are backs.
                    const SheetSide side = scanType == Back || (scanType == Duplex && i % 2)
                                               ? SheetSide::Back
                                               : SheetSide::Front;
                    // JPEG loses a little, so the pixels may differ by less than 4 of 255 on
                    // average. The wrong side or kind of picture should be far beyond that.
                    EXPECT_LT(Difference(picture.pixels,
                                         Photograph("cheque", side, kind, picture.width, picture.lines)),
                              4)
                        << i;
                }
            }
        }
    }
}

TEST_F(Kestrel, TheBackOfAJpegSheetHasTheFrontsArea) {
    Start("TK-38", "letter");
    SetMode(ImageKind::Colour);
    host->Set(tag::ScanType, Duplex);
    host->Set(tag::Compression, 6);
    // The width that follows is set with the back's window chosen, so that the two sides ask for
    // different ones. The check names no width: each page's tag has to fit its own picture.
    host->Set(tag::Window, -1);
    host->Set(tag::ImageWidth, 400);
    const auto pages = host->ScanAll();
    ASSERT_THAT(pages, SizeIs(2)) << host->ErrorText(host->end);
    for (const auto& page : pages) EXPECT_EQ(page.tags.at(tag::ImageWidth), DecodeJpeg(page.data).width);
}

TEST_F(Kestrel, JpegPagesLookRightInAnyViewer) {
    Start("TK-37");
    for (const ImageKind kind : {ImageKind::Grey, ImageKind::Colour}) {
        SetMode(kind);
        host->Set(tag::Compression, 6);
        // A file for each kind, so that the second scan doesn't meet the first one's pages.
        const std::string file = testing::TempDir() + "jpeg" + std::to_string(int(kind)) + ".tif";
        EXPECT_EQ(host->ScanTo(file), 0);
        const auto pages = ViewTiff(file);
        ASSERT_THAT(pages, SizeIs(1));
        EXPECT_EQ(pages[0].compression, COMPRESSION_JPEG);
        // Blank paper has to be pure white in grey and in colour, after the viewer has unpacked
        // the picture by the file's own tables and tags.
        EXPECT_EQ(pages[0].At(20, 20), 0xFFFFFFu);  // paper
    }
}

TEST_F(Kestrel, FindsTheLengthOfEachSheet) {
    // Sheets of different lengths in one stack, so that a length kept from the first would show on
    // the second.
    Start("TK-38", "cheque, letter");
    host->Set(tag::ScanType, Front);
    host->Set(setting::DetectLength, 1);
    const auto pages = host->ScanAll();
    ASSERT_THAT(pages, SizeIs(2));
    EXPECT_EQ(pages[0].tags.at(tag::ImageLength),
              sim::ReadStack("cheque").front().length * resolution / 1200);
    EXPECT_EQ(pages[1].tags.at(tag::ImageLength), 1100);
    // 106 bytes a line hold 848 pixels of one bit. The data has to end with the last line that the
    // tag counts.
    EXPECT_EQ(pages[1].data.size(), 106u * 1100);
}

}  // namespace
