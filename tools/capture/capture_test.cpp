// The program as its user types it.
#include <gmock/gmock.h>
#include <sys/wait.h>

#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <future>

#include "platform/com/objects.h"
#include "platform/controls/controls.h"
#include "platform/system/ini.h"
#include "platform/system/registry.h"
#include "platform/system/time.h"
#include "platform/window/testing.h"
#include "tools/capture/install.h"
#include "tools/capture/resource.h"
#include "tools/capture/scan_window.h"

namespace {

using testing::HasSubstr;
using testing::Not;

// What the command has printed, errors included, and the code it has ended with.
struct Outcome {
    std::string text;
    int exitCode = 0;
};

// Ends the program when it prints `interruptAt`, as Ctrl-C does or who ends services.
Outcome Type(const std::string& command, const std::string& interruptAt = {}, int signal = SIGINT) {
    std::string programs = std::getenv("SCANNING_MODULES");
    // Only the first of the folders between colons goes into PATH: "a:b" becomes "a". Without a
    // colon, find gives npos and the minimum keeps the whole text.
    programs.resize(std::min(programs.find(':'), programs.size()));
    // The shell starts the command in the background and prints its process number, which is read
    // below as the first line, so that kill reaches the program and not the shell. The wait makes
    // the command's exit code that of the shell.
    std::FILE* output =
        popen(("PATH=" + programs + ":$PATH; " + command + " 2>&1 & echo $!; wait $!").c_str(), "r");
    char line[1000];
    const pid_t process = std::atoi(std::fgets(line, sizeof(line), output));
    Outcome outcome;
    while (std::fgets(line, sizeof(line), output)) {
        if (!interruptAt.empty() && std::string(line).starts_with(interruptAt)) kill(process, signal);
        outcome.text += line;
    }
    // pclose returns a wait status, from which the code has to be taken. A program killed by
    // SIGINT would show up as 130, so a 0 after an interruption means that it has ended by itself.
    outcome.exitCode = WEXITSTATUS(pclose(output));
    return outcome;
}

// Without the drivers that are there for tests alone, and say that they have found something.
const std::string installed = "SCANNING_MODULES=${SCANNING_MODULES%%:*} ";

TEST(Capture, SaysWhatIsWrong) {
    // Must come before InstallClasses, after which the engine can be created.
    EXPECT_THAT(Type("capture").text, HasSubstr("The scan engine is not installed"));
    ASSERT_TRUE(InstallClasses("lynx"));
    for (const char* const command : {"capture", "capture --source Feeder"})
        EXPECT_THAT(Type(installed + command).text, HasSubstr("choose one.\n\"capture --choose\""));
    // From here on there is a scanner, which the cases about paper sources and sizes need to get
    // as far as their lists.
    ASSERT_EQ(Type("sample_scanner black-and-white").exitCode, 0);
    // The codes follow ExitCode in the program: 2 for a command that is typed wrongly, 1 for one
    // that fails later.
    const struct {
        const char* command;
        int exitCode;
        const char* words;
    } cases[] = {
        {"capture --help", 0, "--folder FOLDER"},
        {"capture --colour", 2, "There is no option \"--colour\""},
        {"capture --folder", 2, "The option \"--folder\" needs a value"},
        {"capture --folder /proc/pages", 1, "can't be created"},
        {"capture --folder ''", 1, "can't be created"},
        {"SCANNING_ROOT=/proc/none capture", 1, "can't be created"},
        {"SCANNING_ROOT=/proc/none first_scan", 1, "not installed"},
        {"capture --source Tray", 1, "It has:\n  Feeder\n  Flatbed\n"},
        {"capture --size Poster", 1, "\n  Letter - 8.5 x 11 in\n"},
        {"SCANNING_LANGUAGE=de_DE capture --help", 0, "--folder ORDNER"},
        {"SCANNING_LANGUAGE=de_DE capture --source Tray", 1, "kennt „Tray“ nicht. Er hat:\n  Einzug\n"},
        {"sample_scanner Invocies", 2, "\"Invocies\" isn't there."},
        {"sample_scanner $SCANNING_ROOT/registry.txt", 2, "is a file"},
        {"sample_scanner $(mktemp -d -p $SCANNING_ROOT)", 2, "There are no files in"},
        {"sample_scanner colour herno", 2, "There are: "},
        {"trap '' XFSZ; ulimit -f 0; sample_scanner colour", 1, "can't be written down"},
    };
    for (const auto& row : cases) {
        // Each row is a command of its own. Its words may come from either output stream, since
        // Type joins them.
        const Outcome outcome = Type(row.command);
        EXPECT_EQ(outcome.exitCode, row.exitCode) << row.command;
        EXPECT_THAT(outcome.text, HasSubstr(row.words));
    }
}

TEST(Capture, ScansWithAnyDriverThatSaysHowToTryIt) {
    // The sample scanner prints the command to try it with, and nothing else.
    EXPECT_EQ(Type("sample_scanner colour starter").text, "capture\n");
    const std::string root = std::getenv("SCANNING_ROOT"), tried = root + "/tried",
                      shared = root + "/shared pages";
    EXPECT_THAT(Type("capture --folder " + tried).text, HasSubstr("pixels, color\n5 pages scanned"));

    // Without a standard output the pages must still be kept. The parentheses are needed because
    // Type appends 2>&1, which would otherwise refer to the output that has just been closed.
    EXPECT_EQ(Type("(capture --folder " + root + "/unheard >&-)").exitCode, 0);
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(root + "/unheard"), {}), 5);

    // The five pages just scanned become the paper of the sample scanner for the runs below.
    ASSERT_EQ(Type("sample_scanner " + tried).exitCode, 0);
    // Copies the program into another folder and runs it there without SCANNING_MODULES. Its
    // libraries are found through the first entry of PATH, which Type has put there.
    EXPECT_EQ(Type("cp $(command -v first_scan) " + root + "/own && cd " + root +
                   " && LD_LIBRARY_PATH=${PATH%%:*} env -u SCANNING_MODULES ./own .")
                  .exitCode,
              0)
        << "a program that lies elsewhere";
    std::vector<std::future<Outcome>> runs;  // side by side into one folder
    for (int i = 0; i < 4; ++i)
        runs.push_back(
            std::async(std::launch::async, [&] { return Type("capture --folder '" + shared + "'"); }));
    // get waits for each run, so all four have ended before the files are counted.
    for (auto& run : runs) EXPECT_THAT(run.get().text, HasSubstr("\n5 pages scanned"));
    // Four runs of 5 pages make 20 files. Fewer would mean that two runs had taken the same name
    // and one page had replaced another.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(shared), {}), 20);
}

TEST(Capture, FindsItsScannerWithoutAScreen) {
    ASSERT_EQ(Type("sample_scanner colour").exitCode, 0);
    const struct {
        const char* chosenBefore;
        std::string command;
    } cases[] = {{"", installed + "capture"}, {"SPARROW", "capture --choose 'Ruvudaz TK-38'"}};
    for (const auto& [chosenBefore, command] : cases) {
        // Each case starts from a known choice in the registry: none at all, or one that the
        // command has to replace.
        WriteRegistryText(HKEY_CURRENT_USER, "Software\\Orrinlatt\\OSKA", "Scanner", chosenBefore);
        EXPECT_THAT(Type(command + " --single --folder $SCANNING_ROOT/unseen").text,
                    HasSubstr("2552 x 3300"));
    }
    // The scanner moves to another connection, and its name alone must be enough to find it again.
    WritePrivateProfileString("TK-38", "Connection", "SCSI 5", "scanners.ini");  // where it is now
    EXPECT_THAT(Type("capture --choose 'Ruvudaz TK-38' --single --folder $SCANNING_ROOT/unseen").text,
                HasSubstr("2552 x 3300"));
    EXPECT_THAT(Type("capture --choose NAME").text, HasSubstr("Choose one of these:\n  Ruvudaz TK-38"));
    // Without a name the program would open a dialog. As there is no screen, it lists the names
    // instead.
    EXPECT_THAT(Type("capture --choose").text, HasSubstr("The names are:\n  Ruvudaz TK-38 (connected)\n"));
    EXPECT_EQ(Type("capture --choose 'Ruvudaz TK-36'").exitCode, 1);  // which is switched off
    // Scans without --choose: the choice that failed must not have replaced the one that worked.
    EXPECT_THAT(Type("capture --single --folder $SCANNING_ROOT/unseen").text, HasSubstr("2552 x 3300"))
        << "nothing has changed";
}

TEST(Capture, HasAWindowForStackAfterStack) {
    ASSERT_EQ(Type("sample_scanner colour").exitCode, 0);
    // So much paper that a stack can't run out before the test presses Stop.
    WritePrivateProfileString("TK-38", "Paper", "letter*2000", "scanners.ini");
    const std::filesystem::path home = std::getenv("SCANNING_ROOT"), folder = home / "Scans";
    // The window is opened without a folder below, and its pages are then expected in "Scans"
    // under HOME.
    setenv("HOME", home.c_str(), 1);
    setenv("SCANNING_OPENED", (home / "opened").c_str(), 1);
    const ApartmentScope apartment;
    const auto connect = [] {
        ComPtr<IWkEngine> engine;
        EXPECT_EQ(CreateObject("lynx.WkEngine", engine), S_OK);
        return engine;
    };
    ModalScript user;
    // The script runs while Show is open, so it has to be ready before Show is called.
    user.onDialog([&](HWND window) {
        // Runs waiting messages while it looks at the status, because the scan goes on in this
        // very thread. A failed ASSERT leaves only this lambda; the script goes on behind it.
        const auto waitFor = [&](const char* words) {
            for (const Deadline deadline(60'000);
                 WindowText(GetDlgItem(window, STATUS)).find(words) == std::string::npos;) {
                ASSERT_FALSE(deadline.Passed()) << WindowText(GetDlgItem(window, STATUS));
                MsgWaitForMultipleObjects(0, nullptr, FALSE, 20, QS_ALLINPUT);
                RunWaitingMessages();
            }
        };
        waitFor("press Scan");
        for (int stack = 0; stack < 2; ++stack) {
            ClickControl(GetDlgItem(window, SCAN));
            // The button turns into "Stop" after the first click. The second half of a
            // double-click must not press that, so the count has to reach 2 all the same.
            for (const UINT message : {WM_LBUTTONDBLCLK, WM_LBUTTONUP})  // it was a double-click
                SendMessage(GetDlgItem(window, SCAN), message, 0, MAKELPARAM(5, 5));
            // Settings can't be changed while pages are coming.
            EXPECT_FALSE(IsWindowEnabled(GetDlgItem(window, SCANNER_SETTINGS)));
            waitFor("so far: 2");
            const HWND list = GetDlgItem(window, PAGE_LIST);
            SetFocus(list);
            // Posted rather than sent, so that the key goes through the message loop like a real
            // one.
            PostMessage(list, WM_KEYDOWN, VK_RETURN, 0);  // shows the page, and the stack goes on
            RunWaitingMessages();
            EXPECT_TRUE(std::filesystem::exists(home / "opened"));
            EXPECT_THAT(WindowText(GetDlgItem(window, STATUS)), HasSubstr("so far"));
            ClickControl(GetDlgItem(window, SCAN));  // it says "Stop" now
            RunWaitingMessages();
            // The focus is put on the list before the stack has ended, and the end must not pull
            // it back to a button.
            SetFocus(list);
            waitFor("next paper");
            EXPECT_EQ(GetFocus(), list) << "he is looking at his pages";
        }
        // Two stacks of at least two pages each: the second is added to the list of the first.
        EXPECT_GE(SendMessage(GetDlgItem(window, PAGE_LIST), LB_GETCOUNT, 0, 0), 4);
        // Moves the test's clock instead of waiting. After these 30 seconds another program must
        // get the scanner although the window is still open.
        testclock::Advance(30'000);
        RunWaitingMessages();
        EXPECT_THAT(Type("capture --single --folder " + (folder / "others").string()).text,
                    HasSubstr("1 page"));
        // The window must be able to scan again after the other program has had its turn.
        ClickControl(GetDlgItem(window, SCAN));
        waitFor("so far: 2");
        ClickControl(GetDlgItem(window, SCAN));
        waitFor("next paper");
        // The answer to the folder dialog is laid ready before the click that opens it.
        user.chooseFile((folder / "others").string());
        ClickControl(GetDlgItem(window, OTHER_FOLDER));
        // The list shows the pages of this folder's stacks, so it starts empty after the change.
        EXPECT_EQ(SendMessage(GetDlgItem(window, PAGE_LIST), LB_GETCOUNT, 0, 0), 0);
        ClickControl(GetDlgItem(window, IDCANCEL));
    });
    ScanWindow(connect, "").Show();
    // At least four pages went to the first folder, numbered through both stacks, so number 4 must
    // be there.
    EXPECT_TRUE(exists(folder / "page-004.tif"));
    user.onDialog([&](HWND window) {  // the next morning
        // A new window without a folder of its own comes back to the one chosen last.
        EXPECT_THAT(WindowText(GetDlgItem(window, FOLDER)), HasSubstr("others"));
        ClickControl(GetDlgItem(window, IDCANCEL));
    });
    ScanWindow(connect, "").Show();
    // The remembered folder is missing when the window opens, so another one is shown.
    rename(folder / "others", folder / "away");
    user.onDialog([&](HWND window) {  // before the network folder is there
        EXPECT_THAT(WindowText(GetDlgItem(window, FOLDER)), Not(HasSubstr("others")));
        // The folder returns while the window is open. The click on Scan must look again and go
        // back to it, so the missing folder can't have been forgotten.
        rename(folder / "away", folder / "others");
        ClickControl(GetDlgItem(window, SCAN));
        EXPECT_THAT(WindowText(GetDlgItem(window, FOLDER)), HasSubstr("others"));
        ClickControl(GetDlgItem(window, IDCANCEL));
    });
    ScanWindow(connect, "").Show();
    // The command runs as a process of its own, without the screen that this test provides for its
    // windows.
    EXPECT_THAT(Type("capture --window").text, HasSubstr("need a screen"));
}

TEST(Capture, IsOneOfManyApplications) {
    ASSERT_EQ(Type("sample_scanner colour").exitCode, 0);
    const Outcome outcome = Type("first_scan $SCANNING_ROOT");
    EXPECT_EQ(outcome.exitCode, 0);
    // Type also collects error messages, so a single one would already spoil this count of lines.
    EXPECT_EQ(std::ranges::count(outcome.text, '\n'), 5) << outcome.text;
}

TEST(Capture, ScansTheImagesOfAFolder) {
    const std::filesystem::path root = std::getenv("SCANNING_ROOT"), images = root / "My images";
    ASSERT_EQ(Type("sample_scanner black-and-white").exitCode, 0);
    // Makes a real TIFF, page-001.tif, and the folder around it, which the next lines fill up.
    Type("capture --folder '" + images.string() + "' --single");
    create_directory(images / "older");
    copy(images / "page-001.tif", images / "older");
    // A text that only its name makes an image.
    std::ofstream(images / "letter.png") << "Dear Anna,";

    ASSERT_EQ(Type("sample_scanner '" + images.string() + "'").exitCode, 0);
    const Outcome outcome = Type("capture --folder " + (root / "copies").string());
    EXPECT_THAT(outcome.text, HasSubstr("\nCan't be read as TIFF or JPEG: letter.png\n"));
    // One page comes from the folder itself and one from "older" inside it.
    EXPECT_THAT(outcome.text, HasSubstr("2 pages scanned"));
    // The file that can't be read makes the run a failure, although both good pages are kept.
    EXPECT_EQ(outcome.exitCode, 1);
}

TEST(Capture, ScansUntilTheFeederIsEmptyOrItsUserHasEnough) {
    const std::filesystem::path folder = std::string(std::getenv("SCANNING_ROOT")) + "/pages";
    const auto count = [&] { return std::distance(std::filesystem::directory_iterator(folder), {}); };
    const std::string capture = "capture --folder " + folder.string();
    Outcome outcome = Type("sample_scanner colour");
    ASSERT_EQ(outcome.exitCode, 0);
    // Takes the first line that the sample scanner has printed and runs it as the command, as a
    // user would.
    outcome = Type(outcome.text.substr(0, outcome.text.find('\n')) + " --folder " + folder.string());
    EXPECT_EQ(outcome.exitCode, 0);
    EXPECT_THAT(outcome.text, HasSubstr("10 pages scanned"));
    EXPECT_THAT(outcome.text, HasSubstr("2552 x 3300 pixels, color"));
    EXPECT_EQ(count(), 10);

    ASSERT_EQ(Type("sample_scanner colour 'Paper=blank, letter'").exitCode, 0);
    // ulimit limits the size of a file. With XFSZ ignored, a write beyond it fails with an error
    // instead of killing the program, which can then say which page was kept last.
    EXPECT_THAT(Type("cd " + folder.string() + "; trap '' XFSZ; ulimit -f 300; capture --folder .").text,
                HasSubstr("kept is page-012.tif."));
    // Both files go, so that ten pages are left and the numbers below hold.
    std::filesystem::remove(folder / "page-011.tif");
    std::filesystem::remove(folder / "page-012.tif");

    outcome = Type(capture + " --single");
    EXPECT_THAT(outcome.text, HasSubstr("1 page scanned"));
    EXPECT_EQ(count(), 11);
    // Numbering goes by the files that are there: after page-010 comes page-011 again, though that
    // name was used before.
    EXPECT_TRUE(exists(folder / "page-011.tif"));

    WritePrivateProfileString("TK-38", "Paper", "letter*2000", "scanners.ini");
    for (const int signal : {SIGINT, SIGTERM}) {
        // The signal is sent when the line of the third page appears, thus in the middle of a
        // scan. The program must finish in order for each of the two signals.
        outcome = Type(capture, "Page 3:", signal);
        EXPECT_EQ(outcome.exitCode, 0);
        EXPECT_THAT(outcome.text, HasSubstr("Stopping"));
    }
    // Each run had 2000 sheets before it, so a count below 1000 shows that both were really
    // stopped.
    EXPECT_LT(count(), 1000);
}

}  // namespace
