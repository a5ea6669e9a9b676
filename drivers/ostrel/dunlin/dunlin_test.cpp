// Scans from simulated production scanners, as applications do.
#include <gmock/gmock.h>

#include <algorithm>
#include <filesystem>
#include <thread>

#include "drivers/ostrel/testing/scans.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/sync.h"
#include "sim/profiles/ostrel.h"
#include "sim/simulator.h"
#include "sim/testing/decode_jpeg.h"

namespace {

using sim::ImageKind;
using sim::SheetSide;
using sim::Trouble;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

constexpr int resolution = 200;
constexpr const char* models[] = {"s195", "s175", "s115", "s943"};

// The simulated scanners are made once and shared by all tests here. Whoever unplugs one or
// changes its entry in scanners.ini has to put that back at the end, or later tests meet a
// different scanner.
class Dunlin : public OstrelScans<sim::OstrelScanner> {
  protected:
    static void SetUpTestSuite() {
        int target = 0;
        // The scanners get SCSI 0-0, 0-1 and so on in the order of the list. The test of the
        // operator's log expects s195 on SCSI 0-0, so that model has to stay first.
        for (const char* model : models)
            sim::AddScanner(model, {{"Profile", "ostrel"},
                                    {"Product", model},
                                    {"Connection", "SCSI 0-" + std::to_string(target++)}});
        // It stays unplugged so that no test but the one for USB meets it.
        sim::AddScanner("Under the desk", {{"Profile", "ostrel"}, {"Connection", "Still Image"}})->Unplug();
    }

    // Opens the driver afresh on one model. The old host goes before the scanner is switched off
    // and on, and setscan.ini is written before the new one starts, as model and connection come
    // from there. A failed ASSERT leaves only this function, not the test that called it.
    void Start(const char* model, const std::string& paper = "letter") {
        host.reset();
        scanner = std::static_pointer_cast<sim::OstrelScanner>(sim::FindScanner(model));
        const std::string connection = ReadIniText(model, "Connection", "", "scanners.ini");
        WritePrivateProfileString("dunlin", "Model", (std::string("Ostrel ") + model).c_str(), "setscan.ini");
        WritePrivateProfileString("dunlin", "Connection", connection.c_str(), "setscan.ini");
        scanner->PowerCycle();
        printedBefore = scanner->Printed().size();
        PutPaper(paper);
        host.emplace("dunlin");
        ASSERT_EQ(ErrorNumber(host->result), 0) << host->ErrorText(host->result);
        host->Set(tag::XResolution, resolution);
    }
    // In black and white by a threshold, of one letter.
    DeliveredPage ScanLetter(ImageKind kind, const std::string& paper = "letter") {
        PutPaper(paper);
        SetMode(kind);
        auto pages = host->ScanAll();
        EXPECT_THAT(pages, SizeIs(1)) << host->ErrorText(host->end);
        // Without a page the caller gets an empty one. Its tags.at() then throws, where pages[0]
        // would have read past the end.
        return pages.empty() ? DeliveredPage{} : std::move(pages[0]);
    }

    // What a camera over the middle of the scanner's path would see, as wide as the page.
    static Bytes Photograph(const char* paper, SheetSide side, ImageKind kind, const DeliveredPage& page,
                            int dotsPerInch = resolution) {
        // Dots become the simulator's units. The multiplication has to come first: 1728 / 200
        // alone would already be cut down to 8.
        const int width = page.tags.at(tag::ImageWidth) * sim::unitsPerInch / dotsPerInch;
        return AsDelivered(sim::Photograph(paper, side,
                                           {.xResolution = dotsPerInch,
                                            .yResolution = dotsPerInch,
                                            .width = width,
                                            .kind = kind,
                                            .backing = 0}));
    }
};

TEST_F(Dunlin, DeliversWhatACameraSees) {
    const std::pair<int, std::vector<SheetSide>> sources[] = {
        {scan_type::Feeder, {SheetSide::Front}},
        {scan_type::BackOnly, {SheetSide::Back}},
        {scan_type::Duplex, {SheetSide::Front, SheetSide::Back}}};
    for (const char* model : models) {
        Start(model);
        for (const auto& [scanType, sides] : sources) {
            for (const ImageKind kind : {ImageKind::Lineart, ImageKind::Grey, ImageKind::Colour}) {
                // This model sees no colour.
                if (kind == ImageKind::Colour && model == std::string("s943")) continue;
                SCOPED_TRACE(testing::Message()
                             << model << ", scan type " << scanType << ", image " << static_cast<int>(kind));
                PutPaper("letter, form");
                host->Set(tag::ScanType, scanType);
                SetMode(kind);
                const auto pages = host->ScanAll();
                ASSERT_THAT(pages, SizeIs(2 * sides.size())) << host->ErrorText(host->end);
                for (std::size_t i = 0; i < pages.size(); ++i) {
                    // The first sheet is the letter and the second the form, each with its sides
                    // in order. For both sides, pages 0 and 1 are front and back of the letter, 2
                    // and 3 those of the form.
                    const Bytes expected = Photograph(i < sides.size() ? "letter" : "form",
                                                      sides[i % sides.size()], kind, pages[i]);
                    // Colours come as brightness and two differences, which costs a little.
                    EXPECT_LE(Difference(pages[i].data, expected), kind == ImageKind::Colour ? 3 : 0) << i;
                }
            }
        }
    }
}

// Each camera with a resolution and a kind of image of its own, the colour picture of a side first.
TEST_F(Dunlin, GivesFourPicturesOfEachSheet) {
    constexpr int fine = 300;
    Start("s195", "letter, form");
    host->Set(tag::ScanType, scan_type::Duplex);
    host->Set(tag::WindowCountFront, 2);
    host->Set(tag::WindowCountBack, 2);
    // What is set after a window belongs to that window, so each turn chooses the window first and
    // then gives it a kind of image and a resolution.
    for (const int window : {1, -1, 2, -2}) {
        host->Set(tag::Window, window);
        SetMode(std::abs(window) == 1 ? ImageKind::Colour : ImageKind::Lineart);
        host->Set(tag::XResolution, std::abs(window) == 1 ? resolution : fine);
    }
    host->Set(tag::Window, 0);
    const auto pages = host->ScanAll();
    ASSERT_THAT(pages, SizeIs(8)) << host->ErrorText(host->end);
    for (std::size_t i = 0; i < pages.size(); ++i) {
        // Each sheet gives front in colour, front in black and white, then the same for the back.
        // As the first window is in colour, CameraOf makes 3 of window 1 and 1 of window 2, and 4
        // and 2 of those behind. So i % 4 < 2 is the front, and the first four pages are the
        // letter.
        const bool isColour = i % 2 == 0;
        SCOPED_TRACE(i);
        EXPECT_EQ(pages[i].tags.at(tag::BitsPerSample), isColour ? 8 : 1);
        const Bytes expected = Photograph(
            i < 4 ? "letter" : "form", i % 4 < 2 ? SheetSide::Front : SheetSide::Back,
            isColour ? ImageKind::Colour : ImageKind::Lineart, pages[i], isColour ? resolution : fine);
        EXPECT_LE(Difference(pages[i].data, expected), isColour ? 3 : 0);
    }
}

// The scanner knows whole groups of dots only: what the user wants is inside.
TEST_F(Dunlin, SettingsTellHowLargeThePageWillBe) {
    using namespace compression;
    // Across the feeder sizes go up to a multiple of 32: 1275 to 1280, 1700 to 1728. With the
    // right edge first the length lies across, so 2200 becomes 2208 and 1100 becomes 1120. The
    // other direction goes up to a multiple of 8 where it must, 1650 to 1656 and 1700 to 1704,
    // while Group 4 keeps its 1700.
    enum FirstEdge { Top = 1, Right = 2 };
    Start("s195");
    const struct {
        ImageKind kind;
        int dotsPerInch, compression, firstEdge, width, length;
    } cases[] = {
        {ImageKind::Colour, 150, None, Top, 1280, 1656},
        {ImageKind::Lineart, 200, None, Top, 1728, 2200},
        {ImageKind::Lineart, 200, None, Right, 1704, 2208},
        {ImageKind::Lineart, 200, Group4, Right, 1700, 2208},
        {ImageKind::Grey, 100, None, Right, 856, 1120},
    };
    for (const auto& [kind, dotsPerInch, compression, firstEdge, width, length] : cases) {
        SCOPED_TRACE(testing::Message() << dotsPerInch << " dpi, edge " << firstEdge);
        SetMode(kind);
        host->Set(tag::XResolution, dotsPerInch);
        host->Set(tag::Compression, compression);
        host->Set(tag::ScanOrientation, firstEdge);
        // Asked before the scan and compared again after it: applications reserve room by these
        // numbers, so both have to agree.
        EXPECT_EQ(host->Get(tag::ImageWidth), width);
        EXPECT_EQ(host->Get(tag::ImageLength), length);
        const DeliveredPage page = ScanLetter(kind);
        EXPECT_EQ(page.tags.at(tag::ImageWidth), width);
        EXPECT_EQ(page.tags.at(tag::ImageLength), length);
    }
}

// ---- What the scanner makes of a sheet

TEST_F(Dunlin, CutsPagesOutAndStraightensThem) {
    Start("s195");
    host->Set(setting::DetectPageSize, 1);
    const DeliveredPage page = ScanLetter(ImageKind::Lineart, "askew");
    EXPECT_EQ(page.tags.at(setting::SkewDetected), 1);
    // The sheet is a cheque that lies askew. Cut out and straightened, it has to match the picture
    // of a straight cheque bit for bit.
    EXPECT_TRUE(page.data == sim::Photograph("cheque", SheetSide::Front,
                                             {.xResolution = resolution, .yResolution = resolution})
                                 .data);
    host->Set(setting::Deskew, 0);
    const DeliveredPage crooked = ScanLetter(ImageKind::Lineart, "askew");
    EXPECT_EQ(crooked.tags.at(setting::SkewDetected), 0);
    // A crooked sheet needs a taller box around it than a straight one.
    EXPECT_GT(crooked.tags.at(tag::ImageLength), page.tags.at(tag::ImageLength));
}

// What lines are filled up with is no part of the page: black rims would end before it.
TEST_F(Dunlin, FiltersSeeThePageAlone) {
    const HMODULE processing = LoadLibrary("processing.dll");
    ASSERT_GE(FindExport<HRESULT()>(processing, "DllRegisterServer")(), 0);
    Start("s195");
    host->Set(setting::DetectPageSize, 1);
    // Without a filter the 1700 dots are filled up to 1704, which is 213 whole bytes.
    EXPECT_EQ(ScanLetter(ImageKind::Lineart).tags.at(tag::ImageWidth), 1704);
    host->Set(tag::FilterParameters, std::string(100, '-').c_str());
    host->Set(tag::FilterEnabled, 1);
    for (const auto& [kind, bitsPerPixel] : {std::pair(ImageKind::Lineart, 1), {ImageKind::Colour, 24}}) {
        const DeliveredPage page = ScanLetter(kind);
        EXPECT_EQ(page.tags.at(tag::ImageWidth), 1700);
        // Lines end at a whole byte: 1700 dots of one bit take 213 bytes and 1700 of 24 bits take
        // 5100, each times 2200 lines.
        EXPECT_EQ(page.data.size(), (1700u * bitsPerPixel + 7) / 8 * 2200);
    }
    // The filter would otherwise stay registered for the tests that follow.
    FindExport<HRESULT()>(processing, "DllUnregisterServer")();
}

TEST_F(Dunlin, EverySettingChangesThePage) {
    Start("s195");
    // Each row changes one setting and then returns it to its usual value. That has to be the
    // driver's own default, or the rows below would start from another page than they seem to.
    const struct {
        ImageKind kind;
        int setting;
        LONG value, usual;
        const char* paper = "form";
    } settings[] = {
        {ImageKind::Lineart, setting::Adaptive, 1, 0},
        {ImageKind::Lineart, tag::Brightness, -3, 128},
        {ImageKind::Lineart, tag::Brightness, 40, 128},
        {ImageKind::Lineart, setting::Halftones, 1, 0},
        {ImageKind::Lineart, setting::Polarity, 1, 0},
        {ImageKind::Lineart, setting::Noise, 2, 0},
        {ImageKind::Lineart, setting::Dropout, 3, 0},
        {ImageKind::Colour, setting::YOverscan, 300, 0},
        {ImageKind::Colour, setting::DetectPageSize, 1, 0},
        {ImageKind::Colour, setting::CroppingType, 0, 1, "cheque"},
        {ImageKind::Colour, tag::XPosition, 320, 0},
        {ImageKind::Colour, tag::YPosition, 320, 0},
        {ImageKind::Colour, tag::ImageWidth, 640, 1728},
        {ImageKind::Colour, tag::ImageLength, 640, 2200},
        {ImageKind::Colour, tag::ScanOrientation, 3, 1},
    };
    for (const auto& [kind, setting, value, usual, paper] : settings) {
        SCOPED_TRACE(testing::Message() << setting << " = " << value);
        // Scanned anew for each row, as kind and paper change from row to row.
        const DeliveredPage before = ScanLetter(kind, paper);
        host->Set(setting, value);
        PutPaper(paper);
        // Not by ScanLetter, so that no SetMode comes between the changed setting and the scan.
        const auto pages = host->ScanAll();
        ASSERT_THAT(pages, SizeIs(1)) << host->ErrorText(host->end);
        EXPECT_FALSE(pages[0].data == before.data);
        host->Set(setting, usual);
    }
    for (const char* dither : {"Error Diffusion", "64-level 45 degree clustered dot screen",
                               "64-level dispersed dot screen", "64-level Bayer dither"}) {
        // A photo has the shades between black and white in which a dither shows.
        const DeliveredPage before = ScanLetter(ImageKind::Lineart, "photo");
        host->Set(tag::Dither, dither);
        PutPaper("photo");
        const auto pages = host->ScanAll();
        ASSERT_THAT(pages, SizeIs(1)) << host->ErrorText(host->end);
        EXPECT_FALSE(pages[0].data == before.data) << dither;
        host->Set(tag::Dither, "None");
    }
}

TEST_F(Dunlin, CompressesAsWanted) {
    Start("s195");
    // It holds the size of the page before, so each step in quality has to give a larger file than
    // the last one.
    std::size_t smallest = 0;
    for (const int quality : {-2, -1, 0, 1, 3}) {  // from draft to superior
        host->Set(tag::Compression, compression::Jpeg);
        host->Set(setting::JpegQuality, quality);
        const DeliveredPage page = ScanLetter(ImageKind::Colour, "photo");
        EXPECT_EQ(DecodeJpeg(page.data).width, page.tags.at(tag::ImageWidth));
        EXPECT_GT(page.data.size(), smallest);
        smallest = page.data.size();
    }
    SetMode(ImageKind::Lineart);
    host->Set(tag::Compression, compression::Group4);
    const DeliveredPage page = ScanLetter(ImageKind::Lineart);
    EXPECT_EQ(page.tags.at(tag::Compression), compression::Group4);
    // Uncompressed, 1728 dots by 2200 lines would take 216 * 2200 = 475,200 bytes.
    EXPECT_LT(page.data.size(), 100'000u);
}

TEST_F(Dunlin, UnderstandsAnyMixtureOfSettings) {
    Start("s115");
    // The seed is fixed, so each run draws the same settings and the number of a failed round is
    // enough to find it again. One more draw anywhere changes all that come after it.
    std::mt19937 random(11);
    const auto any = [&](const std::vector<LONG>& values) { return values[random() % values.size()]; };
    for (int round = 0; round < 40; ++round) {
        SCOPED_TRACE(round);
        // Each round starts from the defaults, so a failure depends on the settings of its own
        // round and not on those before.
        host->driver.Send(message::ResetTags);
        host->Set(tag::ScanType, any({scan_type::Feeder, scan_type::Duplex, scan_type::BackOnly}));
        host->Set(tag::WindowCountFront, any({1, 2}));
        host->Set(tag::WindowCountBack, any({1, 2}));
        for (const int window : {1, -1, 2, -2}) {
            host->Set(tag::Window, window);
            SetMode(static_cast<ImageKind>(any({0, 2, 3})));
            const std::pair<int, std::vector<LONG>> choices[] = {
                {tag::XResolution, {100, 150, 200, 240, 300, 400}},
                {setting::DetectPageSize, {0, 1}},
                {setting::Aggressive, {0, 1}},
                {setting::CroppingType, {0, 1}},
                {setting::YOverscan, {0, 450}},
                {tag::Compression, {1, 3, 4, 6}},
                {tag::Brightness, {-3, 128, 200}},
                {tag::Contrast, {1, 50, 100}},
                {setting::Adaptive, {0, 1}},
                {setting::Noise, {0, 1, 2}},
                {setting::Dropout, {0, 1, 3}},
                {tag::ScanOrientation, {1, 2, 3, 4}},
                {tag::XPosition, {0, 500}},
                {tag::ImageLength, {100, 9000}},
            };
            for (const auto& [setting, values] : choices) host->Set(setting, any(values));
            if (random() % 3 == 0) host->Set(tag::Dither, "64-level Bayer dither");
        }
        host->Set(tag::Window, 0);
        host->Set(setting::Thickness, any({0, 3}));
        host->Set(setting::LengthCheck, any({0, 1, 2}));
        // Double feeds are only reported here. Another action could end the scan early, and the
        // round would fail for a reason that has nothing to do with the mixture.
        host->Set(setting::DoubleFeedAction, 0);
        host->Set(setting::Patches, any({0, 2}));
        host->Set(setting::PatchEffect, any({0, 1, 2}));
        host->Set(setting::ColourPages, any({0, -1, -3}));
        PutPaper("letter, cheque");
        // Two sheets give at least one picture each. How many more there are depends on the sides
        // and windows drawn, so only the lower limit is checked.
        EXPECT_GE(host->ScanAll().size(), 2u) << host->ErrorText(host->end);
        EXPECT_EQ(host->end, error::NoPage) << host->ErrorText(host->end);
        // The simulator notes commands that it finds wrong. With ASSERT the test stops at the
        // first round that has one, before later rounds add to the list.
        ASSERT_THAT(scanner->Complaints(), IsEmpty());
    }
}

// ---- Sheets that say what to do

TEST_F(Dunlin, PatchSheetsSwitchBetweenTheCameras) {
    MakeHaste();
    constexpr int obeyed = 2, bothSides = 1;
    Start("s195");
    host->Set(tag::ScanType, scan_type::Duplex);
    SetMode(ImageKind::Grey);
    host->Set(setting::Patches, obeyed);
    host->Set(setting::PatchEffect, bothSides);
    for (const int ahead : {0, 1}) {
        host->Set(tag::ScanAhead, ahead);
        PutPaper("letter, patch:4, letter, letter, patch:4, letter");
        std::vector<LONG> bits;
        for (const DeliveredPage& page : host->ScanAll()) bits.push_back(page.tags.at(tag::BitsPerSample));
        // Both sides of a sheet follow each other, and patch sheets give no page. The first letter
        // is grey, 8 and 8; the patch switches to black and white for two letters, four times 1;
        // the second patch switches back.
        EXPECT_THAT(bits, ElementsAre(8, 8, 1, 1, 1, 1, 8, 8)) << host->ErrorText(host->end);
    }
    host->Set(tag::ScanAhead, 0);
    // The first stack ends with the cameras switched. The second has to begin in grey all the
    // same, which is why SendConfiguration sends a new stack's configuration first without
    // TogglePatch and then with it.
    for (const char* stack : {"letter, patch:4, letter", "letter"}) {  // each begins anew
        PutPaper(stack);
        const auto pages = host->ScanAll();
        ASSERT_GE(pages.size(), 2u) << host->ErrorText(host->end);
        EXPECT_EQ(pages[0].tags.at(tag::BitsPerSample), 8) << stack;
    }
}

TEST_F(Dunlin, ColourPagesComeInColourAndTheOthersInBlackAndWhite) {
    constexpr int medium = -2;
    Start("s195", "photo, blank");
    host->Set(tag::ScanType, scan_type::Duplex);
    SetMode(ImageKind::Colour);
    host->Set(setting::ColourPages, medium);
    std::vector<LONG> samples;
    for (const DeliveredPage& page : host->ScanAll()) samples.push_back(page.tags.at(tag::SamplesPerPixel));
    // The choice is made for each side and not for the whole sheet: the photo's front has three
    // samples, its empty back only one, and so have both sides of the blank sheet.
    EXPECT_THAT(samples, ElementsAre(3, 1, 1, 1)) << host->ErrorText(host->end);
}

TEST_F(Dunlin, OnlyScansTellWhatWasFound) {
    constexpr int patchCode = 1691, patchType = 1692;
    Start("s195");
    host->Set(setting::Patches, 2);
    host->Set(patchCode, 1);
    host->Set(patchType, 25);
    host->Set(setting::DoubleFeed, 1);
    // These tell what a scan has found. What an application writes into them doesn't stay, and
    // before a scan they read 0.
    EXPECT_EQ(host->Get(patchType), 0);
    EXPECT_EQ(host->Get(setting::DoubleFeed), 0);
}

TEST_F(Dunlin, PrintsOnEachSheetAndCountsOn) {
    constexpr int leadingZeros = 5697, noZeros = 2;
    Start("s195");
    ExpectImprintsCountOn();
    host->Set(setting::ImprintText, "# %Y");  // the text before had zeros of its own
    host->Set(leadingZeros, noZeros);
    EXPECT_EQ(host->Get(leadingZeros), noZeros);

    host->Set(setting::ImprintText, "No %01S");
    // %01S prints at least one digit, so 9 is followed by 10 without zeros in front. The counter
    // has nine digits, and after 999,999,999 it begins again at 0.
    for (const auto& [first, last] : {std::pair(9, "No 10"), {999'999'999, "No 0"}}) {
        host->Set(setting::FirstNumber, first);
        PutPaper("letter*2");
        EXPECT_THAT(host->ScanAll(), SizeIs(2)) << host->ErrorText(host->end);
        EXPECT_EQ(Printed().back(), last);
    }

    // With its spaces and the full stop this line has 44 characters.
    ExpectCantPrint("This line has more than forty letters in it.",
                    "exceeds maximum length of 40 characters");
    ExpectCantPrint("Case %Q", "Imprinter string is invalid.");
}

TEST_F(Dunlin, AControlSheetAtTheEndKeepsItsNumber) {
    MakeHaste();
    constexpr int obeyed = 2, bothSides = 1;
    Start("s195");
    host->Set(setting::Patches, obeyed);
    host->Set(setting::PatchEffect, bothSides);
    host->Set(setting::ImprintText, "No %S");
    for (const char* stack : {"letter, patch:4", "letter"}) {
        PutPaper(stack);
        EXPECT_THAT(host->ScanAll(), SizeIs(1)) << host->ErrorText(host->end);
    }
    const auto printed = Printed();
    // Three sheets went through the printer though only two pages came: the first letter, the
    // patch sheet behind it and the letter of the next stack. The patch sheet uses up a number, so
    // the letter after it mustn't get the same one.
    ASSERT_THAT(printed, SizeIs(3));
    EXPECT_NE(printed[1], printed[2]);
}

TEST_F(Dunlin, WhoKeepsTheImprintersNumbersHimselfLeavesNoneOut) {
    constexpr int lastPage = 1763;
    Start("s195");
    // Asks the driver for the number it will print next. The answer comes as text into the buffer,
    // whose size goes along with the message.
    const auto nextNumber = [&] {
        char text[20] = "";
        host->driver.Send(message::GetCounters, sizeof text, reinterpret_cast<LPARAM>(text));
        return std::string(text);
    };
    host->Set(setting::ImprintText, "No %01S");
    host->Set(setting::FirstNumber, 41);
    EXPECT_EQ(nextNumber(), "41");
    PutPaper("letter*3");
    EXPECT_THAT(host->ScanAll(), SizeIs(3)) << host->ErrorText(host->end);
    // Three sheets from 41 on are 41, 42 and 43, so the next number is 44.
    EXPECT_EQ(Printed().back(), "No 43");
    EXPECT_EQ(host->Get(lastPage), 43);
    EXPECT_EQ(nextNumber(), "44");

    // Without a text nothing is printed, and two more sheets mustn't move the counter.
    host->Set(setting::ImprintText, "");
    PutPaper("letter*2");
    EXPECT_THAT(host->ScanAll(), SizeIs(2)) << host->ErrorText(host->end);
    EXPECT_EQ(nextNumber(), "44") << "Nothing was printed.";
    host->driver.Send(message::SetCounters, 0, reinterpret_cast<LPARAM>("100"));
    EXPECT_EQ(nextNumber(), "100");
}

// ---- Trouble

TEST_F(Dunlin, FaultsAreToldAndTheNextBatchWorks) {
    MakeHaste();
    Start("s195");
    ExpectTroubleIsTold();
}

TEST_F(Dunlin, SensorsLookWhereTheyAreOn) {
    enum { Right = 1, Left = 4 };
    Start("s195");
    host->Set(setting::Thickness, 2);
    host->Set(setting::DoubleFeedAction, 0);  // only tell
    // The same double feed is put under one sensor and then under another. Each time only the
    // first sheet may be marked; the second one shows that the mark doesn't stay.
    for (const int place : {Right, Left}) {
        scanner->OverlapUnder(place);
        scanner->FailPage(1, Trouble::DoubleFeed);
        PutPaper("letter*2");
        const auto pages = host->ScanAll();
        ASSERT_THAT(pages, SizeIs(2)) << host->ErrorText(host->end);
        EXPECT_EQ(pages[0].tags.at(setting::DoubleFeed), 1);
        EXPECT_EQ(pages[1].tags.at(setting::DoubleFeed), 0);
    }
}

TEST_F(Dunlin, ADoubleFeedThatStopsTheFeederIsToldUnlessSheetsGoOn) {
    MakeHaste();
    constexpr int stopsFeeder = 3;
    Start("s195");
    host->Set(setting::Thickness, 2);
    host->Set(setting::DoubleFeedAction, stopsFeeder);
    host->Set(tag::ScanAhead, 1);
    for (const bool goesOn : {false, true}) {
        scanner->FailPage(2, Trouble::DoubleFeed);
        PutPaper("letter*4");
        // Somebody at the scanner: waits until two of the four sheets are gone, so that the double
        // feed has happened, and then presses Start or walks away. The limit of a minute lets the
        // thread end even if the sheets never move, so that join() returns.
        std::thread somebody([&] {
            for (const Deadline limit(60'000); scanner->SheetsLeft() > 2 && !limit.Passed();) Sleep(100);
            if (goesOn) scanner->PressStart();
        });
        EXPECT_THAT(host->ScanAll(), SizeIs(goesOn ? 4 : 2));
        // Nobody pressed Start: the scan ends after the second sheet and tells the double feed.
        // With Start it goes on to the empty feeder as if nothing had been wrong.
        EXPECT_EQ(host->end, goesOn ? error::NoPage : -4765) << host->ErrorText(host->end);
        somebody.join();
    }
}

TEST_F(Dunlin, AFoldedCornerIsToldAndSheetsWaitWhereItIsLookedFor) {
    MakeHaste();
    constexpr int detects = 5787, action = 5788;
    enum { Off, StopsFeeder, EndsJob };
    // It has to be there before Start, because the driver asks for it only while it opens, and it
    // looks for folded corners only before a white background.
    WritePrivateProfileString("s175", "WhiteBackground", "1", "scanners.ini");
    Start("s175");
    host->Set(tag::XResolution, 100);
    for (const int answer : {Off, StopsFeeder, EndsJob}) {
        for (const bool scansAhead : {false, true}) {
            SCOPED_TRACE(testing::Message() << "action " << answer << ", ahead " << scansAhead);
            host->Set(tag::ScanAhead, scansAhead);
            host->Set(detects, answer != Off);
            if (answer != Off) host->Set(action, answer);
            PutPaper("letter*4");
            scanner->FoldCorner(2);
            // By the answer: ignored, all four come. If the feeder stops, the folded second sheet
            // is still delivered and then told. If the job ends, only the first one is. In both of
            // the last cases two sheets wait for the next scan.
            const std::size_t pages[] = {4, 2, 1};  // whose job ends there, scans that sheet again
            EXPECT_THAT(host->ScanAll(), SizeIs(pages[answer]));
            EXPECT_THAT(host->ErrorText(host->end), HasSubstr(answer == Off ? "No page" : "folded corner"));
            EXPECT_THAT(host->ScanAll(), SizeIs(answer == Off ? 0 : 2));  // the others
        }
    }
    // Back to the black background that the other tests expect.
    WritePrivateProfileString("s175", "WhiteBackground", "0", "scanners.ini");
}

TEST_F(Dunlin, WaitsForColdLamps) {
    MakeHaste();
    Start("s195");
    host.reset();
    // The first TEST UNIT READY, command 0, is answered with a unit attention. The driver has to
    // open in spite of it.
    scanner->AnswerWith(0, {6, 0x80, 0});  // it sleeps
    host.emplace("dunlin");
    ASSERT_EQ(ErrorNumber(host->result), 0) << host->ErrorText(host->result);
    scanner->CoolDown(20);
    std::string told;
    // The scan below blocks this thread until the lamps are warm, so another one has to read the
    // message box meanwhile. After 12 seconds of about 20 it should still stand there. The text is
    // looked at only after join().
    std::thread somebody([&] {
        constexpr int text = 1120;
        Sleep(12'000);
        told = WindowText(GetDlgItem(FindWindow(nullptr, "Scanner"), text));
    });
    const DWORD start = GetTickCount();
    ScanLetter(ImageKind::Grey);
    EXPECT_GE(GetTickCount() - start, 18'000u);
    somebody.join();
    EXPECT_THAT(told, HasSubstr("lamps are warming up"));
    // The box has to go away by itself once the scan goes on.
    EXPECT_EQ(FindWindow(nullptr, "Scanner"), 0);
}

TEST_F(Dunlin, ASleepingScannerHearsAtOnceWhenToSleep) {
    constexpr int minutes = 5426, read = 0x28;
    constexpr std::size_t energySaver = 433;
    Start("s195");
    scanner->AnswerWith(read, {6, 0x80, 0});
    host->Set(minutes, 40);
    // Byte 433 is EnergyStar. ChangeConfiguration reads the whole configuration before it changes
    // one byte, and that first read is what meets the sleeping scanner. No scan is needed for the
    // new value to arrive.
    EXPECT_EQ(scanner->Configuration()[energySaver], 40);
}

// At once, when there is a scanner that listens. What the application has chosen it keeps in any case.
TEST_F(Dunlin, TheHopperGoesToItsSize) {
    constexpr std::size_t elevatorMode = 429;
    enum { For500Sheets = 1, For100Sheets = 3 };
    Start("s195");
    host->Set(tag::MaxPages, 100);
    EXPECT_EQ(scanner->Configuration()[elevatorMode], For100Sheets);
    host->driver.Send(message::ResetTags);
    // The defaults take 500 sheets, and setting them back moves the tray as well.
    EXPECT_EQ(scanner->Configuration()[elevatorMode], For500Sheets);
    scanner->Unplug();
    // The scanner is gone, so nothing can be sent, but the setting still has to succeed and be
    // kept.
    EXPECT_EQ(host->driver.Send(message::SetLong, tag::MaxPages, LPARAM{250}), 0);
    EXPECT_EQ(host->Get(tag::MaxPages), 250);
    scanner->PlugIn();
}

TEST_F(Dunlin, WaitsForPaperUntilItsTimeIsOver) {
    MakeHaste();
    Start("s195", "letter");
    host->Set(tag::ScanAhead, 1);
    host->Set(setting::Timeout, 30);
    std::thread somebody([&] {
        Sleep(15'000);
        scanner->PutPaper("letter");
    });
    const DWORD start = GetTickCount();
    EXPECT_THAT(host->ScanAll(), SizeIs(2)) << host->ErrorText(host->end);
    const DWORD waited = GetTickCount() - start;
    somebody.join();
    // The second letter comes after 15 seconds, and from then on the 30 seconds of waiting begin
    // again: about 45 together. Had the time not started anew, it would be over after 30.
    EXPECT_GT(waited, 40'000u);
    EXPECT_LT(waited, 60'000u);
}

TEST_F(Dunlin, GoesOnAfterTheScannerWasSwitchedOffAndOn) {
    Start("s195");
    ScanLetter(ImageKind::Grey);
    scanner->PowerCycle();
    // The page that ScanLetter expects is the test: the driver has to set up everything again that
    // the scanner forgot.
    ScanLetter(ImageKind::Grey);
    scanner->AnswerWith(0, {6, 0x80, 0x04});  // it has reset itself
    ScanLetter(ImageKind::Grey);
}

TEST_F(Dunlin, WhatTheScannerReportsInPlaceOfAnAnswerLosesNoCommand) {
    constexpr int setWindow = 0x24, finer = 300;
    Start("s195");
    ScanLetter(ImageKind::Lineart);
    host->Set(tag::XResolution, finer);
    // The next SET WINDOW gets a unit attention in place of its answer. Unless the driver sends it
    // again, the scanner keeps the old window with 200 dots per inch and the page has 2200 lines,
    // not 3300.
    scanner->AnswerWith(setWindow, {6, 0x2A, 0x01});  // somebody else has changed something
    EXPECT_EQ(ScanLetter(ImageKind::Lineart).tags.at(tag::ImageLength), 11 * finer);
}

TEST_F(Dunlin, TakesNoFurtherSheetsAfterAStop) {
    MakeHaste();
    Start("s195", "letter*20");
    host->Set(tag::ScanType, scan_type::Duplex);
    host->Set(tag::ScanAhead, 1);
    DeliveredPage page;
    ASSERT_TRUE(host->Scan(page));
    // Nothing more may be fed from here on, but sheets that are already on their way are still
    // delivered.
    host->Set(tag::ScanAhead, 0);
    // Twenty sheets have forty sides, so the loop ends even if the stop has no effect.
    int pages = 1;
    while (pages < 40 && host->ScanNext(page)) ++pages;
    EXPECT_EQ(host->end, error::NoPage) << host->ErrorText(host->end);
    // No sheet may lose its back: both sides of each one come.
    EXPECT_EQ(pages % 2, 0);
    EXPECT_GT(scanner->SheetsLeft(), 5u);
}

TEST_F(Dunlin, ScansOfSomePagesLeaveNoneOut) {
    MakeHaste();
    constexpr int mostPages = 1404;
    Start("s195");
    host->Set(tag::ScanAhead, 1);
    host->Set(mostPages, 3);
    host->Set(setting::Timeout, 5);
    // Either two cameras in front or one on each side: both make two pictures of a sheet, so five
    // sheets give ten.
    for (const auto& [scanType, pictures] : {std::pair{scan_type::Feeder, 2}, {scan_type::Duplex, 1}}) {
        host->Set(tag::ScanType, scanType);
        host->Set(tag::WindowCountFront, pictures);
        PutPaper("letter*5");
        EXPECT_THAT(host->ScanAll(), SizeIs(10)) << host->ErrorText(host->end);
    }
}

TEST_F(Dunlin, StopAndCancelEndTheWaitForPaper) {
    MakeHaste();
    Start("s195");
    host->Set(setting::Timeout, 0);  // it never ends by itself
    ExpectStopAndCancelEndTheWaitForPaper();
}

TEST_F(Dunlin, ColourTablesAreSentOnce) {
    const std::string folder = LinuxPath(WindowsFolder() + "\\orrinlt\\colortbl\\94");
    std::filesystem::create_directories(folder);
    // The tables are taken from the folder that SCANNING_MODULES names, so the variable has to be
    // set when this runs.
    for (const char* table : {"/94-text.TVRLUT", "/94-photo.TVRLUT"})
        std::filesystem::copy(std::getenv("SCANNING_MODULES") + std::string(table), folder + table);
    Start("s195");
    const DeliveredPage plain = ScanLetter(ImageKind::Colour, "photo");
    host->Set(setting::ColourTable, "Photo");
    const DeliveredPage changed = ScanLetter(ImageKind::Colour, "photo");
    EXPECT_FALSE(changed.data == plain.data);
    constexpr int writeBuffer = 0x3B;
    // A trap: should the table be sent a second time, WRITE BUFFER fails and the scan with it. The
    // same picture as before shows that the scanner still has the table and uses it.
    scanner->AnswerWith(writeBuffer, sim::sense::InvalidCommandField);  // it would end the next scan
    EXPECT_TRUE(ScanLetter(ImageKind::Colour, "photo").data == changed.data);
    scanner->AnswerWith(writeBuffer, {}, 0);
    host.reset();
    // Other tests shall find no colour tables.
    std::filesystem::remove_all(folder);
}

TEST_F(Dunlin, ScansOverUsbToo) {
    Start("s195");
    host.reset();
    const auto usb = sim::FindScanner("Under the desk");
    usb->PlugIn();
    WritePrivateProfileString("dunlin", "Connection", "STI - 00", "setscan.ini");
    host.emplace("dunlin");
    ASSERT_EQ(ErrorNumber(host->result), 0) << host->ErrorText(host->result);
    EXPECT_THAT(host->ScanAll(), SizeIs(10)) << host->ErrorText(host->end);
    EXPECT_THAT(usb->Complaints(), IsEmpty());
    usb->Unplug();
}

TEST_F(Dunlin, RawCommandsGetTheirAnswer) {
    Start("s195");
    constexpr int command = 2, sense = 16, data = 54;
    // The record that applications pass: the command's length at 0, the command from 2, the
    // direction at 12, the length of the sense data at 14, the sense data from 16, the data's
    // length at 52 and the data from 54.
    Bytes record(data + 1088);
    const auto send = [&](const Bytes& bytes, int length) {
        std::ranges::copy(bytes, record.begin() + command);
        record[0] = static_cast<std::uint8_t>(bytes.size());
        record[12] = 2;  // from the scanner
        // The low byte comes first here: 1088 is stored as 0x40, 0x04. The command itself, as
        // nextSide below shows, has the high byte first.
        record[52] = static_cast<std::uint8_t>(length);
        record[53] = static_cast<std::uint8_t>(length >> 8);
        return host->driver.Send(message::RawCommand, 0, record.data());
    };
    EXPECT_EQ(send({0x12, 0, 0, 0, 36, 0}, 36), 0);
    // The maker's name starts at byte 8 of an answer to INQUIRY.
    EXPECT_EQ(std::string(&record[data + 8], &record[data + 14]), "OSTREL");
    // Between 16 and 52 there is room for 36 bytes, while this asks for 65535. The driver has to
    // keep to the room there is.
    std::ranges::fill_n(record.begin() + 14, 2, std::uint8_t{0xFF});  // more sense data than there can be
    const Bytes nextSide{0x28, 0, 0x81, 0, 0, 0, 0, 4, 0x40, 0};
    EXPECT_LT(send(nextSide, 1088), 0);
    EXPECT_EQ(record[sense + 2], 2);  // nothing is scanned
    EXPECT_EQ(record[sense + 12], 0x80);
    // If the driver simply repeated the command after this, the answer would be 2, not ready, and
    // the application would take the feeder for empty. So it has to pass the 6 on.
    scanner->AnswerWith(nextSide[0], {6, 0x29, 0x00});  // switched off and on: the side has gone
    EXPECT_LT(send(nextSide, 1088), 0);
    EXPECT_EQ(record[sense + 2], 6);  // and isn't asked for again, as if the feeder were empty
    scanner->AnswerWith(nextSide[0], {6, 0x28, 0x00});  // only more paper
    // More paper takes nothing away, so here the command is repeated, and what the application
    // sees is the answer to the second try.
    EXPECT_LT(send(nextSide, 1088), 0);
    EXPECT_EQ(record[sense + 2], 2);
}

TEST_F(Dunlin, TheScannerKeepsItsConfigurationThoughAnAnswerIsEmpty) {
    constexpr int read = 0x28, behind = 2;  // serial number and colour table
    Start("s195");
    ScanLetter(ImageKind::Grey);
    const Bytes configuration = scanner->Configuration();
    // Two reads are answered and then one comes back empty. SendConfiguration changes only some
    // fields of what it reads and sends the block back, so an empty answer taken as it is would
    // wipe out the rest.
    scanner->SkipAnswer(read, behind);
    ScanLetter(ImageKind::Grey);
    EXPECT_EQ(scanner->Configuration(), configuration);
}

TEST_F(Dunlin, OnlyTheRightModelStarts) {
    Start("s195");
    host.reset();
    WritePrivateProfileString("dunlin", "Model", "Ostrel s115", "setscan.ini");
    // The connection still leads to the s195 while the settings name an s115. With the real s115
    // unplugged there is none that the driver could find instead, so it has to refuse to start.
    sim::FindScanner("s115")->Unplug();
    ModalScript nobody;
    EXPECT_LT(DriverHost("dunlin").result, 0);
    sim::FindScanner("s115")->PlugIn();
}

// ---- Dialogs

using DunlinDialogs = WithDialogs<Dunlin>;

TEST_F(DunlinDialogs, ThePreviewShowsWhatIsPrinted) {
    Start("s195", "letter*5");
    ExpectPreviewIsPrinted("Case %04S of %2Y", "Case 0098 of 25");
}

TEST_F(DunlinDialogs, ScannersOfferWhatTheyHave) {
    constexpr int sides = 1010, colour = 1020, dropsColour = 1410;
    Start("s943");
    host->SetKind(ImageKind::Lineart);
    host->Set(dropsColour, 1);
    // A dropout colour can't be chosen where no colour is seen, so the setting stays at 0.
    EXPECT_EQ(host->Get(dropsColour), 0) << "It sees none.";
    user.onDialog([&](HWND settings) {
        Click(settings, colour);  // in grey here
        Click(settings, IDOK);
    });
    host->driver.Send(message::ShowSetupDialog, 0, LPARAM{2});
    EXPECT_THAT(host->ScanAll(), SizeIs(2)) << host->ErrorText(host->end);

    WritePrivateProfileString("s115", "Duplex", "0", "scanners.ini");
    Start("s115");
    // It starts as true, so the test fails as well if the dialog never opens.
    bool offersBack = true;
    user.onDialog([&](HWND settings) {
        offersBack = IsWindowEnabled(GetDlgItem(settings, sides));
        Click(settings, IDOK);
    });
    host->driver.Send(message::ShowSetupDialog, 0, LPARAM{2});
    EXPECT_FALSE(offersBack);
    // Having no back takes nothing from the front, which still scans in colour.
    ScanLetter(ImageKind::Colour);
    WritePrivateProfileString("s115", "Duplex", "1", "scanners.ini");
}

TEST_F(DunlinDialogs, TheFeederStaysAsItWasChosen) {
    MakeHaste();
    constexpr int feeder = 1011;
    constexpr std::size_t elevatorMode = 429;
    Start("s195");
    for (const auto& [choice, mode] : {std::pair{"100 Sheets", 3}, {"Normal", 0}}) {
        user.onDialog([&](HWND settings) {
            Choose(settings, feeder, choice);
            Click(settings, IDOK);
        });
        host->driver.Send(message::ShowSetupDialog, 0, LPARAM{2});
        ScanLetter(ImageKind::Grey);
        // The scan sends the whole configuration again, and it mustn't undo the choice: "100
        // Sheets" is mode 3, "Normal" is 0.
        EXPECT_EQ(scanner->Configuration()[elevatorMode], mode);
    }
}

TEST_F(DunlinDialogs, TheScannerIsCalibrated) {
    MakeHaste();
    constexpr int what = 1160, begin = 1178, status = 1168;
    Start("s195", "blank*2");
    // With cold lamps the calibration has to wait before it can begin.
    scanner->CoolDown(10);
    std::string outcome;
    OpenFromSettings(ScannerControl, [&](HWND control) {
        OpenInner(control, Calibrate, [&](HWND calibration) {
            Choose(calibration, what, "Image Chain");
            Click(calibration, begin);
            // Read while the dialog is still open, since the text goes with it.
            outcome = Text(calibration, status);
        });
    });
    EXPECT_EQ(outcome, "Calibration complete.");
    EXPECT_EQ(scanner->Calibrated(), "IC");
}

TEST_F(DunlinDialogs, TheOperatorsLogCanBeSaved) {
    constexpr int save = 1116;
    Start("s195");
    OpenFromSettings(ScannerControl, [&](HWND control) {
        OpenInner(control, Log, [&](HWND log) {
            user.chooseFile("C:\\log.txt");
            Click(log, save);
        });
    });
    EXPECT_THAT(
        ReadWholeFile("C:\\log.txt").value_or(""),
        testing::StartsWith("Ostrel s195 on SCSI 0-0\r\n#51046127\r\nv0104.05\r\nPower on\r\nPages fed: "));
}

TEST_F(DunlinDialogs, TheImprinterPrintsATestPage) {
    MakeHaste();
    Start("s195", "letter*2");
    ExpectTestPage();
}

TEST_F(DunlinDialogs, ColourDetectionLearnsFromDocuments) {
    MakeHaste();
    constexpr int sensitivity = 1180, learn = 1185, status = 1118;
    Start("s195", "photo*3, swatches*2");
    // Learning asks for a stack first. The paper is in already, so the question is only answered.
    user.answer("Please insert a stack", IDOK);
    std::string outcome;
    OpenFromSettings(ColourDetection, [&](HWND detection) {
        Choose(detection, sensitivity, "Custom");
        Click(detection, learn);
        outcome = Text(detection, status);
    });
    EXPECT_THAT(outcome, HasSubstr("Please use a 'Color Amount' value of"));
    // The detection now uses what it has learnt: photo and swatches come in colour, the letter and
    // the blank sheet in one sample.
    PutPaper("photo, letter, swatches, blank");
    std::vector<LONG> samples;
    for (const DeliveredPage& page : host->ScanAll()) samples.push_back(page.tags.at(tag::SamplesPerPixel));
    EXPECT_THAT(samples, ElementsAre(3, 1, 3, 1)) << host->ErrorText(host->end);
}

}  // namespace
