/*
 * Runs a control from the creation of its outer window to the end. Create makes the object, which
 * owns itself through self_, and puts its address into the window's user data, where both window
 * procedures find it for each message. Input goes through Change to the settings, and from there
 * UpdateControls brings the controls in line again. Handlers run inside Attempt, so that their
 * errors don't pass through the window procedure.
 */
#include "kit/dialogs/control.h"

#include "kit/dialogs/control_classes.h"
#include "kit/dialogs/dialog_engine.h"
#include "platform/system/debug.h"
#include "platform/window/input.h"

// ---- From WM_CREATE to WM_DESTROY

LRESULT SDKCustCtrlC::SubclassWndProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    // Comes before Find, since the user data is still empty. Messages that arrive even earlier
    // find no control and get the default treatment.
    if (message == WM_CREATE) return Create(window);
    const std::shared_ptr<SDKCustCtrlC> control = Find(window);
    if (!control) return DefWindowProc(window, message, wParam, lParam);
    // Stays empty after WM_DESTROY or when the handler fails; the default procedure answers then.
    std::optional<LRESULT> answer;
    Attempt(control->driver_, [&] {
        if (message == WM_DESTROY)
            control->End();
        else
            answer = control->OnMessage(message, wParam, lParam);
    });
    return answer ? *answer : DefWindowProc(window, message, wParam, lParam);
}

// Whoever calls it holds on to it: its window may go while it works.
std::shared_ptr<SDKCustCtrlC> SDKCustCtrlC::Find(HWND window) {
    auto* control = reinterpret_cast<SDKCustCtrlC*>(GetWindowLongPtr(window, GWLP_USERDATA));
    return control ? control->self_ : nullptr;
}

LRESULT SDKCustCtrlC::Create(HWND window) {
    char className[64] = "";
    GetClassName(window, className, sizeof(className));
    const SDKControlClass* controlClass = FindControlClass(className);
    // -1 as the answer to WM_CREATE makes Windows destroy the window again.
    if (!controlClass || !currentDriver) return -1;

    const std::shared_ptr<SDKCustCtrlC> control = controlClass->make({window, *currentDriver});
    // The object holds itself, as the window can only keep a bare address. End breaks this circle.
    control->self_ = control;
    control->driver_.AddControl(*control);
    SetWindowLongPtr(window, GWLP_USERDATA, reinterpret_cast<LPARAM>(control.get()));
    // Only a missing inner window or setting makes it false. An error that Attempt catches leaves
    // it true, and the window stays.
    bool isComplete = true;
    Attempt(control->driver_, [&] {
        control->ParseText(WindowText(window));
        control->inner_ = control->CreateInner();
        isComplete = control->inner_ && control->BindTag();
        // Takes the control out of the driver and the window before -1 destroys the window, so
        // that WM_DESTROY no longer finds it. The local `control` keeps the object alive until the
        // return.
        if (!isComplete) return control->End();
        control->OnCreated();
        control->Update();
    });
    return isComplete ? 0 : -1;
}

bool SDKCustCtrlC::BindTag() {
    // A control may do without a setting. tag_ stays null then, which is why other methods test
    // it.
    if (text_.tag.empty()) return true;
    tag_ = driver_.FindTagByName(text_.tag);
    if (tag_) return true;
    OutputDebugString((driver_.DescribeMissing(text_.tag) + "\n").c_str());
    MessageBox(0, ("Can't find tag (" + text_.tag + ")").c_str(), "Vantrel Create Control",
               MB_ICONINFORMATION);
    return false;
}

void SDKCustCtrlC::End() {
    if (innerProcedure_) SubclassWindow(inner_, innerProcedure_);
    SetWindowLongPtr(window_, GWLP_USERDATA, 0);
    driver_.RemoveControl(*this);
    // Without `last`, giving up self_ could delete the object before OnDestroy has run.
    const std::shared_ptr<SDKCustCtrlC> last = std::move(self_);
    OnDestroy();
}

HWND SDKCustCtrlC::MakeInner(const char* className, DWORD style, DWORD extendedStyle,
                             DWORD fromTemplate) const {
    // These two come from the template even when a class narrows `fromTemplate`; Tab and the arrow
    // keys depend on them.
    fromTemplate |= WS_GROUP | WS_TABSTOP;
    const DWORD outer = static_cast<DWORD>(GetWindowLong(window_, GWL_STYLE));
    RECT area;
    GetClientRect(window_, &area);
    return CreateWindowEx(
        extendedStyle, className, "", (outer & fromTemplate) | WS_CHILD | WS_VISIBLE | style, 0, 0,
        area.right, area.bottom, window_, static_cast<HMENU>(GetDlgCtrlID(window_)), ThisModule(), nullptr);
}

void SDKCustCtrlC::WatchInner() {
    // Needs inner_, so it can be called from OnCreated at the earliest. Until then innerProcedure_
    // is null and End has nothing to put back.
    innerProcedure_ = SubclassWindow(inner_, InnerProc);
}

LRESULT SDKCustCtrlC::InnerProc(HWND inner, UINT message, WPARAM wParam, LPARAM lParam) {
    // The user data belongs to the outer window, which is the parent.
    const std::shared_ptr<SDKCustCtrlC> control = Find(GetAncestor(inner, GA_PARENT));
    if (!control) return DefWindowProc(inner, message, wParam, lParam);
    LRESULT answer = 0;
    Attempt(control->driver_, [&] { answer = control->OnInnerMessage(message, wParam, lParam); });
    return answer;
}

LRESULT SDKCustCtrlC::OnInnerMessage(UINT message, WPARAM wParam, LPARAM lParam) {
    return CallWindowProc(innerProcedure_, inner_, message, wParam, lParam);
}

// ---- Its setting

std::string SDKCustCtrlC::FindFault() const {
    // A choice of one item leaves nothing to save, so its row needn't say anything.
    if (!tag_ || tag_->SaysWhatIsKept() || tag_->GetChoice().GetCount() == 1) return "";
    return tag_->GetName() + std::string(": its row doesn't say whether it is .saved, in ") +
           (tag_->GetOrder() ? tag_->GetOrder() : "the driver's table");
}

void SDKCustCtrlC::Update() {
    const bool visible = !tag_ || tag_->IsVisible();
    if (tag_ && visible) ShowValue();
    // Comes before ShowCompanions, which copies the enabled state of the inner window. CanChange
    // isn't asked while the setting is hidden.
    Show(visible, visible && CanChange());
    ShowCompanions(visible);
}

bool SDKCustCtrlC::IsUsable() {
    return tag_ && tag_->IsEnabled() && !driver_.IsScanning() && !tag_->IsReadOnly();
}

void SDKCustCtrlC::Show(bool visible, bool enabled) const {
    // Has to happen before the window is disabled, while it still has the focus to hand on.
    if (!enabled && Owns(GetFocus()))
        SendMessage(GetParent(window_), WM_NEXTDLGCTL, 0, FALSE);  // keys would be lost
    // Both are the same window when a control draws itself; the second round changes nothing then.
    for (const HWND window : {window_, inner_}) {
        if (IsWindowEnabled(window) != enabled) EnableWindow(window, enabled);
        ShowWindow(window, visible ? SW_SHOW : SW_HIDE);
    }
}

void SDKCustCtrlC::ShowCompanions(bool visible) const {
    if (!tag_) return;
    for (const int id : tag_->GetCompanionIds()) {
        const HWND companion = GetDlgItem(GetParent(window_), id);
        EnableWindow(companion, IsWindowEnabled(inner_));
        ShowWindow(companion, visible ? SW_SHOW : SW_HIDE);
    }
}

bool SDKCustCtrlC::Change(const std::function<void()>& change, bool whole) {
    const bool isDone = Attempt(driver_, [&] {
        SettingsChange step(driver_);
        change();
        // If `change` throws, this isn't reached, and `step` undoes what was set when it goes out
        // of scope.
        step.Keep();
    });
    // Runs after a failure too, so that controls show the restored values in place of what the
    // user entered.
    driver_.UpdateControls(whole);
    return isDone;
}

// ---- What it says

std::optional<std::string> SDKCustCtrlC::DebugName(const char* beforeId, const char* beforeName,
                                                   const char* afterName) const {
    if (!driver_.debugNames || !tag_) return std::nullopt;
    if (const int id = tag_->GetId()) return beforeId + std::to_string(id);
    return beforeName + std::string(tag_->GetName()) + afterName;
}

void SDKCustCtrlC::SetTexts(const std::string& inner, const std::string& outer) const {
    // Setting an equal text again would only redraw the window.
    if (WindowText(inner_) != inner) SetWindowText(inner_, inner.c_str());
    if (WindowText(window_) != outer) SetWindowText(window_, outer.c_str());
}

// ---- Messages of the outer window

void SDKCustCtrlC::OnNotification(UINT code) {
    if (code == BN_CLICKED) Activate();
}

LRESULT SDKCustCtrlC::OnMessage(UINT message, WPARAM wParam, LPARAM lParam) {
    // A control that draws itself has inner_ equal to window_. Handing messages on would send them
    // back here without end.
    const bool hasInner = inner_ && inner_ != window_;
    // The dialog knows only the outer window and puts these questions to it, but the standard
    // control inside has the answers, such as whether a button is checked.
    const bool isForInner = message == WM_GETDLGCODE || message == CB_GETDROPPEDCONTROLRECT ||
                            (message >= BM_GETCHECK && message <= BM_SETIMAGE);
    if (hasInner && isForInner) return SendMessage(inner_, message, wParam, lParam);

    switch (message) {
        case WM_COMMAND:
            if (hasInner && static_cast<HWND>(lParam) == inner_) OnNotification(HIWORD(wParam));
            return 0;
        case WM_SETFOCUS:
            // The outer window takes no keys itself, so the focus moves on to the control inside.
            if (hasInner) SetFocus(inner_);
            return 0;
        case WM_MOUSEACTIVATE: return MA_ACTIVATE;
        case WM_SETFONT:
            font_ = static_cast<HFONT>(wParam);
            if (hasInner) SendMessage(inner_, WM_SETFONT, wParam, TRUE);
            return 0;
        case WM_GETFONT: return font_;
        case WM_ENABLE:
            if (hasInner) EnableWindow(inner_, wParam != 0);
            break;
        case WM_SIZE:
            if (hasInner) MoveWindow(inner_, 0, 0, LOWORD(lParam), HIWORD(lParam), TRUE);
            break;
    }
    return DefWindowProc(window_, message, wParam, lParam);
}
