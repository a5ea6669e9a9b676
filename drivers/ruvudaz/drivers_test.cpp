// What the drivers do each in its own way.
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <set>

#include "drivers/ruvudaz/testing/fixture.h"
#include "platform/system/paths.h"

namespace {

using testing::ElementsAre;

// The ink on the four swatches of a grey page: red, green, blue and black.
std::array<int, 4> InkOfSwatches(const DeliveredPage& page) {
    std::array<int, 4> ink;
    const auto width = static_cast<std::size_t>(page.tags.at(tag::ImageWidth));
    // Takes one byte from the middle of rows 150, 350, 550 and 750; row 350, for one, begins at
    // byte 350 * width. This holds only for pages with a byte a pixel and no padding between rows.
    // A page of fewer than 751 rows makes at() throw.
    for (std::size_t swatch = 0; swatch < ink.size(); ++swatch)
        ink[swatch] = page.data.at((150 + 200 * swatch) * width + width / 2);
    return ink;
}

// Each model scans the same swatches three times, one sheet a round, with another colour dropped
// each time. Ink below 128 counts as vanished, and that has to be true of the chosen colour alone.
TEST_F(Ruvudaz, LetsTheChosenColourVanish) {
    for (const auto& [driver, model, hasFlatbed] : allModels) {
        Start(model, "swatches*3", driver);
        SetMode(ImageKind::Grey);
        for (std::size_t colour = 1; colour <= 3; ++colour) {
            host->Set(setting::ColourDropout, static_cast<LONG>(colour));
            DeliveredPage page;
            ASSERT_TRUE(host->Scan(page)) << host->ErrorText(host->end);
            const auto ink = InkOfSwatches(page);
            // With colour 2 only swatch 1, the green one, may be light. Black is swatch 3, while
            // colour - 1 ends at 2, so black has to stay dark in every round.
            for (std::size_t swatch = 0; swatch < ink.size(); ++swatch)
                EXPECT_EQ(ink[swatch] < 128, swatch == colour - 1) << model << colour << swatch;
            host->driver.Send(message::Flush);
        }
        // The driver goes first, while its scanner is still plugged in, and only then the scanner,
        // so that the next model starts with neither of them there.
        host.reset();
        scanner->Unplug();
    }
}

// A dark margin on all four sides shows that nothing of the sheet is missing.
TEST_F(Ruvudaz, ScansBeyondTheEdges) {
    for (const auto& [driver, model, hasFlatbed] : allModels) {
        // Compared as string_view, since == on two bare char pointers would compare addresses and
        // not letters.
        if (std::string_view(driver) == "bunting" || std::string_view(driver) == "egret")
            continue;  // white or none
        Start(model, "blank", driver);
        SetMode(ImageKind::Grey);
        host->Set(setting::Overscan, 1);
        const auto pages = host->ScanAll();
        ASSERT_THAT(pages, SizeIs(1)) << model << host->ErrorText(host->end);
        const auto width = static_cast<std::size_t>(pages[0].tags.at(tag::ImageWidth));
        const auto lines = static_cast<std::size_t>(pages[0].tags.at(tag::ImageLength));
        // A letter sheet has 850 by 1100 pixels at 100 dots per inch, so a larger page must hold
        // something from beyond the sheet.
        EXPECT_GT(width, 850u) << model;
        EXPECT_GT(lines, 1100u) << model;
        // The byte becomes an int so that a failed match prints a number and not a character.
        const auto ink = [&](std::size_t x, std::size_t y) { return int{pages[0].data.at(y * width + x)}; };
        // The points are top, left, right, bottom and centre, in the order of the expected values.
        // The first four lie two pixels in from their edge: 255 is full ink, the dark backing, and
        // 0 is bare paper. The outer parentheses keep the commas in the braces from splitting the
        // macro's arguments.
        EXPECT_THAT((std::array{ink(width / 2, 2), ink(2, lines / 2), ink(width - 3, lines / 2),
                                ink(width / 2, lines - 3), ink(width / 2, lines / 2)}),
                    ElementsAre(255, 255, 255, 255, 0))
            << model;
        host.reset();
        scanner->Unplug();
    }
}

TEST_F(Ruvudaz, MakesColourPagesSharper) {
    for (const auto& [driver, model] :
         {std::pair("kestrel", "TK-37"), {"gannet", "TK-36"}, {"bunting", "TK-27"}}) {
        Start(model, "letter", driver);
        SetMode(ImageKind::Colour);
        host->Set(setting::Emphasis, 3);
        const auto pages = host->ScanAll();
        ASSERT_THAT(pages, SizeIs(1)) << model << host->ErrorText(host->end);
        // The window is measured in 1/1200 inch: 10200 by 13200 is 8.5 by 11 inches, a letter
        // sheet.
        sim::Window window{
            .xResolution = resolution, .yResolution = resolution, .width = 10200, .length = 13200};
        window.kind = ImageKind::Colour;
        // Emphasis 3 of the setting has to reach the scanner as 111. The pages are compared byte
        // for byte, so another strength, or none, fails.
        window.emphasis = 111;
        const sim::Picture expected = sim::Photograph("letter", SheetSide::Front, window);
        EXPECT_TRUE(pages[0].data == expected.data) << model;
        host.reset();
        scanner->Unplug();
    }
}

TEST_F(Ruvudaz, LeavesScannersToTheDriverThatHasThem) {
    scanner = std::static_pointer_cast<sim::KestrelScanner>(sim::FindScanner("TK-37"));
    scanner->PlugIn();
    // Start puts another scanner into the fixture's member, so the TK-37 needs a pointer of its
    // own to be unplugged at the end.
    const auto other = scanner;
    Start("TK-36", "letter", "gannet");
    // A TK-37 is plugged in as well, yet none of these five may start as long as gannet has the
    // TK-36. Each host lives for one round only, so they don't get in each other's way.
    for (const char* driver : {"kestrel", "merlin", "harrier", "bunting", "egret"}) {
        DriverHost second(driver);
        EXPECT_EQ(second.ErrorText(second.result),
                  "Scanner is in use by another process and cannot be reserved. Close that program and try again.")
            << driver;
    }
    // Once gannet is gone and the TK-36 unplugged, the TK-37 has to start as usual: the refusals
    // must have left nothing reserved.
    host.reset();
    scanner->Unplug();
    Start("TK-37");
    other->Unplug();
}

TEST_F(Ruvudaz, RefusesOtherModels) {
    // The model stands first here and the driver second, the other way round than in most lists of
    // this kind. Each pair joins a driver with a model that it must turn down by a negative
    // result.
    for (const auto& [model, driver] : {std::pair("TK-36", "harrier"),
                                        {"TK-86", "merlin"},
                                        {"TK-37", "gannet"},
                                        {"RM-93k", "bunting"},
                                        {"TK-39", "egret"}}) {
        scanner = std::static_pointer_cast<sim::KestrelScanner>(sim::FindScanner(model));
        scanner->PlugIn();
        const DriverHost refusing(driver);
        EXPECT_LT(refusing.result, 0) << driver << " took a " << model;
        scanner->Unplug();
    }
}

// ---- gannet

TEST_F(Ruvudaz, KeepsAToneForPlainBlackAndWhiteAndOneForAllElse) {
    // These are the values of the tone setting. Plain black and white starts with Normal and gets
    // Soft; grey starts with Custom and gets Sharp. Each mode must then show its own value again,
    // which a single shared value couldn't do.
    enum { Normal, Soft, Sharp, Custom };
    Start("TK-36", "letter", "gannet");
    EXPECT_EQ(host->Get(setting::ToneCurve), Normal);
    host->Set(setting::ToneCurve, Soft);
    SetMode(ImageKind::Grey);
    EXPECT_EQ(host->Get(setting::ToneCurve), Custom);
    host->Set(setting::ToneCurve, Sharp);
    SetMode(ImageKind::Lineart);
    EXPECT_EQ(host->Get(setting::ToneCurve), Soft);
    // With a dither pattern a black and white page is no longer plain, so it shares the tone of
    // the grey pages, here Sharp.
    host->Set(tag::Dither, "Error Diffusion");
    EXPECT_EQ(host->Get(setting::ToneCurve), Sharp);
}

// ---- All that have one tone table

TEST_F(Ruvudaz, HasOneToneForBothSides) {
    for (const auto& [driver, model] :
         {std::pair("gannet", "TK-36"), {"harrier", "TK-86"}, {"bunting", "TK-27"}, {"egret", "RM-93k"}}) {
        Start(model, "", driver);
        // Window -1 and 1 select the two sides. Brightness 80, written for one of them, has to be
        // read back for the other.
        host->Set(tag::Window, -1);
        host->Set(tag::Brightness, 80);
        host->Set(tag::Window, 1);
        EXPECT_EQ(host->Get(tag::Brightness), 80) << model;
        host.reset();
        scanner->Unplug();
    }
}

// ---- merlin

TEST_F(Ruvudaz, TakesWideSheetsAndPrintsOnThemBeforeTheScan) {
    Start("TK-74n", "poster*2", "merlin");
    host->Set(tag::PageSize, "A3 - 297 x 420 mm");
    host->Set(setting::ImprintText, "Plan %");
    // The % turns into a counter of eight digits that goes on from one sheet to the next, 00000000
    // and then 00000001. The text has a caret in front only in the first round, where the setting
    // is off.
    for (const bool behind : {false, true}) {
        host->Set(setting::Imprinter, behind);
        DeliveredPage page;
        ASSERT_TRUE(host->Scan(page)) << host->ErrorText(host->end);
        // A window is measured in 1/1200 inch, so a pixel is 1200 / resolution units wide. The 297
        // mm of A3 are 297 / 25.4 * 1200 = 14031 units, and the 420 mm are 19842; the limits below
        // leave room for whole pixels.
        constexpr int dot = 1200 / resolution, pathWidth = 14031;  // A3
        sim::Window window{.xResolution = resolution, .yResolution = resolution};
        window.width = page.tags.at(tag::ImageWidth) * dot;
        window.length = page.tags.at(tag::ImageLength) * dot;
        // Nothing in this test asks for a dropout, yet the scan is compared with a picture that
        // has green dropped.
        window.dropOut = sim::DropOut::Green;
        EXPECT_GE(window.width, 14000);
        EXPECT_GE(window.length, 19800);
        EXPECT_TRUE(page.data == sim::Photograph("poster", SheetSide::Front, window, pathWidth).data);
        host->driver.Send(message::Flush);
    }
    EXPECT_THAT(scanner->Printed(), ElementsAre("^Plan 00000000", "Plan 00000001"));
}

// ---- bunting

TEST_F(Ruvudaz, KnowsNoButtonThatCancels) {
    constexpr int objectPosition = 0x31;
    Start("TK-27", "letter", "bunting");
    // Planted after Start, so that it meets a command of ScanAll. The pages don't matter here,
    // only the error with which the scan ends.
    scanner->AnswerWith(objectPosition, {3, 0x80, 0x80});
    host->ScanAll();
    EXPECT_EQ(host->end, -4523);
}

TEST_F(Ruvudaz, OffersOnlyScannersThatNobodyUses) {
    const auto busy = sim::FindScanner("TK-27 upstairs");
    busy->PlugIn();
    const std::string path = LinuxPath(TempFolder()) + "/scanner-TK-27 upstairs.lock";
    // A flock belongs to the open file and not to the process, so this one shuts out the driver
    // too, though both run in the same process. It lasts until close.
    const int file = open(path.c_str(), O_RDWR | O_CREAT, 0600);  // as another program does
    ASSERT_EQ(flock(file, LOCK_EX), 0);
    Start("TK-27 downstairs", "letter", "bunting");  // the only one that is left: nobody is asked
    EXPECT_THAT(host->ScanAll(), SizeIs(1)) << host->ErrorText(host->end);
    // The single sheet is gone from the scanner downstairs, which shows that the page came from
    // there.
    EXPECT_EQ(scanner->SheetsLeft(), 0u);
    close(file);
    busy->Unplug();
}

TEST_F(Ruvudaz, ResetsImageProcessingToItsFirstMethod) {
    enum { ImageType = 1303, SetUp = 1304, Method = 1471, Defaults = 1482 };
    constexpr int processing = 1440;  // "DTCSelection"
    for (const auto& [driver, model] :
         {std::pair("bunting", "TK-27"), {"gannet", "TK-36"}, {"harrier", "TK-86"}}) {
        // The connection "None" needs no scanner. Both entries have to be in setscan.ini before
        // the host is made, as the driver starts from them.
        WritePrivateProfileString(driver, "Connection", "None", "setscan.ini");
        WritePrivateProfileString(driver, "Model", (std::string("Ruvudaz ") + model).c_str(), "setscan.ini");
        host.emplace(driver);
        // Set before the dialog is asked for, since the handler works it while it is open. Another
        // method is chosen first, so that the defaults have something to undo.
        user.onDialog([&](HWND dialog) {
            Choose(dialog, ImageType, "Image Processing");
            OpenInner(dialog, SetUp, [&](HWND inner) {
                Choose(inner, Method, "[Photo] Halftone by RANDOM DITHER");
                Click(inner, Defaults);
                EXPECT_EQ(Text(inner, Method), "[Text] Fixed Threshold");
            });
            Click(dialog, IDOK);
        });
        host->driver.Send(message::ShowSetupDialog);
        EXPECT_EQ(host->Get(processing), 4) << driver;
    }
}

TEST_F(Ruvudaz, HasNarrowLettersInOneSettingOrTwo) {
    constexpr int font = 4200;
    Start("TK-74n", "letter", "merlin");
    for (const auto& [isNarrow, name] : {std::pair("1", "Narrow"), {"0", "Normal"}}) {
        host->Load({{"EndorserStringEnable", "1"}, {"EndorserFontNarrow", isNarrow}});
        // The text starts out empty, so a call that writes nothing fails for both names. Only the
        // beginning is compared, as more may follow the name.
        char text[20] = "";
        host->driver.Send(message::GetText, TagParameter(font, sizeof(text)), text);
        EXPECT_THAT(text, testing::StartsWith(name));
    }
}

// The computer's rasters are others than those of the scanners.
TEST_F(Ruvudaz, MakesHalftonesOnTheComputer) {
    // Equal pages fall together in a set. Two drivers with four patterns each make 8 pages, so a
    // size of 8 proves that no two are the same.
    std::set<std::vector<std::uint8_t>> rasters;
    for (const auto& [model, driver] : {std::pair("TK-37", "kestrel"), {"TK-27", "bunting"}}) {
        Start(model, "photo*5", driver);
        for (const char* dither :
             {"Dither Pattern 0", "Dither Pattern 1", "Dither Pattern 2", "Dither Pattern 3"}) {
            host->Set(tag::Dither, dither);
            DeliveredPage page;
            ASSERT_TRUE(host->Scan(page)) << host->ErrorText(host->end);
            EXPECT_EQ(page.tags.at(tag::BitsPerSample), 1);
            rasters.insert(page.data);
            host->driver.Send(message::Flush);
        }
        host.reset();
        scanner->Unplug();
    }
    EXPECT_THAT(rasters, SizeIs(8));
}

// ---- egret

// What the application gets, a letter each: a page, a page with the mark of a new job, or the news that a sheet was left
// out.
std::string ScanJobs(DriverHost& host) {
    constexpr int newJob = 1448;
    std::string all;
    DeliveredPage page;
    // A sheet left out ends the scan with ScanStopped, and ScanNext goes on behind it; any other
    // end leaves the loop and stays in host.end. The tags are looked at only if a page is there,
    // as the old page would answer otherwise.
    for (bool isThere = host.Scan(page); isThere || host.end == error::ScanStopped;
         isThere = host.ScanNext(page))
        all += !isThere ? '-' : page.tags.contains(newJob) ? 'P' : 'p';
    return all;
}

TEST_F(Ruvudaz, TreatsSheetsThatSeparateJobsAsTheUserWants) {
    constexpr char between[] = "letter, patch:T, letter", behind[] = "letter, patch:T";
    // Mode 1 on three sheets in duplex gives "ppppPp": two sides of the first sheet, two of the
    // separator, then the mark on the front of the third. In mode 3 the mark is on the last side
    // of the separator itself.
    const struct {
        int mode;
        const char* paper;
        const char* simplex;
        const char* duplex;
    } cases[] = {
        {0, between, "ppp", "pppppp"},  // it is a sheet like any other
        {1, between, "ppP", "ppppPp"},  // scanned, too
        {3, behind, "pP", "pppP"},      // scanned, and the end
        {5, between, "p-p", "pp-pp"},   // broken off
        {6, behind, "p-", "pp-"},       // broken off, and the end
    };
    Start("RM-93k", "letter", "egret");
    for (const auto& [mode, paper, simplex, duplex] : cases) {
        host->Set(tag::DetectJobSeparator, mode);
        for (const LONG scanType : {Front, Duplex}) {
            host->Set(tag::ScanType, scanType);
            PutPaper(paper);
            EXPECT_EQ(ScanJobs(*host), scanType == Front ? simplex : duplex) << mode;
            EXPECT_EQ(host->end, error::NoPage) << mode;
            // A plain sheet after each case shows that no mark and no stop is carried over into
            // the next batch.
            PutPaper("letter");
            EXPECT_EQ(ScanJobs(*host), scanType == Front ? "p" : "pp") << mode;
        }
    }
}

// Stands where the pages go, and counts the marks of new jobs.
struct MarkCounter {
    static ResultWord Take(void* context, UINT message, WPARAM param1, LPARAM param2) {
        auto& counter = *static_cast<MarkCounter*>(context);
        // The tag is in the low word of the first parameter, so only that half is compared.
        if (message == message::SetLong) counter.count += LOWORD(param1) == tag::JobSeparatorDetected;
        // Each of these messages asks where the next level is to go. Answering with its own record
        // keeps the counter in place down to the pages, where the marks arrive.
        if (message >= message::BeginDocument && message <= message::BeginWindow)
            *reinterpret_cast<ModuleRecord*>(param2) = counter.module;
        return 0;
    }
    int count = 0;
    // The context points to this very object. A copy would still count in the original, so a
    // MarkCounter has to stay where it was made.
    ModuleRecord module{.procedure = Take, .context = this};
};

TEST_F(Ruvudaz, MarksEachNewJobOnce) {
    MarkCounter marks;
    Start("RM-93k", "letter, patch:T, letter", "egret");
    host->driver.Send(message::SetOutput, reinterpret_cast<WPARAM>(&marks.module));
    host->Set(tag::DetectJobSeparator, 1);
    host->Set(tag::ScanType, Duplex);
    // Three sheets with two sides make 6 pages. The mark belongs to a job and not to a sheet, so
    // its back must not count again.
    EXPECT_THAT(host->ScanAll(), SizeIs(6));
    EXPECT_EQ(marks.count, 1);
}

TEST_F(Ruvudaz, ScansWithTheLightThatIsWanted) {
    constexpr int mixture = 4, red = 1491, green = 1492, blue = 1493;
    Start("RM-84k", "swatches", "egret");
    SetMode(ImageKind::Grey);
    host->Set(setting::ColourDropout, mixture);
    host->Set(red, 50);
    host->Set(green, 50);
    host->Set(blue, 0);
    const auto pages = host->ScanAll();
    ASSERT_THAT(pages, SizeIs(1)) << host->ErrorText(host->end);
    const auto ink = InkOfSwatches(pages[0]);  // yellow light: blue is as dark as black
    // Half of the light is red, and a red swatch sends only that half back. So it keeps half of
    // the 230 that blue has here: 115.
    EXPECT_NEAR(ink[0], 115, 3);
    EXPECT_NEAR(ink[1], 115, 3);
    EXPECT_NEAR(ink[2], 230, 3);
}

TEST_F(Ruvudaz, HasAToneCurveForEachColour) {
    Start("RM-93k", "photo*2", "egret");
    host->Set(setting::ToneCurve, 3);
    SetMode(ImageKind::Colour);
    const auto scan = [&] {
        DeliveredPage page;
        EXPECT_TRUE(host->Scan(page)) << host->ErrorText(host->end);
        host->driver.Send(message::Flush);
        return page.data;
    };
    const auto plain = scan();
    // Channel 0, red, gets another gamma. Gamma 10 with shadow 0 and highlight 255 has to leave
    // green and blue as they were.
    SavedSettings settings = {{"ChannelEnable", "1"}, {"CustomGamma(0)", "30"}};
    for (const char* channel : {"(1)", "(2)"}) {
        settings[std::string("CustomGamma") + channel] = "10";
        settings[std::string("Shadow") + channel] = "0";
        settings[std::string("Highlight") + channel] = "255";
    }
    host->Load(settings);
    const auto redder = scan();
    ASSERT_EQ(plain.size(), redder.size());
    std::array<int, 3> changed{};
    // Colour data runs red, green, blue, so i % 3 is the channel. The sizes are asserted first,
    // since the loop reads both pages by the same index.
    for (std::size_t i = 0; i < plain.size(); ++i) changed[i % 3] += plain[i] != redder[i];
    EXPECT_GT(changed[0], 10000);
    EXPECT_EQ(changed[1] + changed[2], 0);
}

TEST_F(Ruvudaz, RemindsOfRollersWhenTheModelWantsIt) {
    int reminders = 0;
    user.onEveryDialog([&](HWND dialog) {
        ++reminders;
        ClickControl(GetDlgItem(dialog, IDOK));
    });
    // The count is never set back, so the expected numbers are running totals. The pick and the
    // brake roller both have a limit of 240,000, hence two reminders at once.
    for (const auto& [name, expected] : {std::pair("239,990 sheets", 0),
                                         {"240,000 sheets", 2},
                                         {"239,990 sheets", 2},
                                         {"240,000 sheets", 2}}) {  // which has been told already
        constexpr int reserve = 0x16;
        sim::FindScanner(name)->AnswerWith(reserve, {2, 0x04, 0x01});  // it isn't ready yet
        Start(name, "letter", "egret");
        EXPECT_EQ(reminders, expected) << name;
        host.reset();
        scanner->Unplug();
    }
}

}  // namespace
