// The test driver as applications meet it: loaded by the runtime and spoken to in messages.
#include <gmock/gmock.h>

#include "platform/system/debug.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/paths.h"
#include "platform/system/registry.h"
#include "platform/system/time.h"
#include "platform/window/testing.h"
#include "runtime/lw1.h"
#include "sim/simulator.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

constexpr int networkScanner = 1740, networkShareName = 1741;  // settings

// Takes pages as the next module of a pipe does.
struct PageTaker {
    // Keyed by the low word of the parameter, which holds the tag, so a later value for another
    // element of the same tag replaces the earlier one.
    std::map<int, LONG> longs;
    // Adds up over pages until a test assigns an empty taker; a test that checks one page has to
    // do that first.
    std::size_t bytes = 0;
    UINT refused = 0;  // a message that it answers with an error

    // Static, with the taker passed as context, so that it can stand in a ModuleRecord. The
    // refusal is looked at first, so a refused message leaves no trace in the other fields.
    static ResultWord Take(void* context, UINT message, WPARAM param1, LPARAM param2) {
        auto& taker = *static_cast<PageTaker*>(context);
        if (message == taker.refused) return MakeResult(error::BadParameter, 99);
        if (message == message::SetLong) taker.longs[LOWORD(param1)] = static_cast<LONG>(param2);
        if (message == message::ReadData) taker.bytes += param1;
        // A module answers the begin messages with the record that what follows should be sent to.
        // The taker names itself, so one object sees the document, the page and the window.
        if (message >= message::BeginDocument && message <= message::BeginWindow) {
            *reinterpret_cast<ModuleRecord*>(param2) = {.procedure = Take, .context = context};
        }
        return 0;
    }
};

struct Page {
    std::vector<BYTE> data;
    // The answer that ended the reading: error::EndOfData after a whole page, error::Cancelled
    // when the page was flushed.
    ResultWord end = 0;
};

// Opens the driver through the runtime, plays the user by script and the scanner by simulation. A
// test plugs in a scanner or picks the demo one, calls OpenAndStart, and then sends messages to
// the driver record. The simulated scanners live as long as the suite, so what a test does to them
// has to be undone at its end.
class Driver : public testing::Test {
  protected:
    // Both scanners are known from the start and switched off.
    static void SetUpTestSuite() {
        // The fourth character gives the place: '1' in TS-10 makes "SCSI 1", '2' in TS-20 makes
        // "SCSI 2". Tests compare with these texts.
        for (const char* name : {"TS-10", "TS-20"}) {
            sim::AddScanner(name, {{"Connection", std::string("SCSI ") + name[3]}, {"Product", name}})
                ->Unplug();
        }
    }
    // Without a key the whole section goes, so no test inherits the model or connection that an
    // earlier start has stored.
    void SetUp() override { WritePrivateProfileString("testdriver", nullptr, nullptr, "setscan.ini"); }
    // Some tests have closed the driver themselves by now, so this may be the second close of the
    // same record. The scanner pointer is empty in tests that used no simulated one.
    void TearDown() override {
        LW1_CloseModule(&driver);
        if (scanner) scanner->Unplug();
    }

    // Takes out what an earlier test left in the feeder before putting in its own paper;
    // "letter*3" is three sheets and "letter, form" is two. The fixture remembers just the last
    // scanner plugged in here, and TearDown unplugs no other.
    void PlugIn(const char* name, const char* paper) {
        scanner = sim::FindScanner(name);
        scanner->TakePaperOut();
        scanner->PutPaper(paper);
        scanner->PlugIn();
    }

    // A failed ASSERT leaves this helper but not the test that called it, which goes on with an
    // unopened record.
    void Open() { ASSERT_GE(LW1_OpenModule(0, "testdriver", &driver), 0); }
    // Opening succeeds without a scanner; it is linking that looks for one and can fail. That is
    // why the two steps are apart, and why a start can be tried again on an open driver.
    ResultWord Start() { return LW1_LinkModule(&driver, 0, LPARAM{0}); }
    void OpenAndStart() {
        Open();
        ASSERT_EQ(ErrorNumber(Start()), 0);
    }
    // A model with the connection "None" starts without a simulated scanner and without a
    // question, which suits tests of settings, dialogs and sharing. The entries have to be written
    // before the start, because it goes by them.
    void UseDemoScanner() {
        WritePrivateProfileString("testdriver", "Model", "ts-20", "setscan.ini");
        WritePrivateProfileString("testdriver", "Connection", "None", "setscan.ini");
        OpenAndStart();
    }

    // The odd first value shows up in a failed comparison if the driver has written nothing.
    LONG Get(int tag, int element = 0) {
        LONG value = -999;
        EXPECT_EQ(driver.Send(message::GetLong, TagParameter(tag, element), &value), 0) << tag;
        return value;
    }
    // Serves two messages that fill a text buffer. For GetChoiceText the element is the index of
    // the choice, from 0.
    std::string GetText(UINT message, int tag, int element) {
        char text[200] = "";
        EXPECT_EQ(driver.Send(message, TagParameter(tag, element), text), 0) << tag;
        return text;
    }
    int ErrorFrom(UINT message, WPARAM param1 = 0, LPARAM param2 = 0) {
        return ErrorNumber(driver.Send(message, param1, param2));
    }

    // Expects an answer that is no error, so tests that wait for a jam or a refusal send the
    // message themselves. The answer starts as -1 to tell "not written" from what the driver says.
    LONG NextPage(int mode = 1) {
        LONG answer = -1;
        EXPECT_GE(driver.Send(message::NextPage, mode, &answer), 0);
        return answer;
    }
    // Call it once NextPage has answered PageWaiting. The page arrives twice, in the buffer
    // returned and in the taker as output, so a test can compare the two. The output stays set
    // afterwards.
    Page ReadPage() {
        ModuleRecord next;
        EXPECT_GE(driver.Send(message::SetOutput, reinterpret_cast<WPARAM>(&output)), 0);
        for (const int begin : {message::BeginDocument, message::BeginPage, message::BeginWindow}) {
            EXPECT_GE(driver.Send(begin, 0, &next), 0) << begin;
        }
        Page page;
        BYTE buffer[8192];
        // A positive answer is the number of bytes in the buffer, which may be less than its size;
        // zero or an error ends the page and is kept as its end.
        while ((page.end = driver.Send(message::ReadData, sizeof(buffer), buffer)) > 0) {
            page.data.insert(page.data.end(), buffer, buffer + page.end);
        }
        // Closed in the reverse order of the begin messages, from the window out to the document.
        for (const int end : {message::EndWindow, message::EndPage, message::EndDocument}) driver.Send(end);
        return page;
    }

    ModuleRecord driver;
    PageTaker taker;
    // Points at the taker member, so assigning an empty PageTaker clears the counts while the
    // driver's output stays connected.
    ModuleRecord output{.procedure = PageTaker::Take, .context = &taker};
    std::shared_ptr<sim::Scanner> scanner;
    // Handlers given to onDialog answer one dialog each, in the order given, and have to be there
    // before the message that opens the dialog, since that message returns when the dialog is
    // gone.
    ModalScript user;
};

// ---- Life

TEST_F(Driver, TakesTheOnlyScannerWithoutAQuestion) {
    PlugIn("TS-20", "letter");
    OpenAndStart();
    EXPECT_EQ(GetText(message::GetText, tag::ScannerId, 100), "TS-20");
    // The start has stored the place it found, though the section was empty before.
    EXPECT_EQ(ReadIniText("testdriver", "Connection", "", "setscan.ini"), "SCSI 2");
    EXPECT_THAT(user.messages(), testing::IsEmpty());
    driver.Send(message::ResetTags);  // defaults are those of this scanner
    EXPECT_EQ(GetText(message::GetText, tag::ScannerId, 100), "TS-20");
}

// Beside another model, whether its place isn't known yet, is empty now or has become the other one's.
TEST_F(Driver, TakesTheOnlyScannerOfTheChosenModelWithoutAQuestion) {
    PlugIn("TS-20", "letter");
    // Not by PlugIn, which would make TS-10 the scanner that TearDown unplugs. The test has to
    // unplug this one itself.
    sim::FindScanner("TS-10")->PlugIn();
    for (const char* place : {"", "SCSI 1-2", "SCSI 1"}) {
        // Written anew in each round, because the start before has replaced the place with "SCSI
        // 2".
        WriteIniValues("testdriver", {{"Model", "TS-20"}, {"Connection", place}}, "setscan.ini");
        OpenAndStart();
        EXPECT_EQ(GetText(message::GetText, tag::ScannerId, 100), "TS-20") << place;
        EXPECT_EQ(ReadIniText("testdriver", "Connection", "", "setscan.ini"), "SCSI 2") << place;
        LW1_CloseModule(&driver);
    }
    sim::FindScanner("TS-10")->Unplug();
    EXPECT_THAT(user.messages(), testing::IsEmpty());
}

TEST_F(Driver, AsksOnceWhenThereIsNoScanner) {
    int asked = 0;
    // Answers however many dialogs come, so a second question would be counted and not left
    // waiting.
    user.onEveryDialog([&](HWND dialog) {
        ++asked;
        ClickControl(GetDlgItem(dialog, IDCANCEL));
    });
    Open();
    EXPECT_EQ(ErrorNumber(Start()), error::NoConfiguration);
    EXPECT_EQ(asked, 1);

    PlugIn("TS-10", "letter");  // the driver is still open
    EXPECT_EQ(ErrorNumber(Start()), 0);
}

TEST_F(Driver, TakesNoOtherModelThanTheChosenOneWithoutAQuestion) {
    PlugIn("TS-10", "letter");
    WriteIniValues("testdriver", {{"Model", "TS-20"}, {"Connection", ""}}, "setscan.ini");
    user.onDialog([](HWND dialog) { ClickControl(GetDlgItem(dialog, IDCANCEL)); });
    Open();
    // Cancel ends the start with an error, and the chosen model stays stored although the scanner
    // at hand is another one.
    EXPECT_EQ(ErrorNumber(Start()), error::NoConfiguration);
    EXPECT_EQ(ReadIniText("testdriver", "Model", "", "setscan.ini"), "TS-20");
}

TEST_F(Driver, LeavesTheScannerToOthersWhileTheUserIsAsked) {
    WritePrivateProfileString("testdriver", "Model", "TS-20", "setscan.ini");
    WritePrivateProfileString("testdriver", "Connection", "SCSI 2", "setscan.ini");
    // Runs while the first driver is still waiting in its start. The second one can link to the
    // scanner that has just been plugged in, which shows that the first isn't holding it.
    user.onDialog([&](HWND dialog) {
        PlugIn("TS-20", "letter");
        ModuleRecord other;
        EXPECT_GE(LW1_OpenModule(0, "testdriver", &other), 0);
        EXPECT_EQ(ErrorNumber(LW1_LinkModule(&other, 0, LPARAM{0})), 0);
        LW1_CloseModule(&other);
        ClickControl(GetDlgItem(dialog, IDCANCEL));
    });
    // Succeeds although the user pressed Cancel: the chosen TS-20 was missing when the question
    // came but is at SCSI 2 by the time it is answered.
    OpenAndStart();
}

// Impatient users close the window while the scanner is slow, or while a dialog is open.
TEST_F(Driver, MayBeClosedInTheMiddleOfItsWork) {
    // Static, because the yield procedure is a plain function pointer and its lambda can't capture
    // anything.
    static ModuleRecord* open;
    open = &driver;
    PlugIn("TS-20", "letter");
    OpenAndStart();
    const auto closeNow = [] { return LW1_CloseModule(open), 0; };
    driver.Send(message::SetLong, tag::YieldProcedure, reinterpret_cast<LPARAM>(+closeNow));
    // The late answer makes the driver wait, and while it waits it calls the yield procedure,
    // which closes it in the middle of StartScan.
    scanner->AnswerLate(std::chrono::milliseconds(500));
    // The close is done on the fixture's record. This copy keeps the procedure and context, so the
    // test can see how the running call ends and that a later message finds no module.
    ModuleRecord working = driver;
    EXPECT_EQ(ErrorNumber(working.Send(message::StartScan)), error::Cancelled);
    EXPECT_EQ(ErrorNumber(working.Send(message::GetCount)), error::NoModule);

    OpenAndStart();
    working = driver;
    constexpr int details = 1040;
    // The first handler opens a second dialog from within the first; the second handler then
    // closes the driver with both still on the screen. Neither presses a button, so the dialogs
    // have to end through the close.
    user.onDialog([&](HWND dialog) { SendMessage(dialog, WM_COMMAND, details, 0); });
    user.onDialog([&](HWND) { LW1_CloseModule(&driver); });
    const Deadline soon(5000);
    EXPECT_EQ(working.Send(message::ShowSetupDialog, 0, LPARAM{0}), 0);
    EXPECT_FALSE(soon.Passed());  // both dialogs have gone by themselves
    OpenAndStart();
}

TEST_F(Driver, KeepsItsScannerWhenTheChoiceOfAnotherIsCancelled) {
    PlugIn("TS-20", "letter");
    OpenAndStart();
    scanner->Unplug();
    // The first round cancels with no scanner plugged in, the second after TS-10 has been plugged
    // in and picked in the dialog. Both have to leave TS-20 at SCSI 2 in the file.
    for (const char* other : {"", "TS-10"}) {
        if (*other) sim::FindScanner(other)->PlugIn();
        user.onDialog([&](HWND dialog) {
            if (*other) driver.Send(message::SetText, tag::Configuration, "TS-10 on SCSI 1");
            ClickControl(GetDlgItem(dialog, IDCANCEL));
        });
        EXPECT_EQ(driver.Send(message::ShowConfigureDialog, 0, LPARAM{0}), 0);
        EXPECT_EQ(ReadIniText("testdriver", "Model", "", "setscan.ini"), "TS-20");
        EXPECT_EQ(ReadIniText("testdriver", "Connection", "", "setscan.ini"), "SCSI 2");
    }
    sim::FindScanner("TS-10")->Unplug();
    // The same driver, not started again, finds its scanner once it is back.
    scanner->PlugIn();
    EXPECT_EQ(NextPage(), PageWaiting);
}

// It may have more sides, or other sizes. What both have stays as it is set.
TEST_F(Driver, GetsToKnowAnotherScannerThatIsChosen) {
    // The first setting has one value; the second has one for each side, and tag::Window selects
    // which is read or set.
    constexpr int kept = 1743, ofEachSide = 5048;
    PlugIn("TS-10", "letter");
    OpenAndStart();
    driver.Send(message::SetLong, kept, LPARAM{77});
    driver.Send(message::SetLong, ofEachSide, LPARAM{99});
    driver.Send(message::SetLong, tag::ScanAhead, LPARAM{1});
    scanner->Unplug();
    PlugIn("TS-20", "letter");
    user.onDialog([&](HWND dialog) {
        driver.Send(message::SetText, tag::Configuration, "TS-20 on SCSI 2");
        ClickControl(GetDlgItem(dialog, IDOK));
    });
    EXPECT_EQ(driver.Send(message::ShowConfigureDialog, 0, LPARAM{0}), 0);
    EXPECT_EQ(GetText(message::GetText, tag::ScannerId, 100), "TS-20");
    EXPECT_EQ(Get(kept), 77);
    EXPECT_EQ(Get(tag::ScanAhead), 1);
    // The value set on the first scanner has to be found whichever side is selected on the new
    // one, so a side that is new with TS-20 doesn't begin with the default of 128.
    for (const LPARAM side : {1, -1, 0}) {
        driver.Send(message::SetLong, tag::Window, side);
        EXPECT_EQ(Get(ofEachSide), 99) << side;
    }
    // With this scan type a sheet gives two pages, so the one sheet in the feeder is enough for
    // both rounds.
    driver.Send(message::SetLong, tag::ScanType, LPARAM{4});
    for (int side = 0; side < 2; ++side) {
        ASSERT_EQ(NextPage(), PageWaiting) << side;
        EXPECT_FALSE(ReadPage().data.empty());
    }
}

TEST_F(Driver, BeginsWithThePageSizeThatTheUserPrefers) {
    UseDemoScanner();
    const std::string other = GetText(message::GetChoiceText, tag::DefaultPageSize, 1);
    // If the second choice were the present size already, the test would prove nothing.
    ASSERT_NE(GetText(message::GetText, tag::PageSize, 100), other);
    driver.Send(message::SetText, tag::DefaultPageSize, other.c_str());
    // The preferred size is stored and shows as the page size in the next start, hence the close
    // in between.
    LW1_CloseModule(&driver);
    OpenAndStart();
    EXPECT_EQ(GetText(message::GetText, tag::PageSize, 100), other);
}

TEST_F(Driver, RefusesMostMessagesWhileTheRuntimeClosesIt) {
    UseDemoScanner();
    auto& block = *static_cast<SDKHandleBlock*>(driver.context);
    // Set by hand to hold the driver in a state that otherwise passes during a close. Error texts
    // have to be had even then, as the caller may still want to explain a failure.
    block.state = RuntimeState::Closing;
    EXPECT_EQ(ErrorFrom(message::Start), error::WrongState);
    EXPECT_EQ(ErrorFrom(message::GetCount), error::WrongState);
    char text[128] = "";
    EXPECT_EQ(driver.Send(message::GetErrorText, static_cast<DWORD>(-4701), text), 0);
    EXPECT_THAT(text, HasSubstr("Two sheets"));
    // Put back so that TearDown closes a driver in its ordinary state.
    block.state = RuntimeState::Running;
}

// ---- Settings

TEST_F(Driver, OffersItsSettingsByMessage) {
    UseDemoScanner();
    LONG count = 0;
    driver.Send(message::GetCount, 0, &count);
    EXPECT_GT(count, 20);
    EXPECT_EQ(Get(0, 0), 1536);
    // Elements count from 0, so the one numbered like the count is the first that doesn't exist:
    // with 30 settings the last would be 29. An unknown tag gets a different error from an element
    // past the end.
    EXPECT_EQ(ErrorFrom(message::GetLong, TagParameter(0, count)), error::NothingThere);
    EXPECT_EQ(ErrorFrom(message::GetLong, 4711), error::NoTag);

    WORD items = 0;
    driver.Send(message::GetChoiceCount, tag::Window, &items);
    EXPECT_EQ(items, 3);
    EXPECT_EQ(GetText(message::GetChoiceText, tag::Window, 0), "Back");
    driver.Send(message::SetText, tag::Window, "Front");
    EXPECT_EQ(Get(tag::Window), 1);

    driver.Send(message::SetLong, 5048, LPARAM{77});  // with the front selected, the back takes it too
    driver.Send(message::SetLong, tag::Window, LPARAM{-1});
    EXPECT_EQ(Get(5048), 77);
    // With a tag as parameter the reset reaches that setting, here from 77 back to 128; elsewhere
    // it is sent without one.
    driver.Send(message::ResetTags, 5048);
    EXPECT_EQ(Get(5048), 128);
}

TEST_F(Driver, TellsTheNextModuleOfSettingsButNotOfItsOwnMatters) {
    UseDemoScanner();
    driver.Send(message::SetOutput, reinterpret_cast<WPARAM>(&output));
    driver.Send(message::SetLong, tag::Compression, LPARAM{1});
    driver.Send(message::SetLong, 1800, LPARAM{5});
    // The taker has heard of the compression but not of setting 1800, which concerns the driver
    // itself.
    EXPECT_THAT(taker.longs, ElementsAre(testing::Pair(tag::Compression, 1)));

    // 0x1330 without its top digit is 0x0330, the number the taker sees and refuses. Its answer
    // comes back whole, with the 99 beside the error.
    taker.refused = 0x0330;  // what isn't known goes on without its upper bits
    const ResultWord result = driver.Send(0x1330);
    EXPECT_EQ(result, MakeResult(error::BadParameter, 99));
}

TEST_F(Driver, KeepsSettingsInAFile) {
    UseDemoScanner();
    // With its ending the name has 154 characters, and has to reach the file functions uncut both
    // in writing and in reading.
    const std::string file = WindowsFolder() + "\\" + std::string(150, 'p') + ".ini";
    const auto send = [&](UINT message) { return driver.Send(message, 0, file.c_str()); };
    driver.Send(message::SetLong, 5048, LPARAM{99});
    ASSERT_EQ(send(message::WriteSettings), 0);
    // The section is named after the driver and the model, and a setting of each side has the side
    // in brackets: 1 for the front, -1 for the back.
    EXPECT_EQ(ReadIniText("testdriver-ts-20", "Threshold(1)", "", file.c_str()), "99");

    // Three kinds of line: a value that is no number, a good one, and a key that no setting has.
    // The read as a whole still answers 0; the bad value is named in the trace and the good one is
    // taken.
    WritePrivateProfileString("testdriver-ts-20", "Threshold(1)", "dark", file.c_str());
    WritePrivateProfileString("testdriver-ts-20", "Threshold(-1)", "40", file.c_str());
    WritePrivateProfileString("testdriver-ts-20", "Colour of the case", "grey", file.c_str());
    // Without this the front would still hold 99, and one couldn't tell that the bad line left the
    // value alone.
    driver.Send(message::ResetTags, 5048);
    const DebugCapture trace;
    ASSERT_EQ(send(message::ReadSettings), 0);
    EXPECT_THAT(trace.Text(), HasSubstr("Threshold"));
    driver.Send(message::SetLong, tag::Window, LPARAM{1});
    EXPECT_EQ(Get(5048), 128);
    driver.Send(message::SetLong, tag::Window, LPARAM{-1});
    EXPECT_EQ(Get(5048), 40);
}

// Of two programs, each stores what it has changed itself.
TEST_F(Driver, LeavesTheSettingsOfOtherProgramsAlone) {
    constexpr int threshold = 5048;
    UseDemoScanner();
    driver.Send(message::WriteSettings);
    ModuleRecord other;
    ASSERT_GE(LW1_OpenModule(0, "testdriver", &other), 0);
    ASSERT_GE(LW1_LinkModule(&other, 0, LPARAM{0}), 0);
    // Both begin from the same stored values, so what they write later can be measured against
    // them.
    for (const ModuleRecord* program : {&driver, &other}) program->Send(message::ReadSettings);

    other.Send(message::SetLong, threshold, LPARAM{99});
    EXPECT_EQ(other.Send(message::WriteSettings), 0);
    driver.Send(message::SetLong, tag::ScanType, LPARAM{4});
    // This driver still holds the old threshold. If it wrote everything it has, the 99 that the
    // other has just stored would be lost.
    EXPECT_EQ(driver.Send(message::WriteSettings), 0);
    for (const ModuleRecord* program : {&driver, &other}) {
        program->Send(message::ReadSettings);
        LONG value = 0;
        program->Send(message::GetLong, threshold, &value);
        EXPECT_EQ(value, 99);
        program->Send(message::GetLong, tag::ScanType, &value);
        EXPECT_EQ(value, 4);
    }
    LW1_CloseModule(&other);
}

// A caller's own procedure answers nothing for what it doesn't have.
TEST_F(Driver, KeepsWhatACallerHasntKept) {
    UseDemoScanner();
    constexpr char size[] = "Scanner's Maximum";
    driver.Send(message::SetText, tag::PageSize, size);
    driver.Send(message::SetLong, 5048, LPARAM{99});
    // Has the parameters of GetPrivateProfileString and returns the fallback with its length. The
    // driver therefore has to offer its present value as the fallback: with the default there, the
    // threshold would go from 99 to 128.
    constexpr auto nothing = [](const char*, const char*, const char* fallback, char* buffer, DWORD size,
                                const char*) { return std::snprintf(buffer, size, "%s", fallback); };
    const SettingsReader read = nothing;
    EXPECT_EQ(driver.Send(message::LoadSettings, reinterpret_cast<WPARAM>(read), ""), 0);
    EXPECT_EQ(Get(5048), 99);
    EXPECT_EQ(GetText(message::GetText, tag::PageSize, 100), size);
}

// ---- Dialogs

TEST_F(Driver, UndoesWhatACancelledDialogChanged) {
    UseDemoScanner();
    // Makes a handler for the button given. The button is captured by value, as the handler runs
    // after this function has returned.
    const auto change = [&](int button) {
        return [&, button](HWND dialog) {
            driver.Send(message::SetLong, tag::ScanType, LPARAM{4});
            ClickControl(GetDlgItem(dialog, button));
        };
    };
    user.onDialog(change(IDCANCEL));
    EXPECT_EQ(driver.Send(message::ShowSetupDialog, 0, LPARAM{0}), 0);
    EXPECT_NE(Get(tag::ScanType), 4);
    user.onDialog(change(IDCANCEL));
    // With 0x04 a cancelled dialog is reported as an error; without it, as above, the answer is 0
    // and the caller can't tell Cancel from OK.
    EXPECT_EQ(ErrorFrom(message::ShowSetupDialog, 0, 0x04), error::Cancelled);
    user.onDialog(change(IDOK));
    EXPECT_EQ(driver.Send(message::ShowSetupDialog, 0, LPARAM{0}), 0);
    EXPECT_EQ(Get(tag::ScanType), 4);

    EXPECT_EQ(ErrorFrom(message::ShowMoreDialog, 0, 0), error::NothingThere);  // it has none
}

TEST_F(Driver, LeavesOneDialogOpenBesideTheApplication) {
    UseDemoScanner();
    // The closing callback captures nothing, so it needs a static to write to, and that has to be
    // emptied in case the test is run more than once in a process.
    static std::vector<int> ends;
    ends.clear();
    ModelessDialog panel{.closing = [](ModelessDialog&, int end) { return ends.push_back(end), 0; }};
    ASSERT_EQ(driver.Send(message::ShowExtendedDialog, 0, &panel), 0);
    const HWND window = panel.window;
    ASSERT_TRUE(IsWindowVisible(window));

    driver.Send(message::SetLong, tag::ScanType, LPARAM{4});
    ClickControl(GetDlgItem(window, IDOK));
    EXPECT_EQ(panel.window, window);  // the application closes it when it wants to
    // OK has made scan type 4 the state to return to, though the window stayed open. Cancel
    // therefore undoes this 3 and goes back to 4, not to the value from before the dialog.
    driver.Send(message::SetLong, tag::ScanType, LPARAM{3});
    ClickControl(GetDlgItem(window, IDCANCEL));
    EXPECT_FALSE(IsWindow(window));
    EXPECT_EQ(panel.window, 0u);
    EXPECT_EQ(Get(tag::ScanType), 4);
    EXPECT_THAT(ends, ElementsAre(0, error::Cancelled));
    EXPECT_EQ(Get(tag::UseOldAffects), 1);

    driver.Send(message::SetText, networkScanner, "TS-20 on SCSI 2");
    driver.Send(message::SetText, networkShareName, "no/name");
    driver.Send(message::ConnectionSettings);
    EXPECT_EQ(user.messages().size(), 1u);  // the driver can still speak to the user

    // An error returned by the application's callback is shown to the user with the driver's text
    // for it; -4701 is the number for a double feed.
    ModelessDialog next{.closing = [](ModelessDialog&, int end) { return end ? -4701 : 0; }};
    ASSERT_EQ(driver.Send(message::ShowExtendedDialog, 0, &panel), 0);
    EXPECT_EQ(ErrorNumber(driver.Send(message::ShowWiaDialog, 0, &next)),
              error::NothingThere);  // it has none
    // A request for a dialog that the driver doesn't have leaves the open one as it is.
    EXPECT_NE(panel.window, 0u);
    ASSERT_EQ(driver.Send(message::ShowExtendedDialog, 0, &next), 0);
    EXPECT_EQ(panel.window, 0u);  // one at a time
    ClickControl(GetDlgItem(next.window, IDCANCEL));
    EXPECT_THAT(user.messages().back().text, HasSubstr("Two sheets were fed at once."));

    ASSERT_EQ(driver.Send(message::ShowExtendedDialog, 0, &panel), 0);
    driver.Send(message::DropSavedTagValues);  // though the application has saved none
    LW1_CloseModule(&driver);                  // what is open goes with the driver
    EXPECT_EQ(panel.window, 0u);
}

TEST_F(Driver, OpensTheHelpFileOfTheUsersLanguage) {
    const std::string folder = WindowsFolder() + "\\help of scanners";
    WriteRegistryText(HKEY_LOCAL_MACHINE, "SOFTWARE\\Orrinlatt\\testdriver", "HelpPath", folder);
    CreateDirectory(folder.c_str(), nullptr);
    const std::string file = folder + "\\testdriver_0407.hlp";
    // Any entry will do; it is written to make the file exist.
    WritePrivateProfileString("a", "b", "c", file.c_str());
    const LANGID before = LW1_GetLanguageId();
    // 1031 is 0x0407, and these four hex digits are the end of the help file's name. The language
    // is put back right after the start, so the driver has to know the file by then or remember
    // the language.
    LW1_SetLanguageId(1031);
    UseDemoScanner();
    LW1_SetLanguageId(before);

    user.onDialog([](HWND dialog) {  // F1 over a label is about the control behind it
        HELPINFO info{.iCtrlId = 1001, .hItemHandle = GetDlgItem(dialog, 1001), .MousePos = {}};
        SendMessage(dialog, WM_HELP, 0, reinterpret_cast<LPARAM>(&info));
        ClickControl(GetDlgItem(dialog, IDCANCEL));
    });
    driver.Send(message::ShowSetupDialog, 0, LPARAM{0});
    ASSERT_EQ(user.helpCalls().size(), 1u);
    EXPECT_EQ(user.helpCalls().front().file, file);
    EXPECT_EQ(user.helpCalls().front().command, HELP_WM_HELP);

    user.onDialog([](HWND dialog) {  // whose labels have no number
        const HWND label = GetWindow(dialog, GW_CHILD);
        SendMessage(dialog, WM_CONTEXTMENU, label, 0);
        SendMessage(dialog, WM_CONTEXTMENU, GetWindow(label, GW_CHILD), 0);
        ClickControl(GetDlgItem(dialog, IDCANCEL));
    });
    driver.Send(message::ShowAreaDialog, 0, LPARAM{0});
    // One call from F1 and one from each of the two context menu messages: 1 + 2 = 3. A control
    // without a number still brings up help.
    EXPECT_EQ(user.helpCalls().size(), 3u);
}

// ---- Pages

TEST_F(Driver, RunsWholePagesForTheRuntime) {
    PlugIn("TS-20", "letter*3");
    OpenAndStart();
    driver.Send(message::SetLong, tag::ScanType, LPARAM{4});
    driver.Send(message::SetLong, tag::ScanAhead, LPARAM{1});
    driver.Send(message::SetLong, tag::ScanAheadMaxPages, LPARAM{0});
    driver.Send(message::SetOutput, reinterpret_cast<WPARAM>(&output));
    int sides = 0;
    BYTE buffer[8192];
    while (NextPage() == PageWaiting) {
        // Clears the bytes so that the next check is for a single side.
        taker = {};
        ASSERT_EQ(ErrorNumber(LW1_RunModule(&driver, buffer, sizeof(buffer))), 0);
        // 1700 pixels of one bit take 212.5 bytes, rounded up to 213 for a row, and there are 2200
        // rows.
        EXPECT_EQ(taker.bytes, 213u * 2200u);
        ++sides;
    }
    // Three sheets with two sides each.
    EXPECT_EQ(sides, 6);

    scanner->PutPaper("letter");
    EXPECT_EQ(NextPage(), NoPageNow);  // the scanner isn't asked again at once
    // Moves the test's clock, so the pause before the feeder is asked again costs no real time.
    testclock::Advance(300);
    ASSERT_EQ(NextPage(), PageWaiting);
    taker.refused = message::BeginData;  // as a writer whose disk is full
    // An error from the next module stops the run and comes out of it unchanged, so the
    // application learns why.
    EXPECT_EQ(ErrorNumber(LW1_RunModule(&driver, buffer, sizeof(buffer))), error::BadParameter);
}

TEST_F(Driver, DeliversPagesUntilTheFeederIsEmpty) {
    PlugIn("TS-20", "letter, form");
    OpenAndStart();
    driver.Send(message::SetLong, tag::ScanAhead, LPARAM{1});
    // Mode 0 doesn't ask the feeder and takes no sheet: both pages still follow in the loop.
    EXPECT_EQ(NextPage(0), FeederNotAsked);
    for (int page = 0; page < 2; ++page) {
        ASSERT_EQ(NextPage(), PageWaiting) << page;
        taker = {};
        const Page read = ReadPage();
        EXPECT_EQ(ErrorNumber(read.end), error::EndOfData);
        // Rows are filled up to whole bytes: (1700 + 7) / 8 = 213. Width and length are those that
        // the driver told its output, so the size of the data is checked against what the next
        // module was promised.
        const std::size_t rowBytes = (taker.longs[tag::ImageWidth] + 7) / 8;
        EXPECT_EQ(taker.longs[tag::ImageWidth], 1700);
        EXPECT_EQ(read.data.size(), rowBytes * taker.longs[tag::ImageLength]);
        EXPECT_EQ(taker.bytes, read.data.size());
        EXPECT_GT(std::ranges::count(read.data, 0), 1000);
    }
    EXPECT_EQ(NextPage(), NoPageNow);
}

TEST_F(Driver, ReportsAJamWithItsTextAndScansOn) {
    PlugIn("TS-10", "letter*3");
    OpenAndStart();
    scanner->FailPage(1, sim::Trouble::DoubleFeed);
    LONG answer = 0;
    // Sent directly, as the NextPage helper would count the jam as a failed expectation.
    const ResultWord result = driver.Send(message::NextPage, 1, &answer);
    EXPECT_EQ(ErrorNumber(result), -4701);
    char text[128] = "";
    // The runtime gets the text for the driver's own error number by way of the driver's record.
    LW1_GetErrorText(0, &driver, result, text, sizeof(text));
    EXPECT_STREQ(text, "Two sheets were fed at once. Take them out and scan them again.");
    // The jam doesn't end the work: the next request brings a page without a new start.
    ASSERT_EQ(NextPage(), PageWaiting);
    EXPECT_FALSE(ReadPage().data.empty());
}

TEST_F(Driver, StopsTheScannerWhenAPageIsAbandoned) {
    // Far more sheets than scanning ahead may draw in before the flush, so the count left over
    // shows whether the scanner has stopped.
    PlugIn("TS-10", "letter*50");
    OpenAndStart();
    driver.Send(message::SetLong, tag::ScanAhead, LPARAM{1});
    ASSERT_EQ(NextPage(), PageWaiting);
    BYTE buffer[100];
    EXPECT_EQ(driver.Send(message::ReadData, sizeof(buffer), buffer), 100);
    LONG answer = 0;
    // StartScan does nothing here and says so with 0, while NextPage is an error. Neither disturbs
    // the page: the read after them still gets its 100 bytes.
    EXPECT_EQ(driver.Send(message::StartScan), 0);  // not in the middle of a page
    EXPECT_EQ(ErrorNumber(driver.Send(message::NextPage, 1, &answer)), error::General);
    EXPECT_EQ(driver.Send(message::ReadData, sizeof(buffer), buffer), 100);
    EXPECT_GE(driver.Send(message::Flush), 0);
    EXPECT_GT(scanner->SheetsLeft(), 40u);
    // What remained of the page is dropped, and the reader is told Cancelled, not EndOfData, so it
    // can't take the part for a whole page. The next page then starts cleanly.
    EXPECT_EQ(ErrorNumber(driver.Send(message::ReadData, sizeof(buffer), buffer)), error::Cancelled);
    ASSERT_EQ(NextPage(), PageWaiting);
    EXPECT_FALSE(ReadPage().data.empty());
}

TEST_F(Driver, BeginsPagesAnewWhateverWasLeftInTheMiddle) {
    PlugIn("TS-10", "letter*50");
    OpenAndStart();
    ModuleRecord next;
    BYTE buffer[100];
    // Each round begins a document and never ends it, then flushes after 100 bytes. Were something
    // left open, a later round or the full page after the loop would show it.
    for (int scan = 0; scan < 5; ++scan) {
        ASSERT_EQ(NextPage(), PageWaiting);
        EXPECT_EQ(ErrorFrom(message::BeginDocument, 0, reinterpret_cast<LPARAM>(&next)), 0);
        EXPECT_EQ(driver.Send(message::ReadData, sizeof(buffer), buffer), 100);
        driver.Send(message::Flush);
    }
    // The output is set for the first time in ReadPage, after five documents without one. The
    // taker has counted nothing before, so equal sizes mean that this whole page reached it.
    ASSERT_EQ(NextPage(), PageWaiting);
    EXPECT_EQ(ReadPage().data.size(), taker.bytes) << "goes where the application wants it now";
}

// ---- Other computers

TEST_F(Driver, SharesItsScannerUnderAFreeName) {
    UseDemoScanner();
    driver.Send(message::SetLong, tag::Window, LPARAM{0});
    const std::string list = WindowsFolder() + "\\orrinlt\\shared\\qelshare.ini";
    // A missing key reads as "-" and an emptied one as "", which the checks below need to tell
    // apart.
    const auto entry = [&](const char* key) {
        return ReadIniText("Shared Scanners", key, "-", list.c_str());
    };
    // Sets the name and then asks for the sharing, which goes by the two settings, scanner and
    // name. The scanner stays set from one call to the next.
    const auto share = [&](const char* name) {
        driver.Send(message::SetText, networkShareName, name);
        return ErrorFrom(message::ConnectionSettings);
    };
    EXPECT_EQ(share("Desk"), error::NothingThere);  // no scanner chosen
    driver.Send(message::SetText, networkScanner, "TS-20 on SCSI 2");
    EXPECT_EQ(share("Desk"), 0);
    // The folder exists but the list has no such entry, so the name counts as free.
    CreateDirectory((WindowsFolder() + "\\orrinlt\\shared\\Hall").c_str(), nullptr);  // left from before
    EXPECT_EQ(share("Hall"), 0);
    const std::string file = WindowsFolder() + "\\orrinlt\\shared\\Desk\\qelnets.ini";
    EXPECT_EQ(ReadIniText("Settings", "Model", "", file.c_str()), "TS-20");
    EXPECT_EQ(ReadIniText("Settings", "Connection", "", file.c_str()), "SCSI 2");
    EXPECT_THAT(ReadIniText("Settings", "QelNetINILoc", "", file.c_str()),
                testing::EndsWith("\\QELSHARE\\qelshare.ini"));

    // Names are compared without regard to case, so "desk" is taken by "Desk".
    EXPECT_EQ(share("desk"), error::NothingThere);
    EXPECT_THAT(user.messages().back().text, HasSubstr("already be a scanner shared by that name"));
    // Unlike a name that is taken, one that can't be a share name gives no error; the user gets a
    // message.
    EXPECT_EQ(share("..\\..\\system"), 0);
    EXPECT_THAT(user.messages().back().text, HasSubstr("can't be shared with that name"));

    // Removing a share empties its entry and moves no other: Hall stays in Share2, and the next
    // new name, Office, fills the gap at Share1.
    driver.Send(message::NetworkShare, reinterpret_cast<WPARAM>("Desk"));
    EXPECT_EQ(entry("Share1"), "");
    EXPECT_EQ(entry("Share2"), "Hall");
    EXPECT_EQ(share("Office"), 0);
    EXPECT_EQ(entry("Share1"), "Office");
    // Marks Hall as the share of another driver, so the request to remove it leaves its entry in
    // the list.
    WritePrivateProfileString("Settings", "Driver", "kestrel",
                              (WindowsFolder() + "\\orrinlt\\shared\\Hall\\qelnets.ini").c_str());
    driver.Send(message::NetworkShare, reinterpret_cast<WPARAM>("Hall"));
    EXPECT_EQ(entry("Share2"), "Hall");
}

}  // namespace
