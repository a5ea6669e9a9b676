// What the host does with pages: through the driver, from a simulated scanner.
#include <cmath>
#include <filesystem>
#include <numbers>
#include <random>

#include "drivers/brisca/maker_files.h"
#include "drivers/brisca/plover/testing/fixture.h"
#include "imaging/dib.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/paths.h"
#include "platform/system/registry.h"
#include "platform/window/testing.h"
#include "sim/testing/drawn_sheet.h"
#include "sim/testing/photograph.h"

namespace {

constexpr int resolution = 200, frontOnly = 3, bothSides = 4;
// At 200 dots per inch: 1200 dots wide and 11 * 200 / 4 = 550 lines, which is 2.75 inches.
constexpr int chequeWidth = 6 * resolution, chequeLines = 11 * resolution / 4;

namespace setting {
constexpr int AutoSize = 1403, Deskew = 4176, SpreadSize = 1831, Direction = 1840, Dust = 1819, Specks = 5144,
              Holes = 5145, ThinLines = 5146, TextEnhanced = 4880, TextBrightness = 1850, Asc = 5149,
              AscBrightness = 1851, Margin = 5316, Millimetres = 5317, BlankSkip = 5440, ReverseSides = 1797;
}

// How a cheque looks from so far that single dots don't matter: the ink of squares, 0 to 255.
std::vector<double> FromAfar(const std::vector<std::uint8_t>& data, int width, int bits) {
    constexpr int square = 20;
    // Rows end on a whole byte: 1203 dots of one bit take 151 bytes. `width` must be that of the
    // data, or each row would start further off than the one before.
    const auto rowBytes = static_cast<std::size_t>((width * bits + 7) / 8);
    std::vector<double> squares;
    for (int top = 0; top + square < chequeLines - square; top += square) {
        for (int left = 0; left + square < chequeWidth - square; left += square) {
            double ink = 0;
            for (int y = top; y < top + square; ++y) {
                const std::uint8_t* row = data.data() + static_cast<std::size_t>(y) * rowBytes;
                // One bit: the highest is the leftmost dot, and 1 is ink. Grey is ink already.
                // Colour is light, so its middle sample is turned round.
                for (int x = left; x < left + square; ++x)
                    ink += bits == 1   ? (row[x / 8] >> (7 - x % 8) & 1) * 255
                           : bits == 8 ? row[x]
                                       : 255 - row[3 * x + 1];
            }
            squares.push_back(ink / (square * square));
        }
    }
    return squares;
}

// Starts each test with fronts in grey at 200 dots per inch. Tests change settings on the host,
// then scan paper by its name or path.
struct PloverPages : Plover {
    void SetUp() override {
        Plover::SetUp();
        host.Set(tag::XResolution, resolution);
        host.Set(tag::ScanType, frontOnly);
        SetBits(8);
    }
    // 24 bits are three samples of 8; 1 and 8 are a single sample of that many bits.
    void SetBits(int bits) {
        host.Set(tag::SamplesPerPixel, bits == 24 ? 3 : 1);
        host.Set(tag::BitsPerSample, std::min(bits, 8));
    }
    // Scans until the paper runs out, which the driver reports as NoPage. Any other end fails the
    // test but still returns the pages that came.
    std::vector<DeliveredPage> Scan(const std::string& paper) {
        PutPaper(paper);
        auto pages = host.ScanAll();
        EXPECT_EQ(host.end, error::NoPage) << host.ErrorText(host.end);
        return pages;
    }
    // Answers for the user and keeps the messages that the driver shows, for tests to read.
    ModalScript user;
};

TEST_F(PloverPages, CrookedChequesOfUnknownSizeArriveUprightAndCut) {
    host.Set(setting::AutoSize, 1);
    host.Set(setting::Deskew, 1);
    // The straight cheque as it should look; both the straight and the crooked paper are measured
    // against it.
    const sim::Picture wanted = sim::Photograph(
        "cheque", sim::SheetSide::Front,
        {.xResolution = resolution, .yResolution = resolution, .kind = sim::ImageKind::Colour});
    const std::vector<double> seen = FromAfar(wanted.data, chequeWidth, 24);
    for (const int bits : {1, 8, 24}) {
        for (const char* paper : {"cheque", "askew"}) {
            SCOPED_TRACE(paper + std::to_string(bits));
            SetBits(bits);
            const auto pages = Scan(paper);
            ASSERT_EQ(pages.size(), 1u);
            const int width = pages[0].tags.at(tag::ImageWidth), lines = pages[0].tags.at(tag::ImageLength);
            // 5 dots are about 0.6 mm at this resolution.
            EXPECT_NEAR(width, chequeWidth, 5);
            EXPECT_NEAR(lines, chequeLines, 5);
            // With the page's own width, which may differ from the cheque's by those few dots.
            const auto page = FromAfar(pages[0].data, width, bits);
            double difference = 0;
            // Adds up to the mean difference of a square, in steps of ink from 0 to 255.
            for (std::size_t i = 0; i < seen.size(); ++i)
                difference += std::abs(page[i] - seen[i]) / static_cast<double>(seen.size());
            // Black dots can only come near to a grey within 400 of them, so one bit is allowed
            // more.
            EXPECT_LT(difference, bits == 1 ? 14 : 8);
        }
    }
    // AutoSize stays on, so the page is still cut out, now with a margin of 3 mm on each side: 2 *
    // 3 * 200 * 10 / 254 = 47 dots, 1247 in all.
    host.Set(setting::Deskew, 0);
    host.Set(setting::Margin, 1);
    host.Set(setting::Millimetres, 3);
    EXPECT_NEAR(Scan("cheque").at(0).tags.at(tag::ImageWidth), chequeWidth + 2 * 3 * resolution * 10 / 254,
                5);
}

TEST_F(PloverPages, KeepTheChosenSize) {
    for (const bool isCutShort : {false, true}) {  // by the scanner; else straightened
        // Either setting or fault could change the length: straightening makes a new picture, and
        // a scanner that stops early sends too few lines.
        host.Set(setting::Deskew, !isCutShort);
        scanner->Behave({.missing = isCutShort ? 50'000U : 0});
        const auto pages = Scan("askew");
        ASSERT_EQ(pages.size(), 1u);
        // The chosen size is in 1/1200 inch: 7417 * 200 / 1200 = 1236 dots and 3307 * 200 / 1200 =
        // 551 lines.
        EXPECT_EQ(pages[0].tags.at(tag::ImageWidth), 7417 * resolution / 1200);
        EXPECT_EQ(pages[0].tags.at(tag::ImageLength), 3307 * resolution / 1200);
        EXPECT_EQ(pages[0].data.back(), 0);  // white where there is no paper
    }
    // The scanner sends whole pages again.
    scanner->Behave({});
}

// The front to the left of the back, whichever comes first, whether or not one of them is blank.
TEST_F(PloverPages, AFoldedSheetIsOnePage) {
    constexpr int width = 7417 * resolution / 1200, lines = 3307 * resolution / 1200;
    constexpr char paper[] = "cheque, photo, blank, swatches";
    host.Set(tag::ScanType, bothSides);
    // Scanned with the sides apart first; these are what the joined pages are put together from.
    // The front of sheet n is at 2n, its back at 2n + 1.
    const auto sides = Scan(paper);
    ASSERT_EQ(sides.size(), 8u);
    std::vector<std::vector<std::uint8_t>> sheets;
    for (std::size_t sheet = 0; sheet < 4; ++sheet) {
        auto& joined = sheets.emplace_back();
        // Each column of a side becomes a row of the joined page. The front is read from its last
        // line up, a quarter turn clockwise; the back from its right edge and downwards, a quarter
        // turn the other way. With 8 bits a dot is a byte, so a row has 551 + 551 = 1102 of them.
        for (int x = 0; x < width; ++x) {
            for (int y = lines - 1; y >= 0; --y) joined.push_back(sides[2 * sheet].data[y * width + x]);
            for (int y = 0; y < lines; ++y)
                joined.push_back(sides[2 * sheet + 1].data[y * width + width - 1 - x]);
        }
    }
    host.Set(setting::SpreadSize, 1);
    for (const bool skipsBlank : {false, true}) {
        host.Set(setting::BlankSkip, skipsBlank);
        // The third sheet is blank on both sides and drops out. A sheet with one blank side stays
        // whole.
        if (skipsBlank) sheets.erase(sheets.begin() + 2);
        // The order in which the sides come, and scanning ahead, must make no difference to the
        // result.
        for (const int backFirst : {0, 1}) {
            for (const int ahead : {0, 1}) {
                host.Set(setting::ReverseSides, backFirst);
                host.Set(tag::ScanAhead, ahead);
                const auto pages = Scan(paper);
                ASSERT_EQ(pages.size(), sheets.size());
                for (std::size_t i = 0; i < sheets.size(); ++i) {
                    EXPECT_EQ(pages[i].tags.at(tag::ImageWidth), 2 * lines);
                    EXPECT_TRUE(pages[i].data == sheets[i]) << i << skipsBlank << backFirst << ahead;
                }
            }
        }
    }
    // Two sheets give two pages in the other depths too, with the last settings of the loops still
    // on: blank sheets skipped, back first, scanning ahead.
    for (const int bits : {1, 24}) {
        SetBits(bits);
        EXPECT_EQ(Scan("cheque*2").size(), 2u);
    }
}

TEST_F(PloverPages, EachSettingChangesThePage) {
    // The settings of a case are switched on one after the other, and each must change the page
    // that the ones before it gave. So a brightness for text is compared with enhanced text and
    // not with the plain page.
    const struct {
        const char* name;
        int bits;
        std::vector<std::pair<int, int>> settings;
    } cases[] = {
        {"brightness", 8, {{tag::Brightness, 180}}},
        {"brightness in colour", 24, {{tag::Brightness, 180}}},
        {"brightness in black and white", 1, {{tag::Brightness, 220}}},
        {"exposure", 8, {{tag::Brightness, -3}}},
        {"contrast", 8, {{tag::Contrast, 7}}},
        {"dust", 8, {{setting::Dust, 1}}},
        {"thin lines", 1, {{setting::ThinLines, 1}}},
        {"text", 1, {{setting::TextEnhanced, 1}}},
        {"light text", 1, {{setting::TextEnhanced, 1}, {setting::TextBrightness, 220}}},
        {"surroundings", 1, {{setting::Asc, 1}}},
        {"light surroundings", 1, {{setting::Asc, 1}, {setting::AscBrightness, 220}}},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.name);
        SetBits(row.bits);
        std::vector<std::uint8_t> before = Scan("cheque").at(0).data;
        for (const auto& [id, value] : row.settings) {
            host.Set(id, value);
            const auto page = Scan("cheque").at(0);
            // The change has to be in the dots; none of these settings may alter the size.
            EXPECT_EQ(page.data.size(), before.size());
            EXPECT_TRUE(page.data != before) << id;
            before = page.data;
        }
        // Back to the usual values for the next case: contrast to 4, a brightness such as 180 or
        // -3 to 128, and switches from 1 to 0.
        for (const auto& [id, value] : row.settings)
            host.Set(id, id == tag::Contrast ? 4 : value > 100 || value < 0 ? 128 : 0);
    }

    // For text on a pattern there is no brightness but that of the page.
    WritePrivateProfileString("plover", "TextEnhancedMode", "0", "setscan.ini");
    SetBits(1);
    host.Set(setting::TextEnhanced, 1);
    const auto usual = Scan("cheque").at(0).data;
    // The page's brightness, not the one for text, has to have an effect here.
    host.Set(tag::Brightness, 220);
    EXPECT_TRUE(Scan("cheque").at(0).data != usual);
    WritePrivateProfileString("plover", "TextEnhancedMode", nullptr, "setscan.ini");
}

TEST_F(PloverPages, TheBestBrightnessLeavesWhitePaperAndPhotographsAlone) {
    // -3 is PageWork::automatic; on these papers it must come out byte for byte like 128.
    constexpr int usual = 128, best = -3;
    for (const int bits : {8, 24}) {
        SetBits(bits);
        for (const char* paper : {"letter", "photo"}) {
            host.Set(tag::Brightness, usual);
            const auto before = Scan(paper).at(0).data;
            host.Set(tag::Brightness, best);
            EXPECT_TRUE(Scan(paper).at(0).data == before) << paper << bits;
        }
    }
}

// Upside down, with dust and a punched hole, as large as the scanned area.
std::string DrawDirtyPage() {
    // The whole scanned area at 300 dots per inch: 7417 * 300 / 1200 = 1854 and 3307 * 300 / 1200
    // = 826.
    constexpr int width = 1854, lines = 826, dotsPerInch = 300;
    const std::string path = TempFolder() + "\\dirty.png";
    sim::DrawSheet(path, width, lines, [](cairo_t* page) {
        for (int i = 0; i < 50; ++i) cairo_rectangle(page, 20 + 24 * i, 8 + i % 3, 1, 1);
        cairo_fill(page);
        // A hole with a radius of 3 mm, about 35 dots. The angle of 7 is more than a full turn, so
        // the circle closes.
        cairo_arc(page, 90, 410, 3.0 * dotsPerInch / 25.4, 0, 7);
        cairo_fill(page);
        // From here the origin is the far corner and all is turned by half, which puts the text
        // upside down. Dust and hole are drawn before this and stay where their numbers say.
        cairo_translate(page, width, lines);
        cairo_rotate(page, std::numbers::pi);
        cairo_set_font_size(page, 38);
        for (int line = 0; line < 9; ++line) {
            cairo_move_to(page, 60, 100 + 75 * line);
            cairo_show_text(page,
                            "The bold fellow held the old ladder while all the children looked on that hill");
        }
    });
    return LinuxPath(path);
}

TEST_F(PloverPages, TheBestBrightnessLeavesLightWritingReadable) {
    constexpr int width = 1854, lines = 826, ground = 95;
    host.Set(tag::XResolution, 300);
    host.Set(tag::Brightness, -3);
    for (const bool isLight : {false, true}) {
        const std::string path = TempFolder() + (isLight ? "\\light.png" : "\\dark.png");
        sim::DrawSheet(path, width, lines, [isLight](cairo_t* page) {
            // Ink of 95 out of 255, as cairo wants light from 0 to 1.
            cairo_set_source_rgb(page, 1 - ground / 255.0, 1 - ground / 255.0, 1 - ground / 255.0);
            cairo_paint(page);
            // The flag serves as the colour: 0 is black writing, 1 is white.
            cairo_set_source_rgb(page, isLight, isLight, isLight);
            cairo_set_font_size(page, 50);
            cairo_move_to(page, 100, 400);
            cairo_show_text(page, "The bold fellow held the old ladder");
        });
        EXPECT_NEAR(Scan(LinuxPath(path)).at(0).data[100 * width + 900], isLight ? ground : ground - 64, 3);
    }
}

TEST_F(PloverPages, DirtGoesAndTextStandsUpright) {
    host.Set(tag::XResolution, 300);  // that of such files
    SetBits(1);
    const std::string paper = DrawDirtyPage();
    // Scans anew at each call, so it sees the settings of that moment. Counts the black dots from
    // `top` and `left` up to, but without, `end` and `right`.
    const auto countInk = [&](int top, int end, int left, int right) {
        const auto page = Scan(paper).at(0);
        const std::size_t rowBytes = (static_cast<std::size_t>(page.tags.at(tag::ImageWidth)) + 7) / 8;
        int ink = 0;
        for (int y = top; y < end; ++y)
            for (int x = left; x < right; ++x)
                ink +=
                    page.data.at(static_cast<std::size_t>(y) * rowBytes + static_cast<std::size_t>(x / 8)) >>
                        (7 - x % 8) &
                    1;
        return ink;
    };
    // This strip holds all 50 specks and nothing else that is drawn.
    const auto countDust = [&] { return countInk(0, 16, 0, 1200); };
    // The hole reaches from about 55 to 125 across and from 375 to 445 down, so this box holds all
    // of it.
    const auto countHole = [&] { return countInk(370, 450, 50, 130); };
    EXPECT_EQ(countDust(), 50);
    host.Set(setting::Specks, 1);
    EXPECT_EQ(countDust(), 0);
    // Removing specks must leave the hole, which has nearly 4000 dots.
    EXPECT_GT(countHole(), 1000);
    host.Set(setting::Holes, 1);
    EXPECT_EQ(countHole(), 0);
    host.Set(setting::Direction, 1);
    const auto page = Scan(paper).at(0);
    // The tag of RecognizedAngle; 3 is expected for a page whose text is upside down.
    EXPECT_EQ(page.tags.at(1841), 3);
    host.Set(setting::Direction, 0);
    // The same paper without the setting must look different, which shows that the page was turned
    // and not merely tagged.
    EXPECT_TRUE(page.data != Scan(paper).at(0).data);
}

TEST_F(PloverPages, AnyMixtureOfSettingsWorks) {
    // A value listed twice is drawn more often: sides are joined in about one mixture of three.
    const struct {
        int id;
        std::vector<int> values;
    } choices[] = {
        {setting::AutoSize, {0, 1}},
        {setting::Deskew, {0, 1}},
        {setting::SpreadSize, {0, 0, 1}},
        {setting::Direction, {0, 1}},
        {setting::Dust, {0, 1}},
        {setting::Specks, {0, 1}},
        {setting::Holes, {0, 1}},
        {setting::ThinLines, {0, 1}},
        {setting::TextEnhanced, {0, 1}},
        {setting::TextBrightness, {1, 128, 255}},
        {setting::Asc, {0, 1}},
        {setting::AscBrightness, {1, 128, 255}},
        {setting::Margin, {0, 1}},
        {setting::Millimetres, {0, 10}},
        {tag::Brightness, {-3, 1, 255}},
        {tag::Contrast, {1, 4, 7}},
        {tag::XResolution, {100, 240, 300}},
    };
    // A fixed seed, and a generator whose numbers the C++ standard lays down, give the same
    // mixtures in each run, so a failure can be repeated.
    std::mt19937 random(7);
    const auto pick = [&](const auto& values) { return values[random() % std::size(values)]; };
    for (int mixture = 0; mixture < 25; ++mixture) {
        std::string settings;
        for (const auto& [id, values] : choices) {
            const int value = pick(values);
            host.Set(id, value);
            settings += std::to_string(id) + "=" + std::to_string(value) + " ";
        }
        // Names the drawn settings when a check below fails.
        SCOPED_TRACE(settings);
        host.Set(tag::ScanType, pick(std::array{frontOnly, bothSides}));
        SetBits(pick(std::array{1, 8, 24}));
        const auto pages = Scan(pick(std::array{"cheque", "askew", "photo", "blank"}));
        // None of the choices skips blank pages, so even blank paper has to give one.
        ASSERT_FALSE(pages.empty());
        for (const DeliveredPage& page : pages) {
            const int bits = page.tags.at(tag::BitsPerSample) * page.tags.at(tag::SamplesPerPixel);
            // What holds in any mixture: the data is as long as the tags say, with rows rounded up
            // to a byte. 1236 dots take 155 bytes in one bit and 3708 in colour.
            const auto rowBytes = static_cast<std::size_t>((page.tags.at(tag::ImageWidth) * bits + 7) / 8);
            ASSERT_EQ(page.data.size(), rowBytes * static_cast<std::size_t>(page.tags.at(tag::ImageLength)));
        }
    }
}

TEST_F(PloverPages, StepsCanBeLookedAt) {
    // This has to be the very key from which the stage reads its numbers, or no picture is made.
    const std::string key = [&] {
        char section[128] = "plover-";
        // The scanner's name goes behind the 7 characters of "plover-", so the room left is 7 less
        // than the array.
        host.driver.Send(message::GetText, TagParameter(tag::ScannerId, sizeof(section) - 7), section + 7);
        return std::string("Software\\Brisca Electronics Inc.\\") + section + "\\General";
    }();
    // Any number but 0 switches a picture on, and it is the number that the next file gets.
    ASSERT_TRUE(WriteRegistryNumber(HKEY_CURRENT_USER, key.c_str(), "BinDebug", 5));
    ASSERT_TRUE(WriteRegistryNumber(HKEY_CURRENT_USER, key.c_str(), "GammaDebug", 1));
    host.Set(tag::Contrast, 7);
    SetBits(1);
    const auto pages = Scan("cheque");
    // One page was scanned, so the number has moved on by one.
    EXPECT_EQ(ReadRegistryNumber(HKEY_CURRENT_USER, key.c_str(), "BinDebug"), 6u);
    char folder[MAX_PATH];
    GetTempPath(sizeof(folder), folder);
    EXPECT_EQ(std::filesystem::file_size(LinuxPath(std::string(folder) + "GammaData.dat")), 256u);
    // GetTempPath ends its folder with a backslash, so the name follows directly.
    const auto file = ReadWholeFile(folder + std::string("BinDebug005.bmp"));
    ASSERT_TRUE(file);
    const auto picture = ReadDib({reinterpret_cast<const std::uint8_t*>(file->data()), file->size()});
    ASSERT_TRUE(picture);
    // No later step turns or cuts the page here, so the picture is already as wide as what the
    // application gets.
    EXPECT_EQ(picture->width, pages.at(0).tags.at(tag::ImageWidth));
}

TEST_F(PloverPages, AWrongLibraryEndsTheScanWithItsName) {
    constexpr char key[] = "SOFTWARE\\Brisca Electronics Inc.\\Shared Files";
    const std::string modules = std::getenv("SCANNING_MODULES");
    // The first folder of a list parted by colons; without a colon, find gives npos and substr
    // takes it all. The variable must be set, as a string can't be made from a null pointer.
    const std::string other = modules.substr(0, modules.find(':')) + "/rmslant.dll";
    // The file exists and is a library, but not the one asked for, so the scan fails over its
    // functions rather than over a file that isn't found.
    ASSERT_TRUE(WriteRegistryText(HKEY_LOCAL_MACHINE, key, "quorlip.dll", other));
    // Not through Scan, which expects the paper to run out as the end.
    scanner->PutPaper("cheque");
    EXPECT_TRUE(host.ScanAll().empty());
    EXPECT_EQ(host.end, error::MakerFunctionMissing);
    ASSERT_FALSE(user.messages().empty());
    EXPECT_THAT(user.messages()[0].text, testing::StartsWith("Illegal library : quorlip.dll("));
    WriteRegistryText(HKEY_LOCAL_MACHINE, key, "quorlip.dll", "");
    // The same driver must scan again once the entry no longer leads to the wrong library.
    EXPECT_EQ(Scan("cheque").size(), 1u);
}

// "None": the driver's own drawn pages take the same steps.
TEST(PloverWithoutScanner, PagesTakeAllSteps) {
    WritePrivateProfileString("plover", "Model", "Brisca VM-46", "setscan.ini");
    WritePrivateProfileString("plover", "Connection", "None", "setscan.ini");
    // Opened after the model and connection are written, with no simulated scanner behind it.
    DriverHost host("plover");
    ASSERT_EQ(host.result, 0) << host.ErrorText(host.result);
    for (const int id : {setting::AutoSize, setting::Deskew, setting::Dust, setting::Specks, setting::Holes,
                         setting::ThinLines, setting::TextEnhanced, setting::Direction})
        host.Set(id, 1);
    constexpr int imprint = 1411, imprinted = 5086;
    host.Set(imprint, "No. <C>");
    host.Set(tag::Contrast, 6);
    host.Set(tag::Brightness, -3);
    for (const int bits : {1, 8, 24}) {
        host.Set(tag::SamplesPerPixel, bits == 24 ? 3 : 1);
        host.Set(tag::BitsPerSample, std::min(bits, 8));
        testclock::Advance(1000);
        const auto pages = host.ScanAll();
        EXPECT_EQ(host.end, error::NoPage) << host.ErrorText(host.end);
        // Each scan without a scanner gives three drawn pages, in all depths.
        ASSERT_EQ(pages.size(), 3u) << bits;
        // A fixed text is expected here, not the one set above.
        EXPECT_EQ(pages[2].texts.at(imprinted), "Endorser string");
        EXPECT_EQ(pages[2].tags.at(tag::FedSheets), host.Get(tag::FedSheets));
    }
    // Keys held during a scan play trouble: Alt a paper jam, Shift an empty feeder. Neither gives
    // a page.
    for (const auto& [key, trouble] : {std::pair(VK_MENU, error::PaperJam), {VK_SHIFT, error::NoPage}}) {
        testclock::Advance(1000);
        // The key counts as held while this object lives, so it has to stand before the scan.
        const HoldKey held(key);
        EXPECT_TRUE(host.ScanAll().empty());
        EXPECT_EQ(host.end, trouble);
    }
    // A margin belongs to pages that are cut out. With both of these off it must not change the
    // size.
    for (const int id : {setting::AutoSize, setting::Deskew}) host.Set(id, 0);
    constexpr int hasMargin = 5316, margin = 5317;
    host.Set(hasMargin, 1);
    host.Set(margin, 5);
    testclock::Advance(1000);
    // Asked before the scan: what the driver promises has to be what the page then has.
    const LONG width = host.Get(tag::ImageWidth), lines = host.Get(tag::ImageLength);
    DeliveredPage page;
    ASSERT_TRUE(host.Scan(page));
    EXPECT_EQ(page.tags[tag::ImageWidth], width);
    EXPECT_EQ(page.tags[tag::ImageLength], lines);
}

}  // namespace
