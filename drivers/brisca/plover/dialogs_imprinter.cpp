// The text that is printed on each sheet, and the menu of what it may have beside letters.
#include "drivers/brisca/plover/dialogs.h"
#include "drivers/brisca/plover/settings.h"
#include "platform/controls/controls.h"
#include "platform/window/dialog.h"
#include "platform/window/input.h"
#include "platform/window/menu.h"
#include "platform/window/window.h"

namespace {

// The box is looked up by this number when the dialog starts and ends, when a token is inserted
// and when printing is switched on or off.
constexpr int textBox = 1121;

// A menu item's number is its place in this table, so name and token must share a row, while the
// order of the rows is free.
constexpr struct {
    const char *name, *text;  // "#": how many digits, which the user is asked
} specials[] = {
    {"Counter", "<C>"},
    {"Counter with number of characters", "<C#>"},
    {"Current time", "<TIME>"},
    {"Date (Month/Day/Year)", "<MDY>"},
    {"Date (Day/Month/Year)", "<DMY>"},
    {"Date (Year/Month/Day)", "<YMD>"},
    {"Up arrow", "<U>"},
    {"Down arrow", "<D>"},
    {"Left arrow", "<L>"},
    {"Right arrow", "<R>"},
};

}  // namespace

void rules::ShowImprinterState(SDKTagBaseC& isOn) {
    // The setting can also change while no dialog is open, or one without this box. Then there is
    // nothing to enable.
    const HWND dialog = Driver(isOn).dialogWindow;
    if (const HWND text = dialog ? GetDlgItem(dialog, textBox) : 0) EnableWindow(text, isOn.GetLong() != 0);
}

static LRESULT ImprinterStart(SDKDriverBaseC* driver, LPARAM window) {
    constexpr WPARAM longest = 128;  // with its tokens
    const HWND dialog = static_cast<HWND>(window), text = GetDlgItem(dialog, textBox);
    const std::string now = driver->GetTagByName("EndorserString").GetAscii();
    SetWindowText(text, now.c_str());
    // Limits what the user types from now on; Windows doesn't shorten a text that is in the box
    // already.
    SendMessage(text, EM_LIMITTEXT, longest, 0);
    // Start and end are the same, so nothing is selected and the cursor stands behind the text.
    // Typing or a token from the menu then adds to it instead of replacing it.
    SendMessage(text, EM_SETSEL, now.size(), static_cast<LPARAM>(now.size()));
    EnableWindow(text, driver->GetTagLong("EndorserEnable") != 0);
    return 0;
}

static LRESULT ImprinterExit(SDKDriverBaseC* driver, LPARAM window) {
    const HWND dialog = static_cast<HWND>(window);
    char text[256] = "";
    GetDlgItemText(dialog, textBox, text, sizeof(text));
    // A text is checked only while printing is on; otherwise it is stored as it stands. When the
    // check fails, the setting keeps its old text and the cursor returns to the box.
    if (driver->GetTagLong("EndorserEnable") && !Plover(driver).CheckImprint(text, dialog)) {
        SetFocus(GetDlgItem(dialog, textBox));
        return error::Cancelled;
    }
    driver->GetTagByName("EndorserString").SetAscii(text);
    return 0;
}

// ---- "Special"

static LRESULT InsertSpecial(SDKDriverBaseC* driver, LPARAM window) {
    // Mustn't be 0, because TrackPopupMenu returns 0 when the user picks nothing. Item 103 is the
    // fourth row of the table.
    constexpr UINT firstItem = 100;
    const HWND button = static_cast<HWND>(window), dialog = GetParent(button);
    const HMENU menu = CreatePopupMenu();
    if (!menu) return error::General;
    for (UINT item = firstItem; const auto& special : specials)
        AppendMenu(menu, MF_STRING, item++, Localised(special.name).c_str());
    RECT place;
    GetWindowRect(button, &place);
    const BOOL chosen =
        TrackPopupMenu(menu, TPM_RIGHTALIGN | TPM_RETURNCMD, place.right, place.bottom, 0, dialog, nullptr);
    // The menu is destroyed before the choice is looked at, so that each way out below leaves none
    // behind.
    DestroyMenu(menu);
    if (!chosen) return 0;

    std::string text = specials[static_cast<UINT>(chosen) - firstItem].text;
    if (const std::size_t digits = text.find('#'); digits != std::string::npos) {
        // The inner dialog leaves the number of digits in EndorserCounterLength. With 4 there, the
        // # of the token becomes a 4. Cancelling inserts nothing at all.
        if (driver->RunInnerDialog(dialog, "ADDONTEXT_COUNTERDIALOG") != 0) return 0;
        text.replace(digits, 1, std::to_string(driver->GetTagLong("EndorserCounterLength")));
    }
    // Replaces what is selected, or inserts at the cursor. TRUE lets the user undo it.
    SendMessage(GetDlgItem(dialog, textBox), EM_REPLACESEL, TRUE, reinterpret_cast<LPARAM>(text.c_str()));
    return 0;
}

ExportTable ImprinterDialogs() {
    return {{"ADDONDIALOG_start", ImprinterStart},
            {"ADDONDIALOG_exit", ImprinterExit},
            {"SDKEndorserSpCharFunc", InsertSpecial}};
}
