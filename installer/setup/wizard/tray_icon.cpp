/*
 * Keeps one icon in the notification area, with an unshown window that receives its messages. The
 * shell reports clicks to that window, whose procedure finds the object through the window's user
 * data and calls the handler. The remembered hint and visibility let the icon be added again when
 * the taskbar is created anew.
 */
#include "installer/setup/wizard/tray_icon.h"

#include "platform/drawing/gdi.h"
#include "platform/system/text.h"
#include "platform/window/desktop.h"
#include "platform/window/message.h"
#include "platform/window/window.h"

namespace installer {

namespace {

constexpr char className[] = "WizardTray";
constexpr UINT iconId = 1;
constexpr UINT iconMessage = WM_APP + 1;

UINT TaskbarCreated() {
    static const UINT message = RegisterWindowMessage("TaskbarCreated");
    return message;
}

}  // namespace

TrayIcon::TrayIcon(std::function<void()> onClick) : onClick_(std::move(onClick)) {
    WNDCLASS windowClass;
    windowClass.lpfnWndProc = Procedure;
    windowClass.lpszClassName = className;
    RegisterClass(&windowClass);
    window_ = CreateWindow(className, "", WS_POPUP, 0, 0, 0, 0, 0, 0, 0, nullptr);
    // Messages sent during creation come before this and find a null pointer, which the procedure
    // checks for.
    SetWindowLongPtr(window_, GWLP_USERDATA, reinterpret_cast<LPARAM>(this));
}

TrayIcon::~TrayIcon() {
    Hide();
    DestroyWindow(window_);
}

LRESULT TrayIcon::Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    auto* icon = reinterpret_cast<TrayIcon*>(GetWindowLongPtr(window, GWLP_USERDATA));
    if (icon && message == iconMessage && (lParam == WM_LBUTTONUP || lParam == WM_LBUTTONDBLCLK))
        icon->onClick_();
    // The flag is cleared first so that Show adds the icon; a new taskbar has none that could be
    // modified.
    if (icon && message == TaskbarCreated() && std::exchange(icon->visible_, false)) icon->Show(icon->hint_);
    return DefWindowProc(window, message, wParam, lParam);
}

void TrayIcon::Show(const std::string& hint) {
    NOTIFYICONDATA data;
    data.hWnd = window_;
    data.uID = iconId;
    data.uFlags = NIF_MESSAGE | NIF_ICON | NIF_TIP;
    data.uCallbackMessage = iconMessage;
    data.hIcon = LoadIcon(0, IDI_APPLICATION);
    CopyText(hint, data.szTip, sizeof data.szTip);
    Shell_NotifyIcon(visible_ ? NIM_MODIFY : NIM_ADD, &data);
    // Set whatever the shell answers, so a wizard can hide in the tray by this flag alone.
    visible_ = true;
    hint_ = hint;
}

void TrayIcon::Hide() {
    if (!std::exchange(visible_, false)) return;
    NOTIFYICONDATA data;
    data.hWnd = window_;
    data.uID = iconId;
    Shell_NotifyIcon(NIM_DELETE, &data);
}

void TrayIcon::ShowBalloon(const std::string& title, const std::string& text, BalloonIcon icon, int seconds) {
    constexpr DWORD icons[] = {1, 2, 3};  // information, warning, error
    NOTIFYICONDATA data;
    data.hWnd = window_;
    data.uID = iconId;
    data.uFlags = NIF_INFO;
    data.uTimeout = static_cast<UINT>(seconds) * 1000;
    // The enumerator's value is the index, so this table has to follow the order of BalloonIcon.
    data.dwInfoFlags = icons[static_cast<int>(icon)];
    CopyText(text, data.szInfo, sizeof data.szInfo);
    CopyText(title, data.szInfoTitle, sizeof data.szInfoTitle);
    Shell_NotifyIcon(NIM_MODIFY, &data);
}

}  // namespace installer
