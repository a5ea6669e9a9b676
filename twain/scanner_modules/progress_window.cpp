/*
 * Runs a modeless dialog from within the caller's work: Show and IsCancelled take its messages
 * from the queue, so they have to be called often for the button to respond. A press is kept in
 * the dialog's DWLP_USER and never cleared, so later calls report it too. Without a window nothing
 * counts as cancelled.
 */
#include "twain/scanner_modules/progress_window.h"

#include "platform/controls/common_controls.h"
#include "platform/system/module.h"
#include "platform/window/dialog.h"
#include "twain/texts.h"

namespace twain {

namespace {

constexpr int bar = 1001;

INT_PTR OnMessage(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    const bool isCancel = message == WM_COMMAND && LOWORD(wParam) == IDCANCEL;
    if (isCancel) SetWindowLongPtr(dialog, DWLP_USER, 1);
    return isCancel || message == WM_INITDIALOG;
}

}  // namespace

ProgressWindow::ProgressWindow(bool isWanted, const std::string& privateFile) {
    if (!isWanted) return;
    window_ =
        CreateDialog(ModuleFromAddress(reinterpret_cast<const void*>(&OnMessage)), "PROGRESS", 0, OnMessage);
    if (!window_) return;
    const std::string language = LanguageOf(privateFile);
    SetWindowText(window_, ReadText(privateFile, language, "IDS_SCANNING", "Scanning").c_str());
    SetDlgItemText(window_, IDCANCEL, ReadText(privateFile, language, "IDS_CANCEL", "Cancel").c_str());
}

ProgressWindow::~ProgressWindow() {
    if (window_) DestroyWindow(window_);
}

bool ProgressWindow::Show(int done, int all) {
    // The long factor keeps large counts from overflowing; all is the divisor and must not be 0.
    if (window_) SendDlgItemMessage(window_, bar, PBM_SETPOS, static_cast<WPARAM>(done * 100LL / all), 0);
    return !IsCancelled();
}

bool ProgressWindow::IsCancelled() {
    if (!window_) return false;
    if (!IsWindowVisible(window_)) ShowWindow(window_, SW_SHOW);
    MSG message;
    // Takes messages of this window and its children only; those of the application's other
    // windows stay queued.
    while (PeekMessage(&message, window_, 0, 0, PM_REMOVE)) {
        if (IsDialogMessage(window_, &message)) continue;
        TranslateMessage(&message);
        DispatchMessage(&message);
    }
    return GetWindowLongPtr(window_, DWLP_USER) != 0;
}

}  // namespace twain
