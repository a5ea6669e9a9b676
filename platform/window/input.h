// Focus, activation, mouse, keyboard, cursors and the caret.
#pragma once

#include "platform/types.h"

// --- Focus and activation ---

// WM_KILLFOCUS to the old window, WM_SETFOCUS to the new. Focus and active window belong to the calling
// thread.
HWND SetFocus(HWND window);
HWND GetFocus();
HWND SetActiveWindow(HWND window);
HWND GetActiveWindow();
BOOL SetForegroundWindow(HWND window);
HWND GetForegroundWindow();
HWND GetLastActivePopup(HWND window);

// --- Mouse ---

HWND SetCapture(HWND window);
BOOL ReleaseCapture();
HWND GetCapture();
BOOL GetCursorPos(POINT* point);
BOOL SetCursorPos(int x, int y);

// --- Keyboard ---

inline constexpr int VK_LBUTTON = 0x01;
inline constexpr int VK_RBUTTON = 0x02;
inline constexpr int VK_MBUTTON = 0x04;
inline constexpr int VK_BACK = 0x08;
inline constexpr int VK_TAB = 0x09;
inline constexpr int VK_RETURN = 0x0D;
inline constexpr int VK_SHIFT = 0x10;
inline constexpr int VK_CONTROL = 0x11;
inline constexpr int VK_MENU = 0x12;
inline constexpr int VK_PAUSE = 0x13;
inline constexpr int VK_CAPITAL = 0x14;
inline constexpr int VK_ESCAPE = 0x1B;
inline constexpr int VK_SPACE = 0x20;
inline constexpr int VK_PRIOR = 0x21;
inline constexpr int VK_NEXT = 0x22;
inline constexpr int VK_END = 0x23;
inline constexpr int VK_HOME = 0x24;
inline constexpr int VK_LEFT = 0x25;
inline constexpr int VK_UP = 0x26;
inline constexpr int VK_RIGHT = 0x27;
inline constexpr int VK_DOWN = 0x28;
inline constexpr int VK_INSERT = 0x2D;
inline constexpr int VK_DELETE = 0x2E;
inline constexpr int VK_APPS = 0x5D;
inline constexpr int VK_NUMPAD0 = 0x60;
inline constexpr int VK_MULTIPLY = 0x6A;
inline constexpr int VK_ADD = 0x6B;
inline constexpr int VK_SUBTRACT = 0x6D;
inline constexpr int VK_DECIMAL = 0x6E;
inline constexpr int VK_DIVIDE = 0x6F;
inline constexpr int VK_F1 = 0x70;
inline constexpr int VK_F4 = 0x73;
inline constexpr int VK_F10 = 0x79;

// One keyboard for all threads: the top bit says down, the lowest is a toggle (GetKeyState) or "pressed since
// the last call" (GetAsyncKeyState). While a thread deals with the user's input, GetKeyState answers as it
// was when that came. Tests set it with HoldKey (testing.h).
std::int16_t GetKeyState(int key);
std::int16_t GetAsyncKeyState(int key);

// --- Cursors ---

// System cursors, for LoadCursor(0, ...)
inline const char* const IDC_ARROW = reinterpret_cast<const char*>(std::uintptr_t{32512});
inline const char* const IDC_IBEAM = reinterpret_cast<const char*>(std::uintptr_t{32513});
inline const char* const IDC_WAIT = reinterpret_cast<const char*>(std::uintptr_t{32514});
inline const char* const IDC_CROSS = reinterpret_cast<const char*>(std::uintptr_t{32515});
inline const char* const IDC_UPARROW = reinterpret_cast<const char*>(std::uintptr_t{32516});
inline const char* const IDC_SIZENWSE = reinterpret_cast<const char*>(std::uintptr_t{32642});
inline const char* const IDC_SIZENESW = reinterpret_cast<const char*>(std::uintptr_t{32643});
inline const char* const IDC_SIZEWE = reinterpret_cast<const char*>(std::uintptr_t{32644});
inline const char* const IDC_SIZENS = reinterpret_cast<const char*>(std::uintptr_t{32645});
inline const char* const IDC_SIZEALL = reinterpret_cast<const char*>(std::uintptr_t{32646});
inline const char* const IDC_NO = reinterpret_cast<const char*>(std::uintptr_t{32648});
inline const char* const IDC_HAND = reinterpret_cast<const char*>(std::uintptr_t{32649});
inline const char* const IDC_APPSTARTING = reinterpret_cast<const char*>(std::uintptr_t{32650});
inline const char* const IDC_HELP = reinterpret_cast<const char*>(std::uintptr_t{32651});

HCURSOR LoadCursor(HINSTANCE module, const char* name);
HCURSOR SetCursor(HCURSOR cursor);  // returns the one that was set before

// --- Caret ---

BOOL CreateCaret(HWND window, HBITMAP bitmap, int width, int height);
BOOL DestroyCaret();
BOOL SetCaretPos(int x, int y);
BOOL ShowCaret(HWND window);
