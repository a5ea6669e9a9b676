// Pages as applications get them.
#include <random>

#include "drivers/kestrel/test_fixture.h"

namespace {

double Difference(const std::vector<std::uint8_t>& a, const std::vector<std::uint8_t>& b) {
    double sum = 0;
    for (std::size_t i = 0; i < std::min(a.size(), b.size()); ++i) sum += std::abs(a[i] - b[i]);
    return a.size() == b.size() ? sum / static_cast<double>(a.size()) : 255;
}

TEST_F(Kestrel, EachModelScansInEveryModeThatItOffers) {
    for (const char* model : {"TK-37", "TK-38"}) {
        Start(model);
        for (const LONG scanType : {Flatbed, Front, Duplex, Back}) {
            if (scanType == Flatbed && model == std::string("TK-37")) continue;
            for (const ImageKind kind : {ImageKind::Lineart, ImageKind::Grey, ImageKind::Colour}) {
                SCOPED_TRACE(testing::Message()
                             << model << ", scan type " << scanType << ", kind " << int(kind));
                PutPaper("letter");
                scanner->LayOnGlass("letter");
                host->Set(tag::ScanType, scanType);
                SetMode(kind);
                const auto pages = host->ScanAll();
                ASSERT_THAT(pages, SizeIs(scanType == Duplex ? 2 : 1)) << host->ErrorText(host->end);
                for (std::size_t i = 0; i < pages.size(); ++i) {
                    const SheetSide side = scanType == Back || i == 1 ? SheetSide::Back : SheetSide::Front;
                    const int width = pages[i].tags.at(tag::ImageWidth),
                              lines = pages[i].tags.at(tag::ImageLength);
                    auto expected = Photograph("letter", side, kind, width, lines);
                    if (kind == ImageKind::Grey)
                        std::ranges::transform(expected, expected.begin(), std::bit_not());  // 0: white
                    EXPECT_TRUE(pages[i].data == expected) << "page " << i;
                    EXPECT_EQ(lines, 1100);
                    EXPECT_EQ(pages[i].tags.at(1764), static_cast<LONG>(expected.size()));
                    EXPECT_EQ(pages[i].tags.at(1791), side == SheetSide::Back);
                }
            }
        }
        host.reset();
        scanner->Unplug();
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

}  // namespace
