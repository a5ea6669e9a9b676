/*
 * Plays the user of a modal dialog and compares the settings before and after. FindChanges opens
 * it once and presses OK; FindLies opens it three times: to change everything and press OK, to
 * press OK alone, and to change everything and press Cancel. Each opening goes through Open, which
 * works on the pages while `show` is still waiting. Both searches gather what they find in lies_,
 * so one must end before the next begins.
 */
#include "tools/check_driver/dialog_use.h"

#include <algorithm>

#include "platform/controls/controls.h"
#include "platform/dialogs/dialog_faults.h"
#include "platform/system/text.h"
#include "platform/window/window.h"

namespace {

std::string KindOf(HWND control) {
    char name[32] = "";
    GetClassName(control, name, sizeof(name));
    // Window classes are the same in any case of letters, so they are compared in capitals.
    return ToUpper(name);
}

// Marks the text in a list. False: it isn't there.
bool Choose(HWND list, const std::string& text, UINT find, UINT choose, UINT notification) {
    // Starting at -1 searches the list from its first item; a negative answer means that nothing
    // matches.
    const LRESULT item =
        SendMessage(list, find, static_cast<WPARAM>(-1), reinterpret_cast<LPARAM>(text.c_str()));
    if (item < 0) return false;
    SendMessage(list, choose, static_cast<WPARAM>(item), 0);
    // Choosing by message sends the dialog no notification, so it is told here, as if the user had
    // done it.
    SendMessage(GetParent(list), WM_COMMAND, static_cast<WPARAM>(MAKELONG(GetDlgCtrlID(list), notification)),
                static_cast<LPARAM>(list));
    return true;
}

void Type(HWND field, const std::string& text) {
    SetFocus(field);
    // With everything marked, typing replaces the old text instead of adding to it.
    SendMessage(field, EM_SETSEL, 0, -1);
    TypeText(field, text.c_str());
    PressKey(field, VK_TAB);
}

}  // namespace

DialogUse::DialogUse(ListControls controls, ListSettings settings)
    : controls_(std::move(controls)), settings_(std::move(settings)) {
    // Answers dialogs that a click opens, for as long as this object lives. hasAsked_ lets Change
    // know that such a click did have an effect.
    user_.onEveryDialog([this](HWND dialog) {
        hasAsked_ = true;
        SendMessage(dialog, WM_COMMAND, IDCANCEL, 0);
    });
}

std::set<std::string> DialogUse::FindChanges(const std::function<void()>& show) {
    // The search before has moved the set out, which leaves it in no defined state.
    lies_.clear();
    const auto before = settings_();
    Open(show, IDOK, [] {});
    Compare(before, "OK without a change changes");
    return std::move(lies_);
}

std::set<std::string> DialogUse::FindLies(const std::function<void()>& show) {
    lies_.clear();
    std::map<std::string, std::string> shown;
    // Notes what each page shows after the changes. If OK is refused the dialog gets cancelled, so
    // these values don't count in the second opening.
    const bool isAccepted = Open(show, IDOK, [&] {
        ChangeAll();
        for (const ControlState& control : controls_()) shown[control.setting] = control.value;
    });
    // What the driver made of the choices. The second opening changes nothing, so OK must leave
    // exactly this.
    const auto chosen = settings_();
    Open(show, IDOK, [&] {
        for (const ControlState& control : controls_())
            if (const auto last = shown.find(control.setting);
                isAccepted && last != shown.end() && last->second != control.value)
                lies_.insert(control.setting + ": OK at \"" + last->second + "\", and it opens with \"" +
                             control.value + "\"");
    });
    Compare(chosen, "OK without a change changes");
    // Read anew, so that what the second opening changed isn't blamed on Cancel as well.
    const auto again = settings_();
    Open(show, IDCANCEL, [this] { ChangeAll(); });
    Compare(again, "Cancel doesn't take back");
    return std::move(lies_);
}

bool DialogUse::Open(const std::function<void()>& show, int button, const std::function<void()>& use) {
    // Stays true if no dialog opens at all: then there was nothing to cancel.
    bool hasEnded = true;
    ModalScript user;
    user.onDialog([&](HWND dialog) {
        CheckPages(dialog, "", [&](HWND) {
            use();
            return std::vector<std::string>();
        });
        SendMessage(dialog, WM_COMMAND, static_cast<WPARAM>(button), 0);
        // A dialog that refuses the button is still visible; Cancel then ends it, so that `show`
        // can return.
        hasEnded = !IsWindowVisible(dialog);
        if (!hasEnded) SendMessage(dialog, WM_COMMAND, IDCANCEL, 0);
    });
    show();
    return hasEnded;
}

void DialogUse::ChangeAll() {
    for (const ControlState& first : controls_()) {
        // Asked again before each change, because the one before may have removed controls or
        // changed their values. The first list only says which windows to visit.
        const std::vector<ControlState> now = controls_();
        const auto control = std::ranges::find(now, first.window, &ControlState::window);
        if (control != now.end() && control->isKept && !control->other.empty()) Change(*control);
    }
}

void DialogUse::Change(const ControlState& control) {
    hasAsked_ = false;
    const std::string kind = KindOf(control.window);
    const auto isChecked = [&] { return SendMessage(control.window, BM_GETCHECK, 0, 0); };
    if (kind == "BUTTON") {
        const LONG type = GetWindowLong(control.window, GWL_STYLE) & 0xF;
        const bool isRadio = type == BS_AUTORADIOBUTTON;
        if (!isRadio && type != BS_CHECKBOX) return;
        const LRESULT before = isChecked();
        ClickControl(control.window);
        // A radio button must be on afterwards, even if it was before; a check box must have
        // turned over. A control that is gone has done something, too. BS_CHECKBOX doesn't turn by
        // itself, so this also tests the dialog's own handling.
        const bool isDone = !IsWindow(control.window) || (isRadio ? isChecked() != 0 : isChecked() != before);
        if (!isDone && !hasAsked_) lies_.insert(control.setting + ": a click changes nothing");
        return;
    }
    if (kind == "COMBOBOX") {
        if (!Choose(control.window, control.other, CB_FINDSTRINGEXACT, CB_SETCURSEL, CBN_SELENDOK)) return;
    } else if (kind == "LISTBOX") {
        if (!Choose(control.window, control.other, LB_FINDSTRINGEXACT, LB_SETCURSEL, LBN_SELCHANGE)) return;
    } else if (kind == "EDIT") {
        Type(control.window, control.other);
    } else {
        return;
    }
    // Read back because the dialog may correct an entry: "700" chosen and "600" shown is a lie. A
    // control that has disappeared isn't judged.
    const std::vector<ControlState> now = controls_();
    const auto after = std::ranges::find(now, control.window, &ControlState::window);
    if (after != now.end() && after->value != control.other)
        lies_.insert(control.setting + ": \"" + control.other + "\" was chosen, \"" + after->value +
                     "\" is shown");
}

void DialogUse::Compare(const std::map<std::string, std::string>& before, const std::string& what) {
    const auto now = settings_();
    // Settings that only exist afterwards are passed over; one that has disappeared is reported
    // with nothing behind the arrow. Whole values are compared, and only the report is cut to 60
    // characters.
    for (const auto& [name, value] : before)
        if (const auto after = now.find(name); after == now.end() || after->second != value)
            lies_.insert(what + " " + name + ": " + value.substr(0, 60) + " -> " +
                         (after == now.end() ? "" : after->second.substr(0, 60)));
}
