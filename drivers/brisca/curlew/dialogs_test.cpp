// Settings as their users and capture programs work with them.
#include <future>
#include <numeric>
#include <thread>

#include "drivers/brisca/curlew/testing/fixture.h"
#include "drivers/brisca/testing/panel.h"
#include "platform/controls/common_controls.h"
#include "platform/controls/controls.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/registry.h"
#include "platform/window/input.h"
#include "platform/window/testing.h"
#include "platform/window/window.h"

namespace {

using testing::HasSubstr;

// Drives the whole driver against a simulated scanner, by the messages an application sends and
// the clicks and keys of a user. Modal dialogs hold up the sending thread, so what the user does
// is queued in a ModalScript beforehand, and a handler queues the next one before it opens an
// inner dialog. Where a scan waits for the operator, a second thread plays that part while the
// test's own thread sits in Scan. Registry and setscan.ini outlast a test, so tests that point the
// driver elsewhere there put the entries back.
TEST_F(Curlew, PreferencesKeepTheirValuesInTheRegistry) {
    constexpr int preference = 1320, save = 1321, name = 1700, deskew = 4176, margin = 5317, gamma = 1295,
                  greyTones = 1387, blankSkip = 1793, blankLimit = 1794, patches = 5314, patchesLie = 1813;
    ModalScript user;
    // The action is queued first, since Send comes back only when the dialog has closed.
    const auto open = [&](std::function<void(HWND)> act) {
        user.onDialog(std::move(act));
        host.driver.Send(message::ShowSetupDialog, 0, LPARAM{2});
    };
    // Some controls are frames around the real window, which is their child; clicks and text must
    // go to the child. Without a child the control itself is used.
    const auto inner = [](HWND dialog, int control) {
        const HWND window = GetDlgItem(dialog, control), inner = GetWindow(window, GW_CHILD);
        return inner ? inner : window;
    };
    host.Set(tag::XResolution, 300);
    host.Set(margin, -3);
    host.Set(tag::Brightness, 200);
    host.driver.Send(message::SetLong, TagParameter(greyTones, 7), 99);
    host.Set(tag::DetectJobSeparator, 1);
    // The limit is set while skipping is on, then skipping is switched off, so that the preference
    // is saved with a limit that isn't in use. The patches below are treated alike.
    host.Set(blankSkip, 1);
    host.Set(blankLimit, 35);
    host.Set(blankSkip, 0);
    host.Set(patches, 1);
    host.Set(patchesLie, 3);
    host.Set(patches, 0);
    open([&](HWND settings) {
        // Queued before the click on save, which opens this dialog and returns only after it has
        // closed.
        user.onDialog([&](HWND dialog) {
            TypeText(inner(dialog, name), "Invoices");
            ClickControl(inner(dialog, IDOK));
        });
        ClickControl(inner(settings, save));
        ClickControl(inner(settings, IDOK));
    });
    constexpr char key[] = "Software\\Brisca Electronics Inc.\\KT57\\Preference\\Invoices";
    EXPECT_EQ(ReadRegistryNumber(HKEY_CURRENT_USER, key, "XResolution"), 300u);
    EXPECT_EQ(ReadRegistryText(HKEY_CURRENT_USER, key, "PageSize"), "Letter - 8.5 x 11 in");

    // Everything saved is now set to something else, so the values expected below can come only
    // from the preference.
    host.Set(tag::XResolution, 100);
    host.Set(margin, 0);
    host.Set(deskew, 1);
    host.Set(gamma, 1);
    host.driver.Send(message::SetLong, TagParameter(greyTones, 7), 7);
    host.Set(tag::DetectJobSeparator, 2);
    host.Set(blankSkip, 1);
    host.Set(blankLimit, 80);
    host.Set(patches, 1);
    open([&](HWND settings) {
        SetFocus(inner(settings, preference));
        for (int step = 0; step < 2; ++step) PressKey(GetFocus(), VK_DOWN);  // the first one is empty
        ClickControl(inner(settings, IDOK));
    });
    // 8.5 inches at 300 dots are 2550. The margin of -3 takes 35 dots from either side, as 3 mm at
    // 300 dots per inch are 35.4, cut to 35; 2480 are left.
    EXPECT_EQ(Get(tag::ImageWidth), 2550 - 2 * 35);
    EXPECT_EQ(Get(deskew), 0);
    EXPECT_EQ(Get(margin), -3);
    EXPECT_EQ(Get(tag::Brightness), 200);
    EXPECT_EQ(Get(TagParameter(greyTones, 7)), 99);
    EXPECT_EQ(Get(tag::DetectJobSeparator), 1);
    EXPECT_EQ(Get(blankSkip), 0);
    // Skipping came back switched off, so it is switched on to see the limit behind it: 35 from
    // the preference, not the 80 set since.
    host.Set(blankSkip, 1);
    EXPECT_EQ(Get(blankLimit), 35);  // was off when it was saved
    host.Set(patches, 1);
    EXPECT_EQ(Get(patchesLie), 3);
}

// The settings in dots, which applications see, have the margin in them.
TEST_F(Curlew, TheScanAreaIsAsItIsTyped) {
    constexpr int left = 1207, width = 1209, margin = 5317;
    ModalScript user;
    host.Set(margin, -5);
    host.Load({{"Units", "0"}});
    user.onDialog([&](HWND dialog) {
        const auto field = [&](int id) { return GetWindow(GetDlgItem(dialog, id), GW_CHILD); };
        // The margin of -5 mustn't show here: the field says 0 and the full width, 1700, which is
        // 8.5 inches at 200 dots.
        EXPECT_EQ(WindowText(field(left)), "0");
        EXPECT_EQ(WindowText(field(width)), "1700");
        SetFocus(GetDlgItem(dialog, left));
        TypeText(field(left), "10");
        // Leaving the field lets the dialog take the number over and write it anew; it must still
        // be 10, not moved by the margin.
        PressKey(GetFocus(), VK_TAB);
        EXPECT_EQ(WindowText(field(left)), "10");
        ClickControl(GetDlgItem(dialog, IDOK));
    });
    host.driver.Send(message::ShowAreaDialog, 0, LPARAM{0});
}

TEST_F(Curlew, ToneFilesGoIntoTheTableThatIsNamed) {
    constexpr int redTones = 1384, greyTones = 1387;
    std::string curve = "Negative\n256\n";
    // The levels run backwards, so entry 1 becomes 254, where the untouched table has 1. That
    // tells a loaded table from one left alone, and red from grey, as each is checked before its
    // own load.
    for (int level = 255; level >= 0; --level) curve += std::to_string(level) + '\n';
    WriteWholeFile("C:\\negative.qxg", curve);
    ModalScript user;
    for (const int table : {redTones, greyTones}) {
        EXPECT_EQ(Get(TagParameter(table, 1)), 1);
        user.chooseFile("C:\\negative.qxg");
        EXPECT_EQ(host.driver.Send(message::LoadGamma, table), 0);
        EXPECT_EQ(Get(TagParameter(table, 1)), 254);
    }
    constexpr int cleanUp = 1032, file = 1622;
    // Cut in the middle of the levels: the two heading lines take 13 characters, 21 levels of four
    // take 84, and the last 3 are "234". So 22 levels stand where 256 are announced.
    WriteWholeFile("C:\\damaged.qxg", curve.substr(0, 100));
    const auto click = [](HWND dialog, int control) {
        ClickControl(GetWindow(GetDlgItem(dialog, control), GW_CHILD));
    };
    user.onDialog([&](HWND settings) {
        user.onDialog([&](HWND dialog) {
            user.chooseFile("C:\\damaged.qxg");
            click(dialog, file);
            // Both dialogs are cancelled from within their handlers, the inner one first;
            // otherwise Send below would never return.
            SendMessage(dialog, WM_COMMAND, IDCANCEL, 0);
        });
        click(settings, cleanUp);
        SendMessage(settings, WM_COMMAND, IDCANCEL, 0);
    });
    host.driver.Send(message::ShowSetupDialog, 0, LPARAM{2});
    // An assertion, as the next line reads the first message and must not run without one.
    ASSERT_EQ(user.messages().size(), 1u);
    EXPECT_THAT(user.messages()[0].text, testing::StartsWith("This file is damaged"));
}

TEST_F(Curlew, BlackAndWhiteHasImageFilters) {
    constexpr int cleanUp = 1032, filters = 1630, chosenFilters = 207;
    // The library has to be registered before the dialogs look for its filters, so a failure ends
    // the test here.
    ASSERT_EQ(FindExport<HRESULT()>(LoadLibrary("processing.dll"), "DllRegisterServer")(), 0);
    ModalScript user;
    const auto click = [](HWND dialog, int control) {
        const HWND window = GetDlgItem(dialog, control), inner = GetWindow(window, GW_CHILD);
        ClickControl(inner ? inner : window);
    };
    bool isOpen = false;
    user.onDialog([&](HWND settings) {
        user.onDialog([&](HWND dialog) {
            user.onDialog([&](HWND own) {
                // Set only from inside the third dialog. If that never opens, or opens without
                // this list, the flag stays false and the test fails below.
                isOpen = GetDlgItem(own, chosenFilters) != HWND{0};
                click(own, IDCANCEL);
            });
            click(dialog, filters);
            click(dialog, IDCANCEL);
        });
        click(settings, cleanUp);
        click(settings, IDCANCEL);
    });
    host.driver.Send(message::ShowSetupDialog, 0, LPARAM{2});
    EXPECT_TRUE(isOpen);
    // No message is expected, so each one shown becomes a failure with its own text.
    for (const ShownMessage& message : user.messages()) ADD_FAILURE() << message.text;
}

struct CurlewPanel : Curlew {
    static constexpr int byPanel = 2;

    void SetUp() override {
        Curlew::SetUp();
        // The scanner's name is also the title of the panel's window; Panel() and AwaitPanel find
        // it by that, so it is fetched before any test body runs.
        host.driver.Send(message::GetText, TagParameter(tag::ScannerId, sizeof(name)), name);
        host.Set(tag::ManualFeed, byPanel);
    }
    HWND Panel() const { return FindWindow(nullptr, name); }
    // A scan may still be at its end when its page has been read.
    void ClickWhenOffered(int item) const {
        // Looked up once, so the panel must be open already. The wait is at most 500 times 10 ms,
        // about 5 seconds, and handles messages meanwhile, without which the panel could not
        // enable its button. After that it clicks anyway.
        const HWND control = GetDlgItem(Panel(), item);
        for (int i = 0; i < 500 && !IsWindowEnabled(control); ++i) {
            RunWaitingMessages();
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
        ClickControl(control);
    }

    char name[256] = "";
};

TEST_F(Curlew, ContrastIsTheUsersWhereThereIsOne) {
    constexpr int automatic = 0, normal = 128;
    host.driver.Send(message::ResetTags);
    EXPECT_EQ(Get(tag::Contrast), automatic);
    SetKind(sim::ImageKind::Grey);
    EXPECT_EQ(Get(tag::Contrast), normal);
}

// The operator changes settings at the panel while the application waits for its page.
TEST_F(CurlewPanel, WhatIsSetAtThePanelCounts) {
    constexpr int newFile = 5336, byButton = 2, twoHundred = 1;
    host.Set(newFile, byButton);
    const auto operate = [&](std::vector<int> buttons) {
        PutPaper("");
        // Captures by value, because the list of buttons belongs to a call that has ended by the
        // time the thread uses it.
        return std::async(std::launch::async, [=, this] {
            const HWND panel = AwaitPanel(name, forSheets);
            scanner->PutPaper("letter");
            PressButtons(panel, buttons);
        });
    };
    DeliveredPage page;
    {
        // The future has to be kept in a variable: one from std::async waits in its destructor, so
        // a discarded one would wait for the panel before Scan could open it. The braces make the
        // thread end before the checks.
        const auto hand = operate({PANEL_NEW_BATCH, PANEL_START});
        ASSERT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
    }
    EXPECT_EQ(page.tags[tag::JobSeparatorDetected], 1);

    host.Set(tag::XResolution, 100);
    host.Set(tag::ImageWidth, 500);
    ClickWhenOffered(PANEL_SIDES);
    SendDlgItemMessage(Panel(), PANEL_RESOLUTION, CB_SETCURSEL, twoHundred, 0);
    // Choosing by CB_SETCURSEL sends no notice to the parent, so the one a user's choice would
    // cause is sent by hand.
    SendMessage(Panel(), WM_COMMAND, MAKELPARAM(PANEL_RESOLUTION, CBN_SELCHANGE), 0);
    EXPECT_EQ(Get(tag::ScanType), 4);
    EXPECT_EQ(Get(tag::ImageWidth), 1000);  // the same part of the page
    const auto choose = [&](int list, const char* text) {
        // Finds an entry by its beginning, and -1 searches from the top, so "A6 - " is enough
        // whatever follows it.
        ASSERT_NE(SendDlgItemMessage(Panel(), list, CB_SELECTSTRING, static_cast<WPARAM>(-1),
                                     reinterpret_cast<LPARAM>(text)),
                  CB_ERR)
            << text;
        SendMessage(Panel(), WM_COMMAND, MAKELPARAM(list, CBN_SELCHANGE), 0);
    };
    choose(PANEL_PAGE_SIZE, "A6 - ");
    // A6 is 105 mm wide; at the 200 dots chosen above that is 826.8, cut to 826.
    EXPECT_EQ(Get(tag::ImageWidth), 826);
    choose(PANEL_IMAGE, "256-level");
    EXPECT_EQ(Get(tag::BitsPerSample), 8);
    const auto hand = operate({PANEL_STOP});
    EXPECT_FALSE(host.Scan(page));
    EXPECT_EQ(host.end, error::NoPage);
}

TEST_F(CurlewPanel, ButtonsThatArePressedDuringAScanCountForTheNextSheet) {
    constexpr int newFile = 5336, byButton = 2;
    host.Set(newFile, byButton);
    PutPaper("letter*3");
    DeliveredPage page;
    ASSERT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
    const HWND panel = Panel();
    // Pressed between two pages of one stack: the sheet already delivered is unaffected, and the
    // next one reports the new batch.
    SendMessage(panel, WM_COMMAND, PANEL_NEW_BATCH, 0);
    ASSERT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
    EXPECT_EQ(page.tags[tag::JobSeparatorDetected], 1);
    SendMessage(panel, WM_COMMAND, PANEL_STOP, 0);
    // A third sheet was laid in, yet stop keeps it from being delivered and the scan ends as if
    // there were no page.
    EXPECT_FALSE(host.Scan(page));
    EXPECT_EQ(host.end, error::NoPage);

    SetForegroundWindow(panel);
    // With the panel in front and shift held down, the scan ends as cancelled, which applications
    // can tell from the NoPage that stop gives.
    const HoldKey shift(VK_SHIFT);
    EXPECT_FALSE(host.Scan(page));
    EXPECT_EQ(host.end, error::Cancelled);
}

TEST_F(CurlewPanel, BrightnessThatIsSetWhileTheScanWaitsIsThatOfTheNextSheet) {
    SetKind(sim::ImageKind::Grey);
    SetBrightnessWhileTheScanWaits(host, *scanner, name, "photo");
}

// Each sheet is shown first; what the operator changes then is how it arrives, and the next ones, too.
TEST_F(CurlewPanel, TheOperatorSeesSheetsFirstAndChangesThem) {
    constexpr int deskew = 4176;
    // Scans one sheet while a second thread presses the button, and returns the sum of the page's
    // bytes. The page is new for each call, so a scan that delivers nothing gives 0.
    const auto scan = [&](int button, bool isLighter) {
        PutPaper("photo");
        RunWaitingMessages();
        const auto hand = std::async(std::launch::async, [=, this] {
            const HWND panel = AwaitPanel(name, whileItShowsOne);
            if (isLighter) PostMessage(GetDlgItem(panel, PANEL_BRIGHTNESS), WM_KEYDOWN, VK_END, 0);
            PressButtons(panel, {button});
        });
        DeliveredPage page;
        host.Scan(page);
        return std::accumulate(page.data.begin(), page.data.end(), 0LL);
    };
    PutPaper("photo");
    DeliveredPage page;
    ASSERT_TRUE(host.Scan(page));  // opens the panel
    ClickWhenOffered(PANEL_PRESCAN);
    for (const bool straightens : {false, true}) {
        for (const sim::ImageKind kind : {sim::ImageKind::Lineart, sim::ImageKind::Grey}) {
            // Set back in each round, since the one before ended with brightness at 255.
            host.Set(tag::Brightness, 128);
            host.Set(deskew, straightens);
            SetKind(kind);
            // The slider is moved, then undone, so this sum is that of an unchanged sheet and
            // brightness must read 128 again.
            const auto usual = scan(PANEL_UNDO, true);
            EXPECT_GT(usual, 0) << host.ErrorText(host.end);
            EXPECT_EQ(Get(tag::Brightness), 128);
            // The same change is now kept. Lighter sheets have the lower sum here, and it must
            // fall by more than a tenth: from 1000 to below 900.
            EXPECT_LT(scan(PANEL_START, true), usual * 0.9) << host.ErrorText(host.end) << straightens;
            EXPECT_EQ(Get(tag::Brightness), 255);
        }
    }
    EXPECT_EQ(scan(PANEL_STOP, false), 0);
    EXPECT_EQ(host.end, error::NoPage);
    host.Set(tag::ManualFeed, 0);
    host.Set(deskew, 0);
    SendMessage(Panel(), WM_CLOSE, 0, 0);  // nobody looks at sheets any more
    PutPaper("photo");
    EXPECT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
}

TEST_F(CurlewPanel, SheetsCanBeCounted) {
    PutPaper("letter");
    DeliveredPage page;
    ASSERT_TRUE(host.Scan(page)) << host.ErrorText(host.end);  // opens the panel
    const HWND panel = Panel();
    ClickWhenOffered(PANEL_COUNT);
    PutPaper("letter*3");
    // While the panel only counts, the application gets no page, even with paper there, but an
    // error that says why.
    EXPECT_FALSE(host.Scan(page));
    EXPECT_THAT(host.ErrorText(host.end), HasSubstr("Count-only mode"));
    const auto count = [&](const std::string& paper) {
        PutPaper(paper);
        ClickWhenOffered(PANEL_START);
        // Start is disabled during the count, so its return marks the end; after about a second
        // the text is read as it stands.
        for (int i = 0; i < 100 && !IsWindowEnabled(GetDlgItem(panel, PANEL_START)); ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
            RunWaitingMessages();
        }
        char text[256] = "";
        GetDlgItemText(panel, PANEL_PAGES, text, sizeof(text));
        return std::string(text);
    };
    EXPECT_EQ(count("letter*3"), "Sheets: 3");
    ModalScript user;
    // The second sheet is a double feed, so of three sheets only the first is counted and the user
    // gets one message.
    scanner->FailPage(2, sim::Trouble::DoubleFeed);
    EXPECT_EQ(count("letter*3"), "Sheets: 1");
    ASSERT_EQ(user.messages().size(), 1u);
    EXPECT_THAT(user.messages()[0].text, HasSubstr("Two sheets"));
    // A second click ends count-only mode, and the application gets pages again.
    ClickWhenOffered(PANEL_COUNT);
    PutPaper("letter");
    EXPECT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
}

// Without the library that sees what is blank, users are told once, and no side is left out.
TEST_F(Curlew, AMissingLibraryKeepsNoPageBack) {
    constexpr char key[] = "SOFTWARE\\Brisca Electronics Inc.\\Shared Files", library[] = "quorlmisc.dll";
    constexpr int blankSkip = 1793;
    const std::string modules = std::getenv("SCANNING_MODULES");
    // The entry now leads to another library, in the first folder of the list, instead of the one
    // that finds blank pages.
    ASSERT_TRUE(WriteRegistryText(HKEY_LOCAL_MACHINE, key, library,
                                  modules.substr(0, modules.find(':')) + "/rmslant.dll"));
    ModalScript user;
    host.Set(blankSkip, 1);
    for (int time = 0; time < 2; ++time) {
        PutPaper("letter, blank");
        // Both rounds must give all 4 sides although skipping is on; the single message expected
        // below shows that the second round doesn't tell users again.
        EXPECT_EQ(host.ScanAll().size(), 4u) << host.ErrorText(host.end);
    }
    ASSERT_EQ(user.messages().size(), 1u);
    EXPECT_THAT(user.messages()[0].text, HasSubstr("QUORLMISC.DLL"));
    WriteRegistryText(HKEY_LOCAL_MACHINE, key, library, "");
}

// The maker's own one has another library behind the same name.
TEST_F(Curlew, TheMakersPanelStartsScans) {
    constexpr char key[] = "SOFTWARE\\Brisca Electronics Inc.\\Shared Files", library[] = "paneldll.dll";
    constexpr int byPanel = 2, automatic = 3, cancel = 2, load = 0x31;
    const HMODULE panel = LoadLibrary("wyvern_library.dll");
    const std::string path = ModulePath(panel);
    // Written before the driver opens, so that it finds this library in place of its own panel.
    ASSERT_TRUE(WriteRegistryText(HKEY_LOCAL_MACHINE, key, library, path));
    {
        // The braces close this driver before the calls are read below, as "unregister;" is among
        // them.
        DriverHost other{"curlew"};
        const auto countOnly = FindExport<void(int)>(panel, "CountOnly");
        for (const int feed : {byPanel, automatic}) {
            SCOPED_TRACE(feed);
            other.Set(tag::ManualFeed, feed);
            FindExport<void(int)>(panel, "SetPanelStatusInfo")(cancel);  // of the scan before
            PutPaper("");
            const auto hand = std::async(std::launch::async, [&] {
                std::this_thread::sleep_for(std::chrono::milliseconds(100));
                countOnly(1);
                // Taken before the paper goes in. In count-only mode neither that paper nor a
                // minute on the test clock may bring another load command; the sheet laid in after
                // counting ends is the one Scan gets.
                const int before = scanner->CountOf(load);
                scanner->PutPaper("letter");
                std::this_thread::sleep_for(std::chrono::milliseconds(300));
                testclock::Advance(60'000);
                std::this_thread::sleep_for(std::chrono::milliseconds(200));
                EXPECT_EQ(scanner->CountOf(load), before);
                scanner->TakePaperOut();
                countOnly(0);
                std::this_thread::sleep_for(std::chrono::milliseconds(200));
                scanner->PutPaper("letter");
            });
            DeliveredPage page;
            EXPECT_TRUE(other.Scan(page)) << other.ErrorText(other.end);
            other.driver.Send(message::Flush);
        }
    }
    WriteRegistryText(HKEY_LOCAL_MACHINE, key, library, "");
    // Compared as a whole, so a call that is missing, added or moved fails as well as a wrong one.
    EXPECT_STREQ(FindExport<const char*()>(panel, "Told")(),
                 "register;42 scsi 0-2;1;2;1;0;1;2;1;0;unregister;");
}

// Programs get the answers that the user has chosen for them; whoever looks for a fault finds a log.
struct ToldCurlew : Curlew {
    static const char* Tell() {
        for (const char* key : {"TrickDither", "TrickBitsPerSample", "TrickBrightness", "GetImageSize",
                                "CatchBatchStartError", "SetScanTypeEnabled"})
            WritePrivateProfileString("curlew-curlew_test", key, "1", "setscan.ini");
        for (const char* key : {"WriteLog", "Backup"})
            WritePrivateProfileString("curlew", key, "1", "setscan.ini");
        return "KT-57";
    }
    // Tell runs as the argument of the base constructor, so the settings are written before the
    // fixture is built. Writing them in this constructor's body would come after that.
    ToldCurlew() : Curlew(Tell()) {}
    ~ToldCurlew() override {
        // Without a key the whole section goes. In the other section only the two keys written
        // above are removed, and the rest stays.
        WritePrivateProfileString("curlew-curlew_test", nullptr, nullptr, "setscan.ini");
        for (const char* key : {"WriteLog", "Backup"})
            WritePrivateProfileString("curlew", key, nullptr, "setscan.ini");
    }
};

TEST_F(ToldCurlew, ProgramsHaveTheirHabitsAndFilesTheirCopies) {
    LONG halftones = 0;
    host.driver.Send(message::GetChoiceCount, tag::Dither, &halftones);
    EXPECT_EQ(halftones, 2);
    // Out of range on purpose: brightness then reads 128, and the halftone is "None", which was
    // not counted before.
    host.Set(tag::Brightness, -3);  // brings the third
    char halftone[64] = "";
    host.driver.Send(message::GetText, TagParameter(tag::Dither, sizeof(halftone)), halftone);
    EXPECT_STREQ(halftone, "None");
    EXPECT_EQ(Get(tag::Brightness), 128);

    // Merely asking for a choice of SamplesPerPixel decides which depths are counted next: 2 after
    // choice 0, but 1 after choice 1, although no setting has changed.
    const auto countDepths = [&](int samples) {
        LONG value = 0, depths = 0;
        host.driver.Send(message::GetChoiceLong, TagParameter(tag::SamplesPerPixel, samples), &value);
        host.driver.Send(message::GetChoiceCount, tag::BitsPerSample, &depths);
        return depths;
    };
    EXPECT_EQ(countDepths(0), 2);
    EXPECT_EQ(countDepths(1), 1);  // of colour, which isn't set

    host.Set(tag::ImageWidth, 1000);
    EXPECT_EQ(Get(tag::ImageWidth), 1700);  // the whole page
    SetKind(sim::ImageKind::Grey);
    PutPaper("letter*2");
    scanner->UnplugAfter(1'500'000);
    DeliveredPage page;
    EXPECT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
    // The width reported above is 1700, but the scan still uses the 1000 that was set: one byte
    // for each grey dot, 1000 to a line.
    EXPECT_EQ(page.data.size(), static_cast<std::size_t>(page.tags[tag::ImageLength] * 1000));
    // The scanner is cut off during this stack: the first page still arrives, the second ends in
    // an error and not in NoPage.
    EXPECT_FALSE(host.ScanNext(page));
    EXPECT_EQ(host.end, error::CheckCondition);

    host.Set(tag::ScanAhead, 1);
    scanner->PlugIn();
    scanner->PowerCycle();
    constexpr int whenPaperComes = 3, bothSides = 4;
    host.Set(tag::ManualFeed, whenPaperComes);
    PutPaper("letter");
    ASSERT_TRUE(host.Scan(page)) << host.ErrorText(host.end);
    host.Set(tag::ScanType, bothSides);
    scanner->PutPaper("letter");
    // The change to both sides comes between two pages with scanning ahead on; the single sheet
    // laid in afterwards must already give two.
    for (int side = 0; side < 2; ++side) EXPECT_TRUE(host.ScanNext(page)) << host.ErrorText(host.end);
    host.driver.Send(message::Flush);
    host.Set(tag::ManualFeed, 0);

    const auto path = [](const char* name) { return TempFolder() + "\\" + name; };
    // Saved twice, because two generations of copies are expected, and one save has only one older
    // file to keep.
    for (int time = 0; time < 2; ++time) host.driver.Send(message::SaveSettings);
    for (const char* copy : {"setscan.BAK", "setscan.BA0"}) EXPECT_TRUE(ReadWholeFile(path(copy))) << copy;
    const std::string log = ReadWholeFile(path("WYVERN.LOG")).value_or("");
    EXPECT_THAT(log, HasSubstr("CDB:12 "));
    EXPECT_THAT(log, HasSubstr("QEL_TAG_SAVE_FILE"));
    std::size_t at = 0;  // what support asks for, in the order in which it happens
    for (const char* line :
         {"NewDriver return", "m_dwMaxTransferLength = 65503", "StartDriver return",
          "ImageWidth.SetLong(1000)", "ScanBatchStart(1); SamplesPerPixel = 1, BitsPerSample = 8",
          "DetectPageSize set TAG_DETECTPAGESIZE_OFF",
          "DefineScanMode; PageCode = 0x32, ScanSide = 0, MF = 0, BATCH = 1",
          "ScanPageLoaded; ImageWidth = ", "ScanForwardTags; TAG_IMAGEWIDTH = 1000"}) {
        // Each search begins where the last line was found, so the lines must appear in this
        // order. The assertion stops at the first one missing, as nothing can be found from npos
        // on.
        at = log.find(line, at);
        ASSERT_NE(at, std::string::npos) << line;
    }
}

}  // namespace
