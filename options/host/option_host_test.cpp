// What a scanner makes of the index that somebody has set up.
#include <gmock/gmock.h>

#include <cstdlib>

#include "options/ferret/resource.h"
#include "options/host/host.h"
#include "options/host/index_control.h"
#include "options/shared/testing/dialog_hands.h"
#include "platform/system/files.h"
#include "platform/system/fill_in.h"
#include "platform/system/ini.h"
#include "platform/system/time.h"

namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

// A scanner without a driver: On fills in what an event does, the tests change the parameters
// directly, and Scan runs a stack through a new IndexControl. Since Scan makes its own control,
// the counters begin afresh with each call.
struct Scanner {
    IndexControlBlock actions{};
    IndexParameters parameters;

    // Both counters have three digits filled up with zeros, and a slash belongs to the first,
    // which is printed on the right: 000/001. The trigger of 9999 lies beyond three digits, so it
    // stays out of the way until a test lowers it.
    Scanner() {
        parameters.searchesFront = 1;
        for (const int i : {0, 1})
            parameters.counters[static_cast<std::size_t>(i)] = {.reset = 0,
                                                                .trigger = 9999,
                                                                .increment = 1,
                                                                .digits = 3,
                                                                .format = ZeroPadded,
                                                                .delimiter = i ? "" : "/"};
    }
    // An event has one set of actions, so all that it is to do must be given in a single call.
    void On(int event, std::initializer_list<std::pair<int, LONG>> values) {
        IndexActions wanted;
        wanted[HasActions] = 1;
        for (const auto& [action, value] : values) wanted[action] = value;
        WriteActions(actions, event, wanted);
    }
    // The index on each sheet; "-" for one that is discarded. What comes behind a stop isn't fed.
    std::vector<std::string> Scan(const std::string& stack) const {
        // The parameters are written into a new block for each scan, so changes made between two
        // scans take effect.
        IndexParameterBlock block{};
        WriteParameters(block, parameters);
        IndexControl control(actions, block);
        std::vector<std::string> indexes;
        for (sim::Sheet& sheet : sim::ReadStack(stack)) {
            const IndexControl::Outcome outcome = control.Feed(sheet);
            indexes.push_back(outcome.isDiscarded ? "-" : outcome.index);
            if (outcome.isLast) break;
        }
        return indexes;
    }
};

TEST(IndexControl, CountsChaptersByPatchSheets) {
    Scanner scanner;
    // The patch sheet raises the left counter to 1, sets the right one to 0 and isn't counted
    // itself, hence 001/000. The letter behind it is 001/001.
    scanner.On(
        PatchII,
        {{IncrementCounter + 2, 1}, {ResetCounter, 1}, {KeepCounters, 1}, {SetLevel, 1}, {NextLevel, 2}});
    // The patch event sets no flag itself; the M on its sheet comes by way of the level that it
    // sets. The flag holds for that sheet only, and its place is blank on the others.
    scanner.On(LevelSet + 2, {{SetMomentaryFlag, 1}});
    scanner.parameters.momentaryFormat = 3;
    // No actions are set for patch 3, so its sheet is counted like a letter and gets 001/002.
    EXPECT_THAT(scanner.Scan("letter*2, patch:2, letter, patch:3"),
                ElementsAre(" 000/001", " 000/002", "M001/000", " 001/001", " 001/002"));
}

TEST(IndexControl, ControlsTheScanner) {
    Scanner scanner;
    // The discarded sheet gets no index but is counted all the same, so the letter behind it is
    // number 3.
    scanner.On(PatchT, {{DiscardSheet, 1}, {EndorserOff, 1}});
    scanner.On(CounterTriggered, {{StopScanning, 1}, {EndorserOn, 1}});
    // The third sheet reaches the trigger and stops the scanner, which leaves the last letter in
    // the feeder: four sheets, three results.
    scanner.parameters.counters[0].trigger = 3;
    scanner.parameters.fixedText = "Größe 7";
    // Five letters of the text remain, "Größe", however many bytes the ö and the ß take.
    scanner.parameters.fixedLetters = 5;
    EXPECT_THAT(scanner.Scan("blank, patch:T, letter, letter"),
                ElementsAre("000/001Größe", "-", "000/003Größe"));
}

// Without values the index shows what it will be like.
TEST(IndexControl, PrintsWhatThePreviewHasShown) {
    for (const LONG format : {RightAligned, LeftAligned, ZeroPadded}) {
        Scanner scanner;
        scanner.parameters.sequenceFormat = scanner.parameters.levelFormat = scanner.parameters.modeFormat =
            format;
        scanner.parameters.latchedFormat = 4;
        scanner.parameters.flagDelimiter = ":";
        const std::string preview = PrintIndex(scanner.parameters, std::nullopt);
        IndexValues values;
        // The preview shows the latched flag as set, so the values must have it set too before the
        // two texts can be equal.
        values.isLatched = true;
        EXPECT_EQ(PrintIndex(scanner.parameters, values), preview);
        // A scanned sheet has other numbers than the preview, so only the length is compared: each
        // format must keep its columns.
        EXPECT_EQ(scanner.Scan("blank").front().size(), preview.size());
    }
}

std::string Type(const std::string& arguments) {
    // The environment must have SCANNING_MODULES, as a std::string can't be made from a null
    // pointer.
    const std::string program = std::string(std::getenv("SCANNING_MODULES")) + "/option_host ";
    // Error messages go into the same text as the output, so that a test can look for both. The
    // shell takes the line apart, which is why callers put quotes around a stack with spaces.
    std::FILE* output = popen((program + arguments + " 2>&1").c_str(), "r");
    std::string text;
    char part[1000];
    while (std::fgets(part, sizeof(part), output)) text += part;
    pclose(output);
    return text;
}

TEST(OptionHost, ScansByWhatMartenHasSetUp) {
    const std::string folder = std::getenv("SCANNING_ROOT");
    const std::string text = Type("marten --no-setup --paper 'letter, patch:2, letter' --folder " + folder);
    EXPECT_THAT(text, HasSubstr("page-003.png, index \"00-001.001\"\n3 pages scanned.\n"));
    // The two sheets are both letters, so a difference between their images has to come from what
    // is printed on them.
    EXPECT_TRUE(ReadWholeFile(folder + "/page-001.png") != ReadWholeFile(folder + "/page-003.png"))
        << "each has its own index";
    EXPECT_THAT(Type("badger"), HasSubstr("There are: ferret, marten, otter"));
}

TEST(OptionHost, TellsWhenSettingsAreLost) {
    constexpr char settings[] = "C:\\Windows\\OptionHost.INI";
    // A file left there by an earlier test would keep the folder from being created.
    DeleteFile(settings);
    ASSERT_TRUE(CreateDirectory(settings, nullptr));  // in its place
    // Lost settings must not cost the user the pages, so both the message and the count of pages
    // are expected from each driver.
    for (const std::string library : {"ferret", "marten", "otter"})
        EXPECT_THAT(Type(library + " --no-setup --paper blank --folder " + std::getenv("SCANNING_ROOT")),
                    AllOf(HasSubstr("Not all settings could be kept."), HasSubstr(" pages scanned.")));
    // The folder has to go again, or the tests that follow couldn't keep their settings either.
    EXPECT_TRUE(RemoveDirectory(settings));
}

// The next scan begins with the first number again.
void TakePagesAway(const std::string& folder) {
    // Stops at the first number that can't be deleted: with pages 1, 2 and 4 the fourth stays.
    for (int number = 1; DeleteFile((folder + FillIn("/page-%03d.png", {number})).c_str()); ++number) {
    }
}

HostOptions ScanInto(const std::string& folder, const std::string& paper) {
    // These tests call the drivers directly and not through main, which would otherwise prepare
    // the folder.
    PrepareHostFolder();
    HostOptions options;
    options.folder = folder;
    options.paper = paper;
    return options;
}

TEST(OptionHost, ScansByWhatFerretHasSetUp) {
    const std::string folder = std::getenv("SCANNING_ROOT");
    HostOptions options = ScanInto(folder, "photo");
    options.showsSetup = false;
    const auto scanFront = [&] {
        TakePagesAway(folder);
        RunVelmor(options);
        // A missing page gives an empty text, which the check of the first scan catches.
        return ReadWholeFile(folder + "/page-001.png").value_or("");
    };
    const auto set = [](const char* key, const char* value) {
        WritePrivateProfileString("Velmor", key, value, "OptionHost.INI");
    };
    std::string before = scanFront();
    EXPECT_FALSE(before.empty());
    // The settings add up: each is written on top of those before it, and each must change the
    // image that the last one left. So the order of the rows matters.
    for (const auto& [key, value] : {std::pair("opt_F_Threshold", "60"),
                                     {"opt_F_IP1", "2"},
                                     {"opt_F_IP2", "100"},
                                     {"opt_F_VelmorClarixmode", "7"},
                                     {"opt_F_FillColor", "1"}}) {
        set(key, value);
        // The scan reads the settings anew, so a value written to the profile is enough to change
        // the page.
        const std::string after = scanFront();
        EXPECT_TRUE(after != before) << key;
        before = after;
    }
    const std::string twoAtOnce = "ferret --no-setup --double 2 --paper 'cheque*3' --folder " + folder;
    // The second feed takes two cheques at once and is refused. With the other mode below, the
    // same stack goes through.
    EXPECT_THAT(Type(twoAtOnce), HasSubstr("Sheet 2 isn't alone"));
    set("opt_D_DFMode_B", "4");
    EXPECT_THAT(Type(twoAtOnce), HasSubstr("4 pages scanned.\n"));
    // The threshold is still the 60 that the loop has written, now read back by a separate
    // program.
    EXPECT_THAT(Type("ferret --state"), HasSubstr("  F_Threshold  60\n"));
}

// The driver's own pages and those of ferret are one set-up.
TEST(OptionHost, SharesItsMainPageWithFerret) {
    // These follow the numbering in main_page.cpp: 1100 + 4 is the front field of brightness, 1100
    // + 20 + 4 that of contrast.
    constexpr int brightness = 1104, brightnessBar = 1103, reversed = 1108, contrast = 1124;
    const HostOptions options = ScanInto(std::getenv("SCANNING_ROOT"), "cheque");
    ModalScript user;
    const auto setUp = [&](const std::function<void(HWND sheet, HWND mainPage, HWND front)>& act) {
        user.onDialog([&](HWND sheet) {
            // Ferret's page is opened first and the main page after it, so both exist when the
            // test acts and each can be seen to follow the other.
            const HWND front = ShowPage(sheet, 2);
            act(sheet, ShowPage(sheet, 0), front);
            Click(sheet, IDOK);
        });
        RunVelmor(options);
    };
    setUp([&](HWND sheet, HWND mainPage, HWND front) {
        EXPECT_THAT(LookAt(sheet, "velmor"), testing::IsEmpty());
        ShowPage(sheet, 0);
        TypeOver(mainPage, brightness, "50");
        ShowPage(sheet, 2);
        EXPECT_EQ(TextOf(front, BRIGHTNESS), "50");
        TypeOver(front, BRIGHTNESS, "70");
        Choose(front, METHOD, 2);
        TypeOver(front, CONTRAST, "33");
        EXPECT_EQ(TextOf(mainPage, brightness), "70");
        EXPECT_EQ(TextOf(mainPage, contrast), "33");
        ShowPage(sheet, 0);
        Click(mainPage, reversed);
        // The reversed slider stands at 185 while the field still says 70.
        EXPECT_EQ(SendMessage(GetDlgItem(mainPage, brightnessBar), TBM_GETPOS, 0, 0), 255 - 70);
        TypeOver(mainPage, brightness, "80");  // the last word, although ferret's page is open, too
    });
    // A second run has to show what the first one kept, on both pages alike.
    setUp([&](HWND sheet, HWND mainPage, HWND front) {
        EXPECT_EQ(TextOf(mainPage, brightness), "80");
        EXPECT_EQ(TextOf(front, BRIGHTNESS), "80");
        EXPECT_EQ(TextOf(front, CONTRAST), "33");
        const HWND bar = GetDlgItem(mainPage, brightnessBar);  // of a driver with finer steps
        ShowPage(sheet, 0);
        SendMessage(bar, TBM_SETRANGEMAX, TRUE, 1000);
        SendMessage(bar, TBM_SETPOS, TRUE, 500);
        ShowPage(sheet, 2);
        EXPECT_EQ(TextOf(front, BRIGHTNESS), "0");
    });
    user.onDialog([](HWND sheet) {  // nobody opens ferret's pages
        TypeOver(ShowPage(sheet, 0), brightness, "90");
        Click(sheet, IDOK);
    });
    RunVelmor(options);
    // Brightness typed on the main page arrives as ferret's threshold, although none of ferret's
    // pages was there to take it over.
    EXPECT_EQ(ReadIniText("Velmor", "opt_F_Threshold", "", "OptionHost.INI"), "90");
}

TEST(OptionHost, CalibratesItsScanner) {
    HostOptions options = ScanInto(std::getenv("SCANNING_ROOT"), "cheque");
    options.failsOnce = true;
    ModalScript user;
    // The clock is moved on by six seconds instead of waiting, and the messages then let the
    // dialog notice it.
    const auto calibrate = [](HWND dialog) {
        Click(dialog, CALIBRATION_START);
        testclock::Advance(6000);
        RunWaitingMessages();
    };
    user.onDialog([&](HWND sheet) {
        // The first round meets the failure asked for by failsOnce, the second succeeds.
        for (int i = 0; i < 2; ++i) {
            // The script must be ready before the click, since the click opens a modal dialog and
            // comes back only when that is closed.
            user.onDialog(calibrate);
            Click(ShowPage(sheet, 1), CALIBRATE);
        }
        EXPECT_THAT(TextOf(ShowPage(sheet, 1), LAST_CALIBRATION), HasSubstr("Last duration was 00:00:06"));
        EXPECT_THAT(LookAt(sheet, "velmor-calibrated"), testing::IsEmpty());
        Click(sheet, IDCANCEL);
    });
    RunVelmor(options);
    // The clock is put right before the assertion, which would leave the test early if it failed.
    testclock::Restore();
    // The number of messages is asserted first because the lines below index into them.
    ASSERT_EQ(user.messages().size(), 2U);
    EXPECT_THAT(user.messages()[0].text, HasSubstr("failed"));
    EXPECT_THAT(user.messages()[1].text, HasSubstr("completed"));
}

TEST(OptionHost, ScansByWhatOtterHasSetUp) {
    const std::string folder = std::getenv("SCANNING_ROOT");
    const auto scan = [&](const std::string& arguments) {
        TakePagesAway(folder);
        return Type("otter --no-setup --folder " + folder + " " + arguments);
    };
    const auto page = [&] { return ReadWholeFile(folder + "/page-001.png").value_or(""); };
    const auto set = [](const char* key, const char* value) {
        WritePrivateProfileString("Parvex", key, value, "OptionHost.INI");
    };
    set("opt_D_SD_COLORMODE", "1");
    EXPECT_THAT(scan("--paper photo"), AllOf(HasSubstr("\n1 pages scanned.\n"), Not(HasSubstr("refuses"))));
    // Each setting stays for the next rounds: the factor for red is tried with the dynamic
    // threshold already on. The colour mode comes last, as it changes the kind of image
    // altogether.
    for (const auto& [key, value] : {std::pair("opt_F_TO_StaticThreshold", "60"),
                                     {"opt_F_TO_DynamicThreshold", "200"},
                                     {"opt_F_KF_Kr", "0"},
                                     {"opt_D_SD_COLORMODE", "2"}}) {
        // Taken before the scan, which deletes the page and writes a new one under the same name.
        const std::string before = page();
        set("opt_F_UseKFactors", "1");
        set(key, value);
        scan("--paper photo");
        EXPECT_TRUE(page() != before) << key;
    }
    EXPECT_THAT(scan("--double 2 --paper 'letter*3'"), HasSubstr("Sheet 2 isn't alone"));
}

// The window of each function changes the image on the right, and with "Apply" the options of the page.
TEST(OptionHost, PreviewsWhatOtterSetsUp) {
    // Pages count from 0. The driver has three of its own in front, so 4 is the second of otter's.
    constexpr int tree = 16041, apply = 16145, list = 16148, imagePage = 4;
    // The line in the tree and the title of the window that it opens. Two lines share the title
    // "Function Filter", so the pictures are told apart by the line.
    constexpr std::pair<const char*, const char*> functions[] = {
        {"Color Filter", "Function Filter"}, {"Gamma Color", "Gamma Color"}, {"KFactors", "K-Factors"},
        {"Gray Filter", "Function Filter"},  {"Gamma Gray", "Gamma Gray"},   {"Threshold", "MDIT"},
        {"Deskew Images", "Deskew"}};
    HostOptions options = ScanInto(std::getenv("SCANNING_ROOT"), "form, cheque");
    ModalScript user;
    user.onDialog([&](HWND sheet) {
        EXPECT_THAT(LookAt(sheet, "parvex"), testing::IsEmpty());
        const HWND page = ShowPage(sheet, imagePage);
        for (const auto& [line, title] : functions) {
            OpenLine(page, tree, line);
            // The windows are looked for only after the waiting messages have been handled.
            RunWaitingMessages();
            const HWND preview = FindWindow(nullptr, "Preview"), parameters = FindWindow(nullptr, title);
            ASSERT_TRUE(preview && parameters) << line;
            EXPECT_THAT(LookAt(preview, std::string("preview ") + line), testing::IsEmpty());
            EXPECT_THAT(LookAt(parameters, std::string("parameters ") + line), testing::IsEmpty());
            // One side has to be a std::string, or two pointers would be compared instead of the
            // texts.
            if (title == std::string("MDIT")) {
                // With the back chosen, 77 must end up in the back's threshold and leave the
                // front's alone, which the last two checks look at.
                Choose(preview, list, 1);  // the back
                TypeOver(parameters, 16151, "77");
                Click(parameters, apply);
            }
        }
        Click(sheet, IDOK);
    });
    RunParvex(options);
    // The preview is a window of its own, so it has to be closed along with the set-up.
    EXPECT_FALSE(FindWindow(nullptr, "Preview"));
    EXPECT_EQ(ReadIniText("Parvex", "opt_B_TO_StaticThreshold", "", "OptionHost.INI"), "77");
    EXPECT_NE(ReadIniText("Parvex", "opt_F_TO_StaticThreshold", "", "OptionHost.INI"), "77");
}

}  // namespace
