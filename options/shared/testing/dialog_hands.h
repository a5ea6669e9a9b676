// For tests of option dialogs: what their users do, and a look at each page.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <string>
#include <vector>

#include "platform/controls/common_controls.h"
#include "platform/controls/controls.h"
#include "platform/dialogs/dialog_faults.h"
#include "platform/dialogs/property_sheet.h"
#include "platform/window/testing.h"

inline void Click(HWND dialog, int control) {
    ClickControl(GetDlgItem(dialog, control));
}

inline void TypeOver(HWND dialog, int field, const char* text) {
    // Selects all of the old text, so that the first character typed replaces it.
    SendDlgItemMessage(dialog, field, EM_SETSEL, 0, -1);
    TypeText(GetDlgItem(dialog, field), text);
}

inline void Choose(HWND dialog, int list, int line) {
    // A combo box doesn't report a selection made by message, so the dialog is sent the notice
    // that a user's choice would cause. Lines count from 0.
    SendDlgItemMessage(dialog, list, CB_SETCURSEL, static_cast<WPARAM>(line), 0);
    SendMessage(dialog, WM_COMMAND, static_cast<WPARAM>(list | CBN_SELCHANGE << 16),
                GetDlgItem(dialog, list));
}

inline void DoubleClick(HWND control, int x, int y) {
    POINT place{x, y};
    ClientToScreen(control, &place);
    // The cursor is moved as well, for handlers that ask where it is instead of using the
    // message's coordinates.
    SetCursorPos(place.x, place.y);
    // The second press of a double click arrives as WM_LBUTTONDBLCLK in place of another
    // WM_LBUTTONDOWN.
    for (const UINT message : {WM_LBUTTONDOWN, WM_LBUTTONUP, WM_LBUTTONDBLCLK, WM_LBUTTONUP})
        SendMessage(control, message, 0, MAKELPARAM(x, y));
}

// Double clicks the line of a tree that begins so.
inline void OpenLine(HWND dialog, int control, const std::string& text) {
    const HWND tree = GetDlgItem(dialog, control);
    // Lines still to be visited, the next one at the back. A 0 for "no such item" may get in and
    // is skipped when taken out.
    std::vector<HTREEITEM> items = {static_cast<HTREEITEM>(SendMessage(tree, TVM_GETNEXTITEM, TVGN_ROOT, 0))};
    while (!items.empty()) {
        const HTREEITEM item = items.back();
        items.pop_back();
        if (!item) continue;
        char found[200] = {};
        TVITEM line;
        line.mask = TVIF_TEXT;
        line.hItem = item;
        line.pszText = found;
        line.cchTextMax = sizeof(found);
        SendMessage(tree, TVM_GETITEM, 0, reinterpret_cast<LPARAM>(&line));
        if (std::string(found).starts_with(text)) {
            // Selecting comes first because it opens the branches above the line; a line in a
            // closed branch has no rectangle to click.
            SendMessage(tree, TVM_SELECTITEM, TVGN_CARET, item);
            RECT place{};
            // TVM_GETITEMRECT expects the item's handle in the first bytes of the rectangle that
            // it then fills.
            std::copy_n(reinterpret_cast<const char*>(&item), sizeof(item), reinterpret_cast<char*>(&place));
            SendMessage(tree, TVM_GETITEMRECT, TRUE, reinterpret_cast<LPARAM>(&place));
            return DoubleClick(tree, place.left + 5, place.top + 5);
        }
        // The child is pushed last and so taken first, which visits the lines from top to bottom
        // as they are shown. Of several that match, the uppermost is opened.
        for (const WPARAM next : {TVGN_NEXT, TVGN_CHILD})
            items.push_back(static_cast<HTREEITEM>(SendMessage(tree, TVM_GETNEXTITEM, next, item)));
    }
    ADD_FAILURE() << text << " isn't there";
}

inline std::string TextOf(HWND dialog, int control) {
    return WindowText(GetDlgItem(dialog, control));
}

inline HWND FindWithin(HWND window, int control) {
    // GetDlgItem knows only direct children, so each child is searched in turn when it finds
    // nothing.
    if (const HWND found = GetDlgItem(window, control)) return found;
    for (HWND child = GetWindow(window, GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT))
        if (const HWND found = FindWithin(child, control)) return found;
    return 0;
}

// Turns to a page of the sheet, which may lie inside the dialog; 0 when there are fewer.
inline HWND ShowPage(HWND dialog, int number) {
    const HWND tabs = FindWithin(dialog, IDC_SHEET_TABS), sheet = GetParent(tabs);
    if (!tabs || number >= SendMessage(tabs, TCM_GETITEMCOUNT, 0, 0)) return 0;
    SendMessage(sheet, PSM_SETCURSEL, static_cast<WPARAM>(number), 0);
    // Asked for only after the turn, since a page's window may not exist until it is first shown.
    return static_cast<HWND>(SendMessage(sheet, PSM_GETCURRENTPAGEHWND, 0, 0));
}

// What is wrong with the look of a dialog and all of its pages. With PICTURES=FOLDER in the environment they are saved
// there, too: "name-0.png" and so on.
inline std::vector<std::string> LookAt(HWND dialog, const std::string& name) {
    std::vector<std::string> faults = FindDialogFaults(dialog);
    const char* folder = std::getenv("PICTURES");
    int number = 0;
    // A dialog without tabs still gets one round, and so one picture. Otherwise the condition
    // turns to the next page and ends after the last, which stays in front.
    do {
        const HWND page = ShowPage(dialog, number);
        // Lets the new page finish its pending work, such as painting, before it is judged and
        // saved.
        RunWaitingMessages();
        for (const std::string& fault : page ? FindDialogFaults(page) : std::vector<std::string>())
            faults.push_back(fault);
        if (folder)
            SaveWindowPicture(dialog,
                              std::string(folder) + "/" + name + "-" + std::to_string(number) + ".png");
    } while (ShowPage(dialog, ++number));
    return faults;
}
