/*
 * Shows a picture in the middle of the screen and a small dialog with a progress bar below it
 * while the setup prepares itself. The picture comes first, because the dialog's place is worked
 * out from it; without a picture file the dialog stays where it was created. SetSteps gives the
 * bar its range before the pages are loaded, and Advance moves it. Windows are repainted at once,
 * so that they don't have to wait for a message loop. KeepPicture comes last and waits for what is
 * left of the picture's time.
 */
#include "installer/setup/program/start_forms.h"

#include <algorithm>

#include "installer/setup/wizard/form_controls.h"
#include "platform/controls/common_controls.h"
#include "platform/controls/controls.h"
#include "platform/drawing/gdi.h"
#include "platform/drawing/rectangles.h"
#include "platform/system/module.h"
#include "platform/system/sync.h"
#include "platform/window/dialog.h"

namespace installer {

// FALSE leaves every message to the dialog's usual handling.
static INT_PTR Procedure(HWND, UINT, WPARAM, LPARAM) {
    return FALSE;
}

// ShowPicture also sets picture_ while splash_ is being initialized. That works because picture_
// is declared before splash_: declared after it, its own initializer would set the handle back to
// 0.
StartForms::StartForms(const Messages& messages, const std::string& picture) : splash_(ShowPicture(picture)) {
    preparing_ = CreateDialog(GetModuleHandle(nullptr), MAKEINTRESOURCE(PREPARING_DIALOG), 0, Procedure);
    SetWindowText(preparing_, messages[Message::WizardTitle].c_str());
    SetDlgItemText(preparing_, PREPARING_TEXT, messages[Message::Preparing].c_str());
    if (splash_) {  // below the picture's right half, as far as the screen goes
        RECT above, own;
        GetWindowRect(splash_, &above);
        GetWindowRect(preparing_, &own);
        // On a screen 1024 wide, a picture of 400 begins at 312, so the dialog goes to 312 + 200 +
        // 50 = 562. If it is 300 wide the limit is 1024 - 25 - 300 = 699, and 562 stands.
        const int x = std::min<int>(above.left + Width(above) / 2 + 50,
                                    GetSystemMetrics(SM_CXSCREEN) - 25 - Width(own));
        const int y = std::min<int>(above.bottom + 25, GetSystemMetrics(SM_CYSCREEN) - 45 - Height(own));
        SetWindowPos(preparing_, 0, x, y, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
    }
    ShowWindow(preparing_, SW_SHOW);
    UpdateWindow(preparing_);
}

StartForms::~StartForms() {
    // The windows go before the bitmap, since the picture's window still draws with it. The
    // control doesn't own the bitmap, so it is deleted here.
    DestroyWindow(preparing_);
    if (splash_) DestroyWindow(splash_);
    if (picture_) DeleteObject(picture_);
}

HWND StartForms::ShowPicture(const std::string& file) {
    picture_ = static_cast<HBITMAP>(LoadImage(0, file.c_str(), IMAGE_BITMAP, 0, 0, LR_LOADFROMFILE));
    // Without a picture splash_ stays 0, which the other methods check.
    if (!picture_) return 0;
    BITMAP size;
    GetObject(picture_, sizeof size, &size);
    // Becomes negative for a picture wider than the screen, which then loses the same amount on
    // both sides.
    const int x = (GetSystemMetrics(SM_CXSCREEN) - size.bmWidth) / 2;
    const int y = (GetSystemMetrics(SM_CYSCREEN) - size.bmHeight) / 2;
    const HWND splash = CreateWindow("STATIC", "", WS_POPUP | WS_VISIBLE | SS_BITMAP, x, y, size.bmWidth,
                                     size.bmHeight, 0, 0, 0, nullptr);
    SendMessage(splash, STM_SETIMAGE, IMAGE_BITMAP, picture_);
    UpdateWindow(splash);
    return splash;
}

void StartForms::SetSteps(int count) {
    SendDlgItemMessage(preparing_, PREPARING_PROGRESS, PBM_SETRANGE32, 0, count);
    SendDlgItemMessage(preparing_, PREPARING_PROGRESS, PBM_SETSTEP, 1, 0);
    // Takes the first step right away, before a page is loaded.
    Advance();
}

void StartForms::Advance() {
    SendDlgItemMessage(preparing_, PREPARING_PROGRESS, PBM_STEPIT, 0, 0);
    UpdateWindow(GetDlgItem(preparing_, PREPARING_PROGRESS));
    if (splash_) UpdateWindow(splash_);
}

void StartForms::KeepPicture(const std::function<void()>& handleMessages) const {
    constexpr DWORD shortest = 1500, pause = 10;  // ms
    // The time counts from the construction: if loading took 1200 ms, about 300 are left to wait.
    // The unsigned difference stays right when the tick counter starts again from 0. Without a
    // picture there is no wait.
    while (splash_ && GetTickCount() - shown_ < shortest) {
        handleMessages();
        Sleep(pause);
    }
}

}  // namespace installer
