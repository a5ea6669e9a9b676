// Scans from a simulated s755, as applications do.
#include <gmock/gmock.h>

#include <algorithm>
#include <bit>
#include <ranges>
#include <span>
#include <thread>

#include "drivers/ostrel/testing/scans.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/sync.h"
#include "platform/system/time.h"
#include "platform/window/message.h"
#include "sim/profiles/s755.h"
#include "sim/simulator.h"

namespace {

using sim::ImageKind;
using sim::S755Scanner;
using sim::SheetSide;
using sim::Trouble;
using sim::unitsPerInch;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

// The product comes before the division so that 8.5 inches stay whole in integers: 17 * 150 / 2 is
// 1275 dots, and 11 * 150 is 1650 lines.
constexpr int resolution = 150, pageWidth = 17 * resolution / 2, pageLength = 11 * resolution;  // of Letter

// One simulated scanner. The suite registers it under this name, and Start writes the connection
// into setscan.ini, so the same row describes both ends.
struct Form {
    const char *name, *connection;
    int type;
    bool hasGlass, hasBack, givesGreyToo;
};
// Only "front" has a glass and no back, so tests of the flatbed need it, and tests of both sides
// need one of the others.
constexpr Form forms[] = {{"front", "SCSI 0-0", 0, true, false, false},
                          {"both", "SCSI 0-1", 1, false, true, false},
                          {"long", "SCSI 0-2", 2, false, true, false},
                          {"small", "STI - 00", 3, false, true, true}};

class Godwit : public OstrelScans<S755Scanner> {
  protected:
    // Runs once, before the first test. The scanners therefore outlive the single tests, and what
    // one test leaves in them is still there for the next unless Start clears it.
    static void SetUpTestSuite() {
        for (const Form& form : forms)
            sim::AddScanner(form.name, {{"Profile", "s755"},
                                        {"Connection", std::string_view(form.connection).starts_with("STI")
                                                           ? "Still Image"
                                                           : form.connection},
                                        {"Type", std::to_string(form.type)},
                                        {"Flatbed", form.hasGlass ? "1" : "0"},
                                        {"GreyToo", form.givesGreyToo ? "1" : "0"},
                                        {"Glass", "form"}});
    }

    // Closes the host that a test may still have open, prepares the scanner and setscan.ini, and
    // only then opens a new host, which must find all of it in place. Settings made on an earlier
    // host are gone afterwards.
    void Start(const char* form = "long", const std::string& paper = "letter") {
        host.reset();
        scanner = std::static_pointer_cast<S755Scanner>(sim::FindScanner(form));
        // The form has to be a name from the table above, as the result of find is dereferenced
        // without a look at the end.
        const char* connection = std::ranges::find(forms, std::string_view(form), &Form::name)->connection;
        WritePrivateProfileString("godwit", "Model", "Ostrel s755", "setscan.ini");
        WritePrivateProfileString("godwit", "Connection", connection, "setscan.ini");
        scanner->PowerCycle();
        // The scanner is shared by the tests, so what it has printed up to now is counted before
        // this test's paper goes in.
        printedBefore = scanner->Printed().size();
        PutPaper(paper);
        host.emplace("godwit");
        ASSERT_EQ(ErrorNumber(host->result), 0) << host->ErrorText(host->result);
        host->Set(tag::XResolution, resolution);
        // Negative windows are the back. The loop ends on 0, so what a test sets next without
        // choosing a window goes there and not to one side alone.
        for (const int window : {1, -1, 0}) {
            host->Set(tag::Window, window);
            host->Set(setting::ColourTable, "Mixed 1");  // leaves colours as they are
        }
    }

    // The picture that the driver should deliver, made from the paper itself without the driver.
    // Tests compare the delivered bytes with it.
    Bytes Photograph(const std::string& paper, SheetSide side, ImageKind kind, bool isOnGlass = false,
                     int dotsPerInch = resolution) {
        // A page from the feeder is placed by the width of the way; one on the glass has no way to
        // lie in, hence 0.
        return PhotographLetter(paper, side, kind, dotsPerInch, isOnGlass ? 0 : S755Scanner::pathWidth,
                                scanner->Backing());
    }
};

// Every source of every form, each in three kinds of image. The permitted difference is a truth
// value used as a number: 1 for grey, 0 for the others, which must match to the last byte.
TEST_F(Godwit, EachFormDeliversEachSideInEachKindOfImage) {
    for (const Form& form : forms) {
        Start(form.name);
        for (const auto& [scanType, sides] : SourcesOf(form.hasBack, form.hasGlass)) {
            for (const ImageKind kind : {ImageKind::Lineart, ImageKind::Grey, ImageKind::Colour}) {
                SCOPED_TRACE(std::string(form.name) + ", scan type " + std::to_string(scanType) +
                             ", image type " + std::to_string(static_cast<int>(kind)));
                // A fresh stack for each kind of image, as the scan before has used up the last
                // one.
                PutPaper("form*2");
                host->Set(tag::ScanType, scanType);
                SetMode(kind);
                const auto pages = ScanFrom(scanType);
                // The sides are listed in the order in which the pages come, one entry for each
                // page; the loop below would mislead if the counts differed, so the test ends here
                // then.
                ASSERT_EQ(pages.size(), sides.size()) << host->ErrorText(host->end);
                for (std::size_t i = 0; i < pages.size(); ++i) {
                    const Bytes expected = Photograph("form", sides[i], kind, scanType == scan_type::Flatbed);
                    // Grey that is made of colour is rounded.
                    EXPECT_LE(Difference(pages[i].data, expected), kind == ImageKind::Grey) << i;
                }
            }
        }
    }
}

// Each picture with a resolution of its own; colour comes first on the front, black and white on the back.
TEST_F(Godwit, GivesFourPicturesOfEachSheet) {
    // Twice the usual resolution, so that a page shows by its width alone which window's settings
    // it was made with: 2550 dots against 1275.
    constexpr int fine = 300;
    Start("long", "letter, form");
    host->Set(tag::ScanType, scan_type::Duplex);
    host->Set(tag::WindowCountFront, 2);
    host->Set(tag::WindowCountBack, 2);
    for (const int window : {1, -1, 2, -2}) {
        const bool isColour = window == 1 || window == -2;
        host->Set(tag::Window, window);
        SetMode(isColour ? ImageKind::Colour : ImageKind::Lineart);
        host->Set(tag::XResolution, isColour ? fine : resolution);
    }
    // The resolutions are those the windows already have, so setting the same value again must be
    // enough to undo the width of 512. Window 1 comes twice to show that window 2 hasn't disturbed
    // it. A width that stayed would fail the comparison with widths below.
    for (const int window : {1, 2, 1}) {  // whole again with the resolution of their picture
        host->Set(tag::Window, window);
        host->Set(tag::ImageWidth, 512);
        host->Set(tag::XResolution, window == 1 ? fine : resolution);
    }
    host->Set(tag::Window, 0);
    const auto pages = host->ScanAll();
    ASSERT_THAT(pages, SizeIs(8)) << host->ErrorText(host->end);
    // Two sheets, two sides and two windows make eight pages, in groups of four for each sheet. So
    // i % 4 is the window and i < 4 the first sheet: page 7 is window -2 of "form", in colour.
    constexpr int bits[] = {8, 1, 1, 8},
                  widths[] = {2550, pageWidth, pageWidth, 2550};  // windows 1, 2, -1, -2
    for (std::size_t i = 0; i < pages.size(); ++i) {
        SCOPED_TRACE(i);
        EXPECT_EQ(pages[i].tags.at(tag::BitsPerSample), bits[i % 4]);
        EXPECT_EQ(pages[i].tags.at(tag::ImageWidth), widths[i % 4]);
        // For black and white the tags are enough here; only the colour pages are compared byte by
        // byte.
        if (bits[i % 4] == 1) continue;
        const SheetSide side = i % 4 == 0 ? SheetSide::Front : SheetSide::Back;
        EXPECT_TRUE(pages[i].data ==
                    Photograph(i < 4 ? "letter" : "form", side, ImageKind::Colour, false, fine));
    }
}

TEST_F(Godwit, CutsDocumentsOutInBothImagesAndTellsHowMuchInkTheyHave) {
    Start();
    host->Set(tag::WindowCountFront, 2);
    // Resolution and detection are set for each window by itself, so both images must be cut out
    // on their own account.
    for (const int window : {1, 2}) {
        host->Set(tag::Window, window);
        SetMode(window == 1 ? ImageKind::Colour : ImageKind::Lineart);
        host->Set(tag::XResolution, resolution);
        host->Set(setting::DetectPageSize, 1);
    }
    host->Set(tag::Window, 0);
    const char* papers[] = {"letter", "askew", "blank", "skewed"};
    // Takes the place of the sheet that Start put in: four sheets with two images of the front
    // make eight pages, and i / 2 is the sheet. Pages 4 and 5 are both "blank".
    PutPaper("letter, askew, blank, skewed");
    const auto pages = host->ScanAll();
    ASSERT_THAT(pages, SizeIs(8)) << host->ErrorText(host->end);
    for (std::size_t i = 0; i < pages.size(); ++i) {
        SCOPED_TRACE(i);
        const auto& tags = pages[i].tags;
        const sim::Sheet sheet = sim::ReadStack(papers[i / 2]).front();
        // The sheet's true size, turned from the simulator's units into dots. Detected edges may
        // be off by up to four dots.
        EXPECT_NEAR(tags.at(tag::ImageWidth), sheet.width * resolution / unitsPerInch, 4);
        EXPECT_NEAR(tags.at(tag::ImageLength), sheet.length * resolution / unitsPerInch, 4);
        EXPECT_EQ(tags.at(setting::SkewDetected), sheet.skew != 0);
        // Compares two truths, so it fails in both directions: when the blank sheet seems to have
        // ink and when a written one seems to have none.
        EXPECT_EQ(tags.at(setting::Ink) < 2, papers[i / 2] == std::string("blank")) << tags.at(setting::Ink);
    }
}

// Grey shows what the scanner sees beside small paper, black and white only what is on it.
TEST_F(Godwit, PagesInBlackAndWhiteHaveNoBorder) {
    Start("long", "cheque, skewed");
    SetMode(ImageKind::Lineart);
    // The share of dots that are set, from 0 to 1. Each byte holds eight dots, a set bit being
    // ink.
    const auto inkOf = [](const DeliveredPage& page) {
        std::size_t dots = 0;
        for (const std::uint8_t byte : page.data) dots += static_cast<std::size_t>(std::popcount(byte));
        return static_cast<double>(dots) / static_cast<double>(8 * page.data.size());
    };
    const auto pages = host->ScanAll();
    ASSERT_THAT(pages, SizeIs(2)) << host->ErrorText(host->end);
    for (const DeliveredPage& page : pages) {
        // Small paper is still delivered at the full length of the page, so there is room beside
        // it that could have come out black. The lower bound below proves that the writing
        // survived, the upper one that no dark border was added.
        EXPECT_EQ(page.tags.at(tag::ImageLength), pageLength);
        EXPECT_GT(inkOf(page), 0.001);
        EXPECT_LT(inkOf(page), 0.1);
    }
}

// The scanner's way ends before the border does.
TEST_F(Godwit, WideSheetsLieInTheMiddleOfTheirBorder) {
    Start("long", "poster*2");
    SetMode(ImageKind::Grey);
    host->Set(tag::XResolution, 200);  // at which all of the way is seen
    host->Set(tag::PageSize, "A3 - 297 x 420 mm");
    host->Set(setting::XOverscan, 450);
    // One of the two posters for each orientation. Turned round, the border that the scanner can't
    // see lies at the other end, which the driver has to allow for when it places the page.
    for (const int firstEdge : {1, 3}) {
        host->Set(tag::ScanOrientation, firstEdge);
        DeliveredPage page;
        ASSERT_TRUE(host->Scan(page)) << host->ErrorText(host->end);
        const auto width = static_cast<std::size_t>(page.tags.at(tag::ImageWidth));
        const std::span row = std::span(page.data).subspan(width * 100, width);
        const auto isPaper = [](std::uint8_t ink) { return ink == 0; };
        // The first dot without ink is looked for from both ends, which gives the width of the
        // border left and right. Both have to be alike within two dots.
        const auto left = std::ranges::find_if(row, isPaper) - row.begin(),
                   right = std::ranges::find_if(std::views::reverse(row), isPaper) - row.rbegin();
        EXPECT_GT(left, 0);
        EXPECT_NEAR(left, right, 2);
    }
}

TEST_F(Godwit, TakesTheGlassWhenTheFeederIsEmpty) {
    Start("front", "letter*2");
    host->Set(tag::ScanType, scan_type::Automatic);
    SetMode(ImageKind::Colour);
    // The feeder goes first: its two sheets come and the batch ends. Only the scan after that,
    // with no paper left, may turn to the glass, where "form" lies.
    EXPECT_THAT(host->ScanAll(), SizeIs(2)) << host->ErrorText(host->end);
    testclock::Advance(1000);
    DeliveredPage page;
    ASSERT_TRUE(host->Scan(page)) << host->ErrorText(host->end);
    EXPECT_EQ(Difference(page.data, Photograph("form", SheetSide::Front, ImageKind::Colour, true)), 0);
    host->driver.Send(message::Flush);
}

// ---- Settings

TEST_F(Godwit, EachSettingChangesThePage) {
    using namespace setting;
    const std::vector<ChangingSetting> settings = WithHostSettings({
        {ImageKind::Lineart, "form", {}, {Framing, 1}},
        {ImageKind::Colour, "letter", {}, {XOverscan, 300}},
        {ImageKind::Colour, "letter", {}, {YOverscan, 300}},
        {ImageKind::Colour, "letter", {}, {Sharpen, 1}},
        {ImageKind::Colour, "letter", {}, {tag::ScanOrientation, 3}},
    });
    // Each comparison starts from a new host. Resolution and kind of image are set after the
    // reset, so that they hold for the scan.
    ExpectEachChangesThePage(settings, [&](const char* paper, ImageKind kind) {
        Start("long", paper);
        host->driver.Send(message::ResetTags);
        host->Set(tag::XResolution, resolution);
        SetMode(kind);
    });
}

// A border is wanted around the page: the page itself stays where it is in it.
TEST_F(Godwit, OverscanShowsTheWayAroundThePage) {
    // At 1200 units to the inch, 320 * 150 / 1200 is exactly 40 dots, so no rounding blurs the
    // comparison below.
    constexpr int border = 320, dots = border * resolution / unitsPerInch;
    Start();
    SetMode(ImageKind::Colour);
    host->Set(setting::XOverscan, border);
    host->Set(setting::YOverscan, border);
    const auto pages = host->ScanAll();
    ASSERT_THAT(pages, SizeIs(1)) << host->ErrorText(host->end);
    const Bytes letter = Photograph("letter", SheetSide::Front, ImageKind::Colour);
    const std::size_t line = 3 * pageWidth,
                      wideLine = 3 * static_cast<std::size_t>(pages[0].tags.at(tag::ImageWidth));
    // The border is added on both sides: 1275 + 2 * 40 is 1355 dots, and 1650 + 2 * 40 is 1730
    // lines.
    ASSERT_EQ(pages[0].tags.at(tag::ImageWidth), pageWidth + 2 * dots);
    ASSERT_EQ(pages[0].tags.at(tag::ImageLength), pageLength + 2 * dots);
    // The first line of the page, one within it and the last. Each is looked for 40 lines down and
    // 40 dots in: for y = 0 with lines of 3 * 1355 = 4065 bytes, that is byte 40 * 4065 + 120 =
    // 162720.
    for (const std::size_t y : {0, 700, pageLength - 1}) {
        const std::size_t begin = (y + dots) * wideLine + 3 * dots;
        EXPECT_TRUE(std::equal(letter.begin() + y * line, letter.begin() + (y + 1) * line,
                               pages[0].data.begin() + begin))
            << y;
    }
}

TEST_F(Godwit, TheScannerUnderstandsAnyMixtureOfSettings) {
    using namespace setting;
    // Odd sizes such as 17 and 333, and lengths beyond the paper, are here on purpose: they bring
    // in rounding and limits that the other tests with their even values don't reach.
    const std::vector<std::pair<int, std::vector<LONG>>> choices = {
        {tag::ScanType, {scan_type::Automatic, scan_type::Feeder, scan_type::Duplex, scan_type::BackOnly}},
        {tag::WindowCountFront, {1, 2}},
        {tag::WindowCountBack, {1, 2}},
        {tag::SamplesPerPixel, {1, 3}},
        {tag::BitsPerSample, {1, 8}},
        {tag::XResolution, {100, 150, 200, 240, 300}},
        {tag::Compression, {1, 4, 6}},
        {tag::Brightness, {-3, 1, 128, 255}},
        {tag::Contrast, {0, 1, 100}},
        {tag::XPosition, {0, 17, 300}},
        {tag::YPosition, {0, 17, 300}},
        {tag::ImageWidth, {100, 333, 5000}},
        {tag::ImageLength, {100, 333, 9000}},
        {tag::ScanOrientation, {1, 2}},
        {tag::DataOrientation, {1, 2}},
        {Deskew, {0, 1}},
        {DetectPageSize, {0, 1}},
        {Aggressive, {0, 1}},
        {CroppingType, {0, 1, 2}},
        {XOverscan, {0, 450}},
        {YOverscan, {0, 450}},
        {Dropout, {0, 1, 2, 3}},
        {Adaptive, {0, 1}},
        {Noise, {0, 1, 2}},
        {Thickness, {0, 3}},
        {LengthCheck, {0, 1, 2}},
        {Patches, {0, 2}},
        {PatchEffect, {0, 1, 2}},
    };
    ExpectAnyMixtureWorks(755, {"front", "both", "long", "small"}, choices, [&](const char* form) {
        Start(form, "cheque*2");
        // With 0 a double feed doesn't end the job. Otherwise mixtures with the thickness or
        // length check could stop for a reason that has nothing to do with how the settings
        // combine.
        host->Set(DoubleFeedAction, 0);
    });
}

// As many pages of this length as there are on the paper.
TEST_F(Godwit, LongPaperComesPageAfterPage) {
    MakeHaste();
    // 1650 / 5 is 330 lines, which divides the sheet without a remainder.
    constexpr int endless = 2, lines = pageLength / 5;
    Start("long", "letter");
    SetMode(ImageKind::Colour);
    host->Set(setting::CroppingType, endless);
    host->Set(tag::ImageLength, lines);
    const auto pages = host->ScanAll();
    // Exactly five: a remnant behind the last page isn't a page. IsWanted drops pictures shorter
    // than resolution / 75 lines, here 2, when the paper is endless.
    ASSERT_THAT(pages, SizeIs(5)) << host->ErrorText(host->end);
    Bytes all;
    for (const DeliveredPage& page : pages) all.insert(all.end(), page.data.begin(), page.data.end());
    // Joined together the pages give the whole letter, so no line is lost or repeated where one
    // page ends and the next begins.
    EXPECT_TRUE(all == Photograph("letter", SheetSide::Front, ImageKind::Colour));
}

// Nothing is scanned here, so the setting itself must reach the scanner. Switching the saver off
// arrives as 0 minutes.
TEST_F(Godwit, TheScannerHearsAtOnceWhenToSleep) {
    constexpr int isOn = 5425, minutes = 5426;
    Start();
    host->Set(minutes, 40);
    EXPECT_EQ(scanner->EnergySaver(), 40);
    host->Set(isOn, 0);
    EXPECT_EQ(scanner->EnergySaver(), 0);
}

TEST_F(Godwit, PatchSheetsSwitchBetweenTheImages) {
    MakeHaste();
    constexpr int obeyed = 2, bothSides = 1;
    Start();
    host->Set(tag::ScanType, scan_type::Duplex);
    SetMode(ImageKind::Colour);
    host->Set(setting::Patches, obeyed);
    host->Set(setting::PatchEffect, bothSides);
    // Both rounds expect the same, though three patch sheets leave the images switched at the end
    // of the first. The second begins in colour again only because the driver forgets the
    // switching when a job ends or a new stack starts.
    for (const int ahead : {0, 1}) {
        host->Set(tag::ScanAhead, ahead);
        PutPaper("letter, patch:4, letter, patch:4, letter, patch:4, letter");
        std::vector<LONG> bits;
        for (const DeliveredPage& page : host->ScanAll()) bits.push_back(page.tags.at(tag::BitsPerSample));
        // Patch sheets deliver no page, so four letters with two sides give eight. Each patch
        // sheet flips both sides, hence pairs of 8 and 1 bits in turn.
        EXPECT_THAT(bits, ElementsAre(8, 8, 1, 1, 8, 8, 1, 1)) << host->ErrorText(host->end);
    }
}

TEST_F(Godwit, AControlSheetAtTheEndKeepsItsNumber) {
    MakeHaste();
    constexpr int obeyed = 2, bothSides = 1;
    Start();
    host->Set(setting::Patches, obeyed);
    host->Set(setting::PatchEffect, bothSides);
    host->Set(setting::ImprintText, "No %S");
    // The patch sheet is printed on but never delivered, so each stack gives one page while three
    // lines are printed in all. If the driver counted only delivered pages, the next letter would
    // get the patch sheet's number again; printed[1] and printed[2] would be equal.
    for (const char* stack : {"letter, patch:4", "letter"}) {
        PutPaper(stack);
        EXPECT_EQ(host->ScanAll().size(), 1u) << host->ErrorText(host->end);
    }
    const auto printed = Printed();
    ASSERT_EQ(printed.size(), 3u);
    EXPECT_NE(printed[1], printed[2]);
}

TEST_F(Godwit, PrintsOnEachSheetAndCountsOn) {
    Start();
    ExpectImprintsCountOn();
    // 47 characters, against a limit of 40.
    ExpectCantPrint("This message has more than forty letters in it.", "exceeds 40 character maximum");
    // The # separates messages, so this text would be two of them.
    ExpectCantPrint("one # two", "Only 1 message string is allowed");
    // These characters don't exist in code page 1252, which the driver uses for its imprinter.
    ExpectCantPrint("日本 #", "Imprinter string is invalid.");
}

// ---- Trouble

TEST_F(Godwit, FaultsAreToldAndTheNextBatchWorks) {
    MakeHaste();
    Start();
    ExpectTroubleIsTold();
    // Too long for the driver to wait, unlike the 8 in WaitsForColdLamps: the batch has to end
    // without a page and name the lamps as the reason.
    scanner->CoolDown(60);
    PutPaper("letter");
    EXPECT_THAT(host->ScanAll(), IsEmpty());
    EXPECT_THAT(host->ErrorText(host->end), HasSubstr("Lamps not ready"));
    scanner->PowerCycle();
    PutPaper("letter");
    EXPECT_THAT(host->ScanAll(), SizeIs(2)) << host->ErrorText(host->end);
}

TEST_F(Godwit, DoubleFeedsAreToldWhenTheScannerGoesOn) {
    constexpr int asPage = 2;
    Start();
    // Two ways to notice a double feed: the thickness, for which the simulator must fake the
    // trouble on sheet 2, and the length, which the poster in the middle exceeds by itself. Either
    // way only the second page may carry the mark.
    for (const auto& [setting, value, paper] : {std::tuple{setting::Thickness, 2, "letter*3"},
                                                {setting::LengthCheck, asPage, "letter, poster, letter"}}) {
        SCOPED_TRACE(setting);
        host->Set(setting, value);
        host->Set(setting::DoubleFeedAction, 0);
        PutPaper(paper);
        if (setting == setting::Thickness) scanner->FailPage(2, Trouble::DoubleFeed);
        const auto pages = host->ScanAll();
        ASSERT_THAT(pages, SizeIs(3)) << host->ErrorText(host->end);
        for (std::size_t i = 0; i < pages.size(); ++i)
            EXPECT_EQ(pages[i].tags.at(setting::DoubleFeed), i == 1) << i;
        // Switched off again, so that the next round is judged by its own check alone.
        host->Set(setting, 0);
    }
}

TEST_F(Godwit, WaitsForColdLamps) {
    MakeHaste();
    Start();
    // Start has already opened the scanner. It is closed and opened anew so that the answer of a
    // sleeping scanner is met while opening, which has to succeed all the same.
    host.reset();
    scanner->AnswerWith(0, {6, 0x80, 0});  // it sleeps
    host.emplace("godwit");
    ASSERT_EQ(ErrorNumber(host->result), 0) << host->ErrorText(host->result);
    scanner->CoolDown(8);
    host->Set(setting::DetectPageSize, 1);  // the lamps must be steady, too
    const DWORD start = GetTickCount();
    EXPECT_THAT(host->ScanAll(), SizeIs(1)) << host->ErrorText(host->end);
    // The page alone would not prove that the driver waited; the clock does.
    EXPECT_GE(GetTickCount() - start, 12'000u);
}

TEST_F(Godwit, StopAndCancelEndTheWaitForPaper) {
    MakeHaste();
    Start();
    host->Set(setting::Timeout, 30);
    ExpectStopAndCancelEndTheWaitForPaper();
}

// ---- Without a scanner

TEST_F(Godwit, RawPicturesInFilesPassTheSameImages) {
    Start();
    const Bytes letter = Photograph("letter", SheetSide::Front, ImageKind::Colour);
    Bytes raw;
    // Each level is written twice to make a 16-bit sample: 0x80 becomes 0x8080, 0xFF becomes
    // 0xFFFF. Since both bytes are equal their order doesn't matter, and reduced to 8 bits the
    // picture is the letter again.
    for (const std::uint8_t level : letter) raw.insert(raw.end(), 2, level);
    WriteWholeFile("C:\\letter.raw", {reinterpret_cast<const char*>(raw.data()), raw.size()});
    host.reset();
    WritePrivateProfileString("godwit", "Connection", "None", "setscan.ini");
    // The resolution is part of the key names, so these entries serve scans at 150 only. That is
    // why the scan at 300 further down finds no parameters.
    for (const auto& [key, value] : {std::pair("RAMScan", "1"),
                                     {"RAMScan150dpiFile", "C:\\letter.raw"},
                                     {"RAMScan150dpiWidth", "1275"},
                                     {"RAMScan150dpiLength", "1650"},
                                     {"RAMScan150dpiResolution", "150"}})
        WritePrivateProfileString("Simulate", key, value, "setscan.ini");
    host.emplace("godwit");
    // The settings that Start made went with the old host, so the new one needs them again.
    host->Set(tag::XResolution, resolution);
    host->Set(setting::ColourTable, "Mixed 1");
    SetMode(ImageKind::Colour);
    const auto pages = host->ScanAll();
    ASSERT_THAT(pages, SizeIs(3)) << host->ErrorText(host->end);
    EXPECT_TRUE(pages[0].data == letter);
    host->Set(tag::XResolution, 300);
    EXPECT_THAT(host->ScanAll(), IsEmpty());
    EXPECT_EQ(host->ErrorText(host->end), "Parameters for RAM scanning not specified.");
    // Without a key the whole section is deleted, so that later tests don't scan from the file.
    WritePrivateProfileString("Simulate", nullptr, nullptr, "setscan.ini");
}

// ---- Dialogs

class GodwitDialogs : public WithDialogs<Godwit> {
  protected:
    // Opens the dialogs one inside the other and reads the status while the innermost is still
    // open. Without a place the dialog's own choice stays.
    std::string Calibrated(const char* place) {  // ... is what the dialog says then
        constexpr int what = 1160, where = 1161, begin = 1178, status = 1168;
        std::string outcome;
        OpenFromSettings(ScannerControl, [&](HWND control) {
            OpenInner(control, Calibrate, [&](HWND calibration) {
                Choose(calibration, what, "Image Chain");
                if (place) Choose(calibration, where, place);
                Click(calibration, begin);
                outcome = Text(calibration, status);
            });
        });
        return outcome;
    }
};

TEST_F(GodwitDialogs, ThePreviewShowsWhatIsPrinted) {
    constexpr int dateFormat = 1505;
    // The number is filled up to four digits: 98 becomes 0098. The preview and the scanner's print
    // must both give the text on the right.
    for (const auto& [text, printed] :
         {std::pair{"Case %04S %Y", "Case 0098 25052004"},
          {"%-Y to %Y", "25-05-2004 to 25-05-2004"}}) {  // dates of a line are alike
        Start("long", "letter*5");
        ExpectPreviewIsPrinted(text, printed,
                               [&](HWND imprinter) { Choose(imprinter, dateFormat, "DDMMYYYY"); });
    }
}

TEST_F(GodwitDialogs, TheScannerIsCalibrated) {
    MakeHaste();
    Start("long", "blank*2");
    // The lamps are cold at first, so calibration has to wait for them and still complete.
    scanner->CoolDown(10);
    EXPECT_EQ(Calibrated(nullptr), "Calibration complete.");
    EXPECT_EQ(scanner->Calibrated(), "IC");
    // The flatbed can only be chosen on a form that has a glass.
    Start("front", "blank*2");
    EXPECT_EQ(Calibrated("Flatbed"), "Calibration complete.");
    EXPECT_EQ(scanner->Calibrated(), "PC");
}

TEST_F(GodwitDialogs, CalibrationCanBeCancelled) {
    MakeHaste();
    Start("long", "blank");
    scanner->CoolDown(600);
    const DWORD start = GetTickCount();
    OpenFromSettings(ScannerControl, [&](HWND control) {
        OpenInner(control, Calibrate, [&](HWND calibration) {
            constexpr int what = 1160, begin = 1178;
            Choose(calibration, what, "Image Chain");
            // The click below doesn't return before the calibration is over, so Cancel has to come
            // from a second thread. It is posted, not sent, and so doesn't wait for the dialog to
            // answer.
            std::thread user([=] {  // while the lamps warm up
                Sleep(10'000);
                PostMessage(calibration, WM_COMMAND, IDCANCEL, 0);
            });
            Click(calibration, begin);
            // A thread that is still joinable when it is destroyed ends the program, so it is
            // joined before the dialog's callback returns.
            user.join();
            EXPECT_FALSE(IsWindowVisible(calibration));
        });
    });
    // The lamps would stay cold for far longer than this, so only the cancelling can have ended
    // the wait.
    EXPECT_LT(GetTickCount() - start, 60'000u);
    // Warm lamps again: the scan that follows shows that the cancelled calibration has left the
    // scanner free.
    scanner->CoolDown(0);
    PutPaper("letter");
    EXPECT_THAT(host->ScanAll(), SizeIs(1)) << host->ErrorText(host->end);
}

TEST_F(GodwitDialogs, AllOfTheImageChainIsCalibratedSheetBySheet) {
    MakeHaste();
    Start("front", "blank*2");
    const std::string before = scanner->Calibrated();
    // Calls the export by its decorated name, as another program would, and hands it the driver
    // object from the host's handle block. The 8 in the name is the size of its two arguments in
    // bytes.
    const auto calibrate = [&] {
        using Function = LRESULT(void* driver, LPARAM);
        FindExport<Function>(LoadLibrary("godwit.qxn"), "_CalibrateImageChain@8")(
            static_cast<SDKHandleBlock*>(host->driver.context)->driver, 0);
    };
    int answer = IDCANCEL;
    // The answer is captured by reference, so changing the variable changes what the later message
    // boxes get. With Cancel nothing may be calibrated.
    user.onMessage([&](const ShownMessage&) { return answer; });
    calibrate();
    EXPECT_EQ(scanner->Calibrated(), before);
    answer = IDOK;
    calibrate();
    EXPECT_THAT(user.messages().back().text, HasSubstr("Calibration succeeded"));
    // Only the end is compared, because the scanner keeps its list from earlier tests. Both parts
    // must be there, and in this order.
    EXPECT_THAT(scanner->Calibrated(), testing::EndsWith("IC, PC"));
}

TEST_F(GodwitDialogs, TheImprinterPrintsATestPage) {
    MakeHaste();
    Start("long", "letter*2");
    ExpectTestPage();
}

}  // namespace
