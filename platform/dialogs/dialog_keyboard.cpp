// The keyboard in dialogs: Tab, arrows, Enter, Escape and access keys.
#include <algorithm>

#include "platform/controls/common_controls.h"
#include "platform/controls/controls.h"
#include "platform/dialogs/dialog_state.h"
#include "platform/system/sound.h"
#include "platform/window/control_hooks.h"
#include "platform/window/input.h"
#include "platform/window/keyboard.h"

namespace {

// With a message the control can answer for that very key: its code goes along in wParam and the
// message itself in lParam. Without one the question is about the control in general.
UINT CodeOf(HWND control, const MSG* message = nullptr) {
    return static_cast<UINT>(SendMessage(control, WM_GETDLGCODE, message ? message->wParam : 0,
                                         reinterpret_cast<LPARAM>(message)));
}

bool IsUsable(HWND control) {
    const DWORD style = static_cast<DWORD>(GetWindowLong(control, GWL_STYLE));
    // Comparing both bits at once demands that the control is visible and not disabled.
    return (style & (WS_VISIBLE | WS_DISABLED)) == WS_VISIBLE;
}

bool Has(HWND control, DWORD style) {
    return static_cast<DWORD>(GetWindowLong(control, GWL_STYLE)) & style;
}

bool HoldsControls(HWND window) {
    return static_cast<DWORD>(GetWindowLong(window, GWL_EXSTYLE)) & WS_EX_CONTROLPARENT;
}

// All controls in tab order; pages inside a dialog count as the dialog's own.
void CollectControls(HWND parent, std::vector<HWND>& controls) {
    for (HWND child = GetWindow(parent, GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT)) {
        // The container itself is left out and its children take its place in the order. A hidden
        // or disabled page is passed over with everything on it, but single hidden controls are
        // collected, so callers have to test them.
        if (!HoldsControls(child))
            controls.push_back(child);
        else if (IsUsable(child))
            CollectControls(child, controls);
    }
}

// From the window with the focus out to the control that the dialog knows.
std::size_t PositionOf(const std::vector<HWND>& controls, HWND window) {
    // A window inside a control, such as the edit field of a combo box, counts as that control.
    // The list's size means that nothing was found.
    for (; window; window = GetAncestor(window, GA_PARENT))
        if (const auto found = std::ranges::find(controls, window); found != controls.end())
            return static_cast<std::size_t>(found - controls.begin());
    return controls.size();
}

// Goes round the list once and takes the first control that fits. From a known start the steps are
// 1 to count, so the start itself comes last and is the answer if no other fits. From an unknown
// one they are 0 to count - 1, beginning at the first control, or at the last when going back.
// With four controls, one step back from index 0 is (0 + 4 - 1) % 4 = 3.
template <typename Fits>
HWND NextControl(const std::vector<HWND>& controls, HWND from, bool previous, Fits fits) {
    const std::size_t count = controls.size();
    const std::size_t start = PositionOf(controls, from);
    const bool known = start < count;
    for (std::size_t step = known ? 1 : 0; step < count + (known ? 1 : 0); ++step) {
        const std::size_t base = known ? start : previous ? count - 1 : 0;
        const std::size_t index = previous ? (base + count - step % count) % count : (base + step) % count;
        if (fits(controls[index])) return controls[index];
    }
    return 0;
}

// A group runs from one WS_GROUP sibling up to the next. Siblings are gathered from the first on
// and dropped at each new group, unless the control is among them. For the groups A B | C D and
// the control B, the walk ends at C with A and B. The last group ends with the siblings.
std::vector<HWND> GroupOf(HWND control) {
    std::vector<HWND> group;
    for (HWND sibling = GetWindow(control, GW_HWNDFIRST); sibling;
         sibling = GetWindow(sibling, GW_HWNDNEXT)) {
        if (Has(sibling, WS_GROUP)) {
            if (std::ranges::find(group, control) != group.end()) return group;
            group.clear();
        }
        group.push_back(sibling);
    }
    return group;
}

}  // namespace

HWND GetNextDlgTabItem(HWND dialog, HWND control, BOOL previous) {
    std::vector<HWND> controls;
    CollectControls(dialog, controls);
    return NextControl(controls, control, previous, [](HWND next) {
        // Labels and group boxes are passed over even if they have WS_TABSTOP.
        return IsUsable(next) && Has(next, WS_TABSTOP) && !(CodeOf(next) & DLGC_STATIC);
    });
}

HWND GetNextDlgGroupItem(HWND dialog, HWND control, BOOL previous) {
    std::vector<HWND> controls;
    CollectControls(dialog, controls);
    const std::size_t position = PositionOf(controls, control);
    // The group is taken from the control the dialog knows, not from a window inside it. A window
    // outside the dialog has no group here.
    if (position == controls.size()) return 0;
    return NextControl(GroupOf(controls[position]), controls[position], previous,
                       [](HWND next) { return IsUsable(next) && !(CodeOf(next) & DLGC_STATIC); });
}

// --- Focus and default button ---

void UpdateDefaultButton(HWND dialog) {
    const auto state = FindDialogState(dialog);
    if (!state) return;
    const HWND focus = GetFocus();
    constexpr UINT pushButton = DLGC_DEFPUSHBUTTON | DLGC_UNDEFPUSHBUTTON;
    // A push button with the focus takes over the default look. With the focus elsewhere, it goes
    // back to the dialog's own default button.
    const bool focused = IsChild(dialog, focus) && CodeOf(focus) & pushButton;
    const HWND wanted = focused ? focus : GetDlgItem(dialog, state->defaultButton);
    // This runs after each message the dialog handles, so an unchanged button must not get its
    // style set again.
    if (wanted == state->shownDefault) return;
    const HWND before = std::exchange(state->shownDefault, wanted);
    // The earlier button may be gone by now, or may have been given another style by the program.
    if (IsWindow(before) && CodeOf(before) & DLGC_DEFPUSHBUTTON)
        SendMessage(before, BM_SETSTYLE, BS_PUSHBUTTON, TRUE);
    if (wanted && CodeOf(wanted) & DLGC_UNDEFPUSHBUTTON)
        SendMessage(wanted, BM_SETSTYLE, BS_DEFPUSHBUTTON, TRUE);
}

void MoveFocus(HWND dialog, HWND control) {
    if (!control) return;
    if (CodeOf(control) & DLGC_HASSETSEL) SendMessage(control, EM_SETSEL, 0, -1);
    // The focus has to move first, because UpdateDefaultButton goes by GetFocus.
    SetFocus(control);
    UpdateDefaultButton(dialog);
}

// --- Keys ---

char32_t AccessKey(std::string_view text) {
    // Stops before the last byte, so an & at the end marks nothing. A double & is a plain
    // character, and both are skipped: in "Save && &Quit" the key is q.
    for (std::size_t i = 0; i + 1 < text.size(); ++i) {
        if (text[i] != '&') continue;
        // The rest is lowered and widened as a whole, because the letter may take several bytes:
        // "&Ändern" gives ä.
        if (text[i + 1] != '&') return Widen(ToLower(text.substr(i + 1))).front();
        ++i;
    }
    return 0;
}

bool HasAccessKey(std::string_view text, WPARAM character) {
    const char16_t unit = static_cast<char16_t>(character);
    // A zero character is ruled out first, since AccessKey also gives zero for a text without a
    // key and the two would match.
    return unit && AccessKey(text) == Widen(ToLower(Narrow({&unit, 1}))).front();
}

namespace {

void Press(HWND dialog, int id) {
    const HWND control = GetDlgItem(dialog, id);
    // A disabled button only beeps. If there is no such control the command is sent all the same,
    // so Escape reaches a dialog without a Cancel button.
    if (control && !IsWindowEnabled(control))
        MessageBeep(0);
    else
        SendMessage(dialog, WM_COMMAND, static_cast<WPARAM>(id), control);
}

// The dialog is always asked first: some take the question as a sign that Enter was pressed.
void PressDefault(HWND dialog) {
    UpdateDefaultButton(dialog);  // a program may have moved the focus since the last message
    const auto answer = static_cast<DWORD>(SendMessage(dialog, DM_GETDEFID, 0, 0));
    const HWND focus = GetFocus();
    const HWND parent = GetParent(focus);
    // A focused push button reports to its own parent if that is a dialog, so a button on an inner
    // page is pressed there and not looked for in the outer dialog. Otherwise the dialog's answer
    // counts, and IDOK if it names no button.
    if (FindDialogState(parent) && CodeOf(focus) & DLGC_DEFPUSHBUTTON)
        Press(parent, GetDlgCtrlID(focus));
    else
        Press(dialog, HIWORD(answer) == DC_HASDEFID ? LOWORD(answer) : IDOK);
}

void MoveInGroup(HWND dialog, HWND from, bool previous) {
    const HWND next = GetNextDlgGroupItem(dialog, from, previous);
    // In a group of one the search comes back to where it began, and that must not click the
    // control again.
    if (!next || next == from) return;
    MoveFocus(dialog, next);
    // For radio buttons moving is choosing, and the click also lets the dialog hear of it.
    if (CodeOf(next) & DLGC_RADIOBUTTON) SendMessage(next, BM_CLICK, 0, 0);
}

// The tabs around the focus: a sheet may lie inside a dialog, which may have tabs, too.
HWND TabsFor(HWND dialog, HWND focus) {
    // Goes outward from the focus and takes the innermost tabs, but does not look beyond the
    // dialog. With the focus outside, only the dialog's own children are searched.
    for (HWND around = IsChild(dialog, focus) ? focus : dialog; around;
         around = GetAncestor(around, GA_PARENT)) {
        const HWND tabs = FindWindowEx(around, 0, "SysTabControl32", nullptr);
        if (tabs || around == dialog) return tabs;
    }
    return 0;
}

// In a dialog with tabs Control and Tab lead to the next page.
bool TurnPage(HWND dialog, bool back) {
    const HWND tabs = TabsFor(dialog, GetFocus());
    const LRESULT count = tabs ? SendMessage(tabs, TCM_GETITEMCOUNT, 0, 0) : 0;
    if (count == 0) return false;
    // Going back adds count - 1 instead of subtracting one, so the remainder stays in range: of
    // three tabs, back from 0 is (0 + 2) % 3 = 2.
    const LRESULT next = SendMessage(tabs, TCM_GETCURSEL, 0, 0) + (back ? count - 1 : 1);
    SendMessage(tabs, TCM_SETCURFOCUS, static_cast<WPARAM>(next % count), 0);
    return true;
}

// One press is for one button, however long it takes: the next one may be another question's.
bool IsHeld(const MSG& message) {
    return message.lParam & keyRepeats;
}

// True means that the key is used up. After false, IsDialogMessage hands it on to the control as
// usual.
bool HandleKeyDown(HWND dialog, const MSG& message) {
    const UINT code = CodeOf(message.hwnd, &message);
    if (code & DLGC_WANTMESSAGE) return false;
    switch (message.wParam) {
        case VK_TAB: {
            const bool back = GetKeyState(VK_SHIFT) < 0;
            // This comes before the test for Control, so a control that wants Tab keeps Control
            // and Tab as well.
            if (code & DLGC_WANTTAB) return false;
            if (GetKeyState(VK_CONTROL) < 0) return TurnPage(dialog, back);
            MoveFocus(dialog, GetNextDlgTabItem(dialog, GetFocus(), back));
            return true;
        }
        case VK_LEFT:
        case VK_UP:
        case VK_RIGHT:
        case VK_DOWN:
            if (code & DLGC_WANTARROWS) return false;
            MoveInGroup(dialog, GetFocus(), message.wParam == VK_LEFT || message.wParam == VK_UP);
            return true;
        case VK_RETURN:
            // A repeated Enter is swallowed, not passed on, so the control doesn't get it either.
            // Escape works the same way.
            if (!IsHeld(message)) PressDefault(dialog);
            return true;
        case VK_ESCAPE:
            if (!IsHeld(message)) Press(dialog, IDCANCEL);
            return true;
    }
    return false;
}

bool PressAccessKey(HWND dialog, WPARAM character) {
    std::vector<HWND> controls;
    CollectControls(dialog, controls);
    const auto matches = [&](HWND control) {
        if (!IsUsable(control)) return false;
        const UINT code = CodeOf(control);
        // The text of an edit control is the user's own, and a label with SS_NOPREFIX shows its &
        // as it is. Neither holds an access key.
        if (code & DLGC_HASSETSEL || (code & DLGC_STATIC && Has(control, SS_NOPREFIX))) return false;
        return HasAccessKey(WindowText(control), character);
    };
    // The search begins after the focus, so pressing a key that several controls share leads from
    // one to the next.
    const HWND control = NextControl(controls, GetFocus(), false, matches);
    if (!control) return false;
    // A label or a group box stands for the control after it.
    if (CodeOf(control) & DLGC_STATIC) {
        MoveFocus(dialog, GetNextDlgTabItem(dialog, control, FALSE));
        return true;
    }
    MoveFocus(dialog, control);
    // Buttons of these kinds are clicked as well. Other controls, such as lists, only get the
    // focus.
    if (CodeOf(control) & (DLGC_BUTTON | DLGC_DEFPUSHBUTTON | DLGC_UNDEFPUSHBUTTON | DLGC_RADIOBUTTON))
        SendMessage(control, BM_CLICK, 0, 0);
    return true;
}

bool HandleDialogKey(HWND dialog, const MSG& message) {
    switch (message.message) {
        case WM_KEYDOWN: return HandleKeyDown(dialog, message);
        case WM_CHAR: {
            const UINT code = CodeOf(message.hwnd, &message);
            if (code & (DLGC_WANTCHARS | DLGC_WANTMESSAGE)) return false;
            // Tab has done its work at WM_KEYDOWN, so its character is dropped here and does not
            // reach the control that now has the focus. Other characters work as access keys even
            // without Alt, if the control doesn't want them.
            return message.wParam == VK_TAB || (!IsHeld(message) && PressAccessKey(dialog, message.wParam));
        }
        case WM_SYSCHAR: return !IsHeld(message) && PressAccessKey(dialog, message.wParam);
    }
    return false;
}

}  // namespace

// TRUE means that the message is done with, dispatched or not, so the caller must not dispatch it
// again. Messages for windows outside the dialog are left to the caller.
BOOL IsDialogMessage(HWND dialog, MSG* message) {
    if (!message->hwnd || (message->hwnd != dialog && !IsChild(dialog, message->hwnd))) return FALSE;
    if (!HandleDialogKey(dialog, *message)) {
        TranslateMessage(message);
        DispatchMessage(message);
    }
    // The message may have destroyed the dialog.
    if (IsWindow(dialog)) UpdateDefaultButton(dialog);
    return TRUE;
}
