/*
 * Runs the driver against a simulated scanner and compares what an application receives with what
 * was on the paper. Settings go from the test through DriverHost into the driver, its commands go
 * to the simulator, and the pages that come back are held against pictures computed straight from
 * the same paper. The scanner outlives the single test, so the fixture brings it to a known state
 * before it loads the driver, and afterwards demands that the simulator had no complaint about the
 * commands. Two derived fixtures add a second thread that presses keys, and a simulated user who
 * works the dialogs.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <random>
#include <thread>

#include "imaging/fax_coder.h"
#include "kit/driver/testing/dialog_user.h"
#include "kit/driver/testing/sheets.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/sync.h"
#include "platform/system/time.h"
#include "sim/profiles/jacana.h"
#include "sim/simulator.h"
#include "sim/testing/decode_jpeg.h"
#include "sim/testing/photograph.h"

namespace {

using sim::ImageKind;
using sim::SheetSide;
using sim::Trouble;
using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;
using Bytes = std::vector<std::uint8_t>;

// Values of tag::ScanType. Automatic takes the sheets in the feeder even though a form lies on the
// glass, as the first test shows. Duplex delivers the front of a sheet first, BackFirst its back.
enum ScanTypes { Automatic = 0, Flatbed = 2, Front = 3, Duplex = 4, BackFirst = 5, BackOnly = 6 };
constexpr int resolution = 200;
// Tag numbers that the tests set directly or look up among the tags of a delivered page.
constexpr int endorserText = 1411, firstNumber = 1412, numberStep = 4198, lastText = 5086, doubleFeeds = 5048,
              backing = 4194;

class Jacana : public testing::Test {
  protected:
    // GoogleTest calls this once for each suite, and the derived fixtures inherit it, so it runs
    // for them as well. Within a suite the tests share the scanner.
    static void SetUpTestSuite() {
        sim::AddScanner("Post room", {{"Profile", "jacana"}, {"Connection", "SCSI 0-3"}, {"Glass", "form"}});
    }
    void SetUp() override {
        testclock::SetSpeed(20);
        Connect("SCSI 0-3");
        scanner = std::static_pointer_cast<sim::JacanaScanner>(sim::FindScanner("Post room"));
        // Paper and modes left by the test before must be gone before Open, because the driver
        // already talks to the scanner while it is loaded.
        scanner->PowerCycle();
        scanner->TakePaperOut();
        Open();
    }
    void TearDown() override {
        // The driver is closed first, so that the commands it sends on closing are judged too.
        host.reset();
        EXPECT_THAT(scanner->Complaints(), IsEmpty());
        testclock::Restore();
    }

    // The driver finds its model and connection in this file when it is loaded. A change takes
    // effect with the next Open, not in a host that already exists.
    static void Connect(const char* connection) {
        WritePrivateProfileString("jacana", "Model", "Tessin VK-38", "setscan.ini");
        WritePrivateProfileString("jacana", "Connection", connection, "setscan.ini");
    }
    void Open() {
        host.reset();
        host.emplace("jacana");
        // A failed ASSERT leaves only this function. Called from SetUp it still keeps the test
        // from running, but a test that calls Open itself goes on.
        ASSERT_EQ(ErrorNumber(host->result), 0) << host->ErrorText(host->result);
        host->Set(tag::XResolution, resolution);
    }
    // Compression, positions and other tags aren't touched here. A test that changes them has to
    // set them back before its next scan.
    void Choose(int scanType, ImageKind kind, const std::string& paper = "letter, form") {
        Refill(*scanner, paper);
        host->Set(tag::ScanType, scanType);
        host->SetKind(kind);
    }
    // One Scan and a Flush instead of ScanAll, since there is no stack to run out. A failure gives
    // an empty vector, which the callers' size checks catch.
    std::vector<DeliveredPage> ScanGlass() {
        std::vector<DeliveredPage> pages(1);
        if (!host->Scan(pages[0])) pages.clear();
        host->driver.Send(message::Flush);
        return pages;
    }

    // What a camera over the paper would see.
    static Bytes Photograph(const char* paper, SheetSide side, ImageKind kind) {
        return AsDelivered(sim::Photograph(
            paper, side, {.xResolution = resolution, .yResolution = resolution, .kind = kind}));
    }

    std::shared_ptr<sim::JacanaScanner> scanner;
    std::optional<DriverHost> host;
};

// Six sources with three kinds of image make eighteen scans. The list of each source gives the
// order in which sides must arrive: for Duplex both sides of the letter, then both of the form.
// The flatbed gives the form, because that is what SetUpTestSuite laid on the glass.
TEST_F(Jacana, DeliversWhatACameraSees) {
    struct Seen {
        const char* paper;
        SheetSide side;
    };
    const Seen front1{"letter", SheetSide::Front}, back1{"letter", SheetSide::Back};
    const Seen front2{"form", SheetSide::Front}, back2{"form", SheetSide::Back};
    const std::pair<int, std::vector<Seen>> sources[] = {{Flatbed, {front2}},
                                                         {Automatic, {front1, front2}},
                                                         {Front, {front1, front2}},
                                                         {BackOnly, {back1, back2}},
                                                         {Duplex, {front1, back1, front2, back2}},
                                                         {BackFirst, {back1, front1, back2, front2}}};
    for (const auto& [scanType, sides] : sources) {
        for (const ImageKind kind : {ImageKind::Lineart, ImageKind::Grey, ImageKind::Colour}) {
            SCOPED_TRACE(testing::Message()
                         << "scan type " << scanType << ", image " << static_cast<int>(kind));
            Choose(scanType, kind);
            const auto pages = scanType == Flatbed ? ScanGlass() : host->ScanAll();
            // The sizes must agree before the loop, which uses one index for both lists.
            ASSERT_EQ(pages.size(), sides.size()) << host->ErrorText(host->end);
            for (std::size_t i = 0; i < pages.size(); ++i)
                EXPECT_TRUE(pages[i].data == Photograph(sides[i].paper, sides[i].side, kind)) << i;
        }
    }
}

TEST_F(Jacana, ColourComesAsJpegThatAnyViewerShows) {
    Choose(Duplex, ImageKind::Colour);
    host->Set(tag::Compression, compression::Jpeg);
    const auto pages = host->ScanAll();
    ASSERT_THAT(pages, SizeIs(4)) << host->ErrorText(host->end);
    const DecodedJpeg picture = DecodeJpeg(pages[0].data);
    // A letter sheet is 8.5 by 11 inches: at 200 dots per inch that makes 1700 by 2200.
    EXPECT_EQ(picture.width, 1700);
    EXPECT_EQ(picture.lines, 2200);
    EXPECT_EQ(picture.dotsPerInch, resolution);
}

// Goes through the ways a sheet shorter than the page can end: filled up to 2200 lines, cut at the
// sheet's own length, or measured. The settings build on each other, so the order of the blocks
// and the resets between them matter.
TEST_F(Jacana, ShortSheetsFillTheirPageOrEndIt) {
    // Dots in a line. In grey that is also its number of bytes.
    constexpr std::size_t line = 1700;
    const Bytes cheque = Photograph("cheque", SheetSide::Front, ImageKind::Grey);
    // The simulator measures paper in 1/1200 inch, and 1200 / 200 = 6 of these units make one
    // line.
    const std::size_t lines = static_cast<std::size_t>(sim::ReadStack("cheque").front().length) / 6;
    Choose(Front, ImageKind::Grey, "cheque");
    auto pages = host->ScanAll();
    ASSERT_THAT(pages, SizeIs(1));
    ASSERT_EQ(pages[0].data.size(), 2200 * line);
    EXPECT_EQ(pages[0].data.back(), 0);  // white

    std::vector<Bytes> sheets;
    // The same cheque is scanned plain and in Group 4. The lines that fill the page have to be
    // added in coded form the second time, and decoding must give exactly the plain page.
    for (const int compression : {compression::None, compression::Group4}) {
        Choose(Front, ImageKind::Lineart, "cheque");
        host->Set(tag::Compression, compression);
        pages = host->ScanAll();
        ASSERT_THAT(pages, SizeIs(1)) << host->ErrorText(host->end);
        EXPECT_EQ(pages[0].tags.at(tag::ImageLength), 2200);
        sheets.push_back(std::move(pages[0].data));
    }
    host->Set(tag::Compression, 1);
    EXPECT_TRUE(DecodeGroup4(sheets[1], line, 2200, 1) == sheets[0]);

    Choose(Front, ImageKind::Grey, "cheque");
    // With this backing the added lines are black, which is 255 in a delivered grey page.
    host->Set(backing, 3);
    pages = host->ScanAll();
    ASSERT_THAT(pages, SizeIs(1));
    EXPECT_EQ(pages[0].data.back(), 255);
    host->Set(backing, 0);

    Choose(Front, ImageKind::Grey, "cheque");
    host->Load({{"LongPage", "1"}});
    // Load comes after Choose, so the scan type is chosen once more behind it. Other tests keep
    // the same order.
    host->Set(tag::ScanType, Front);
    pages = host->ScanAll();
    ASSERT_THAT(pages, SizeIs(1));
    EXPECT_EQ(pages[0].data.size(), lines * line);
    EXPECT_EQ(pages[0].tags.at(tag::ImageLength), lines);

    // It ends above the area: of what has no line programs make damaged files, or none.
    for (const int compression : {compression::None, compression::Group4}) {
        for (const char* isLong : {"1", "0"}) {
            Choose(Front, ImageKind::Lineart, "cheque");
            host->Load({{"LongPage", isLong}});
            host->Set(tag::ScanType, Front);
            host->Set(tag::Compression, compression);
            // 1200 lines are six inches, which is below the end of the cheque, so the area holds
            // nothing of the sheet.
            host->Set(tag::YPosition, 1200);
            // A page that may end with its sheet still gets one line, the other its full length.
            // The length is read before the scan, as the page is to have what was asked for.
            const LONG rows = *isLong == '1' ? 1 : host->Get(tag::ImageLength);
            pages = host->ScanAll();
            ASSERT_THAT(pages, SizeIs(1)) << host->ErrorText(host->end);
            EXPECT_EQ(pages[0].tags.at(tag::ImageLength), rows);
            const Bytes& data = pages[0].data;
            // Nothing but white is expected: a line of 1700 dots takes (1700 + 7) / 8 = 213 bytes,
            // all zero.
            EXPECT_EQ(compression == compression::None ? data : DecodeGroup4(data, line, rows, 1),
                      Bytes((line + 7) / 8 * static_cast<std::size_t>(rows)));
            // Set back inside the loop, because Choose leaves the position alone.
            host->Set(tag::YPosition, 0);
        }
    }
    host->Set(tag::Compression, 1);

    Choose(Front, ImageKind::Colour, "cheque");
    host->Load({});
    host->Set(tag::ScanType, Front);
    host->Set(tag::Compression, compression::Jpeg);
    pages = host->ScanAll();
    ASSERT_THAT(pages, SizeIs(1)) << host->ErrorText(host->end);
    // A JPEG page isn't filled up. It has the lines of the cheque and not 2200, although LongPage
    // is no longer set.
    EXPECT_EQ(DecodeJpeg(pages[0].data).lines, lines);
    host->Set(tag::Compression, 1);

    Choose(Front, ImageKind::Grey, "cheque");
    host->Load({{"DetectPageSize", "1"}});
    pages = host->ScanAll();
    ASSERT_THAT(pages, SizeIs(1)) << host->ErrorText(host->end);
    // The measured width is a multiple of eight dots, so a line of black and white ends on a whole
    // byte.
    EXPECT_EQ(pages[0].tags.at(tag::ImageWidth) % 8, 0);
    EXPECT_EQ(pages[0].data.size(), lines * static_cast<std::size_t>(pages[0].tags.at(tag::ImageWidth)));
    for (const int left : {200, 900}) {  // the page is the sheet all the same
        Choose(Front, ImageKind::Grey, "cheque");
        host->Set(tag::XPosition, left);
        const auto moved = host->ScanAll();
        ASSERT_THAT(moved, SizeIs(1)) << host->ErrorText(host->end);
        EXPECT_TRUE(moved[0].data == pages[0].data) << left;
    }
    host->Set(tag::XPosition, 0);

    // With sheets of different size in one stack, each page must have the width of its own sheet,
    // whether or not the next is drawn in early.
    for (const LONG ahead : {0, 1}) {
        host->Set(tag::ScanAhead, ahead);
        scanner->PutPaper("cheque, letter");
        const auto stack = host->ScanAll();
        ASSERT_THAT(stack, SizeIs(2)) << host->ErrorText(host->end);
        EXPECT_EQ(stack[0].tags.at(tag::ImageWidth), pages[0].tags.at(tag::ImageWidth)) << ahead;
        // 1700 isn't a multiple of eight. Its neighbours 1696 and 1704 both lie within the
        // tolerance of 7.
        EXPECT_NEAR(stack[1].tags.at(tag::ImageWidth), 1700, 7) << ahead;
    }
}

// Fed sideways, pages are turned before the application gets them: fronts one way, backs the other.
TEST_F(Jacana, PagesMayBeFedSideways) {
    // The area as the application sees it on the upright page, in dots. On the sheet in the feeder
    // it lies turned, 600 wide and 800 long.
    constexpr int fedSideways = 2, left = 100, top = 700, width = 800, lines = 600, dot = 6;
    Choose(Duplex, ImageKind::Grey, "form");
    host->Set(tag::ScanOrientation, fedSideways);
    host->Set(tag::DataOrientation, 1);
    host->Set(tag::XPosition, left);
    host->Set(tag::YPosition, top);
    host->Set(tag::ImageWidth, width);
    host->Set(tag::ImageLength, lines);
    const auto pages = host->ScanAll();
    ASSERT_THAT(pages, SizeIs(2)) << host->ErrorText(host->end);
    for (const bool isBack : {false, true}) {
        const DeliveredPage& page = pages[isBack];
        ASSERT_EQ(page.tags.at(tag::ImageWidth), width);
        ASSERT_EQ(page.data.size(), static_cast<std::size_t>(width) * lines);
        // The same area on the sheet as it was fed. For the front it begins 700 dots from the left
        // and 1700 - 100 - 800 = 800 from the top. For the back, turned the other way, it begins
        // 2200 - 700 - 600 = 900 from the left and 100 from the top.
        const sim::Picture seen = sim::Photograph("form", isBack ? SheetSide::Back : SheetSide::Front,
                                                  {.xResolution = resolution,
                                                   .yResolution = resolution,
                                                   .left = (isBack ? 2200 - top - lines : top) * dot,
                                                   .top = (isBack ? left : 1700 - left - width) * dot,
                                                   .width = lines * dot,
                                                   .length = width * dot,
                                                   .kind = ImageKind::Grey});
        int wrong = 0;
        for (int y = 0; y < lines; ++y)
            for (int x = 0; x < width; ++x) {
                // A line of the page is a column on the sheet. The page's first dot is the first
                // dot in row 799 of the front, but the last dot, 599, in row 0 of the back.
                const int dotOnSheet = isBack ? seen.Row(x)[lines - 1 - y] : seen.Row(width - 1 - x)[y];
                // The photograph has white as 255 and the delivered page as 0, hence the
                // difference. Counting mismatches gives one message for a side instead of up to
                // 480000.
                wrong += page.data[static_cast<std::size_t>(y * width + x)] != 255 - dotOnSheet;
            }
        EXPECT_EQ(wrong, 0) << (isBack ? "back" : "front");
    }
}

TEST_F(Jacana, SeparatorsAreKnownByTheirLength) {
    // JobSepLength is given in whole inches, so the cheque's length in 1/1200 inch is divided
    // down.
    const int inches = sim::ReadStack("cheque").front().length / 1200;
    enum { Tell = 1, TellAndStop = 3 };
    for (const int mode : {Tell, TellAndStop}) {
        Choose(Duplex, ImageKind::Lineart, "letter, cheque, letter");
        host->Load({{"DetectJobSep", std::to_string(mode)}, {"JobSepLength", std::to_string(inches)}});
        host->Set(tag::ScanType, Duplex);
        host->Set(tag::ScanAhead, 1);
        DeliveredPage page;
        std::vector<LONG> marks;  // behind the separator, or on it when nothing follows
        for (bool isThere = host->Scan(page); isThere; isThere = host->ScanNext(page))
            marks.push_back(host->Get(tag::JobSeparatorDetected));
        EXPECT_EQ(host->end, error::NoPage) << host->ErrorText(host->end);
        // Three duplex sheets make six pages, and with Tell the mark is on the fifth, the first
        // behind the cheque. With TellAndStop the batch ends after the cheque, so the mark is on
        // the fourth page, its back.
        EXPECT_THAT(marks,
                    mode == Tell ? ElementsAreArray({0, 0, 0, 0, 1, 0}) : ElementsAreArray({0, 0, 0, 1}));
    }
}

// Scanning ahead is switched off while the batch runs. Sheets already on their way are still
// delivered, with both sides, but the rest of the nine stay in the feeder.
TEST_F(Jacana, TakesNoFurtherSheetsAfterAStop) {
    Choose(Duplex, ImageKind::Lineart, "letter*9");
    host->Set(tag::ScanAhead, 1);
    DeliveredPage page;
    ASSERT_TRUE(host->Scan(page));
    host->Set(tag::ScanAhead, 0);
    int pages = 1;
    while (pages < 18 && host->ScanNext(page)) ++pages;
    EXPECT_EQ(host->end, error::NoPage) << host->ErrorText(host->end);
    EXPECT_EQ(pages % 2, 0);
    EXPECT_GT(scanner->SheetsLeft(), 2u);
}

// ---- Trouble

TEST_F(Jacana, FaultsAreToldAndTheNextBatchWorks) {
    // Double feeds are told only when their detection is on.
    host->Set(doubleFeeds, 1);
    Choose(Duplex, ImageKind::Grey);
    // Each row pairs a part of the expected message with what brings the fault about.
    ExpectTellsFaults(
        *host, *scanner,
        {{"Error loading or ejecting paper.", [&] { scanner->FailPage(2, Trouble::Jam); }},
         {"Two sheets were fed at once.", [&] { scanner->FailPage(2, Trouble::DoubleFeed); }},
         {"The ADF has been lifted. Close ADF before scanning.", [&] { scanner->OpenCover(true); }},
         {"check its cable", [&] { scanner->UnplugAfter(100'000); }},
         {"No page", [&] { scanner->TakePaperOut(); }}},
        2);
}

// The same host scans before and after, so the driver has to get over the restart without being
// loaded again.
TEST_F(Jacana, GoesOnAfterTheScannerWasSwitchedOffAndOn) {
    Choose(Front, ImageKind::Lineart, "letter");
    EXPECT_THAT(host->ScanAll(), SizeIs(1));
    scanner->PowerCycle();
    Choose(Front, ImageKind::Lineart, "letter");
    EXPECT_THAT(host->ScanAll(), SizeIs(1)) << host->ErrorText(host->end);
}

TEST_F(Jacana, ScannersMayHaveLess) {
    // The connection is read at loading, so the old driver is closed before the file is changed.
    host.reset();
    // The name has to begin with "VK-38", or JacanaDeviceC::AcceptsDevice turns the device down.
    sim::AddScanner("VK-38 desk", {{"Profile", "jacana"},
                                   {"Connection", "Still Image"},
                                   {"Feeder", "none"},
                                   {"Endorser", "0"},
                                   {"Processor", "0"},
                                   {"Glass", "form"}});
    Connect("STI - VK-38 desk");
    Open();
    const auto pages = ScanGlass();
    ASSERT_THAT(pages, SizeIs(1)) << host->ErrorText(host->end);
    EXPECT_TRUE(pages[0].data == Photograph("form", SheetSide::Front, ImageKind::Lineart));
    // TearDown asks only the scanner of the fixture, so this one is asked here.
    EXPECT_THAT(sim::FindScanner("VK-38 desk")->Complaints(), IsEmpty());
    sim::FindScanner("VK-38 desk")->Unplug();
}

TEST_F(Jacana, OneDriverAtATimeHasTheScanner) {
    // The fixture's own host still has the scanner, so loading a second one must fail. The error
    // is the result of loading, before anything is scanned.
    DriverHost other("jacana");
    EXPECT_EQ(other.ErrorText(other.result),
              "Cannot load driver; another driver is already running on this system. Close the other program "
              "and try again.");
}

// ---- Start key

class JacanaKeys : public Jacana {
  protected:
    void SetUp() override {
        Jacana::SetUp();
        // After the base SetUp, which would otherwise set the speed back to 20. Timeouts of half a
        // minute are waited out here several times.
        testclock::SetSpeed(50);
    }
    // What happens two seconds after the scan has begun to wait.
    std::size_t ScanWhile(const char* mode, std::function<void()> happens, SavedSettings settings = {}) {
        settings["UseStartButton"] = mode;
        host->Load(settings);
        host->Set(tag::ScanType, Front);
        std::thread somebody([&] {
            Sleep(2000);
            happens();
        });
        start = GetTickCount();
        const std::size_t pages = host->ScanAll().size();
        waited = GetTickCount() - start;
        // The thread uses `happens` of this call, so it must have ended before the function
        // returns.
        somebody.join();
        return pages;
    }
    DWORD start = 0, waited = 0;
};

// Values of UseStartButton as they are saved, the same as start_mode::StartKey and
// start_mode::Automatic.
constexpr char startKey[] = "2", automatic[] = "3";

TEST_F(JacanaKeys, StartAScanAndEndIt) {
    Choose(Front, ImageKind::Lineart, "letter*2");
    EXPECT_EQ(ScanWhile(startKey, [&] { scanner->PressStart(); }), 2u) << host->ErrorText(host->end);
    // Once a stack has been scanned, a wait that ends without another is the normal end of the
    // batch and not an error.
    EXPECT_EQ(host->end, error::NoPage);
    EXPECT_GE(waited, 30'000u);  // for another stack

    Choose(Front, ImageKind::Lineart, "letter*2");
    EXPECT_EQ(ScanWhile(startKey, [&] { scanner->PressCancel(); }), 0u);
    EXPECT_EQ(host->ErrorText(host->end), "The user cancelled the operation with the front-panel button");
    EXPECT_LT(waited, 25'000u);

    // The cancelled scan took no sheet, so paper still lies in the feeder and only the key is
    // missing.
    EXPECT_EQ(ScanWhile(startKey, [] {}), 0u);
    EXPECT_EQ(host->ErrorText(host->end),
              "The scanner timed out while waiting for the Start Button to be pressed.");
    EXPECT_GE(waited, 30'000u);
}

TEST_F(JacanaKeys, PaperAloneCanStartAScan) {
    // The feeder must be empty at first, or the scan would start before the paper is put in.
    scanner->TakePaperOut();
    EXPECT_EQ(ScanWhile(automatic, [&] { scanner->PutPaper("letter"); }), 1u) << host->ErrorText(host->end);
    EXPECT_EQ(ScanWhile(automatic, [&] { scanner->PutPaper("letter"); },
                        {{"DetectPageSize", "1"}, {"Dither(1)(0)", "Download A"}}),
              1u)
        << host->ErrorText(host->end);
    // The run before has used up the sheet. The message speaks of paper here and not of the key.
    EXPECT_EQ(ScanWhile(automatic, [] {}), 0u);
    EXPECT_EQ(host->ErrorText(host->end),
              "The scanner timed out while waiting for a page to be placed in the feeder.");
}

// ScanNext is called without a Scan before it, so the driver has to wait for paper when it is
// merely asked for it. Two duplex sheets make four pages.
TEST_F(JacanaKeys, ApplicationsMayAskForPaperBeforeTheyScan) {
    for (const char* mode : {startKey, automatic}) {
        scanner->TakePaperOut();
        testclock::Advance(1000);
        host->Load({{"UseStartButton", mode}});
        host->Set(tag::ScanType, Duplex);
        std::thread somebody([&] {
            Sleep(2000);
            scanner->PutPaper("letter*2");
            scanner->PressStart();
        });
        DeliveredPage page;
        int pages = 0;
        while (host->ScanNext(page)) ++pages;
        somebody.join();
        EXPECT_EQ(pages, 4) << host->ErrorText(host->end);
        EXPECT_EQ(host->end, error::NoPage);
        testclock::Advance(1000);
        // The finished batch doesn't answer for this question. A new wait begins, and it ends in a
        // timeout.
        EXPECT_FALSE(host->ScanNext(page));
        EXPECT_THAT(host->ErrorText(host->end), HasSubstr("timed out"));
    }
}

// Also when it was pressed before anybody asked, and the sheet lies on the glass.
TEST_F(JacanaKeys, StartTheScanThatTheyWerePressedFor) {
    constexpr LONG automaticSource = 0;
    DeliveredPage page;
    Choose(Front, ImageKind::Lineart, "letter");
    host->Load({{"UseStartButton", startKey}});
    // Paper alone doesn't start a scan in this mode, so the question must end with the message
    // about the key.
    EXPECT_FALSE(host->ScanNext(page)) << "there is only paper";
    EXPECT_THAT(host->ErrorText(host->end), HasSubstr("Start Button"));
    scanner->LayOnGlass("letter");
    for (const char* mode : {startKey, automatic}) {
        for (const bool asksFirst : {false, true}) {
            SCOPED_TRACE(std::string(mode) + (asksFirst ? ", asks first" : ""));
            scanner->TakePaperOut();
            // Ends what the round before began, so that no waiting state is carried into the next
            // one.
            host->driver.Send(message::Flush);
            host->Load({{"UseStartButton", mode}});
            host->Set(tag::ScanType, automaticSource);
            scanner->PressStart();
            start = GetTickCount();
            if (asksFirst) {
                // The feeder is empty, so the answer is no. The key press must outlast the
                // question all the same, because the Scan below relies on it.
                EXPECT_FALSE(host->ScanNext(page));
            }
            EXPECT_TRUE(host->Scan(page)) << host->ErrorText(host->end);
            // Less than the timeout of 30 seconds, so the earlier press was used and nothing was
            // waited out.
            EXPECT_LT(GetTickCount() - start, 25'000u);
        }
    }
}

// The sensor says for a moment behind each sheet that there are none.
TEST_F(JacanaKeys, ArePressedOnceForAStack) {
    testclock::SetSpeed(1);
    scanner->Behave({.bounce = std::chrono::milliseconds(75)});
    Choose(Front, ImageKind::Lineart, "letter*3");
    host->Load({{"UseStartButton", startKey}});
    host->Set(tag::ScanType, Front);
    // Pressed this once for three sheets. If the driver took the bounce of the sensor for the end
    // of the stack, it would wait for a second press that doesn't come.
    scanner->PressStart();
    DeliveredPage page;
    for (int sheet = 1; sheet <= 3; ++sheet)
        EXPECT_TRUE(host->ScanNext(page)) << sheet << host->ErrorText(host->end);
    // The scanner is shared with later tests, so its usual behaviour is set again.
    scanner->Behave({});
}

TEST_F(JacanaKeys, LetProgramsAskForPaperAsOftenAsTheyLike) {
    Choose(Front, ImageKind::Lineart, "letter*2");
    host->Load({{"UseStartButton", startKey}});
    host->Set(tag::ScanType, Front);
    scanner->PressStart();
    DeliveredPage page;
    start = GetTickCount();
    for (int sheet = 1; sheet <= 2; ++sheet) {
        for (int question = 1; question <= 3; ++question) {
            // Starts with the opposite answer, so a question that leaves the value untouched
            // fails.
            LONG paper = NoPageNow;
            host->driver.Send(message::NextPage, 1, &paper);
            EXPECT_EQ(paper, PageWaiting) << sheet << question;
        }
        EXPECT_TRUE(host->ScanNext(page)) << sheet << host->ErrorText(host->end);
    }
    // Six questions and two sheets fit in less than one timeout: asking uses up neither the key
    // press nor the paper.
    EXPECT_LT(GetTickCount() - start, 25'000u);
}

TEST_F(JacanaKeys, ThatArePressedTwiceStillLetAnotherStackFollow) {
    for (const char* mode : {startKey, automatic}) {
        Choose(Front, ImageKind::Lineart, "letter*2");
        host->Load({{"UseStartButton", mode}});
        host->Set(tag::ScanType, Front);
        scanner->PressStart();
        DeliveredPage page;
        int pages = 0;
        std::thread somebody;
        while (host->ScanNext(page)) {
            // The second press comes while the stack is still running. It must not spoil the wait
            // for the next stack.
            if (++pages == 1) scanner->PressStart();
            if (pages != 2) continue;
            // Started once, behind the second page. The new stack comes eight seconds later, well
            // within the 30 that the driver waits.
            somebody = std::thread([&] {
                Sleep(8000);
                scanner->PutPaper("letter*2");
                scanner->PressStart();
            });
        }
        // With fewer than two pages there is no thread, and joining then would throw. A thread
        // that was started must be joined, or its destructor ends the program.
        if (somebody.joinable()) somebody.join();
        EXPECT_EQ(pages, 4) << mode << host->ErrorText(host->end);
    }
}

// The driver calls this while it waits. Here -1 tells it to give up.
int EndWaiting() {
    return -1;
}

TEST_F(JacanaKeys, AnApplicationCanEndTheWait) {
    Choose(Front, ImageKind::Lineart, "letter*2");
    host->driver.Send(message::SetLong, tag::YieldProcedure, reinterpret_cast<LPARAM>(&EndWaiting));
    EXPECT_EQ(ScanWhile(startKey, [] {}), 0u);
    // Paper is there but the key isn't pressed, so without the procedure this would last the full
    // 30 seconds.
    EXPECT_LT(waited, 25'000u);
    host->driver.Send(message::Flush);
    // The procedure is taken out, or it might end the next scan too. That scan shows that an
    // aborted wait leaves the driver usable.
    host->driver.Send(message::SetLong, tag::YieldProcedure, LPARAM{0});
    Choose(Front, ImageKind::Lineart, "letter*2");
    host->Load({{"UseStartButton", "0"}});
    host->Set(tag::ScanType, Front);
    EXPECT_THAT(host->ScanAll(), SizeIs(2)) << host->ErrorText(host->end);
}

// ---- Endorser

TEST_F(Jacana, SheetsCarryTheImprint) {
    testclock::SetLocalTime({.wYear = 2004, .wMonth = 5, .wDay = 25, .wHour = 12, .wMinute = 30});
    host->Set(endorserText, "Köln %2d %04S");
    // The numbers are 5, 7 and 9. Six pages but three imprints: the counter moves with the sheet
    // and not with the side.
    host->Set(firstNumber, 5);
    host->Set(numberStep, 2);
    Choose(Duplex, ImageKind::Lineart, "letter*3");
    const auto pages = host->ScanAll();
    ASSERT_THAT(pages, SizeIs(6)) << host->ErrorText(host->end);
    EXPECT_THAT(scanner->Printed(),
                ElementsAre("Köln 2004/05/25 0005", "Köln 2004/05/25 0007", "Köln 2004/05/25 0009"));
    EXPECT_EQ(pages[5].texts.at(lastText), "Köln 2004/05/25 0009");

    const int behindGoodScans = 1, printer = 1142;
    // The same line of text, now printed when a sheet was scanned without error. Its two sheets
    // take 11 and 13.
    host->Set(printer, behindGoodScans);
    Choose(Front, ImageKind::Lineart, "letter*2");
    EXPECT_THAT(host->ScanAll(), SizeIs(2)) << host->ErrorText(host->end);
    ASSERT_EQ(scanner->Printed().size(), 5u);
    EXPECT_EQ(scanner->Printed().back(), "Köln 2004/05/25 0013");  // counted on
    host->Set(printer, 0);
    host->Set(tag::ScanAhead, 1);
    for (const char* number : {"0015", "0017"}) {  // none is lost when the feeder turns out to be empty
        Choose(Front, ImageKind::Lineart, "letter");
        EXPECT_THAT(host->ScanAll(), SizeIs(1)) << host->ErrorText(host->end);
        EXPECT_THAT(scanner->Printed().back(), testing::EndsWith(number));
    }
    // From 0 one step back gives 999999999, and from there one step on gives 0. With "%04S" the
    // number 10000 shows its last four digits, "0000", while "%S" in the same text shows all of
    // it, so the width cuts what is printed and not the counter.
    const struct {
        const char* text;
        int first, step;
        const char* last;
    } ends[] = {{"%S", 0, -1, "999999999"},
                {"%S", 999'999'999, 1, "0"},
                {"%04S", 9999, 1, "0000"},
                {"%S %04S", 9999, 1, "10000 0000"}};
    for (const auto& [text, first, step, last] : ends) {
        for (const int when : {behindGoodScans, 0}) {
            host->Set(endorserText, text);
            host->Set(printer, when);
            host->Set(firstNumber, first);
            host->Set(numberStep, step);
            Choose(Front, ImageKind::Lineart, "letter*2");
            EXPECT_THAT(host->ScanAll(), SizeIs(2)) << host->ErrorText(host->end);
            EXPECT_EQ(scanner->Printed().back(), last);
        }
    }

    const std::pair<std::string, const char*> wrong[] = {
        {std::string(41, 'x'), "The endorser text contains too many characters."},
        {"%9d", "The endorser text is invalid."},
        {"Łódź %S", "The endorser text is invalid."}};  // it has no letters for that
    for (const auto& [text, message] : wrong) {
        host->Set(endorserText, text.c_str());
        // The same message must come from the question before the scan and from the scan itself.
        EXPECT_EQ(host->ErrorText(host->driver.Send(message::DownloadEndorser)), message);
        Choose(Front, ImageKind::Lineart, "letter");
        EXPECT_THAT(host->ScanAll(), IsEmpty());
        EXPECT_EQ(host->ErrorText(host->end), message);
    }
    host->Set(endorserText, "%S");
    // No new paper is put in: this is the letter of the last invalid text, which was refused
    // before the sheet was fed.
    EXPECT_THAT(host->ScanAll(), SizeIs(1)) << "the sheet hasn't moved";
}

// ---- Dialogs

class JacanaDialogs : public Jacana, protected DialogUser {
  protected:
    using Jacana::Choose;
    enum Buttons {
        Endorser = 1322,
        PaperHandling = 1323,
        TestScanner = 1370,
        TestPrint = 1510,
        ClearCounter = 1520
    };

    // `act` works in a dialog that the scanner's settings have a button for.
    void OpenFromSettings(int button, std::function<void(HWND)> act) {
        // The handler for the inner dialog has to be in place before the click that opens it,
        // because that click doesn't return until the inner dialog has closed. IDOK then closes
        // the settings.
        user.onDialog([&, act](HWND settings) {
            user.onDialog(act);
            Click(settings, button);
            Click(settings, IDOK);
        });
        host->driver.Send(message::ShowSetupDialog, 0, LPARAM{2});
    }
};

TEST_F(JacanaDialogs, TheScannerTestsItself) {
    bool stayed = false, closed = false;
    OpenFromSettings(PaperHandling, [&](HWND paper) {
        user.onDialog([&](HWND test) {
            // The first OK runs the test and the dialog stays, the second closes it. One diagnosis
            // for two clicks shows that the second doesn't test again.
            Click(test, IDOK);
            stayed = IsWindowVisible(test) != FALSE;
            Click(test, IDOK);
            closed = !IsWindowVisible(test);
        });
        Click(paper, TestScanner);
        Click(paper, IDOK);
    });
    EXPECT_TRUE(stayed);
    EXPECT_TRUE(closed);
    EXPECT_EQ(scanner->Diagnoses(), 1);
}

TEST_F(JacanaDialogs, TellsOfSidesThatCantBeScannedTogether) {
    // Equal widths let the dialog close. 800 against 400 keeps it open, in either order of the
    // sides.
    for (const auto& [scanType, backWidth] :
         {std::pair<int, LONG>(Duplex, 800), {Duplex, 400}, {BackFirst, 400}}) {
        Choose(scanType, ImageKind::Grey, "letter");
        for (const auto& [side, width] : {std::pair<LONG, LONG>(1, 800), {-1, backWidth}}) {
            host->Set(tag::Window, side);
            host->Set(tag::ImageWidth, width);
        }
        // Both widths are set, so the selection goes back from the back side before the dialog
        // opens.
        host->Set(tag::Window, LONG{0});
        bool staysOpen = false;
        user.onDialog([&](HWND dialog) {
            ClickControl(GetDlgItem(dialog, IDOK));
            staysOpen = IsWindowVisible(dialog);
            // A dialog that stayed open must be cancelled, or ShowAreaDialog wouldn't return.
            if (staysOpen) ClickControl(GetDlgItem(dialog, IDCANCEL));
        });
        host->driver.Send(message::ShowAreaDialog, 0, LPARAM{0});
        EXPECT_EQ(staysOpen, backWidth != 800);
    }
}

TEST_F(JacanaDialogs, TheEndorserPrintsAPatternToLookAt) {
    scanner->PutPaper("letter*2");
    const std::size_t before = scanner->Printed().size();
    OpenFromSettings(Endorser, [&](HWND endorser) {
        Click(endorser, TestPrint);
        Click(endorser, IDOK);
    });
    EXPECT_THAT(user.messages(), IsEmpty());
    ASSERT_EQ(scanner->Printed().size(), before + 1);
    EXPECT_EQ(scanner->Printed().back(), "test pattern");
    constexpr int objectPosition = 0x31, release = 0x17;
    const std::vector<int> commands = scanner->Received();
    // The sheet has to be moved out before the scanner is released, so these two commands come
    // last and in this order.
    EXPECT_THAT(std::vector(commands.end() - 2, commands.end()), ElementsAre(objectPosition, release))
        << "the sheet comes out";
    EXPECT_EQ(scanner->SheetsLeft(), 1u);
}

TEST_F(JacanaDialogs, TablesOfTheUsersOwnChangeThePage) {
    constexpr int image = 1321, tables = 1431, patternA = 1450, greenCurve = 1453;
    std::string curve = "Negative\n1024\n";
    // Entry 0 is 1023 and entry 1023 is 0, so the curve turns every level into its opposite.
    for (int level = 1023; level >= 0; --level) curve += std::to_string(level) + '\n';
    WriteWholeFile("C:\\dots.qxh", "Checks\n2 2\n64 192\n192 64\n");
    WriteWholeFile("C:\\negative.qxg", curve);
    OpenFromSettings(image, [&](HWND dialog) {
        user.onDialog([&](HWND own) {
            user.chooseFile("C:\\negative.qxg");
            // A gamma file offered as a dither pattern. ReadTable turns the loader's error into
            // the message checked below. The two proper files that follow bring none, so there is
            // one message in all.
            Click(own, patternA);  // a table of another kind
            user.chooseFile("C:\\dots.qxh");
            Click(own, patternA);
            user.chooseFile("C:\\negative.qxg");
            Click(own, greenCurve);
            Click(own, IDOK);
        });
        Click(dialog, tables);
        Click(dialog, IDOK);
    });
    ASSERT_THAT(user.messages(), SizeIs(1));
    EXPECT_THAT(user.messages()[0].text, HasSubstr("The selected file is not in the correct format"));

    const int green = 9;
    Choose(Front, ImageKind::Grey, "letter");
    host->Set(1295, green);
    auto pages = host->ScanAll();
    ASSERT_THAT(pages, SizeIs(1)) << host->ErrorText(host->end);
    Bytes negative = Photograph("letter", SheetSide::Front, ImageKind::Grey);
    // For a byte the complement is 255 minus its value, which is what the curve loaded above does
    // to a grey level.
    std::ranges::transform(negative, negative.begin(), std::bit_not<>());
    EXPECT_TRUE(pages[0].data == negative);

    Choose(Front, ImageKind::Lineart, "letter");
    host->Set(tag::Dither, "Download A");
    pages = host->ScanAll();
    ASSERT_THAT(pages, SizeIs(1)) << host->ErrorText(host->end);
    // The expected page is made with the same 2 by 2 thresholds that were written to the pattern
    // file.
    const sim::Window dithered{.xResolution = resolution,
                               .yResolution = resolution,
                               .kind = ImageKind::Halftone,
                               .dither = {2, 2, {64, 192, 192, 64}}};
    EXPECT_TRUE(pages[0].data == sim::Photograph("letter", SheetSide::Front, dithered).data);
}

TEST_F(JacanaDialogs, AnImprintThatIsTooLongIsRefused) {
    constexpr int prints = 1500, text = 1501;
    bool stayed = false;
    OpenFromSettings(Endorser, [&](HWND endorser) {
        Click(endorser, prints);
        // The text goes to the child window inside the control, which takes the typing. 41 letters
        // are one more than the endorser prints.
        TypeText(GetWindow(GetDlgItem(endorser, text), GW_CHILD), std::string(41, 'x').c_str());
        Click(endorser, IDOK);
        stayed = IsWindowVisible(endorser) != FALSE;
        Click(endorser, IDCANCEL);
    });
    EXPECT_TRUE(stayed);
    EXPECT_THAT(user.messages(), SizeIs(1));
}

TEST_F(JacanaDialogs, ANewSectionLooksLikeThePageUntilItIsChanged) {
    constexpr int image = 1321, sections = 1410, count = 1460;
    std::vector<Bytes> pages;
    for (const char* number : {"0", "2"}) {
        Choose(Front, ImageKind::Lineart, "photo");
        // A brightness other than the usual one, so that a section starting from defaults instead
        // of the page's settings would show in the picture.
        host->Set(tag::Brightness, 220);
        OpenFromSettings(image, [&](HWND dialog) {
            user.onDialog([&](HWND place) {
                // Named in full because a plain Choose means the fixture's own, which fills the
                // feeder.
                DialogUser::Choose(place, count, number);
                Click(place, IDOK);
            });
            Click(dialog, sections);
            Click(dialog, IDOK);
        });
        for (DeliveredPage& page : host->ScanAll()) pages.push_back(std::move(page.data));
    }
    ASSERT_THAT(pages, SizeIs(2)) << host->ErrorText(host->end);
    EXPECT_TRUE(pages[0] == pages[1]);
}

TEST_F(JacanaDialogs, AnEmptyInkCartridgeIsTold) {
    constexpr char section[] = "jacana-Tessin VK-38", counter[] = "Endorser character count";
    testclock::SetLocalTime({.wYear = 2005, .wMonth = 2, .wDay = 1});
    // The driver writes its own count when it closes, so it must be closed before the number is
    // put into the file.
    host.reset();
    WritePrivateProfileString(section, counter, "5000001", "setscan.ini");
    Open();
    Choose(Front, ImageKind::Lineart, "letter");
    // The answers are prepared before the scan, since the driver opens the dialog in the middle of
    // it.
    user.answer("Have you replaced the ink cartridge?", IDYES);
    user.onDialog([&](HWND ink) {
        Click(ink, ClearCounter);
        Click(ink, IDOK);
    });
    EXPECT_THAT(host->ScanAll(), SizeIs(1)) << host->ErrorText(host->end);
    // The single message is the question about the cartridge.
    EXPECT_THAT(user.messages(), SizeIs(1));
    EXPECT_EQ(scanner->InkReplaced(), "ENDORSER RESET  2005 02 01");
    host.reset();
    // The count is saved on closing. The default of 1 keeps a missing entry from passing as a
    // cleared one.
    EXPECT_EQ(GetPrivateProfileInt(section, counter, 1, "setscan.ini"), 0u);
}

// ---- Settings that only dialogs have

TEST_F(Jacana, EachSettingChangesThePage) {
    const struct {
        ImageKind kind;
        SavedSettings settings;
    } changes[] = {
        {ImageKind::Grey, {{"Filter(1)", "1"}}},
        {ImageKind::Grey, {{"Filter(1)", "2"}}},
        {ImageKind::Grey, {{"GammaID(1)", "1"}}},
        {ImageKind::Grey, {{"GammaID(1)", "2"}}},
        {ImageKind::Grey, {{"GammaID(1)", "3"}}},
        {ImageKind::Grey, {{"BrightnessManual(1)(0)", "150"}}},
        {ImageKind::Grey, {{"ContrastManual(1)", "150"}}},
        {ImageKind::Grey, {{"Mirror(1)", "1"}}},
        {ImageKind::Grey, {{"FrameDeletion", "10"}}},
        {ImageKind::Grey, {{"DropoutColor", "1"}}},
        {ImageKind::Grey, {{"XOffsetFeeder", "5"}}},
        {ImageKind::Grey, {{"YOffsetFeeder", "5"}}},
        {ImageKind::Colour, {{"sRGB", "1"}}},
        {ImageKind::Colour, {{"ChannelEnable", "1"}, {"BrightnessChannel(1)", "150"}}},
        {ImageKind::Colour, {{"ChannelEnable", "1"}, {"ContrastChannel(2)", "150"}}},
        {ImageKind::Colour, {{"ChannelEnable", "1"}, {"GammaIDChannel(3)", "1"}}},
        {ImageKind::Lineart, {{"BrightnessManual(1)(0)", "200"}}},
        {ImageKind::Lineart, {{"Dither(1)(0)", "Error Diffusion"}}},
        {ImageKind::Lineart, {{"Dither(1)(0)", "95 lines"}}},
        {ImageKind::Lineart, {{"ReverseImageFormat(1)(0)", "1"}}},
        {ImageKind::Lineart, {{"Smoothing(1)(0)", "1"}}},
        {ImageKind::Lineart, {{"DynamicThresholding(1)", "1"}}},
        {ImageKind::Lineart, {{"DynamicThresholding(1)", "2"}}},
        {ImageKind::Lineart, {{"AutoPhotoLetter(1)", "1"}}},
    };
    std::map<ImageKind, Bytes> plain;
    const auto scan = [&](ImageKind kind, const SavedSettings& settings) {
        Choose(Front, kind, "photo");
        host->Load(settings);
        host->Set(tag::ScanType, Front);
        const auto pages = host->ScanAll();
        EXPECT_THAT(pages, SizeIs(1)) << host->ErrorText(host->end);
        // Resets the tags, so that a row doesn't carry its settings into the next.
        host->driver.Send(message::ResetTags);
        return pages.empty() ? Bytes() : pages[0].data;
    };
    for (const ImageKind kind : {ImageKind::Lineart, ImageKind::Grey, ImageKind::Colour})
        plain[kind] = scan(kind, {});
    for (const auto& [kind, settings] : changes) {
        const Bytes page = scan(kind, settings);
        // The size must stay the same, so the difference lies in the dots and not in the length of
        // the data.
        EXPECT_EQ(page.size(), plain[kind].size());
        EXPECT_FALSE(page == plain[kind]) << testing::PrintToString(settings);
    }
}

// Half of the page is white on black.
TEST_F(Jacana, SectionsHaveABlackAndWhiteOfTheirOwn) {
    // 1700 dots take 213 bytes: 212 full ones and one with four dots.
    constexpr std::size_t line = (1700 + 7) / 8, lines = 2200;
    Choose(Front, ImageKind::Lineart, "letter");
    host->Load({{"SubWindowCount(1)", "1"},
                {"YPositionInch(1)(1)", "11/2"},
                {"ImageWidthInch(1)(1)", "17/2"},
                {"ImageLengthInch(1)(1)", "11/2"},
                {"ReverseImageFormat(1)(1)", "1"}});
    host->Set(tag::ScanType, Front);
    const auto pages = host->ScanAll();
    ASSERT_THAT(pages, SizeIs(1)) << host->ErrorText(host->end);
    Bytes seen = Photograph("letter", SheetSide::Front, ImageKind::Lineart);
    ASSERT_EQ(seen.size(), line * lines);
    for (std::size_t i = seen.size() / 2; i < seen.size(); ++i) {
        const bool isLast = i % line == line - 1;  // 1700 dots end in the middle of a byte
        // Only the upper four bits of the last byte are dots. The lower four are padding, which
        // the scanner doesn't reverse.
        seen[i] ^= isLast ? 0xF0 : 0xFF;
    }
    EXPECT_TRUE(pages[0].data == seen);
}

// ---- Any mixture of settings is understood

std::vector<std::string> savedNames;
// SaveSettings calls this with the name of each setting. It is passed as a plain function pointer
// that can't carry a capture, so the names go into a global.
int NoteName(const char*, const char* key, const char*, const char*) {
    savedNames.push_back(key);
    return 1;
}

TEST_F(Jacana, AnyMixtureOfSettingsIsUnderstood) {
    savedNames.clear();
    host->driver.Send(message::SaveSettings, reinterpret_cast<WPARAM>(&NoteName), "");
    // With an empty or short list the rounds below would pass without trying anything.
    ASSERT_GT(savedNames.size(), 50u);
    const std::vector<std::string> numbers{"0", "1", "2", "3", "8", "50", "200"};
    const std::vector<std::string> dithers{"None", "95 lines", "6 x 6, 90 degree", "Error Diffusion",
                                           "Download B"};
    const auto isIn = [](const std::string& name, std::initializer_list<const char*> beginnings) {
        return std::ranges::any_of(beginnings, [&](const char* begin) { return name.starts_with(begin); });
    };
    // A constant seed gives the same mixtures in each run, so a failure can be repeated.
    std::mt19937 random(4711);
    const auto pick = [&](const std::vector<std::string>& values) {
        return values[random() % values.size()];
    };
    for (int round = 0; round < 60; ++round) {
        SavedSettings mixture;
        for (const std::string& name : savedNames) {
            // About one name in three is drawn. UseStartButton is among those left out because the
            // scan would wait for a key that nobody presses.
            if (random() % 3 != 0 || isIn(name, {"UseStartButton", "Deskew", "BlackBorder", "Filter", "Bar",
                                                 "Patch", "ScanType", "EndorserString", "Gamma", "DitherP"}))
                continue;
            mixture[name] = pick(name.starts_with("Dither") ? dithers : numbers);
        }
        // Its beginning is on the list of exceptions above, so this one filter is set on its own.
        mixture["Filter(1)"] = pick(numbers);
        const auto kind = static_cast<ImageKind>(std::array{0, 2, 3}[random() % 3]);
        Choose(std::array{Front, Duplex, BackOnly}[random() % 3], kind, "cheque");
        host->Load(mixture);
        // A low resolution keeps the sixty rounds short.
        host->Set(tag::XResolution, 100);
        host->ScanAll();
        // What the pages look like doesn't matter here. The batch must end because the feeder is
        // empty, and if it doesn't, the mixture is printed.
        ASSERT_EQ(host->end, error::NoPage) << host->ErrorText(host->end) << testing::PrintToString(mixture)
                                            << testing::PrintToString(scanner->Complaints());
        host->driver.Send(message::ResetTags);
    }
}

}  // namespace
