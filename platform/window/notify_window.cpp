/*
 * Shows each notification icon as a small topmost popup that can grow upwards for a balloon. A
 * window keeps only its owner and the icon's id: in its title, by which it is found again, and in
 * its user data, from which its procedure reads them. Tip, icon and balloon are fetched with
 * FindNotifyIcon at each painting, so a change has to be stored before UpdateNotifyWindow runs.
 * That function creates, closes, resizes or repaints the window, while the procedure passes mouse
 * messages on to the owner.
 */
#include "platform/window/notify_window.h"

#include <algorithm>

#include "platform/drawing/gdi.h"
#include "platform/window/message.h"
#include "platform/window/painting.h"
#include "platform/window/window.h"

namespace {

constexpr char className[] = "NotifyIcon";
constexpr UINT_PTR balloonTimer = 1;
// Text starts at 2 * 8 + 16 = 32, behind the icon and a margin on either side of it.
constexpr int width = 280, rowHeight = 32, iconSize = 16, margin = 8, textStart = 2 * margin + iconSize;

struct IconKey {
    HWND owner;
    UINT id;
};

IconKey KeyOf(HWND window) {
    // Undoes the packing in Create: the owner is in the lower 32 bits and the id above them. Owner
    // 5 with id 2 is stored as 8589934597.
    const auto packed = static_cast<std::uint64_t>(GetWindowLongPtr(window, GWLP_USERDATA));
    return {static_cast<HWND>(packed), static_cast<UINT>(packed >> 32)};
}

std::string TitleOf(HWND owner, UINT id) {
    // The space keeps pairs apart: owner 1 with id 23 and owner 12 with id 3 would otherwise share
    // a title.
    return std::to_string(owner) + " " + std::to_string(id);
}

std::string BalloonText(const NOTIFYICONDATA& icon) {
    return icon.szInfoTitle + std::string(*icon.szInfoTitle ? "\n" : "") + icon.szInfo;
}

HICON BalloonIcon(const NOTIFYICONDATA& icon) {
    constexpr DWORD kinds = 3;
    const char* const icons[] = {nullptr, IDI_INFORMATION, IDI_WARNING, IDI_ERROR};
    // The mask leaves 0 to 3, so the index always stays within the four entries, whatever other
    // flags are set.
    const char* const shown = icons[icon.dwInfoFlags & kinds];
    return shown && *icon.szInfo ? LoadIcon(0, shown) : 0;
}

int BalloonHeight(const NOTIFYICONDATA& icon) {
    const HDC dc = CreateCompatibleDC(0);
    SelectObject(dc, GetStockObject(DEFAULT_GUI_FONT));
    RECT area{textStart, 0, width - margin, 0};
    // DT_CALCRECT draws nothing and moves area.bottom to the end of the text. Font, width and
    // wrapping have to match those in Paint, or the balloon's text would be cut off or leave a
    // gap.
    DrawText(dc, BalloonText(icon).c_str(), -1, &area, DT_WORDBREAK | DT_NOPREFIX | DT_CALCRECT);
    DeleteDC(dc);
    return area.bottom + margin;
}

void Paint(HWND window) {
    PAINTSTRUCT paint;
    const HDC dc = BeginPaint(window, &paint);
    RECT client;
    GetClientRect(window, &client);
    FillRect(dc, &client, GetSysColorBrush(COLOR_INFOBK));
    FrameRect(dc, &client, GetSysColorBrush(COLOR_BTNSHADOW));
    const auto [owner, id] = KeyOf(window);
    // When the icon is no longer known, the window shows just its background and frame.
    if (const auto icon = FindNotifyIcon(owner, id)) {
        DrawIconEx(dc, margin, margin, icon->hIcon, iconSize, iconSize, 0, 0, DI_NORMAL);
        SelectObject(dc, GetStockObject(DEFAULT_GUI_FONT));
        SetBkMode(dc, TRANSPARENT);
        SetTextColor(dc, GetSysColor(COLOR_INFOTEXT));
        RECT tip{textStart, 0, width - margin, rowHeight};
        DrawText(dc, icon->szTip, -1, &tip, DT_VCENTER | DT_SINGLELINE | DT_NOPREFIX | DT_END_ELLIPSIS);
        if (const HICON kind = BalloonIcon(*icon))
            DrawIconEx(dc, margin, rowHeight, kind, iconSize, iconSize, 0, 0, DI_NORMAL);
        // Without a balloon the client area ends at rowHeight, so this rectangle has no height.
        RECT balloon{textStart, rowHeight, width - margin, client.bottom};
        DrawText(dc, BalloonText(*icon).c_str(), -1, &balloon, DT_WORDBREAK | DT_NOPREFIX);
    }
    EndPaint(window, &paint);
}

// The lower edge stays where it is.
void SetHeight(HWND window, int height) {
    RECT place;
    GetWindowRect(window, &place);
    // With the lower edge at 1072, growing from 32 to 80 moves the top from 1040 to 992.
    SetWindowPos(window, HWND_TOPMOST, place.left, place.bottom - height, width, height, SWP_NOACTIVATE);
}

// A balloon stays for ten to thirty seconds, whatever was asked for.
void ShowBalloon(HWND window, const NOTIFYICONDATA& icon) {
    const bool hasText = *icon.szInfo;
    SetHeight(window, rowHeight + (hasText ? BalloonHeight(icon) : 0));
    // Setting the same timer again restarts it, so a new balloon gets its full time.
    if (hasText) SetTimer(window, balloonTimer, std::clamp(icon.uTimeout, 10000U, 30000U), nullptr);
}

LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_PAINT: Paint(window); return 0;
        // A click still arrives but doesn't take the activation from the program in use.
        case WM_MOUSEACTIVATE: return MA_NOACTIVATE;
        case WM_TIMER:
            // Timers repeat until they are killed, and one balloon needs only one end.
            KillTimer(window, balloonTimer);
            SetHeight(window, rowHeight);
            return 0;
        case WM_MOUSEMOVE:
        case WM_LBUTTONDOWN:
        case WM_LBUTTONUP:
        case WM_LBUTTONDBLCLK:
        case WM_RBUTTONDOWN:
        case WM_RBUTTONUP: {
            const auto [owner, id] = KeyOf(window);
            const auto icon = FindNotifyIcon(owner, id);
            // A window whose icon or owner has vanished stays until the mouse touches it.
            // Otherwise the owner gets the id as wParam and the mouse message as lParam, unless
            // the icon names no callback message.
            if (!icon || !IsWindow(owner))
                DestroyWindow(window);  // its program forgot it
            else if (icon->uCallbackMessage)
                PostMessage(owner, icon->uCallbackMessage, id, message);
            return 0;
        }
    }
    return DefWindowProc(window, message, wParam, lParam);
}

HWND Create(HWND owner, UINT id, int place) {
    // The class is registered once, at the first icon; a failure is remembered too, and no window
    // is created then. CS_DBLCLKS is needed for WM_LBUTTONDBLCLK to arrive.
    static const ATOM once = [] {
        WNDCLASS description;
        description.style = CS_GLOBALCLASS | CS_DBLCLKS;
        description.lpfnWndProc = Procedure;
        description.lpszClassName = className;
        return RegisterClass(&description);
    }();
    if (!once) return 0;
    RECT screen{0, 0, GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)};
    SystemParametersInfo(SPI_GETWORKAREA, 0, &screen, 0);
    // Each place is 40 higher than the one before: with the work area ending at 1080, place 0 has
    // its lower edge at 1072 and place 1 at 1032.
    const int bottom = screen.bottom - margin - place * (rowHeight + margin);
    const HWND window = CreateWindowEx(WS_EX_TOOLWINDOW | WS_EX_TOPMOST | WS_EX_NOACTIVATE, className,
                                       TitleOf(owner, id).c_str(), WS_POPUP, screen.right - margin - width,
                                       bottom - rowHeight, width, rowHeight, 0, 0, 0, nullptr);
    // Has to come before the window is shown, because painting and mouse messages look up the icon
    // through this value.
    SetWindowLongPtr(window, GWLP_USERDATA, static_cast<LPARAM>(std::uint64_t{id} << 32 | owner));
    ShowWindow(window, SW_SHOWNOACTIVATE);
    return window;
}

}  // namespace

HWND FindNotifyWindow(HWND owner, UINT id) {
    return FindWindow(className, TitleOf(owner, id).c_str());
}

void UpdateNotifyWindow(const NOTIFYICONDATA& change, int place) {
    const HWND owner = change.hWnd;
    const UINT id = change.uID;
    HWND window = FindNotifyWindow(owner, id);
    const auto icon = FindNotifyIcon(owner, id);
    if (!icon) {
        // Sent rather than destroyed directly, so that the window's own thread does it.
        if (window) SendMessage(window, WM_CLOSE, 0, 0);
        return;
    }
    if (!window) window = Create(owner, id, place);
    // A change without NIF_INFO, such as a new tip, leaves a balloon and its timer as they are.
    if (change.uFlags & NIF_INFO) ShowBalloon(window, *icon);
    InvalidateRect(window, nullptr, FALSE);
}
