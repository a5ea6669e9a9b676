// Pages as applications get them.
#include "drivers/ruvudaz/testing/fixture.h"
#include "platform/system/files.h"

namespace {

// Mean difference per byte. The loop ends with the shorter vector, so unequal sizes read nothing
// past the end; they then give 255, which is above the limit of 4 used here. Two empty vectors
// give 0/0, a NaN, and that fails EXPECT_LT too.
double Difference(const std::vector<std::uint8_t>& a, const std::vector<std::uint8_t>& b) {
    double sum = 0;
    for (std::size_t i = 0; i < std::min(a.size(), b.size()); ++i) sum += std::abs(a[i] - b[i]);
    return a.size() == b.size() ? sum / static_cast<double>(a.size()) : 255;
}

TEST_F(Kestrel, TakesThePageFromTheGlassWhenTheFeederIsEmpty) {
    Start("TK-38", "cheque");
    scanner->LayOnGlass("letter");
    // The order matters: the first scan uses up the cheque in the feeder, so the second finds the
    // feeder empty and has to take the letter from the glass. The scan type is the same 0 both
    // times.
    for (const char* paper : {"cheque", "letter"}) {
        host->Set(tag::ScanType, 0);
        const auto pages = host->ScanAll();
        ASSERT_THAT(pages, SizeIs(1)) << host->ErrorText(host->end);
        // The width comes from the page itself, as Photograph needs it to draw the picture to
        // compare with. A wrong width shows up only if the data doesn't match that picture.
        const int width = pages[0].tags.at(tag::ImageWidth);
        EXPECT_TRUE(pages[0].data == Photograph(paper, SheetSide::Front, ImageKind::Lineart, width, 1100))
            << paper;
        testclock::Advance(1000);
    }
}

// Whole, however the application wants its own pages.
TEST_F(Kestrel, PreviewsShowTheSideThatIsScannedNext) {
    Start("TK-38", "letter*9");
    SetMode(ImageKind::Grey);
    // Returns the PNG file's bytes. Each call overwrites the same file, so it is read before the
    // next preview. Settings given in one call are not put back here, so Overscan and Compression
    // are not reset for the calls after the Duplex one.
    const auto preview = [&](LONG scanType, const std::map<int, LONG>& settings = {}) {
        host->Set(tag::ScanType, scanType);
        for (const auto& [id, value] : settings) host->Set(id, value);
        constexpr int scanArea = 1320, scan = 1203, page = 1220;
        const std::string path = testing::TempDir() + "preview.png";
        user.onDialog([&](HWND dialog) {
            OpenInner(dialog, scanArea, [&](HWND area) {
                Click(area, scan);
                // Saved while the inner dialog is still open, as its page control is needed for
                // the picture.
                SaveWindowPicture(GetDlgItem(area, page), path);
            });
            ClickControl(GetDlgItem(dialog, IDCANCEL));
        });
        host->driver.Send(message::ShowSetupDialog);
        return ReadWholeFile(path).value();
    };
    const std::string front = preview(Front);
    // Duplex starts with the front, so its preview must equal the front's byte for byte, whatever
    // overscan and compression are set for the pages.
    EXPECT_TRUE(preview(Duplex, {{setting::Overscan, 1}, {tag::Compression, compression::Jpeg}}) == front);
    EXPECT_TRUE(preview(Back) != front);
    // Counted only now, after the previews from the feeder, so that a change can come only from
    // the glass preview.
    const std::size_t inFeeder = scanner->SheetsLeft();
    preview(Flatbed);
    EXPECT_EQ(scanner->SheetsLeft(), inFeeder);
}

// Some scanners count lines beyond the paper.
TEST_F(Kestrel, APageHasTheLinesThatCame) {
    Start("TK-37");
    host->Set(tag::ScanType, Duplex);
    for (const bool crops : {false, true}) {
        for (const ImageKind kind : {ImageKind::Lineart, ImageKind::Colour}) {
            host->Set(setting::Cropping, crops);
            SetMode(kind);
            PutPaper("letter");
            scanner->Behave({.missing = 7});
            const auto pages = host->ScanAll();
            // Put back before the assertion, which leaves the test when it fails.
            scanner->Behave({});
            ASSERT_THAT(pages, SizeIs(2)) << host->ErrorText(host->end);
            // With cropping only the number of pages is checked, since the fixed 1099 lines hold
            // for uncropped pages.
            if (crops) continue;
            for (const DeliveredPage& page : pages) EXPECT_EQ(page.tags.at(tag::ImageLength), 1099);
        }
    }
}

TEST_F(Kestrel, JpegPagesAreWholePicturesOfOneSide) {
    Start("TK-37");
    for (const LONG scanType : {Front, Duplex, Back}) {
        for (const bool findsLength : {false, true}) {
            for (const ImageKind kind : {ImageKind::Grey, ImageKind::Colour}) {
                SCOPED_TRACE(testing::Message() << "scan type " << scanType << ", finds length "
                                                << findsLength << ", kind " << int(kind));
                PutPaper("cheque*2");
                host->Set(tag::ScanType, scanType);
                SetMode(kind);
                host->Set(tag::Compression, 6);
                host->Set(setting::DetectLength, findsLength);
                const auto pages = host->ScanAll();
                // The stack has two sheets, so one side of each gives 2 pages and both sides give
                // 4.
                ASSERT_THAT(pages, SizeIs(scanType == Duplex ? 4 : 2)) << host->ErrorText(host->end);
                for (std::size_t i = 0; i < pages.size(); ++i) {
                    const DecodedJpeg picture = DecodeJpeg(pages[i].data);
                    EXPECT_EQ(picture.dotsPerInch, resolution);
                    // Sheet lengths are in 1200ths of an inch, so times resolution / 1200 gives
                    // lines. Without length detection the short cheque still fills the 1100 lines
                    // of the page.
                    EXPECT_EQ(picture.lines, findsLength
                                                 ? sim::ReadStack("cheque").front().length * resolution / 1200
                                                 : 1100);
                    EXPECT_EQ(picture.lines, pages[i].tags.at(tag::ImageLength));
                    EXPECT_EQ(picture.width, pages[i].tags.at(tag::ImageWidth));
                    // Duplex pages come as front, back, front, back, so odd indexes are backs.
                    const SheetSide side = scanType == Back || (scanType == Duplex && i % 2)
                                               ? SheetSide::Back
                                               : SheetSide::Front;
                    // JPEG loses detail, so the pixels can't be compared for equality; a mean
                    // difference below 4 per byte is allowed.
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
    // Window -1 turns to the back, so the width of 400 is asked for that side alone. The test
    // doesn't say which width wins, only that the tag and the picture inside the JPEG agree on
    // both pages.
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
        const std::string file = testing::TempDir() + "jpeg" + std::to_string(int(kind)) + ".tif";
        EXPECT_EQ(host->ScanTo(file), 0);
        const auto pages = ViewTiff(file);
        ASSERT_THAT(pages, SizeIs(1));
        // The driver is asked for compression 6, but the file must carry libtiff's
        // COMPRESSION_JPEG, which is 7.
        EXPECT_EQ(pages[0].compression, COMPRESSION_JPEG);
        EXPECT_EQ(pages[0].At(20, 20), 0xFFFFFFu);  // paper
    }
}

TEST_F(Kestrel, ScansAsMuchOfAnAreaAsThereIs) {
    // Sizes are in pixels at 100 dots per inch. On the glass, 1169 lines less the top of 500 leave
    // 669, though a Legal page would go on to 1400. With cropping the position cuts nothing off:
    // the whole letter sheet of about 850 by 1100 is expected.
    const struct {
        LONG scanType, left, top;
        const char* pageSize;
        int setting, width, lines;
    } cases[] = {
        {Flatbed, 96, 500, "Legal - 8.5 x 14 in", 0, 752, 669},  // the glass ends before the page
        {Front, 400, 200, "Letter - 8.5 x 11 in", setting::Overscan, 485, 1025},
        {Front, 400, 200, "Letter - 8.5 x 11 in", setting::Cropping, 851, 1101},
    };
    for (const auto& [scanType, left, top, pageSize, setting, width, lines] : cases) {
        SCOPED_TRACE(testing::Message() << pageSize << " with " << setting);
        for (const int compression : {1, 6}) {
            Start("TK-38", "letter");
            host->Set(tag::ScanType, scanType);
            host->Set(tag::PageSize, pageSize);
            SetMode(ImageKind::Colour);
            host->Set(tag::XPosition, left);
            host->Set(tag::YPosition, top);
            // A setting of 0 in the table means that nothing is switched on.
            if (setting) host->Set(setting, 1);
            host->Set(tag::Compression, compression);
            // Read back, because the driver may not take JPEG with each setting; only when it says
            // 6 can the data be decoded as JPEG.
            const bool isJpeg = host->Get(tag::Compression) == 6;
            const auto pages = host->ScanAll();
            ASSERT_THAT(pages, SizeIs(1)) << host->ErrorText(host->end);
            EXPECT_NEAR(pages[0].tags.at(tag::ImageWidth), width, 4);
            EXPECT_NEAR(pages[0].tags.at(tag::ImageLength), lines, 4);
            if (isJpeg) {
                EXPECT_EQ(pages[0].tags.at(tag::ImageLength), DecodeJpeg(pages[0].data).lines);
            }
        }
    }
}

TEST_F(Kestrel, ScansTheAreaThatItTellsForTheGlass) {
    Start("TK-38", "letter");
    host->Set(tag::PageSize, "Legal - 8.5 x 14 in");
    // 1200 lies below the end of the glass, which is at about 1169 lines. The area is set before
    // the glass is chosen, so the driver has to fit it afterwards and then scan exactly the length
    // it reports.
    host->Set(tag::YPosition, 1200);
    host->Set(tag::ImageLength, 200);
    host->Set(tag::ScanType, Flatbed);
    const auto pages = host->ScanAll();
    ASSERT_THAT(pages, SizeIs(1)) << host->ErrorText(host->end);
    EXPECT_EQ(pages[0].tags.at(tag::ImageLength), host->Get(tag::ImageLength));
}

TEST_F(Kestrel, FindsTheLengthOfEachSheet) {
    Start("TK-38", "cheque, letter");
    host->Set(tag::ScanType, Front);
    host->Set(setting::DetectLength, 1);
    const auto pages = host->ScanAll();
    ASSERT_THAT(pages, SizeIs(2));
    EXPECT_EQ(pages[0].tags.at(tag::ImageLength),
              sim::ReadStack("cheque").front().length * resolution / 1200);
    EXPECT_EQ(pages[1].tags.at(tag::ImageLength), 1100);
    // 106 bytes hold 848 one-bit pixels: the 850 of a letter page at 100 dots per inch, cut to
    // whole bytes.
    EXPECT_EQ(pages[1].data.size(), 106u * 1100);
}

}  // namespace
