/*
 * Builds a small modal dialog in memory, runs it and hands back what was typed. AskForName owns
 * the result string and passes its address as the dialog's start parameter; Handle keeps that
 * address in DWLP_USER and writes there only on OK. Every other end leaves the string empty, so
 * cancelling and confirming a blank field give the same result.
 */
#include "platform/dialogs/ask_for_name.h"

#include "platform/controls/controls.h"
#include "platform/system/trimmed.h"
#include "platform/window/control_hooks.h"
#include "platform/window/dialog.h"

namespace {

enum Item { Label = 100, Name };

DialogTemplate Layout(const std::string& title) {
    DialogTemplate box;
    box.caption = title;
    box.style = WS_POPUP | WS_CAPTION | WS_SYSMENU | DS_CENTER | WS_VISIBLE;
    box.width = 200;
    box.height = 46;
    box.fontName = "MS Shell Dlg";
    box.fontSize = 8;
    AddControl(box, "STATIC", "&Name:", 0, Label, 7, 9, 30, 8);
    AddControl(box, "EDIT", title, WS_BORDER | WS_TABSTOP | ES_AUTOHSCROLL, Name, 40, 7, 153, 13);
    AddControl(box, "BUTTON", "OK", WS_TABSTOP | BS_DEFPUSHBUTTON, IDOK, 89, 26, 50, 14);
    AddControl(box, "BUTTON", InUsersLanguage("Cancel", "Abbrechen"), WS_TABSTOP, IDCANCEL, 143, 26, 50, 14);
    return box;
}

INT_PTR Handle(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLongPtr(dialog, DWLP_USER, lParam);
        return TRUE;
    }
    // Enter and Escape pass as well: the dialog manager sends them as IDOK and IDCANCEL with a
    // high word of 0, which is BN_CLICKED.
    if (message != WM_COMMAND || HIWORD(wParam) != BN_CLICKED) return FALSE;
    if (LOWORD(wParam) == IDOK)
        *reinterpret_cast<std::string*>(GetWindowLongPtr(dialog, DWLP_USER)) =
            Trimmed(WindowText(GetDlgItem(dialog, Name)));
    EndDialog(dialog, LOWORD(wParam));
    return TRUE;
}

}  // namespace

std::string AskForName(HWND owner, const std::string& title) {
    std::string name;
    DialogBoxIndirectParam(0, Layout(title), owner, Handle, reinterpret_cast<LPARAM>(&name));
    return name;
}
