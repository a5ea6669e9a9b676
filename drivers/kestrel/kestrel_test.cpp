// Pages as applications get them.
#include <random>

#include "drivers/ruvudaz/testing/fixture.h"

namespace {

double Difference(const std::vector<std::uint8_t>& a, const std::vector<std::uint8_t>& b) {
    double sum = 0;
    for (std::size_t i = 0; i < std::min(a.size(), b.size()); ++i) sum += std::abs(a[i] - b[i]);
    return a.size() == b.size() ? sum / static_cast<double>(a.size()) : 255;
}

std::vector<std::uint8_t> InFourBits(const std::vector<std::uint8_t>& grey, int width) {
    std::vector<std::uint8_t> packed;
    for (std::size_t row = 0; row < grey.size(); row += static_cast<std::size_t>(width)) {
        for (std::size_t x = 0; x < static_cast<std::size_t>(width); x += 2)
            packed.push_back(static_cast<std::uint8_t>((grey[row + x] & 0xF0) | grey[row + x + 1] >> 4));
    }
    return packed;
}

TEST_F(Kestrel, EachModelScansInEveryModeThatItOffers) {
    for (const char* model : {"TK-37", "TK-38"}) {
        Start(model);
        for (const LONG scanType : {Flatbed, Front, Duplex, Back}) {
            if (scanType == Flatbed && model == std::string("TK-37")) continue;
            for (const auto& [kind, bits] : {std::pair(ImageKind::Lineart, 1),
                                             {ImageKind::Grey, 4},
                                             {ImageKind::Grey, 8},
                                             {ImageKind::Colour, 8}}) {
                SCOPED_TRACE(testing::Message() << model << ", scan type " << scanType << ", kind "
                                                << int(kind) << ", " << bits << " bits");
                PutPaper("letter");
                scanner->LayOnGlass("letter");
                host->Set(tag::ScanType, scanType);
                SetMode(kind);
                host->Set(tag::BitsPerSample, bits);
                const auto pages = host->ScanAll();
                ASSERT_THAT(pages, SizeIs(scanType == Duplex ? 2 : 1)) << host->ErrorText(host->end);
                for (std::size_t i = 0; i < pages.size(); ++i) {
                    const SheetSide side = scanType == Back || i == 1 ? SheetSide::Back : SheetSide::Front;
                    const int width = pages[i].tags.at(tag::ImageWidth),
                              lines = pages[i].tags.at(tag::ImageLength);
                    auto expected = Photograph("letter", side, kind, width, lines);
                    if (kind == ImageKind::Grey)
                        std::ranges::transform(expected, expected.begin(), std::bit_not());  // 0: white
                    if (bits == 4) expected = InFourBits(expected, width);
                    EXPECT_TRUE(pages[i].data == expected) << "page " << i;
                    EXPECT_EQ(lines, 1100);
                    if (bits != 4) {  // the scanner sends 8
                        EXPECT_EQ(pages[i].tags.at(1764), static_cast<LONG>(expected.size()));
                    }
                    EXPECT_EQ(pages[i].tags.at(1791), side == SheetSide::Back);
                }
            }
        }
        host.reset();
        scanner->Unplug();
    }
}

TEST_F(Kestrel, TakesThePageFromTheGlassWhenTheFeederIsEmpty) {
    Start("TK-38", "cheque");
    scanner->LayOnGlass("letter");
    for (const char* paper : {"cheque", "letter"}) {
        host->Set(tag::ScanType, 0);
        const auto pages = host->ScanAll();
        ASSERT_THAT(pages, SizeIs(1)) << host->ErrorText(host->end);
        const int width = pages[0].tags.at(tag::ImageWidth);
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
                    EXPECT_EQ(picture.lines, findsLength
                                                 ? sim::ReadStack("cheque").front().length * resolution / 1200
                                                 : 1100);
                    EXPECT_EQ(picture.lines, pages[i].tags.at(tag::ImageLength));
                    EXPECT_EQ(picture.width, pages[i].tags.at(tag::ImageWidth));
                    const SheetSide side = scanType == Back || (scanType == Duplex && i % 2)
                                               ? SheetSide::Back
                                               : SheetSide::Front;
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
        EXPECT_EQ(pages[0].compression, COMPRESSION_JPEG);
        EXPECT_EQ(pages[0].At(20, 20), 0xFFFFFFu);  // paper
    }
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
    EXPECT_EQ(pages[1].data.size(), 106u * 1100);
}

// Whatever an application chooses, be it meant for the other model, the scanner understands what comes of it.
TEST_F(Kestrel, NoMixtureOfSettingsConfusesTheScanner) {
    std::map<int, std::vector<std::string>> choices;  // of both models
    const auto collect = [&] {
        LONG count = 0;
        host->driver.Send(message::GetCount, 0, &count);
        for (int i = 0; i < count; ++i) {
            LONG tag = 0;
            host->driver.Send(message::GetLong, TagParameter(0, i), &tag);
            const bool choosesScanner = tag == tag::ScannerId || (tag >= 1536 && tag <= 1540);
            const bool opensDialog =
                tag == tag::MoreSettings || tag == tag::ExtendedDialog || tag == tag::FilterConfigure;
            const bool leavesThePage = tag == tag::YPosition || tag == tag::XPosition;
            WORD items = 0;
            if (choosesScanner || opensDialog || leavesThePage) continue;
            host->driver.Send(message::GetChoiceCount, tag, &items);
            for (int item = 0; item < items; item += std::max(items / 8, 1)) {
                char text[200] = "";
                host->driver.Send(message::GetChoiceText, TagParameter(tag, item), text);
                choices[tag].push_back(text);
            }
        }
    };
    for (const char* model : {"TK-37", "TK-38"}) {
        Start(model);
        collect();
        host.reset();
        scanner->Unplug();
    }
    std::mt19937 random(4711);
    for (const char* model : {"TK-37", "TK-38"}) {
        Start(model, "cheque*500");
        for (int round = 0; round < 40; ++round) {
            std::string mixture;
            for (const auto& [tag, texts] : choices) {
                if (random() % 4 != 0) continue;
                const std::string& text = texts[random() % texts.size()];
                host->Set(tag, text.c_str());
                mixture += std::to_string(tag) + "=" + text + "; ";
            }
            host->Set(tag::XResolution, 50);
            DeliveredPage page;
            host->Scan(page);
            constexpr int ditherMissing = -4908, gammaMissing = -4909, topNotZero = -4915;
            ASSERT_THAT(host->end, testing::AnyOf(error::EndOfData, ditherMissing, gammaMissing, topNotZero))
                << model << ": " << host->ErrorText(host->end) << "\n"
                << mixture << "\n"
                << testing::PrintToString(scanner->Complaints());
            host->driver.Send(message::Flush);
            host->driver.Send(message::ResetTags);
        }
        host.reset();
        scanner->Unplug();
    }
}

// The scanner's reads are good, but they never end, or end too soon.
TEST_F(Kestrel, ASideWithTheWrongAmountOfDataIsNoPage) {
    constexpr int read = 0x28, cropping = 1110;
    Start("TK-37");
    for (const LONG scanType : {Front, Duplex}) {
        for (const bool isHeldBack : {false, true}) {
            for (const ImageKind kind : {ImageKind::Lineart, ImageKind::Colour}) {
                SCOPED_TRACE(testing::Message() << scanType << isHeldBack << int(kind));
                host->Set(tag::ScanType, scanType);
                host->Set(cropping, isHeldBack);
                SetMode(kind);
                PutPaper("letter");
                scanner->NeverEnd();
                EXPECT_THAT(host->ScanAll(), IsEmpty());
                EXPECT_EQ(host->end, error::ScannerFault);

                host->driver.Send(message::StartScan);
                testclock::Advance(1000);
                const Deadline patience(20'000);
                host->driver.Send(message::Flush);
                EXPECT_FALSE(patience.Passed());
                scanner->PlugIn();

                PutPaper("letter");
                scanner->AnswerWith(read, sim::Sense::Short(1 << 20));
                EXPECT_THAT(host->ScanAll(), IsEmpty());
                EXPECT_EQ(host->end, error::ScannerFault);
            }
        }
    }
}

TEST_F(Kestrel, NobodyWaitsForAScannerThatIsNeverReadyOnceTheScanIsCancelled) {
    constexpr int read = 0x28;
    Start("TK-37");
    host->Set(tag::ScanType, Duplex);
    const auto breakOff = +[] { return error::Cancelled; };
    host->driver.Send(message::SetLong, tag::YieldProcedure, reinterpret_cast<LPARAM>(breakOff));
    scanner->AnswerWith(read, {.key = 3, .code = 0x80, .qualifier = 0x13}, 1000);
    EXPECT_EQ(ErrorNumber(host->driver.Send(message::StartScan)), error::Cancelled);
    testclock::Advance(1000);
    const Deadline patience(2000);
    host->driver.Send(message::Flush);
    EXPECT_FALSE(patience.Passed());
    scanner->AnswerWith(read, {}, 0);
    host->driver.Send(message::SetLong, tag::YieldProcedure, LPARAM{0});
    EXPECT_THAT(host->ScanAll(), SizeIs(4));
}

}  // namespace
