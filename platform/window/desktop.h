// Notification icons.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/types.h"

inline constexpr DWORD NIM_ADD = 0;
inline constexpr DWORD NIM_MODIFY = 1;
inline constexpr DWORD NIM_DELETE = 2;
inline constexpr UINT NIF_MESSAGE = 0x01;
inline constexpr UINT NIF_ICON = 0x02;
inline constexpr UINT NIF_TIP = 0x04;
inline constexpr UINT NIF_INFO = 0x10;

struct NOTIFYICONDATA {
    DWORD cbSize = sizeof(NOTIFYICONDATA);
    HWND hWnd = 0;
    UINT uID = 0;
    UINT uFlags = 0;
    UINT uCallbackMessage = 0;  // comes to the window with the id in wParam and the mouse message in lParam
    HICON hIcon = 0;
    char szTip[128] = {};
    char szInfo[256] = {};
    UINT uTimeout = 0;
    char szInfoTitle[64] = {};
    DWORD dwInfoFlags = 0;
};

// Desktops differ too much in where such icons go: each is a small window in the corner of the screen.
// Without a display it is only kept.
BOOL Shell_NotifyIcon(DWORD message, const NOTIFYICONDATA* icon);
std::optional<NOTIFYICONDATA> FindNotifyIcon(HWND window, UINT id);
