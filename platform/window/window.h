// Window classes and windows: made, placed, shown, asked and destroyed.
//
// A window belongs to the thread that made it. Only that thread runs its window procedure; messages that
// other threads send are carried there (message.h). Windows live and paint in memory, with or without a
// display.
#pragma once

#include <string>

#include "platform/types.h"
#include "platform/window/painting.h"
#include "platform/window/window_messages.h"

using WNDPROC = LRESULT (*)(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

// --- Classes ---

inline constexpr UINT CS_VREDRAW = 0x0001;
inline constexpr UINT CS_HREDRAW = 0x0002;
inline constexpr UINT CS_DBLCLKS = 0x0008;
inline constexpr UINT CS_NOCLOSE = 0x0200;
inline constexpr UINT CS_GLOBALCLASS = 0x4000;

inline constexpr int DLGWINDOWEXTRA = 3 * sizeof(void*);

struct WNDCLASS {
    UINT style = 0;
    WNDPROC lpfnWndProc = nullptr;
    int cbClsExtra = 0;
    int cbWndExtra = 0;  // bytes for SetWindowLongPtr with indices from 0 on; a pointer takes sizeof(void*)
    HINSTANCE hInstance = 0;
    HICON hIcon = 0;
    HCURSOR hCursor = 0;
    HBRUSH hbrBackground = 0;  // a brush, or COLOR_... + 1
    const char* lpszMenuName = nullptr;
    const char* lpszClassName = nullptr;
};

// Class names don't tell capital letters apart. Each module has its own classes; CS_GLOBALCLASS serves all.
ATOM RegisterClass(const WNDCLASS* windowClass);
BOOL UnregisterClass(const char* className, HINSTANCE instance);
BOOL GetClassInfo(HINSTANCE instance, const char* className, WNDCLASS* windowClass);
// As it was registered: compare names without regard to capital letters.
int GetClassName(HWND window, char* buffer, int size);

// --- Styles ---

inline constexpr DWORD WS_POPUP = 0x80000000;
inline constexpr DWORD WS_CHILD = 0x40000000;
inline constexpr DWORD WS_MINIMIZE = 0x20000000;
inline constexpr DWORD WS_VISIBLE = 0x10000000;
inline constexpr DWORD WS_DISABLED = 0x08000000;
inline constexpr DWORD WS_CLIPSIBLINGS = 0x04000000;
inline constexpr DWORD WS_CLIPCHILDREN = 0x02000000;
inline constexpr DWORD WS_MAXIMIZE = 0x01000000;
inline constexpr DWORD WS_CAPTION = 0x00C00000;
inline constexpr DWORD WS_BORDER = 0x00800000;
inline constexpr DWORD WS_DLGFRAME = 0x00400000;
inline constexpr DWORD WS_VSCROLL = 0x00200000;
inline constexpr DWORD WS_HSCROLL = 0x00100000;
inline constexpr DWORD WS_SYSMENU = 0x00080000;
inline constexpr DWORD WS_THICKFRAME = 0x00040000;
inline constexpr DWORD WS_GROUP = 0x00020000;
inline constexpr DWORD WS_TABSTOP = 0x00010000;
inline constexpr DWORD WS_MINIMIZEBOX = 0x00020000;
inline constexpr DWORD WS_MAXIMIZEBOX = 0x00010000;
inline constexpr DWORD WS_OVERLAPPEDWINDOW =
    WS_CAPTION | WS_SYSMENU | WS_THICKFRAME | WS_MINIMIZEBOX | WS_MAXIMIZEBOX;

inline constexpr DWORD WS_EX_DLGMODALFRAME = 0x00000001;
inline constexpr DWORD WS_EX_NOPARENTNOTIFY = 0x00000004;
inline constexpr DWORD WS_EX_TOPMOST = 0x00000008;
inline constexpr DWORD WS_EX_TOOLWINDOW = 0x00000080;
inline constexpr DWORD WS_EX_WINDOWEDGE = 0x00000100;
inline constexpr DWORD WS_EX_CLIENTEDGE = 0x00000200;
inline constexpr DWORD WS_EX_CONTEXTHELP = 0x00000400;
inline constexpr DWORD WS_EX_CONTROLPARENT = 0x00010000;
inline constexpr DWORD WS_EX_STATICEDGE = 0x00020000;
inline constexpr DWORD WS_EX_APPWINDOW = 0x00040000;
inline constexpr DWORD WS_EX_NOACTIVATE = 0x08000000;

// --- Life ---

inline constexpr int CW_USEDEFAULT = static_cast<int>(0x80000000);

// WM_NCCREATE, WM_NCCALCSIZE, WM_CREATE, WM_SIZE, WM_MOVE, and WM_SHOWWINDOW when it is visible. 0 when the
// class is unknown, WM_NCCREATE answers 0 or WM_CREATE answers -1. For children `menu` is the control's
// number.
HWND CreateWindowEx(DWORD extendedStyle, const char* className, const char* text, DWORD style, int x, int y,
                    int width, int height, HWND parent, HMENU menu, HINSTANCE instance, void* parameter);
HWND CreateWindow(const char* className, const char* text, DWORD style, int x, int y, int width, int height,
                  HWND parent, HMENU menu, HINSTANCE instance, void* parameter);

// Owned windows go first, then WM_DESTROY from the outside in and WM_NCDESTROY from the inside out.
BOOL DestroyWindow(HWND window);

LRESULT DefWindowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
LRESULT CallWindowProc(WNDPROC procedure, HWND window, UINT message, WPARAM wParam, LPARAM lParam);

// --- What a window keeps ---

inline constexpr int GWLP_WNDPROC = -4;
inline constexpr int GWLP_HINSTANCE = -6;
inline constexpr int GWLP_HWNDPARENT = -8;
inline constexpr int GWLP_ID = -12;
inline constexpr int GWL_STYLE = -16;
inline constexpr int GWL_EXSTYLE = -20;
inline constexpr int GWLP_USERDATA = -21;
inline constexpr int DWLP_MSGRESULT = 0;
inline constexpr int DWLP_DLGPROC = sizeof(void*);
inline constexpr int DWLP_USER = 2 * sizeof(void*);

LPARAM GetWindowLongPtr(HWND window, int index);
LPARAM SetWindowLongPtr(HWND window, int index, LPARAM value);  // returns what was there
// The same, cut to 32 bits: for styles and numbers.
LONG GetWindowLong(HWND window, int index);
LONG SetWindowLong(HWND window, int index, LONG value);

// Replaces the window procedure and returns the one before.
WNDPROC SubclassWindow(HWND window, WNDPROC procedure);

BOOL SetProp(HWND window, const char* name, HANDLE value);
HANDLE GetProp(HWND window, const char* name);

BOOL SetWindowText(HWND window, const char* text);
int GetWindowText(HWND window, char* buffer, int size);  // cut at `size`, the closing zero included
int GetWindowTextLength(HWND window);
std::string WindowText(HWND window);  // all of it

DWORD GetWindowContextHelpId(HWND window);
BOOL SetWindowContextHelpId(HWND window, DWORD helpId);
DWORD GetWindowThreadProcessId(HWND window, DWORD* processId);

BOOL IsWindow(HWND window);
BOOL IsWindowVisible(HWND window);
BOOL IsWindowEnabled(HWND window);
BOOL IsIconic(HWND window);
BOOL IsChild(HWND parent, HWND window);

// --- Family ---

inline constexpr UINT GW_HWNDFIRST = 0;
inline constexpr UINT GW_HWNDLAST = 1;
inline constexpr UINT GW_HWNDNEXT = 2;
inline constexpr UINT GW_HWNDPREV = 3;
inline constexpr UINT GW_OWNER = 4;
inline constexpr UINT GW_CHILD = 5;

inline constexpr UINT GA_PARENT = 1;
inline constexpr UINT GA_ROOT = 2;
inline constexpr UINT GA_ROOTOWNER = 3;

using WNDENUMPROC = BOOL (*)(HWND window, LPARAM parameter);

HWND GetDesktopWindow();
HWND GetParent(HWND window);  // the parent of a child, the owner of a pop-up
HWND GetAncestor(HWND window, UINT kind);
HWND GetWindow(HWND window, UINT relation);
HWND FindWindow(const char* className, const char* title);  // top-level windows; a null matches all
HWND FindWindowEx(HWND parent, HWND after, const char* className, const char* title);
BOOL EnumWindows(WNDENUMPROC visit, LPARAM parameter);
BOOL EnumChildWindows(HWND parent, WNDENUMPROC visit, LPARAM parameter);  // all descendants

// --- Place and show ---

inline constexpr HWND HWND_TOP = 0;
inline constexpr HWND HWND_BOTTOM = 1;
inline constexpr HWND HWND_TOPMOST = 0xFFFFFFFF;
inline constexpr HWND HWND_NOTOPMOST = 0xFFFFFFFE;

inline constexpr UINT SWP_NOSIZE = 0x0001;
inline constexpr UINT SWP_NOMOVE = 0x0002;
inline constexpr UINT SWP_NOZORDER = 0x0004;
inline constexpr UINT SWP_NOREDRAW = 0x0008;
inline constexpr UINT SWP_NOACTIVATE = 0x0010;
inline constexpr UINT SWP_FRAMECHANGED = 0x0020;
inline constexpr UINT SWP_SHOWWINDOW = 0x0040;
inline constexpr UINT SWP_HIDEWINDOW = 0x0080;
inline constexpr UINT SWP_NOSENDCHANGING = 0x0400;

inline constexpr int SW_HIDE = 0;
inline constexpr int SW_SHOWNORMAL = 1;
inline constexpr int SW_SHOWMINIMIZED = 2;
inline constexpr int SW_SHOWMAXIMIZED = 3;
inline constexpr int SW_SHOWNOACTIVATE = 4;
inline constexpr int SW_SHOW = 5;
inline constexpr int SW_MINIMIZE = 6;
inline constexpr int SW_SHOWMINNOACTIVE = 7;
inline constexpr int SW_SHOWNA = 8;
inline constexpr int SW_RESTORE = 9;

BOOL SetWindowPos(HWND window, HWND insertAfter, int x, int y, int width, int height, UINT flags);
BOOL MoveWindow(HWND window, int x, int y, int width, int height, BOOL repaint);
BOOL BringWindowToTop(HWND window);
BOOL ShowWindow(HWND window, int command);    // TRUE when it was visible before
BOOL EnableWindow(HWND window, BOOL enable);  // TRUE when it was disabled before

BOOL GetClientRect(HWND window, RECT* rect);
BOOL GetWindowRect(HWND window, RECT* rect);  // on the screen
BOOL AdjustWindowRect(RECT* rect, DWORD style, BOOL menu);
BOOL AdjustWindowRectEx(RECT* rect, DWORD style, BOOL menu, DWORD extendedStyle);
BOOL ClientToScreen(HWND window, POINT* point);
BOOL ScreenToClient(HWND window, POINT* point);
int MapWindowPoints(HWND from, HWND to, POINT* points, UINT count);  // a RECT counts as two points
HWND ChildWindowFromPoint(HWND parent, POINT point);

// --- Rectangles ---

BOOL PtInRect(const RECT* rect, POINT point);

// --- Pictures ---

// Writes the window as it looks now, frame and children included, as PNG file (a Linux path).
bool SaveWindowPicture(HWND window, const std::string& path);
