#include "drivers/ostrel/warm_up.h"

#include <utility>

#include "drivers/ostrel/waiting.h"
#include "kit/module/module.h"
#include "kit/module/text.h"
#include "platform/controls/common_controls.h"
#include "platform/system/time.h"
#include "platform/window/dialog.h"
#include "platform/window/window.h"

namespace {

constexpr int progressItem = 1119, textItem = 1120;
constexpr int nap = 50;  // milliseconds

INT_PTR Procedure(HWND, UINT, WPARAM, LPARAM) {
    return FALSE;
}

}  // namespace

WarmUpNotice::WarmUpNotice(int patience, int longestWait)
    : start_(GetTickCount()), patience_(static_cast<DWORD>(patience)), longestWait_(longestWait) {}

WarmUpNotice::~WarmUpNotice() {
    {
        const std::lock_guard alone(lock_);
        isOver_ = true;
    }
    end_.notify_one();
    if (thread_.joinable()) thread_.join();
}

void WarmUpNotice::Show(int text) {
    text_ = text;
    if (!thread_.joinable()) thread_ = std::thread([this] { Run(); });
}

// The bar is full for a moment before the window goes.
void WarmUpNotice::Run() {
    constexpr int warmUpDialog = 132, farewell = 250;
    const auto waited = [this] { return GetTickCount() - start_; };
    for (std::unique_lock alone(lock_); waited() < patience_;)
        if (end_.wait_for(alone, std::chrono::milliseconds(nap), [this] { return isOver_.load(); })) return;
    const HWND dialog = CreateDialogParam(ThisModule(), MAKEINTRESOURCE(warmUpDialog), 0, Procedure, 0);
    SetWindowText(dialog, Localised("Scanner").c_str());
    SendDlgItemMessage(dialog, progressItem, PBM_SETRANGE32, 0, longestWait_);
    ShowWindow(dialog, SW_SHOW);
    for (int shown = 0; !isOver_; ServeWindows(nap)) {
        if (const int text = text_; std::exchange(shown, text) != text)
            SetDlgItemText(dialog, textItem, LocalisedText(text).c_str());
        SendDlgItemMessage(dialog, progressItem, PBM_SETPOS, waited(), 0);
    }
    SendDlgItemMessage(dialog, progressItem, PBM_SETPOS, static_cast<WPARAM>(longestWait_), 0);
    ServeWindows(farewell);
    DestroyWindow(dialog);
}
