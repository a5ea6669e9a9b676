// A dialog's controls by their numbers.
#include <charconv>

#include "platform/controls/controls.h"
#include "platform/window/dialog.h"
#include "platform/window/window_object.h"

// Looks among the window's direct children, so a control on a page inside the dialog has to be
// asked for through that page. When children share a number, the first in the list is the answer.
HWND GetDlgItem(HWND dialog, int item) {
    const auto window = FindWindowObject(dialog);
    if (!window) return 0;
    const std::lock_guard guard(WindowLock());
    for (const auto& child : window->children)
        if (static_cast<int>(child->id) == item) return child->handle;
    return 0;
}

int GetDlgCtrlID(HWND window) {
    return static_cast<int>(GetWindowLongPtr(window, GWLP_ID));
}

// Zero stands both for a missing control and for a control that answered zero.
LRESULT SendDlgItemMessage(HWND dialog, int item, UINT message, WPARAM wParam, LPARAM lParam) {
    const HWND control = GetDlgItem(dialog, item);
    return control ? SendMessage(control, message, wParam, lParam) : 0;
}

BOOL SetDlgItemText(HWND dialog, int item, const char* text) {
    return SetWindowText(GetDlgItem(dialog, item), text);
}

UINT GetDlgItemText(HWND dialog, int item, char* buffer, int size) {
    return static_cast<UINT>(GetWindowText(GetDlgItem(dialog, item), buffer, size));
}

BOOL SetDlgItemInt(HWND dialog, int item, UINT value, BOOL isSigned) {
    return SetDlgItemText(
        dialog, item, (isSigned ? std::to_string(static_cast<INT>(value)) : std::to_string(value)).c_str());
}

// Leading spaces are skipped, then the whole rest must be a number. "  12" gives 12, while "12a"
// and "12 " give 0 and report failure. "-5" can be read only as signed, and comes back as the UINT
// with the same bits.
UINT GetDlgItemInt(HWND dialog, int item, BOOL* translated, BOOL isSigned) {
    const std::string text = WindowText(GetDlgItem(dialog, item));
    // For an empty or blank text the search gives npos, which min turns into the text's end.
    const std::size_t start = std::min(text.find_first_not_of(' '), text.size());
    const char* first = text.data() + start;
    const char* last = text.data() + text.size();
    const auto read = [&](auto value) {
        // With nothing to read, from_chars stops at last as well, so an empty text has to be ruled
        // out separately.
        const bool whole = std::from_chars(first, last, value).ptr == last && first != last;
        if (translated) *translated = whole;
        return whole ? static_cast<UINT>(value) : 0;
    };
    return isSigned ? read(INT{}) : read(UINT{});
}

BOOL CheckDlgButton(HWND dialog, int item, UINT state) {
    SendDlgItemMessage(dialog, item, BM_SETCHECK, state, 0);
    // Tells whether the control exists, not what it made of the message.
    return GetDlgItem(dialog, item) != 0;
}

UINT IsDlgButtonChecked(HWND dialog, int item) {
    return static_cast<UINT>(SendDlgItemMessage(dialog, item, BM_GETCHECK, 0, 0));
}

BOOL CheckRadioButton(HWND dialog, int first, int last, int checked) {
    // Both ends count. Numbers in between that no control has are passed over, since a message to
    // a missing control does nothing.
    for (int item = first; item <= last; ++item) CheckDlgButton(dialog, item, item == checked);
    return TRUE;
}
