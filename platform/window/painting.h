// When and where windows paint: device contexts of windows, update regions, the system's measures.
#pragma once

#include "platform/types.h"

struct PAINTSTRUCT {
    HDC hdc = 0;
    BOOL fErase = FALSE;
    RECT rcPaint;
};

HDC BeginPaint(HWND window, PAINTSTRUCT* paint);
BOOL EndPaint(HWND window, const PAINTSTRUCT* paint);

// The client area; 0 means the screen. Painting outside WM_PAINT is allowed and lasts until the next
// WM_PAINT.
HDC GetDC(HWND window);
HDC GetWindowDC(HWND window);  // the frame included
int ReleaseDC(HWND window, HDC context);

inline constexpr UINT RDW_INVALIDATE = 0x0001;
inline constexpr UINT RDW_ERASE = 0x0004;
inline constexpr UINT RDW_VALIDATE = 0x0008;
inline constexpr UINT RDW_NOCHILDREN = 0x0040;
inline constexpr UINT RDW_ALLCHILDREN = 0x0080;
inline constexpr UINT RDW_UPDATENOW = 0x0100;
inline constexpr UINT RDW_ERASENOW = 0x0200;
inline constexpr UINT RDW_FRAME = 0x0400;

BOOL InvalidateRect(HWND window, const RECT* rect, BOOL erase);  // null: all of the client area
BOOL ValidateRect(HWND window, const RECT* rect);
BOOL UpdateWindow(HWND window);  // paints now what is due
BOOL RedrawWindow(HWND window, const RECT* rect, HRGN region, UINT flags);

// --- Measures ---

inline constexpr int SM_CXSCREEN = 0;
inline constexpr int SM_CYSCREEN = 1;
inline constexpr int SM_CXVSCROLL = 2;
inline constexpr int SM_CYHSCROLL = 3;
inline constexpr int SM_CYCAPTION = 4;
inline constexpr int SM_CXBORDER = 5;
inline constexpr int SM_CYBORDER = 6;
inline constexpr int SM_CXDLGFRAME = 7;
inline constexpr int SM_CYDLGFRAME = 8;
inline constexpr int SM_CYVTHUMB = 9;
inline constexpr int SM_CXHTHUMB = 10;
inline constexpr int SM_CXICON = 11;
inline constexpr int SM_CYICON = 12;
inline constexpr int SM_CXCURSOR = 13;
inline constexpr int SM_CYCURSOR = 14;
inline constexpr int SM_CYMENU = 15;
inline constexpr int SM_CXFULLSCREEN = 16;
inline constexpr int SM_CYFULLSCREEN = 17;
inline constexpr int SM_CYVSCROLL = 20;
inline constexpr int SM_CXHSCROLL = 21;
inline constexpr int SM_CXMIN = 28;
inline constexpr int SM_CYMIN = 29;
inline constexpr int SM_CXFRAME = 32;
inline constexpr int SM_CYFRAME = 33;
inline constexpr int SM_CXDOUBLECLK = 36;
inline constexpr int SM_CYDOUBLECLK = 37;
inline constexpr int SM_CXEDGE = 45;
inline constexpr int SM_CYEDGE = 46;
inline constexpr int SM_CXSMICON = 49;
inline constexpr int SM_CYSMICON = 50;
inline constexpr int SM_CXMENUCHECK = 71;
inline constexpr int SM_CYMENUCHECK = 72;
inline constexpr int SM_MEDIACENTER = 87;

int GetSystemMetrics(int index);

inline constexpr UINT SPI_GETWORKAREA = 0x0030;
inline constexpr UINT SPI_GETHIGHCONTRAST = 0x0042;

struct HIGHCONTRAST {
    UINT cbSize = sizeof(HIGHCONTRAST);
    DWORD dwFlags = 0;
    char* lpszDefaultScheme = nullptr;
};

// SPI_GETWORKAREA (RECT) and SPI_GETHIGHCONTRAST (HIGHCONTRAST) are answered; others fail.
BOOL SystemParametersInfo(UINT action, UINT parameter, void* data, UINT flags);
