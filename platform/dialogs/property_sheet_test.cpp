/*
 * Runs sheets of two pages and compares the notifications that the pages receive, in order. Both
 * pages share one procedure, which writes each event with the page's number to a log and looks up
 * whether to refuse it. The modal tests hand a script to ModalScript before PropertySheet, because
 * that call returns only when the sheet has closed; the last test gets its window back at once.
 */
#include "platform/dialogs/property_sheet.h"
#include "platform/controls/test_parent.h"

namespace {

using testing::ElementsAre;

// --- Property sheets ---

struct SheetTest : testing::Test {
    SheetTest() {
        // The log and the refusals are static, because the page procedure has no fixture to reach,
        // so each test has to empty them.
        log.clear();
        refusals.clear();
        description.style = WS_CHILD;
        description.width = 100;
        description.height = 50;
        for (int i = 0; i < 2; i++) {
            pages[i].dwFlags = PSP_DLGINDIRECT;
            pages[i].pResource = &description;
            pages[i].pfnDlgProc = &Receive;
            pages[i].lParam = i + 1;
        }
        header.dwFlags = PSH_PROPSHEETPAGE;
        header.nPages = 2;
        header.ppsp = pages;
    }

    static INT_PTR Receive(HWND page, UINT message, WPARAM, LPARAM lParam) {
        if (message == WM_INITDIALOG) {
            auto number = reinterpret_cast<const PROPSHEETPAGE*>(lParam)->lParam;
            // Only WM_INITDIALOG brings the record, so the number is kept in the window for later
            // notifications.
            SetWindowLongPtr(page, DWLP_USER, number);
            log.push_back("start " + std::to_string(number));
        }
        if (message != WM_NOTIFY) return FALSE;
        const std::pair<UINT, const char*> names[] = {
            {PSN_SETACTIVE, "activate "},  {PSN_KILLACTIVE, "leave "}, {PSN_APPLY, "apply "},
            {PSN_QUERYCANCEL, "cancel? "}, {PSN_RESET, "reset "},      {PSN_HELP, "help "}};
        for (const auto& [code, name] : names) {
            if (reinterpret_cast<const NMHDR*>(lParam)->code != code) continue;
            log.push_back(name + std::to_string(GetWindowLongPtr(page, DWLP_USER)));
            auto refusal = refusals.find(log.back());
            SetWindowLongPtr(page, DWLP_MSGRESULT, refusal == refusals.end() ? 0 : refusal->second);
            // A refusal works once: the same question is granted the next time, which lets a test
            // try again and close the sheet.
            refusals.erase(log.back());
        }
        return TRUE;
    }

    static inline std::vector<std::string> log;
    static inline std::map<std::string, LRESULT> refusals;
    DialogTemplate description;
    PROPSHEETPAGE pages[2];
    PROPSHEETHEADER header;
};

TEST_F(SheetTest, MakesPagesWhenTheyAreShownAndAsksThemAll) {
    refusals = {{"leave 1", 1}, {"apply 2", PSNRET_INVALID_NOCHANGEPAGE}};
    ModalScript script;
    script.onDialog([](HWND sheet) {
        HWND tabs = GetDlgItem(sheet, IDC_SHEET_TABS);
        // Page 1 refuses to leave, so the tab goes back to 0 and page 2 isn't created. Ctrl+Tab
        // then succeeds, as the refusal is used up.
        Send(tabs, TCM_SETCURFOCUS, 1);
        EXPECT_EQ(Send(tabs, TCM_GETCURSEL), 0);  // the first page didn't let go
        {
            const HoldKey control(VK_CONTROL);
            PressKey(sheet, VK_TAB);
        }
        // The first OK fails at page 2, after page 1 has applied. The second asks both again,
        // hence the repeated "leave 2", "apply 1", "apply 2" in the log.
        ClickControl(GetDlgItem(sheet, IDOK));
        EXPECT_TRUE(IsWindowVisible(sheet));
        ClickControl(GetDlgItem(sheet, IDOK));
    });
    EXPECT_GT(PropertySheet(&header), 0);
    EXPECT_THAT(log, ElementsAre("start 1", "activate 1", "leave 1", "leave 1", "start 2", "activate 2",
                                 "leave 2", "apply 1", "apply 2", "leave 2", "apply 1", "apply 2"));
}

TEST_F(SheetTest, AppliesOnlyWhatChangedAndMayBeCancelled) {
    refusals = {{"cancel? 1", 1}};
    ModalScript script;
    script.onDialog([](HWND sheet) {
        HWND apply = GetDlgItem(sheet, IDC_SHEET_APPLY);
        EXPECT_FALSE(IsWindowEnabled(apply));
        Send(sheet, PSM_CHANGED, static_cast<WPARAM>(Send(sheet, PSM_GETCURRENTPAGEHWND)));
        EXPECT_TRUE(IsWindowEnabled(apply));
        Send(sheet, PSM_UNCHANGED, static_cast<WPARAM>(Send(sheet, PSM_GETCURRENTPAGEHWND)));
        EXPECT_FALSE(IsWindowEnabled(apply));
        ClickControl(GetDlgItem(sheet, IDCANCEL));
        EXPECT_TRUE(IsWindowVisible(sheet));
        // Escape does the same as Cancel, and this time page 1 agrees.
        PressKey(sheet, VK_ESCAPE);
    });
    // Nothing was applied, so the answer is 0. Page 2 was never shown and therefore appears
    // nowhere in the log.
    EXPECT_EQ(PropertySheet(&header), 0);
    EXPECT_THAT(log, ElementsAre("start 1", "activate 1", "cancel? 1", "cancel? 1", "reset 1"));
}

TEST_F(SheetTest, CanLieInsideAWindow) {
    Parent parent;
    header.dwFlags |= PSH_MODELESS | PSH_USECALLBACK;
    header.hwndParent = parent.window;
    // WS_CHILD replaces the popup style before the window is made, which is why the sheet has a
    // parent and no OK button.
    header.pfnCallback = [](HWND, UINT message, LPARAM lParam) {
        if (message == PSCB_PRECREATE)
            *reinterpret_cast<SheetWindow*>(lParam) = {WS_CHILD | WS_VISIBLE, WS_EX_CONTROLPARENT};
        return 0;
    };
    HWND sheet = static_cast<HWND>(PropertySheet(&header));
    EXPECT_EQ(GetParent(sheet), parent.window);
    EXPECT_FALSE(GetDlgItem(sheet, IDOK));
    EXPECT_TRUE(Send(sheet, PSM_SETCURSEL, 1));
    EXPECT_EQ(log.back(), "activate 2");

    // Its tabs are turned from inside, though the dialog around it has the keyboard.
    SetFocus(GetDlgItem(sheet, IDC_SHEET_TABS));
    const HoldKey control(VK_CONTROL);
    MSG tab{.hwnd = GetFocus(), .message = WM_KEYDOWN, .wParam = VK_TAB};
    // The message goes to the outer window's dialog handling, yet the sheet turns its page. From
    // the second and last tab, Ctrl+Tab wraps round to the first.
    EXPECT_TRUE(IsDialogMessage(parent.window, &tab));
    EXPECT_EQ(log.back(), "activate 1");
}

}  // namespace
