/*
 * Runs the curlew driver against a simulated scanner and checks what an application would get.
 * Tests put named sheets into the feeder, set tags on the host, scan, and then look at the pages,
 * their tags and host.end, which is error::NoPage after a scan that ended well. Where dots matter,
 * the expected page comes from a simulated photograph of the same sheet, which Seen turns into the
 * driver's form. Settings stay on a host from one scan to the next, so loops depend on what
 * earlier rounds left behind. Some tests open a second DriverHost on the same scanner.
 */
#include <bit>
#include <climits>
#include <future>
#include <numeric>
#include <random>
#include <thread>

#include "drivers/brisca/curlew/testing/fixture.h"
#include "drivers/brisca/device.h"
#include "sim/testing/drawn_sheet.h"
#include "sim/testing/photograph.h"

namespace {

using sim::ImageKind;
using sim::SheetSide;

// Values of tag::ScanType. With bothSides a sheet gives two pages, the front first, so that odd
// indices are backs; with frontOnly it gives one.
constexpr int frontOnly = 3, bothSides = 4;
// Set to 1, it makes the scanner take coarser steps and the driver make up for them;
// FastAndSmoothScansShowTheSamePicture shows how.
constexpr int scanningSpeed = 1408;

// The name is the whole difference from Curlew. Tests declared with this fixture use the same
// helpers on a scanner of that name.
struct LateBack : Curlew {
    LateBack() : Curlew("Late back") {}
};

// A page as applications get it: in grey ink, not light.
std::vector<std::uint8_t> Seen(const char* sheet, SheetSide side, sim::Window window) {
    // Backs come without colour even in a colour scan. They are photographed in grey, and each dot
    // is repeated three times to fill the samples of a colour page: 200 becomes 200, 200, 200.
    const bool isBackOfColour = window.kind == ImageKind::Colour && side == SheetSide::Back;
    if (isBackOfColour) window.kind = ImageKind::Grey;
    const sim::Picture picture = sim::Photograph(sheet, side, window);
    std::vector<std::uint8_t> seen;
    seen.reserve(picture.data.size() * (isBackOfColour ? 3 : 1));
    for (const std::uint8_t dot : picture.data) {
        // Asked before the kind, which for such a back was changed to Grey above; otherwise it
        // would be inverted as well. Real grey pages are inverted, so that light 200 becomes ink
        // 55, while black and white and colour pass as they are.
        if (isBackOfColour)
            seen.insert(seen.end(), 3, dot);
        else
            seen.push_back(window.kind == ImageKind::Grey ? static_cast<std::uint8_t>(~dot) : dot);
    }
    return seen;
}

// Two sheets are scanned for each mixture of sides and kind, and every page has to match its
// photograph byte for byte.
TEST_F(LateBack, BothSidesAreWhatCamerasOverThePaperSee) {
    constexpr int resolution = 200;
    host.Set(tag::XResolution, resolution);
    for (const int sides : {frontOnly, bothSides}) {
        for (const ImageKind kind : {ImageKind::Lineart, ImageKind::Grey, ImageKind::Colour}) {
            host.Set(tag::ScanType, sides);
            SetKind(kind);
            PutPaper("letter*2");
            const auto pages = host.ScanAll();
            EXPECT_EQ(host.end, error::NoPage) << host.ErrorText(host.end);
            ASSERT_EQ(pages.size(), sides == bothSides ? 4u : 2u);
            for (std::size_t i = 0; i < pages.size(); ++i) {
                // The index alone doesn't tell the side: with frontOnly, page 1 is the front of
                // the second sheet.
                const bool isBack = sides == bothSides && i % 2;
                EXPECT_TRUE(pages[i].data ==
                            Seen("letter", isBack ? SheetSide::Back : SheetSide::Front,
                                 {.xResolution = resolution, .yResolution = resolution, .kind = kind}))
                    << sides << ' ' << static_cast<int>(kind) << ' ' << i;
            }
        }
    }
}

// At the faster speed the driver fills in what the scanner leaves out. In black and white and in
// grey at 300 dots to the inch, the page shows 150 rows to the inch, each of them twice. In colour
// at 100, three neighbouring dots of a scan at 300 are averaged into one.
TEST_F(Curlew, FastAndSmoothScansShowTheSamePicture) {
    host.Set(tag::ScanType, bothSides);
    host.Set(tag::XResolution, 300);
    host.Set(scanningSpeed, 1);
    for (const ImageKind kind : {ImageKind::Lineart, ImageKind::Grey}) {
        SetKind(kind);
        PutPaper("letter");
        const auto pages = host.ScanAll();
        ASSERT_EQ(pages.size(), 2u) << host.ErrorText(host.end);
        for (const bool isBack : {false, true}) {
            const auto coarse = Seen("letter", isBack ? SheetSide::Back : SheetSide::Front,
                                     {.xResolution = 300, .yResolution = 150, .kind = kind});
            // Bytes in a row: Letter has 11 * 150 = 1650 rows in the coarse photograph. A grey row
            // at 300 dots to the inch has 2550 bytes.
            const std::size_t row = coarse.size() / 1650;
            std::vector<std::uint8_t> doubled;
            for (auto line = coarse.begin(); line != coarse.end(); line += static_cast<std::ptrdiff_t>(row))
                for (int use = 0; use < 2; ++use)
                    doubled.insert(doubled.end(), line, line + static_cast<std::ptrdiff_t>(row));
            EXPECT_TRUE(pages[isBack].data == doubled) << isBack;
            EXPECT_EQ(pages[isBack].tags.at(tag::ImageLength), 3300);
        }
        // An odd length cuts a doubled row in half: 1001 rows are 500 pairs and a single one. The
        // driver must neither drop that row nor add its twin.
        host.Set(tag::ImageLength, 1001);
        PutPaper("letter");
        for (const DeliveredPage& page : host.ScanAll())
            EXPECT_EQ(page.data.size(), pages[0].data.size() / 3300 * 1001);
        // Without this the next kind would be scanned with 1001 rows, and the comparison with 3300
        // would fail.
        host.Set(tag::ImageLength, 3300);
    }

    host.Set(tag::ScanType, frontOnly);
    SetKind(ImageKind::Colour);
    host.Set(tag::XResolution, 100);
    PutPaper("letter");
    const auto pages = host.ScanAll();
    ASSERT_EQ(pages.size(), 1u) << host.ErrorText(host.end);
    const auto fine =
        Seen("letter", SheetSide::Front, {.xResolution = 300, .yResolution = 100, .kind = ImageKind::Colour});
    // Also keeps the indices below in range, as the largest one, first + 6, is then the last byte
    // of fine.
    ASSERT_EQ(pages[0].data.size() * 3, fine.size());
    for (std::size_t dot = 0; dot < pages[0].data.size(); ++dot) {
        // Finds the same sample in the first of the three finer dots. For byte 7, which is sample
        // 1 of dot 2, it is 2 * 9 + 1 = 19, and bytes 19, 22 and 25 are averaged. The 1 that is
        // added rounds to the nearest value: a sum of 5 gives 2, a sum of 4 gives 1.
        const std::size_t first = dot / 3 * 9 + dot % 3;
        ASSERT_EQ(pages[0].data[dot], (fine[first] + fine[first + 3] + fine[first + 6] + 1) / 3) << dot;
    }
}

// Of six sheets, a photo brings one page, as its back is blank, and the letter brings two: 1 + 2 +
// 1 = 4. The three blank sheets bring none but have been fed, so the counter must still say 6,
// whether or not the scanner runs ahead.
TEST_F(LateBack, BlankSidesAndSheetsAreLeftOut) {
    constexpr int blankSkip = 1793, fedSheets = 1830;
    host.Set(blankSkip, 1);
    for (const int ahead : {0, 1}) {
        for (const ImageKind kind : {ImageKind::Lineart, ImageKind::Colour}) {
            SetKind(kind);
            host.Set(tag::ScanAhead, ahead);
            // The counter goes on from scan to scan, so each round has to begin at 0 for the 6 to
            // come out.
            host.Set(fedSheets, 0);
            PutPaper("photo, blank, letter, photo, blank*2");
            EXPECT_EQ(host.ScanAll().size(), 4u) << ahead;
            EXPECT_EQ(host.end, error::NoPage) << host.ErrorText(host.end);
            EXPECT_EQ(Get(fedSheets), 6) << ahead;
        }
    }
}

// Also the back of a cheque on a larger page: it lies where others have their rim.
TEST_F(Curlew, NothingThatIsWrittenIsLeftOut) {
    // ScanType isn't set here, yet a sheet gives two pages: with blankSkip on, backs are scanned
    // too, while tests without it get one page from a letter. A written sheet and a cheque have
    // something on both sides, so nothing may be dropped.
    constexpr int blankSkip = 1793;
    host.Set(blankSkip, 1);
    for (const ImageKind kind : {ImageKind::Lineart, ImageKind::Grey, ImageKind::Colour}) {
        SetKind(kind);
        for (const char* paper : {"written", "cheque"}) {
            PutPaper(paper);
            EXPECT_EQ(host.ScanAll().size(), 2u) << paper << static_cast<int>(kind);
        }
        // Shows that blank sides are still found in this kind: of four sides, the front of the
        // photo alone is left.
        PutPaper("blank, photo");
        EXPECT_EQ(host.ScanAll().size(), 1u) << static_cast<int>(kind);
    }
}

// Looking for blank sides must not alter the pages that stay. The photo is scanned with and
// without the search at three brightnesses, and the two fronts have to be identical.
TEST_F(Curlew, PagesLookTheSameWhereBlankOnesAreLeftOut) {
    constexpr int blankSkip = 1793;
    for (const LONG brightness : {100, 128, 180}) {
        host.Set(tag::Brightness, brightness);
        std::array<std::vector<std::uint8_t>, 2> scans;
        for (const bool leavesOut : {false, true}) {
            host.Set(blankSkip, leavesOut);
            PutPaper("photo");
            scans[leavesOut] = host.ScanAll().at(0).data;
        }
        EXPECT_TRUE(scans[0] == scans[1]) << brightness;
    }
}

// The driver's section of setscan.ini has a key for it, or that of the program.
TEST_F(Curlew, BlankSidesComeToWhoeverLooksForLostPages) {
    // Either key makes the driver deliver blank sides although blankSkip is set: three sheets give
    // all six pages. The second section is named after the driver and the program, curlew_test.
    constexpr int blankSkip = 1793;
    for (const auto& [section, key] :
         {std::pair{"curlew", "SkipBlankSkip"}, {"curlew-curlew_test", "ScanTypeAutoIsScanPage"}}) {
        // The key has to be there before the driver is opened, which is why the test uses a host
        // of its own rather than the one of the fixture.
        WritePrivateProfileString(section, key, "1", "setscan.ini");
        DriverHost other{"curlew"};
        other.Set(blankSkip, 1);
        PutPaper("letter, blank, letter");
        EXPECT_EQ(other.ScanAll().size(), 6u) << key;
        // A null value removes the key, so that it counts neither in the next round nor in other
        // tests.
        WritePrivateProfileString(section, key, nullptr, "setscan.ini");
    }
}

// The limits of 216 and 280 lie just above a Letter sheet, which is 215.9 by 279.4 millimetres. A
// page that reaches almost to the limit must not lose its edge: 1700 by 2200 dots are expected,
// give or take 4.
TEST_F(Curlew, PagesThatAreLookedForAreWholeUpToTheLargestSize) {
    constexpr int findsSize = 1403;
    WritePrivateProfileString("curlew", "AutoWidth", "216", "setscan.ini");
    WritePrivateProfileString("curlew", "AutoLength", "280", "setscan.ini");
    DriverHost other{"curlew"};
    other.Set(findsSize, 1);
    PutPaper("letter");
    const auto pages = other.ScanAll();
    // The keys go before the assertion below, which would leave the function and let them change
    // the tests that follow.
    for (const char* key : {"AutoWidth", "AutoLength"})
        WritePrivateProfileString("curlew", key, nullptr, "setscan.ini");
    ASSERT_EQ(pages.size(), 1u) << other.ErrorText(other.end);
    EXPECT_NEAR(pages[0].tags.at(tag::ImageWidth), 1700, 4);
    EXPECT_NEAR(pages[0].tags.at(tag::ImageLength), 2200, 4);
}

// With CatchBatchStartError, a scan that can't even begin first delivers a white page, and the
// error follows when the next page is asked for. Once the cover is shut, the letter is still in
// the feeder and is scanned as usual.
TEST_F(Curlew, ErrorsComeBetweenPagesWhereAnApplicationWantsThemThere) {
    constexpr const char* section = "curlew-curlew_test";
    WritePrivateProfileString(section, "CatchBatchStartError", "1", "setscan.ini");
    DriverHost other{"curlew"};
    // The driver reads the section while it is opened, so it can go at once. A null key removes
    // the whole section, and nothing is left behind if an assertion ends the test.
    WritePrivateProfileString(section, nullptr, nullptr, "setscan.ini");
    PutPaper("letter");
    scanner->OpenCover(true);
    DeliveredPage page;
    ASSERT_TRUE(other.Scan(page)) << other.ErrorText(other.end);
    // A Letter page in black and white has 1700 dots in a row, which take 213 bytes. The vector is
    // filled with zeros, and a bit that is 0 is white.
    EXPECT_EQ(page.data, std::vector<std::uint8_t>(std::size_t{213} * 2200));  // white
    EXPECT_FALSE(other.ScanNext(page));
    EXPECT_EQ(other.end, error::CoverOpen);
    scanner->OpenCover(false);
    EXPECT_EQ(other.ScanAll().size(), 1u) << other.ErrorText(other.end);
}

// 0x16 is the SCSI command RESERVE. The scanner refuses it once, as devices do right after
// power-on, and the driver has to send it again: the refused attempt and the second one make
// before + 2.
TEST_F(Curlew, AScannerThatWasJustSwitchedOnIsReservedAllTheSame) {
    constexpr int reserve = 0x16;
    const int before = scanner->CountOf(reserve);
    scanner->AnswerWith(reserve, sim::sense::PowerOn);
    const DriverHost other{"curlew"};
    EXPECT_EQ(scanner->CountOf(reserve), before + 2);
}

// 0x17 is the SCSI command RELEASE, which gives the scanner back to other programs. It may go out
// when the last driver closes, but not while another one is still open.
TEST_F(Curlew, AScannerIsLetGoWithItsLastDriver) {
    constexpr int release = 0x17;
    ASSERT_GE(host.driver.Send(message::Start), 0);  // anew
    const int before = scanner->CountOf(release);
    // This host ends at the semicolon. The one of the fixture still holds the scanner, so the
    // count must not change.
    DriverHost{"curlew"};
    EXPECT_EQ(scanner->CountOf(release), before);
    LW1_CloseModule(&host.driver);
    EXPECT_EQ(scanner->CountOf(release), before + 1);
}

// A driver that finds no scanner reports this in result but stays open and can be asked things.
// Sizes depend on the scanner, so it must refuse to tell them rather than make some up.
TEST_F(Curlew, WithoutAScannerSizesAreUnknown) {
    scanner->Unplug();
    DriverHost other{"curlew"};
    EXPECT_NE(other.result, 0);
    for (const int size : {tag::ImageWidth, tag::ImageLength}) {
        char answer[64] = "";
        // The results aren't looked at: these questions just have to come back without harm.
        for (const int question : {message::GetDefaultLong, message::GetChoiceCount, message::GetChoiceLong})
            other.driver.Send(question, size, answer);
        // Here a refusal is required, which is a negative result. The size of the buffer travels
        // in the parameter together with the tag.
        for (const int question : {message::GetLong, message::GetDisplayText})
            EXPECT_LT(other.driver.Send(question, TagParameter(size, sizeof(answer)), answer), 0) << question;
    }
    scanner->PlugIn();
}

// With fetching on, a scan ends after one sheet, with NoPage as though the feeder were empty, even
// if the scanner may run ahead.
TEST_F(Curlew, OneSheetIsScannedWhenASinglePageIsWanted) {
    constexpr int fetching = 5363;  // TwainScanMode
    host.Set(tag::ScanType, bothSides);
    host.Set(fetching, 1);
    PutPaper("letter*6");
    // The six sheets are put in once for all three rounds. If each round takes one sheet, three
    // are left at the end; a sheet drawn in too early would show as fewer. The repeated 1 checks a
    // scan that follows another one with scanning ahead.
    for (const int ahead : {0, 1, 1}) {
        host.Set(tag::ScanAhead, ahead);
        EXPECT_EQ(host.ScanAll().size(), 2u) << ahead;
        EXPECT_EQ(host.end, error::NoPage);
        EXPECT_GE(scanner->SheetsLeft(), 3u);
    }
    constexpr int blankSkip = 1793;
    host.Set(blankSkip, 1);
    // The search goes on past the blank sheets to the first photo, whose front is the one page.
    // With nothing but blank sheets it ends without a page, and that is no error.
    for (const int ahead : {0, 1}) {  // blank sheets are none
        host.Set(tag::ScanAhead, ahead);
        PutPaper("blank*2, photo*2");
        EXPECT_EQ(host.ScanAll().size(), 1u) << ahead;
        PutPaper("blank*2");
        EXPECT_EQ(host.ScanAll().size(), 0u) << ahead;
        EXPECT_EQ(host.end, error::NoPage);
    }
    host.Set(fetching, 0);
    host.Set(tag::ScanAhead, 0);
}

// Its scan may still be on its way out then.
TEST_F(Curlew, SidesThatAreSetRightBehindAPageCount) {
    // The setting has to hold as soon as the page has been delivered, before any Flush. Whether
    // the scan is still running at that moment is a matter of timing, hence the sixty rounds.
    // KeepsItsSidesWhileItScans has the opposite case, where the scan is meant to go on.
    host.Set(tag::XResolution, 100);
    for (int time = 0; time < 60; ++time) {
        host.Set(tag::ScanType, frontOnly);
        PutPaper("letter");
        DeliveredPage page;
        ASSERT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
        host.Set(tag::ScanType, bothSides);
        ASSERT_EQ(Get(tag::ScanType), bothSides) << time;
        host.driver.Send(message::Flush);
    }
}

// NextPage must not promise a page because there is paper. Behind the first photo it has to look
// past the blank sheet and find the second one; behind that there are just blank sheets, and the
// answer is NoPageNow.
TEST_F(Curlew, BlankSheetsAreNoNextPage) {
    constexpr int blankSkip = 1793;
    host.Set(blankSkip, 1);
    PutPaper("photo, blank, photo, blank*2");
    DeliveredPage page;
    ASSERT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
    for (const LONG expected : {PageWaiting, NoPageNow}) {
        LONG answer = 0;
        // The result says that the question was understood, and the answer itself comes through
        // the pointer. The scan that follows has to agree with it.
        EXPECT_EQ(host.driver.Send(message::NextPage, 1, &answer), 0);
        EXPECT_EQ(answer, expected);
        EXPECT_EQ(host.Scan(page), expected == PageWaiting) << host.ErrorText(host.end);
    }
}

// The colour is left out while the sheet is lit, so the expected page is photographed in the same
// way instead of being computed from a colour picture. The values of sim::DropOut are handed to
// the driver's setting as they are.
TEST_F(Curlew, ColoursAreDroppedByTheLamps) {
    constexpr int dropOut = 1410;
    SetKind(ImageKind::Grey);
    host.Set(tag::XResolution, 100);
    for (const sim::DropOut colour : {sim::DropOut::None, sim::DropOut::Red, sim::DropOut::Blue}) {
        host.Set(dropOut, static_cast<LONG>(colour));
        PutPaper("swatches");
        const auto pages = host.ScanAll();
        ASSERT_EQ(pages.size(), 1u) << host.ErrorText(host.end);
        EXPECT_TRUE(
            pages[0].data ==
            Seen("swatches", SheetSide::Front,
                 {.xResolution = 100, .yResolution = 100, .kind = ImageKind::Grey, .dropOut = colour}))
            << static_cast<int>(colour);
    }
}

// A tone table for grey is set to the reverse of the usual one, checked on both sides, and
// switched off again with gamma 0, after which the first picture has to come back exactly.
TEST_F(Curlew, EachKindOfPictureHasItsOwnTones) {
    constexpr int gamma = 1295, greyTones = 1387;
    host.Set(tag::ScanType, bothSides);
    SetKind(ImageKind::Grey);
    const auto scan = [&] {
        PutPaper("photo");
        return host.ScanAll();
    };
    const auto usual = scan();
    // One message for each entry: the parameter joins the tag with the level, and the value is the
    // tone that the level becomes, such as 200 for 55.
    for (int level = 0; level < 256; ++level)
        host.driver.Send(message::SetLong, TagParameter(greyTones, level), 255 - level);
    EXPECT_EQ(host.driver.Send(message::QueryGamma, greyTones), 0);
    const auto inverted = scan();
    host.Set(gamma, 0);
    const auto again = scan();
    ASSERT_EQ(inverted.size(), 2u) << host.ErrorText(host.end);
    for (const std::size_t side : {0, 1}) {
        std::vector<std::uint8_t> expected = usual.at(side).data;
        // Flipping all bits of a byte is the same as 255 minus its value, so this is what the
        // table does to a dot.
        for (std::uint8_t& dot : expected) dot = static_cast<std::uint8_t>(~dot);
        EXPECT_TRUE(inverted[side].data == expected) << side;
        EXPECT_TRUE(again.at(side).data == usual[side].data) << side;
    }
}

// The scan begins with an empty feeder and has to wait. Once paper comes, its blank sheet is
// dropped, and the mark of a new job has to move on to the photo. If none comes, the wait ends
// with NoPage.
TEST_F(Curlew, WaitsForPaperThatComesByHand) {
    constexpr int manualFeed = tag::ManualFeed, automatic = 3, newFile = 5336, blankSkip = 1793;
    host.Set(manualFeed, automatic);
    host.Set(newFile, 1);
    host.Set(blankSkip, 1);  // what begins a job isn't lost with a blank sheet
    for (const bool comes : {true, false}) {
        PutPaper("");
        scanner->AnswerWith(0x28, {3, 0x3A, 0});  // another way to say that there is none
        // Acts while Scan waits in this thread. The 300 milliseconds are real time; the minute of
        // waiting passes on the test clock alone. The future's destructor waits for the thread, so
        // a round isn't over before the hand is done.
        const auto hand = std::async(std::launch::async, [&] {
            std::this_thread::sleep_for(std::chrono::milliseconds(300));
            if (comes)
                scanner->PutPaper("blank, photo");
            else
                testclock::Advance(60'000);
        });
        DeliveredPage page;
        EXPECT_EQ(host.Scan(page), comes) << host.ErrorText(host.end);
        if (comes) {
            EXPECT_EQ(page.tags[tag::JobSeparatorDetected], 1);
        }
    }
    EXPECT_EQ(host.end, error::NoPage);
}

// The sensor may not have settled; but who keeps asking isn't held up by that.
TEST_F(Curlew, PaperIsLookedForTwiceUntilSomebodyKeepsAsking) {
    // Counts the commands that one question costs. The first two questions cost the same, as the
    // driver looks twice; the third, close behind, has to be cheaper. Flush makes the driver
    // forget that it was asked, and the full price is back.
    PutPaper("");
    const auto countCommands = [&] {
        const int before = scanner->CommandCount();
        LONG paper = PageWaiting;
        host.driver.Send(message::NextPage, 1, &paper);
        EXPECT_EQ(paper, NoPageNow);
        // Lets a little time pass between questions, still little enough for them to count as
        // somebody who keeps asking.
        testclock::Advance(300);
        return scanner->CommandCount() - before;
    };
    const int first = countCommands();
    EXPECT_EQ(countCommands(), first) << "once more, since paper may have come";
    EXPECT_LT(countCommands(), first);
    host.driver.Send(message::Flush);
    EXPECT_EQ(countCommands(), first);
}

// A setting that comes from one thread while another is talking to the scanner must not get lost:
// the scanner has to receive DEFINE SCAN MODE (0xD6) once more than before.
TEST_F(Curlew, TheFeederHearsOfPaperByHandWhileAnotherThreadLooksForSome) {
    constexpr int defineScanMode = 0xD6, byHand = 1;
    PutPaper("letter");
    // Slow answers keep the other thread inside the driver long enough for the setting to arrive
    // in the middle of its question.
    scanner->AnswerLate(std::chrono::milliseconds(200));
    // Both counts are taken before the thread starts. The loop below waits for the first to
    // change, which shows that the question is under way.
    const int before = scanner->CommandCount(), told = scanner->CountOf(defineScanMode);
    LONG paper = NoPageNow;
    std::thread other([&] { host.driver.Send(message::NextPage, 1, &paper); });
    while (scanner->CommandCount() == before) std::this_thread::yield();
    host.Set(tag::ManualFeed, byHand);
    other.join();
    EXPECT_GT(scanner->CountOf(defineScanMode), told);
    host.Set(tag::ManualFeed, 0);
}

// The feeder is empty and the driver waits for paper by hand, until the yield procedure answers
// Cancelled. After that, an ordinary scan of one letter has to work and bring one page.
TEST_F(Curlew, CancelledScansLeaveNoSheetInThePath) {
    host.Set(tag::ManualFeed, 3);
    PutPaper("");
    // The plus sign turns the lambda into a plain function pointer, which fits into the message
    // parameter. A lambda object couldn't be cast that way.
    const auto breakOff = +[] { return error::Cancelled; };
    host.driver.Send(message::SetLong, tag::YieldProcedure, reinterpret_cast<LPARAM>(breakOff));
    DeliveredPage page;
    EXPECT_FALSE(host.Scan(page));
    EXPECT_EQ(host.end, error::Cancelled);
    host.driver.Send(message::Flush);
    // Takes the procedure away again; otherwise it would cancel the scan of the letter too.
    host.driver.Send(message::SetLong, tag::YieldProcedure, LPARAM{0});
    host.Set(tag::ManualFeed, 0);
    PutPaper("letter");
    EXPECT_EQ(host.ScanAll().size(), 1u) << host.ErrorText(host.end);
}

// The second of two sheets fails, so the pages of the first one still have to arrive: one, or two
// with both sides. The scan ends with the error of that trouble, and the next scan must work
// without anything being reset by the test.
TEST_F(Curlew, TroubleEndsTheScanWithItsErrorAndTheNextOneWorks) {
    struct {
        sim::Trouble trouble;
        int error;
    } const cases[] = {{sim::Trouble::Jam, error::PaperJam},
                       {sim::Trouble::CoverOpen, error::CoverOpen},
                       {sim::Trouble::DoubleFeed, error::DoubleFeed}};
    for (const int sides : {frontOnly, bothSides}) {
        host.Set(tag::ScanType, sides);
        const std::size_t pages = sides == bothSides ? 2 : 1;
        for (const auto& [trouble, error] : cases) {
            PutPaper("letter*2");
            scanner->FailPage(2, trouble);
            EXPECT_EQ(host.ScanAll().size(), pages);
            EXPECT_EQ(host.end, error);
            PutPaper("letter");
            EXPECT_EQ(host.ScanAll().size(), pages);
            EXPECT_EQ(host.end, error::NoPage);
        }
        PutPaper("letter*2");
        // The cable is pulled in the middle of the first sheet or behind its front, so one page at
        // most is complete. The scanner has lost its state when it is back, and the driver has to
        // set it up anew.
        scanner->UnplugAfter(100'000);
        EXPECT_LE(host.ScanAll().size(), 1u);
        EXPECT_EQ(host.end, error::CheckCondition);
        scanner->PlugIn();
        scanner->PowerCycle();
        PutPaper("letter");
        EXPECT_EQ(host.ScanAll().size(), pages) << host.ErrorText(host.end);
    }
}

// Like LateBack, this differs from Curlew in the name alone.
struct OwnCurves : Curlew {
    OwnCurves() : Curlew("Own curves") {}
};

// Two drivers share one scanner, and the tone curves of one must not show in the pages of the
// other. With gamma 0 both have to get the same tones, also after one of them has used a table of
// its own.
TEST_F(OwnCurves, StandardTonesAreThoseOfTheScanner) {
    constexpr int gamma = 1295, greyTones = 1387;
    DriverHost other{"curlew"};  // in another program
    for (DriverHost* each : {&host, &other}) each->Set(gamma, 0);
    // Returns an empty page if nothing was scanned, so that the comparisons below fail or pass
    // without reading a page that isn't there.
    const auto scan = [&](DriverHost& by, ImageKind kind) {
        by.SetKind(kind);
        PutPaper("photo");
        const auto pages = by.ScanAll();
        return pages.empty() ? std::vector<std::uint8_t>() : pages[0].data;
    };
    const auto grey = scan(host, ImageKind::Grey), lineart = scan(host, ImageKind::Lineart);
    EXPECT_EQ(other.driver.Send(message::QueryGamma, greyTones), 0);
    EXPECT_NE(scan(other, ImageKind::Grey), grey);
    EXPECT_NE(scan(other, ImageKind::Lineart), lineart);
    // The other host gives up its table. Whatever it left in the scanner must now be replaced by
    // the standard tones, for both hosts and both kinds.
    other.Set(gamma, 0);
    for (DriverHost* each : {&host, &other}) {
        EXPECT_EQ(scan(*each, ImageKind::Grey), grey);
        EXPECT_EQ(scan(*each, ImageKind::Lineart), lineart);
    }
    constexpr int read = 0x28, behind = 1;
    // 0x28 is the SCSI command READ, whose answer the scanner is told to skip. A driver that is
    // opened after that still has to arrive at the same grey page.
    scanner->SkipAnswer(read, behind);
    DriverHost later{"curlew"};
    later.Set(gamma, 0);
    EXPECT_EQ(scan(later, ImageKind::Grey), grey);
}

// Also where the host makes it, because it straightens the page.
TEST_F(Curlew, BlackAndWhiteIsAsDarkAsItsBrightnessSays) {
    // Counts black dots at three brightnesses. Each step up has to take away more than 5 percent
    // of them: with 100000 at the first, fewer than 95000 at the second. Pages made by the host
    // may differ from those of the scanner by 2 percent.
    constexpr int deskew = 4176;
    const auto countBlack = [&](int brightness, bool straightens) {
        host.Set(tag::Brightness, brightness);
        host.Set(deskew, straightens);
        PutPaper("photo");
        const auto pages = host.ScanAll();
        EXPECT_EQ(pages.size(), 1u) << host.ErrorText(host.end);
        int black = 0;
        // In black and white a bit that is 1 is a black dot, so the bits that are set are the ink
        // of the page.
        for (const std::uint8_t byte : pages.at(0).data) black += std::popcount(byte);
        return black;
    };
    // Larger than any count, so that the first brightness passes and becomes the measure for the
    // second.
    int darker = INT_MAX;
    for (const int brightness : {60, 128, 200}) {
        const int black = countBlack(brightness, false);
        EXPECT_LT(black, darker * 0.95);
        EXPECT_NEAR(countBlack(brightness, true), black, black * 0.02);
        darker = black;
    }
}

// Half a letter with a line of text and, far below, a name that is signed with a thin pen, and a page number.
void DrawSigned(const char* path) {
    // At 300 dots to the inch this is 8.5 by 5.5 inches. The bar near the top stands for text; the
    // signature and the narrow page number, which ends 60 dots above the lower edge, are what a
    // careless cut would lose.
    sim::DrawSheet(path, 2550, 1650, [](cairo_t* pen) {
        cairo_set_source_rgb(pen, 0.1, 0.1, 0.5);
        cairo_rectangle(pen, 300, 200, 1500, 30);
        cairo_fill(pen);
        // The first point has nothing to be joined to, so cairo just begins the path there. The
        // other 99 make a wave 60 dots high to either side of row 1300.
        for (int x = 0; x < 500; x += 5) cairo_line_to(pen, 1500 + x, 1300 + 60 * std::sin(x / 40.0));
        cairo_stroke(pen);
        cairo_rectangle(pen, 1250, 1560, 5, 30);  // a page number: 1
        cairo_fill(pen);
    });
}

// A cut page can't be compared dot by dot with a whole one, as its rows are shorter. Instead the
// ink of all six pages is added up: it has to be the same with and without the cut, while the
// number of dots has to fall by more than a tenth.
TEST_F(Curlew, PagesThatAreCutToTheirPrintHaveAllOfIt) {
    constexpr int cropDetect = 1821;
    DrawSigned("C:\\signed.png");
    SetKind(ImageKind::Grey);
    host.Set(tag::ScanType, bothSides);
    for (const int resolution : {100, 300}) {
        host.Set(tag::XResolution, resolution);
        std::array<std::int64_t, 2> print{}, dots{};
        for (const bool crops : {false, true}) {
            host.Set(cropDetect, crops);
            PutPaper("letter, form, C:\\signed.png");
            const auto pages = host.ScanAll();
            ASSERT_EQ(pages.size(), 6u) << host.ErrorText(host.end);
            for (const DeliveredPage& page : pages) {
                // Grey pages hold ink, so white adds 0 and leaving it out doesn't change the sum.
                // The sum so far is the starting value, which also makes the addition run in 64
                // bits.
                print[crops] = std::accumulate(page.data.begin(), page.data.end(), print[crops]);
                dots[crops] += std::ssize(page.data);
            }
        }
        EXPECT_EQ(print[1], print[0]) << resolution;
        EXPECT_LT(dots[1], dots[0] * 0.9);
    }
    host.Set(cropDetect, 0);
}

// A patch sheet between two letters starts a new job at the sheet behind it. Depending on the
// setting, the patch sheet itself is delivered or left out, and the mark has to sit on the first
// page of the second letter in both cases.
TEST_F(LateBack, PatchSheetsBeginJobs) {
    constexpr int patchCodes = 5314, comes = 1, staysAway = 2;
    host.Set(patchCodes, 1);
    for (const int separator : {comes, staysAway}) {
        host.Set(tag::DetectJobSeparator, separator);
        for (const int sides : {frontOnly, bothSides}) {
            host.Set(tag::Dither, sides == bothSides ? "Error Diffusion" : "None");
            host.Set(tag::ScanType, sides);
            PutPaper("letter, patch:2, letter");
            const auto pages = host.ScanAll();
            // The index of that page. With both sides it is 4 of 6 pages if the patch sheet comes,
            // and 2 of 4 if it stays away; with fronts alone it is 2 of 3 and 1 of 2.
            const std::size_t sheet = sides == bothSides ? 2 : 1,
                              second = separator == comes ? 2 * sheet : sheet;
            ASSERT_EQ(pages.size(), second + sheet) << host.ErrorText(host.end);
            for (std::size_t page = 0; page < pages.size(); ++page)
                EXPECT_EQ(pages[page].tags.contains(tag::JobSeparatorDetected), page == second) << page;
            // The tag on the page isn't a copy of the setting: it is 2 where the setting is 1, and
            // 1 where it is 2. The setting of the driver has to stay as it was.
            EXPECT_EQ(pages[second].tags.at(tag::DetectJobSeparator), separator == comes ? 2 : 1);
            EXPECT_EQ(Get(tag::DetectJobSeparator), separator);
        }
    }
    // Still with both sides and without patch sheets, so each stack gives the two pages of its
    // letter. The patch sheet at the end of the first stack must not mark the letter that comes
    // five seconds later by the test clock.
    for (const char* stack : {"letter, patch:2", "letter"}) {  // the last one's separator is no longer true
        PutPaper(stack);
        const auto pages = host.ScanAll();
        ASSERT_EQ(pages.size(), 2u) << host.ErrorText(host.end);
        EXPECT_FALSE(pages[0].tags.contains(tag::JobSeparatorDetected)) << stack;
        testclock::Advance(5000);
    }
}

// One host writes its settings to setscan.ini and a second one reads them. The section has the
// name of the scanner model behind that of the driver, so settings are kept for each model.
TEST_F(Curlew, SettingsComeBackAsTheyWereSaved) {
    constexpr int patchCodes = 5314, singlePages = 5363, blankSkip = 1793, gamma = 1295;
    host.Set(tag::Dither, "None");
    host.Set(gamma, 1);
    host.Set(patchCodes, 1);
    host.Set(tag::DetectJobSeparator, 0);
    host.Set(singlePages, 1);
    host.Set(blankSkip, 1);
    host.driver.Send(message::WriteSettings);
    EXPECT_EQ(ReadIniText("curlew-Brisca KT-57", "XResolution", "", "setscan.ini"), "200");
    DriverHost other{"curlew"};
    other.driver.Send(message::ReadSettings);
    for (const int setting :
         {patchCodes, static_cast<int>(tag::DetectJobSeparator), singlePages, blankSkip}) {
        // No setting here has this value, so one that isn't filled in shows up.
        LONG value = -1;
        other.driver.Send(message::GetLong, setting, &value);
        EXPECT_EQ(value, Get(setting)) << setting;
    }
    char halftone[64] = "";
    other.driver.Send(message::GetText, TagParameter(tag::Dither, sizeof(halftone)), halftone);
    EXPECT_STREQ(halftone, "None");
}

// Goes through the settings that touch one another: what has to follow a change, and what has to
// survive it.
TEST_F(Curlew, SettingsFollowEachOther) {
    constexpr int blankSkip = 1793, blankShare = 1794, gamma = 1295, lying = 2;
    host.Set(blankSkip, 1);
    host.Set(blankShare, 35);
    host.Set(blankSkip, 0);
    // Switching the search off must not forget the share that was chosen for it.
    EXPECT_EQ(Get(blankShare), 35);

    host.Set(tag::XResolution, 200);
    host.Set(tag::ImageWidth, 1000);
    // Setting the same resolution again must leave the width alone. A new one keeps the width in
    // inches: 1000 dots at 200 are 5 inches, which are 1500 at 300.
    host.Set(tag::XResolution, 200);
    EXPECT_EQ(Get(tag::ImageWidth), 1000);
    host.Set(tag::XResolution, 300);
    EXPECT_EQ(Get(tag::ImageWidth), 1500);

    char halftone[64] = "";
    host.Set(tag::Dither, "Error Diffusion");
    host.Set(tag::Brightness, -3);
    host.Set(tag::Brightness, 100);
    host.driver.Send(message::GetText, TagParameter(tag::Dither, sizeof(halftone)), halftone);
    EXPECT_STREQ(halftone, "Error Diffusion");
    host.Set(gamma, 1);
    host.Set(tag::Dither, "Text Enhanced");
    host.Set(tag::Brightness, 100);  // doesn't count beside a tone curve
    host.driver.Send(message::GetText, TagParameter(tag::Dither, sizeof(halftone)), halftone);
    EXPECT_STREQ(halftone, "Text Enhanced");
    host.Set(gamma, 0);
    host.Set(tag::Brightness, 100);

    // Brightness is remembered apart from the tone curve. While gamma is on it reads as -3 and the
    // contrast as 0; with gamma off, the 100 from before is back.
    SetKind(ImageKind::Grey);
    host.Set(gamma, 1);
    EXPECT_EQ(Get(tag::Brightness), -3);
    EXPECT_EQ(Get(tag::Contrast), 0);
    host.Set(gamma, 0);
    EXPECT_EQ(Get(tag::Brightness), 100);
    host.Set(tag::Brightness, -3);  // isn't found in grey pages
    EXPECT_EQ(Get(tag::Brightness), 100);

    // The orientation of the data follows that of the scan for a sheet that lies sideways, while 3
    // gives 1.
    host.Set(tag::ScanOrientation, lying);
    EXPECT_EQ(Get(tag::DataOrientation), lying);
    host.Set(tag::ScanOrientation, 3);
    EXPECT_EQ(Get(tag::DataOrientation), 1);
}

// Finding the edges has to work on a darkened page too. At 100 dots to the inch the photo is 600
// by 400, and the size has to be right at both brightnesses.
TEST_F(Curlew, DarkPicturesAreCutToTheirSize) {
    constexpr int findsSize = 1403;
    host.Set(findsSize, 1);
    host.Set(tag::XResolution, 100);
    SetKind(ImageKind::Grey);
    std::int64_t ink = 0;
    for (const int brightness : {128, 80}) {
        host.Set(tag::Brightness, brightness);
        PutPaper("photo");
        const auto pages = host.ScanAll();
        ASSERT_EQ(pages.size(), 1u) << host.ErrorText(host.end);
        EXPECT_NEAR(pages[0].tags.at(tag::ImageWidth), 600, 4);
        EXPECT_NEAR(pages[0].tags.at(tag::ImageLength), 400, 4);
        // Keeps the new sum and hands back the last one, which is 0 in the first round. In the
        // second round, at brightness 80, there has to be over a tenth more ink.
        const std::int64_t before =
            std::exchange(ink, std::accumulate(pages[0].data.begin(), pages[0].data.end(), std::int64_t{0}));
        EXPECT_GT(ink, before * 1.1);
    }
}

struct MeasuresWidth : Curlew {
    MeasuresWidth() : Curlew("Measures width") {}
};

// The photo is 6 inches wide, so 1200 dots at 200 to the inch. A margin of 5 millimetres adds 2 *
// 200 * 5 * 10 / 254 = 78 dots, which makes 1278, give or take 2.
TEST_F(MeasuresWidth, PagesAreAsWideAsTheScannerSays) {
    constexpr int findsSize = 1403, margin = 5317;
    host.Set(findsSize, 1);
    host.Set(tag::XResolution, 200);
    SetKind(ImageKind::Grey);
    for (const int around : {0, 5}) {
        host.Set(margin, around);
        PutPaper("photo");
        const auto pages = host.ScanAll();
        ASSERT_EQ(pages.size(), 1u) << host.ErrorText(host.end);
        EXPECT_NEAR(pages[0].tags.at(tag::ImageWidth), 1200 + 2 * 200 * around * 10 / 254, 2);
    }
}

// An area is counted from the page, not from the paper that is found on it. If straightening moved
// the area to the edge of the narrower photo, the two scans would show different parts.
TEST_F(Curlew, AreasStayWhereTheyAreWhenPagesAreStraightened) {
    constexpr int deskew = 4176, x = 400, columns = 900, rows = 700;
    SetKind(ImageKind::Grey);
    host.Set(tag::XResolution, 200);
    host.Set(tag::XPosition, x);
    host.Set(tag::ImageWidth, columns);
    host.Set(tag::ImageLength, rows);
    std::array<std::vector<std::uint8_t>, 2> scans;
    for (const bool straightens : {false, true}) {
        host.Set(deskew, straightens);
        PutPaper("photo");  // narrower than its page size
        const auto pages = host.ScanAll();
        ASSERT_EQ(pages.size(), 1u) << host.ErrorText(host.end);
        scans[straightens] = pages[0].data;
    }
    host.Set(deskew, 0);
    // The loop below reads both scans with one index, so they have to be equally long.
    ASSERT_EQ(scans[0].size(), scans[1].size());
    double difference = 0;
    for (std::size_t dot = 0; dot < scans[0].size(); ++dot)
        difference += std::abs(scans[0][dot] - scans[1][dot]);
    // On average a dot may be off by less than 5 of 255 levels, since straightening may compute
    // dots anew; a shifted picture would be much further off.
    EXPECT_LT(difference / static_cast<double>(scans[0].size()), 5);
}

// Checks size and corners of crooked sheets on both sides, with the page size known and with the
// driver looking for it.
TEST_F(LateBack, CrookedPagesOfAnySizeArriveUprightAndCut) {
    constexpr int deskew = 4176, findsSize = 1403;
    host.Set(tag::ScanType, bothSides);
    host.Set(tag::XResolution, 200);
    host.Set(deskew, 1);
    for (const bool isUnknown : {false, true}) {
        host.Set(findsSize, isUnknown);
        // Before the scan the driver can just name an upper limit: 2016 dots where the size is
        // unknown. The page itself then has the width of the sheet, near 1700.
        EXPECT_EQ(Get(tag::ImageWidth), isUnknown ? 2016 : 1700);  // the most that may come
        for (const ImageKind kind : {ImageKind::Lineart, ImageKind::Grey, ImageKind::Colour}) {
            SetKind(kind);
            PutPaper("skewed");
            const auto pages = host.ScanAll();
            ASSERT_EQ(pages.size(), 2u) << host.ErrorText(host.end);
            for (const DeliveredPage& page : pages) {
                EXPECT_NEAR(page.tags.at(tag::ImageWidth), 1700, 4);
                EXPECT_NEAR(page.tags.at(tag::ImageLength), 2200, 4);
                const auto corner = [&](bool isLast) {
                    return isLast ? page.data.back() : page.data.front();
                };
                // White is 0 in ink but 255 in light, which is what colour pages hold. A first or
                // last byte far from that would be a rest of the background.
                for (const bool isLast : {false, true})  // nothing is left of the dark roller
                    EXPECT_NEAR(corner(isLast), kind == ImageKind::Colour ? 255 : 0, 60);
                const int bits = kind == ImageKind::Lineart ? 1 : kind == ImageKind::Grey ? 8 : 24;
                // Rows end on whole bytes: 1700 dots take 213 bytes in black and white, 1700 in
                // grey and 5100 in colour.
                EXPECT_EQ(page.data.size(),
                          static_cast<std::size_t>((page.tags.at(tag::ImageWidth) * bits + 7) / 8 *
                                                   page.tags.at(tag::ImageLength)));
            }
        }
    }
}

// Sizes that an application reads include the margin. At 200 dots to the inch, 5 millimetres are
// 39 dots, so the width is 1700 + 78 = 1778 and the page begins at -39. With -5 it is 1622 and
// begins at 39, as the division cuts towards zero either way.
TEST_F(Curlew, ApplicationsSeeTheSizeOfTheFile) {
    constexpr int hasMargin = 5316, margin = 5317;
    host.Set(tag::XResolution, 200);
    for (const int around : {0, 5, -5}) {
        host.Set(margin, around);
        PutPaper("letter");
        const LONG width = Get(tag::ImageWidth), length = Get(tag::ImageLength);
        EXPECT_EQ(width, 1700 + 2 * (200 * around * 10 / 254));
        // Any width has to come back as it was set, without the margin being added again; the
        // second round restores the full width.
        for (const LONG other : {LONG{1000}, width}) {
            host.Set(tag::ImageWidth, other);
            EXPECT_EQ(Get(tag::ImageWidth), other) << around;
        }
        EXPECT_EQ(Get(tag::XPosition), -(200 * around * 10 / 254));
        // Writing back what was read must change nothing. If the margin were added at each turn,
        // the area would grow or wander.
        for (const int setting : {tag::XPosition, tag::YPosition, tag::ImageWidth, tag::ImageLength})
            host.Set(setting, Get(setting));  // as programs do that keep an area
        EXPECT_EQ(Get(tag::XPosition), -(200 * around * 10 / 254));
        EXPECT_EQ(Get(tag::ImageWidth), width);
        const auto pages = host.ScanAll();
        ASSERT_EQ(pages.size(), 1u) << host.ErrorText(host.end);
        EXPECT_EQ(pages[0].data.size(), static_cast<std::size_t>((width + 7) / 8 * length));
    }
    // Switches the margin off although its last value, -5, is still set, so the plain width is
    // back.
    host.Set(hasMargin, 0);
    EXPECT_EQ(Get(tag::ImageWidth), 1700);
    // At the largest size the margin comes on top as well: 10 millimetres are 78 dots, on both
    // ends. The upper limit that the driver names has to include it, or an application couldn't
    // set the width that it has just read.
    host.Set(tag::PageSize, "Scanner's Maximum");
    host.Set(margin, 10);
    LONG most = 0;
    host.driver.Send(message::GetChoiceLong, TagParameter(tag::ImageWidth, RangeMaximum), &most);
    EXPECT_EQ(most, Get(tag::ImageWidth));
    EXPECT_EQ(Get(tag::ImageLength), 3574 + 2 * 78);
    for (const int setting : {tag::XPosition, tag::ImageWidth}) host.Set(setting, Get(setting));
    EXPECT_EQ(Get(tag::ImageWidth), most);
    PutPaper("letter");
    EXPECT_EQ(host.ScanAll().size(), 1u) << host.ErrorText(host.end);
}

// Areas are those of the upright page. A sheet that goes through sideways has its back the other way up.
TEST_F(LateBack, PartsOfSheetsThatGoThroughSidewaysAreTheRightOnes) {
    // Works in 1/1200 inch, so a dot at 200 to the inch is 6 units. A6 is 4960 by 6992 of them;
    // lying sideways, its length runs across the path, centred on the 10200 of Letter, which
    // leaves 1604 on either side.
    constexpr int dot = 6, x = 224, y = 600, columns = 440, rows = 400;
    constexpr int pageLength = 6992, sheetWidth = 10200,
                  beside = (sheetWidth - pageLength) / 2;  // A6 on Letter
    // How far the area is from the far edges of the page, for the sheets that go through the other
    // way round: 4960 - 664 * 6 = 976 and 6992 - 1000 * 6 = 992.
    constexpr int right = 4960 - (x + columns) * dot, bottom = pageLength - (y + rows) * dot;
    // Photographs the area as it lies in the path, 400 dots wide and 440 long, and turns it
    // upright in the loop. Page dot 0, 0 is dot 399 of the first scanned row if the left edge goes
    // first, otherwise dot 0 of the last scanned row.
    const auto upright = [&](SheetSide side, bool isLeftFirst) {
        const auto scanned = Seen("form", side,
                                  {.xResolution = 200,
                                   .yResolution = 200,
                                   .left = beside + (isLeftFirst ? bottom : y * dot),
                                   .top = isLeftFirst ? x * dot : right,
                                   .width = rows * dot,
                                   .length = columns * dot,
                                   .kind = ImageKind::Grey});
        std::vector<std::uint8_t> page;
        for (int row = 0; row < rows; ++row)
            for (int column = 0; column < columns; ++column)
                page.push_back(scanned.at(static_cast<std::size_t>(
                    isLeftFirst ? column * rows + rows - 1 - row : (columns - 1 - column) * rows + row)));
        return page;
    };
    SetKind(ImageKind::Grey);
    host.Set(tag::PageSize, "A6 - 105 x 148 mm");
    host.Set(tag::ScanType, bothSides);
    for (const int orientation : {2, 4}) {
        host.Set(tag::ScanOrientation, orientation);
        // Set after the scan orientation, which changes this one too, as SettingsFollowEachOther
        // shows. The area comes last, since it is meant in the upright page.
        host.Set(tag::DataOrientation, 1);
        host.Set(tag::XPosition, x);
        host.Set(tag::YPosition, y);
        host.Set(tag::ImageWidth, columns);
        host.Set(tag::ImageLength, rows);
        PutPaper("form");
        const auto pages = host.ScanAll();
        ASSERT_EQ(pages.size(), 2u) << host.ErrorText(host.end);
        // Front and back of one sheet need opposite turns, so the two comparisons name different
        // orientations for the left edge.
        EXPECT_TRUE(pages[0].data == upright(SheetSide::Front, orientation == 4)) << orientation;
        EXPECT_TRUE(pages[1].data == upright(SheetSide::Back, orientation == 2)) << orientation;
    }
}

struct WideSteps : Curlew {
    WideSteps() : Curlew("Wide steps") {}
};

// This scanner takes widths in steps of 32 dots. Whatever is asked for, the setting has to show
// the width that really comes, and Letter at 200 dots to the inch becomes 53 * 32 = 1696 instead
// of 1700.
TEST_F(WideSteps, SomeScannersHaveWidthsOfWholeWords) {
    constexpr int deskew = 4176, margin = 5317;
    host.Set(tag::XResolution, 300);
    for (const auto& [around, wanted] :
         {std::pair(5, 0), {0, 0}, {0, 1111}}) {  // never narrower than the scanner can
        host.Set(margin, around);
        host.Set(tag::ImageWidth, wanted);
        PutPaper("letter");
        const auto pages = host.ScanAll();
        ASSERT_EQ(pages.size(), 1u) << host.ErrorText(host.end);
        EXPECT_EQ(pages[0].tags.at(tag::ImageWidth), Get(tag::ImageWidth));
        EXPECT_EQ(Get(tag::ImageWidth) % 32, 0);
    }
    // Resolution and width go back to their defaults, so that the upper limit is that of 200 dots
    // to the inch again.
    host.driver.Send(message::ResetTags, tag::XResolution);
    host.driver.Send(message::ResetTags, tag::ImageWidth);
    LONG most = 0;
    host.driver.Send(message::GetChoiceLong, TagParameter(tag::ImageWidth, RangeMaximum), &most);
    EXPECT_EQ(most, 1696);
    for (const ImageKind kind : {ImageKind::Lineart, ImageKind::Grey}) {
        SetKind(kind);
        host.Set(tag::ScanType, bothSides);
        PutPaper("letter");
        EXPECT_EQ(Get(tag::ImageWidth), 1696);
        const auto pages = host.ScanAll();
        ASSERT_EQ(pages.size(), 2u) << host.ErrorText(host.end);
        // The back has to be as wide as the front, also in grey.
        EXPECT_EQ(pages[1].tags.at(tag::ImageWidth), 1696);
        host.Set(deskew, 1);
        PutPaper("skewed");
        EXPECT_EQ(host.ScanAll().size(), 2u) << host.ErrorText(host.end);
        host.Set(deskew, 0);
    }
    host.Set(tag::SamplesPerPixel, 3);
    EXPECT_EQ(Get(tag::SamplesPerPixel), 1);  // a KT-52 has no colours
}

// Applications keep them, through upgrades and other languages.
TEST_F(Curlew, SidesAreKnownByEachTextThatTheyHad) {
    // Several texts stand for one value, among them a German one. The last entry leaves both sides
    // set, which the refused text below must not change.
    const std::pair<const char*, LONG> texts[] = {{"Both sides", bothSides},
                                                  {"Feeder", frontOnly},
                                                  {"Duplex", bothSides},
                                                  {"Front", frontOnly},
                                                  {"Beide Seiten", bothSides}};
    for (const auto& [text, sides] : texts) {
        host.Set(tag::ScanType, text);
        EXPECT_EQ(Get(tag::ScanType), sides) << text;
    }
    EXPECT_LT(host.driver.Send(message::SetText, tag::ScanType, "Neither"), 0);
    EXPECT_EQ(Get(tag::ScanType), bothSides);
}

// With scanning ahead and paper by hand, the scan goes on behind the page that was delivered. Its
// sides can't change midway, so the driver keeps the old value until Flush has ended the scan.
TEST_F(Curlew, KeepsItsSidesWhileItScans) {
    constexpr int whenPaperComes = 3;
    host.Set(tag::ScanType, frontOnly);
    host.Set(tag::ScanAhead, 1);
    host.Set(tag::ManualFeed, whenPaperComes);
    PutPaper("letter");
    DeliveredPage page;
    ASSERT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
    host.Set(tag::ScanType, bothSides);
    EXPECT_EQ(Get(tag::ScanType), frontOnly);
    host.driver.Send(message::Flush);
    host.Set(tag::ScanType, bothSides);
    EXPECT_EQ(Get(tag::ScanType), bothSides);
}

// Whatever is chosen together, the scanner has no complaint, and what comes is as large as its tags say.
TEST_F(LateBack, AnyMixtureOfSettingsBringsWholePages) {
    constexpr int findsSize = 1796, crops = 1821;
    // A fixed seed and a plain remainder give the same choices in every run, so a failure can be
    // repeated.
    std::mt19937 random(1);
    const auto pick = [&](const std::vector<LONG>& values) { return values[random() % values.size()]; };
    // Every setting in this list is chosen anew in each round, in this order, so that nothing is
    // left over from the round before.
    const std::pair<int, std::vector<LONG>> choices[] = {{tag::ScanType, {3, 4}},
                                                         {scanningSpeed, {0, 1}},
                                                         {4176, {0, 1}},
                                                         {1403, {0, 1}},
                                                         {5317, {-10, 0, 3, 10}},
                                                         {1410, {0, 1, 3}},
                                                         {1823, {0, 2}},
                                                         {5142, {1, 3, 5}},
                                                         {1821, {0, 1}},
                                                         {4736, {0, 1}},
                                                         {1828, {0, 1}},
                                                         {1295, {0, 1}},
                                                         {tag::Brightness, {1, 90, 255}},
                                                         {tag::Contrast, {1, 128, 255}},
                                                         {tag::ScanOrientation, {1, 2, 3, 4}}};
    constexpr const char* sizes[] = {"A5 (Rotated) - 210 x 148 mm", "A6 - 105 x 148 mm", "Auto-detection"};
    constexpr const char* halftones[] = {"None", "Error Diffusion", "Text Enhanced"};
    for (int round = 0; round < 24; ++round) {
        host.Set(tag::PageSize, sizes[random() % std::size(sizes)]);
        SetKind(static_cast<ImageKind>(pick({0, 2, 3})));
        host.Set(tag::XResolution, pick({100, 200, 240, 300}));
        host.Set(tag::Dither, halftones[random() % std::size(halftones)]);
        // Goes along with the failures below, as the numbers alone wouldn't tell which mixture was
        // at fault.
        std::string chosen;
        for (const auto& [setting, values] : choices) {
            const LONG value = pick(values);
            host.Set(setting, value);
            chosen += std::to_string(setting) + "=" + std::to_string(value) + " ";
        }
        // Read after the last setting, since settings change one another; what the driver says now
        // counts, not what was picked.
        const LONG bits = Get(tag::BitsPerSample) * Get(tag::SamplesPerPixel);
        const LONG expectedWidth = Get(tag::ImageWidth), expectedLength = Get(tag::ImageLength);
        const bool isKnown = !Get(findsSize) && !Get(crops);
        PutPaper("cheque");
        const auto pages = host.ScanAll();
        EXPECT_EQ(pages.size(), Get(tag::ScanType) == 4 ? 2u : 1u) << chosen << host.ErrorText(host.end);
        for (const DeliveredPage& page : pages) {
            const LONG width = page.tags.at(tag::ImageWidth), length = page.tags.at(tag::ImageLength);
            // Holds in every mixture: rows are filled up to whole bytes, and the data has as many
            // rows as the tag says.
            ASSERT_EQ(page.data.size(), static_cast<std::size_t>((width * bits + 7) / 8 * length)) << chosen;
            if (!isKnown) continue;
            EXPECT_EQ(width, expectedWidth) << chosen;
            EXPECT_EQ(length, expectedLength) << chosen;
        }
        // Asked after each scan, so that a command the scanner objected to is reported with the
        // mixture that caused it.
        ASSERT_THAT(scanner->Complaints(), testing::IsEmpty()) << chosen;
    }
}

}  // namespace
