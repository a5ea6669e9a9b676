/*
 * Runs the modal dialogs of a driver. SDKDialogFunc finds the parameter object that came with
 * WM_INITDIALOG and passes each message to Handle, with errors caught on the way. Begin prepares
 * the window and may put BothSides in place, Accept decides whether OK may close it, and
 * WM_DESTROY gives the selected side back. The functions for controls search the driver's list of
 * bound controls, which isn't divided by dialog.
 */
#include "kit/dialogs/dialog_engine.h"

#include <utility>

#include "kit/dialogs/control.h"
#include "kit/driver/errors.h"
#include "platform/drawing/gdi.h"
#include "platform/window/input.h"
#include "runtime/lw1.h"

// ---- Controls

static SDKCustCtrlC* FocusedControl(const SDKDriverBaseC& driver, HWND dialog) {
    const HWND focus = GetFocus();
    // Also ends the search when no window of this thread has the focus.
    if (!IsChild(dialog, focus)) return nullptr;
    for (BoundControl* bound : driver.GetControls()) {
        auto* control = dynamic_cast<SDKCustCtrlC*>(bound);
        // The focus is often in a window inside the control, so the handles can't simply be
        // compared.
        if (control && control->Owns(focus)) return control;
    }
    return nullptr;
}

SDKCustCtrlC* FindControl(const SDKDriverBaseC& driver, int id, HWND dialog) {
    for (BoundControl* bound : driver.GetControls()) {
        auto* control = dynamic_cast<SDKCustCtrlC*>(bound);
        // The number alone isn't enough: controls of another open dialog may have the same one.
        if (control && GetParent(control->Window()) == dialog && GetDlgCtrlID(control->Window()) == id)
            return control;
    }
    return nullptr;
}

bool PrepareOk(const SDKDriverBaseC& driver, HWND dialog, bool byEnter) {
    SDKCustCtrlC* control = FocusedControl(driver, dialog);
    if (!control) return true;
    // A click on OK, or Enter in a control that is no push button, stores what was typed; a failed
    // Commit keeps the dialog open. Enter on a push button activates it, and the false below keeps
    // OK from being carried out as well.
    if (!byEnter || !control->IsPushButton()) return control->Commit();
    control->Activate();
    return false;
}

void TellError(const SDKDriverBaseC& driver, int code) {
    if (ErrorNumber(code) != error::Cancelled) SDKShowError(&driver, code);
}

std::string DialogVariant(SDKDriverBaseC& driver, const std::string& name) {
    // For the name "SETUP" and model 7 this looks for "SETUP_7" and falls back to "SETUP".
    const std::string variant = name + "_" + std::to_string(driver.State().model);
    return FindDialog(ThisModule(), variant.c_str()) ? variant : name;
}

// ---- Both sides of a sheet

template <typename Work>
static void ForWindowTags(SDKDriverBaseC& driver, Work work) {
    // A driver without a "Window" setting has no sides to select, so "SubWindow" isn't touched
    // either.
    if (!driver.FindTagByName("Window")) return;
    for (const char* name : {"Window", "SubWindow"}) {
        if (SDKTagBaseC* tag = driver.FindTagByName(name)) work(*tag);
    }
}

BothSides::BothSides(SDKDriverBaseC& driver) : driver_(driver) {
    // Saved before "Window" is set to 0, or the destructor would bring back the 0 instead of the
    // user's side.
    ForWindowTags(driver, [](SDKTagBaseC& tag) { tag.SaveValues(); });
    if (SDKTagBaseC* window = driver.FindTagByName("Window")) window->SetLong(0, 0);
}

BothSides::~BothSides() {
    // An exception must not leave a destructor, so Attempt catches it and tells the user.
    Attempt(driver_, [this] { ForWindowTags(driver_, [](SDKTagBaseC& tag) { tag.RestoreValues(); }); });
}

// ---- The procedure

void SDKDialogParamC::KeepSize(HWND dialog) {
    RECT window;
    GetWindowRect(dialog, &window);
    width = window.right - window.left;
    height = window.bottom - window.top;
}

void ShowHelpStyle(HWND window, bool hasHelp) {
    const LONG style = GetWindowLong(window, GWL_STYLE), extended = GetWindowLong(window, GWL_EXSTYLE);
    // The system menu is only added, never taken away: a dialog may have it for its own reasons.
    // The question mark is set or removed to match.
    if (hasHelp) SetWindowLong(window, GWL_STYLE, style | static_cast<LONG>(WS_SYSMENU));
    constexpr LONG questionMark = WS_EX_CONTEXTHELP;
    SetWindowLong(window, GWL_EXSTYLE, hasHelp ? extended | questionMark : extended & ~questionMark);
}

namespace {

void SetIcon(HWND dialog) {
    const HICON icon = LoadIcon(ThisModule(), "MAINICON");
    if (!icon) return;
    for (const WPARAM size : {ICON_BIG, ICON_SMALL}) SendMessage(dialog, WM_SETICON, size, icon);
}

// Answers whether the dialog edits both sides.
bool SetTitle(HWND dialog, SDKDriverBaseC& driver) {
    std::string title = WindowText(dialog);
    bool bothSides = true;
    // The caption "Mode,0" gives false and the title "Mode"; ",1" gives true. A caption without
    // such an ending counts as both sides and isn't translated here.
    if (title.size() > 2 && (title.ends_with(",0") || title.ends_with(",1"))) {
        bothSides = title.back() == '1';
        title = Localised(title.substr(0, title.size() - 2));
    }
    // If the remaining text names a setting, its value becomes the title. This happens before
    // Begin switches to both sides.
    if (SDKTagBaseC* tag = driver.FindTagByName(title)) title = tag->GetValueText();
    SetWindowText(dialog, title.c_str());
    return bothSides;
}

void Begin(HWND dialog, SDKDialogParamC& parameter) {
    SDKDriverBaseC& driver = parameter.driver;
    const SDKContextGuardC context;
    LW1_LocalizeWindow(dialog);
    driver.dialogWindow = dialog;
    SetIcon(dialog);
    ShowHelpStyle(dialog, driver.Help().IsEnabled());
    if (SetTitle(dialog, driver)) parameter.bothSides.emplace(driver);
    // The callback comes before the size is kept and the controls are updated, so what it does to
    // the window or the settings is included in both.
    driver.CallDialogCallback(parameter.name, "start", static_cast<LPARAM>(dialog));
    parameter.KeepSize(dialog);
    driver.UpdateControls(true);
}

void Accept(HWND dialog, SDKDialogParamC& parameter, bool byEnter) {
    SDKDriverBaseC& driver = parameter.driver;
    if (!PrepareOk(driver, dialog, byEnter)) return;
    // The callback is asked after the typed text was stored, so it sees the final values.
    // Cancelled as its answer keeps the dialog open.
    if (driver.CallDialogCallback(parameter.name, "exit", static_cast<LPARAM>(dialog)) == error::Cancelled)
        return;
    EndDialog(dialog, 0);
}

INT_PTR Handle(HWND dialog, SDKDialogParamC& parameter, UINT message, WPARAM wParam, LPARAM lParam) {
    // Stores this message and looks at the one before it. Windows asks a dialog for its default
    // button with DM_GETDEFID when Enter is pressed, so an OK right behind that came from the key.
    const bool byEnter = std::exchange(parameter.lastMessage, message) == DM_GETDEFID;
    switch (message) {
        case WM_INITDIALOG: return Begin(dialog, parameter), TRUE;
        case WM_COMMAND:
            // The whole wParam is compared, so only commands with notification code 0 match, such
            // as button clicks; other notifications have something in the upper half.
            if (wParam == IDOK)
                Accept(dialog, parameter, byEnter);
            else if (wParam == IDCANCEL)
                EndDialog(dialog, error::Cancelled);
            else if (SDKCustCtrlC* control = FindControl(parameter.driver, static_cast<int>(wParam), dialog);
                     control && IsWindowEnabled(control->Window()))
                control->Activate();
            return TRUE;
        case WM_SIZE: return parameter.driver.UpdateControls(true), FALSE;
        case WM_GETMINMAXINFO:
            // The window can't become lower than it was when it opened; its width isn't limited
            // here. Until Begin has kept the size, the height is 0.
            reinterpret_cast<MINMAXINFO*>(lParam)->ptMinTrackSize = {0, parameter.height};
            return FALSE;
        case WM_HELP:
        case WM_CONTEXTMENU:
            return parameter.driver.Help().OnHelpMessage(parameter.driver, dialog, message, wParam, lParam);
        // Restores the selected side while the dialog is going, without waiting for the end of the
        // parameter object.
        case WM_DESTROY: return parameter.bothSides.reset(), FALSE;
        default: return FALSE;
    }
}

}  // namespace

INT_PTR SDKDialogFunc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) SetWindowLongPtr(dialog, GWLP_USERDATA, lParam);
    auto* parameter = reinterpret_cast<SDKDialogParamC*>(GetWindowLongPtr(dialog, GWLP_USERDATA));
    // Windows sends some messages before WM_INITDIALOG, when there is no parameter yet; they get
    // the default handling.
    if (!parameter) return FALSE;
    INT_PTR answer = TRUE;
    const auto handle = [&] { answer = Handle(dialog, *parameter, message, wParam, lParam); };
    // Any error in a message, cancelling included, ends the dialog as cancelled. The answer then
    // stays TRUE, as Handle never returned one.
    if (!Attempt(parameter->driver, handle)) EndDialog(dialog, error::Cancelled);
    return answer;
}
