#include "drivers/ostrel/warm_up.h"

#include "drivers/ostrel/waiting.h"
#include "kit/module/module.h"
#include "kit/module/text.h"
#include "platform/controls/common_controls.h"
#include "platform/system/time.h"
#include "platform/window/dialog.h"
#include "platform/window/window.h"

namespace {

constexpr int progressItem = 1119, textItem = 1120;
constexpr int patience = 4000;  // milliseconds without a word

INT_PTR Procedure(HWND, UINT, WPARAM, LPARAM) {
    return FALSE;
}

}  // namespace

WarmUpNotice::WarmUpNotice(int longestWait) : start_(GetTickCount()), longestWait_(longestWait) {}

WarmUpNotice::~WarmUpNotice() {
    if (dialog_) DestroyWindow(dialog_);
}

void WarmUpNotice::Open() {
    constexpr int warmUpDialog = 132;
    dialog_ = CreateDialogParam(ThisModule(), MAKEINTRESOURCE(warmUpDialog), 0, Procedure, 0);
    SetWindowText(dialog_, Localised("Scanner").c_str());
    SendDlgItemMessage(dialog_, progressItem, PBM_SETRANGE32, 0, longestWait_);
    ShowWindow(dialog_, SW_SHOW);
}

void WarmUpNotice::Show(int text) {
    const DWORD waited = GetTickCount() - start_;
    if (waited < patience) return;
    if (!dialog_) Open();
    SetDlgItemText(dialog_, textItem, LocalisedText(text).c_str());
    SendDlgItemMessage(dialog_, progressItem, PBM_SETPOS, waited, 0);
    ServeWindows(0);  // the thread that waits has no message loop of its own
}
