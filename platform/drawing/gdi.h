// Drawing: device contexts, pens and brushes, text, bitmaps and icons.
//
// A device context draws on a window, or on the bitmap that is selected into it. All surfaces have 32 bits a
// pixel; a bitmap remembers the depth that it was made with, and its bits go in and out in that depth.
#pragma once

#include "platform/types.h"

// --- Colours -----------------------------------------------------------------------------------------------

constexpr COLORREF RGB(unsigned red, unsigned green, unsigned blue) {
    return (red & 0xFF) | (green & 0xFF) << 8 | (blue & 0xFF) << 16;
}
constexpr BYTE GetRValue(COLORREF color) {
    return static_cast<BYTE>(color);
}
constexpr BYTE GetGValue(COLORREF color) {
    return static_cast<BYTE>(color >> 8);
}
constexpr BYTE GetBValue(COLORREF color) {
    return static_cast<BYTE>(color >> 16);
}

inline constexpr COLORREF CLR_INVALID = 0xFFFFFFFF;

inline constexpr int COLOR_SCROLLBAR = 0;
inline constexpr int COLOR_ACTIVECAPTION = 2;
inline constexpr int COLOR_INACTIVECAPTION = 3;
inline constexpr int COLOR_MENU = 4;
inline constexpr int COLOR_WINDOW = 5;
inline constexpr int COLOR_MENUTEXT = 7;
inline constexpr int COLOR_WINDOWTEXT = 8;
inline constexpr int COLOR_CAPTIONTEXT = 9;
inline constexpr int COLOR_APPWORKSPACE = 12;
inline constexpr int COLOR_HIGHLIGHT = 13;
inline constexpr int COLOR_HIGHLIGHTTEXT = 14;
inline constexpr int COLOR_BTNFACE = 15;
inline constexpr int COLOR_BTNSHADOW = 16;
inline constexpr int COLOR_GRAYTEXT = 17;
inline constexpr int COLOR_BTNTEXT = 18;
inline constexpr int COLOR_INACTIVECAPTIONTEXT = 19;
inline constexpr int COLOR_BTNHIGHLIGHT = 20;
inline constexpr int COLOR_3DDKSHADOW = 21;
inline constexpr int COLOR_3DLIGHT = 22;
inline constexpr int COLOR_INFOTEXT = 23;
inline constexpr int COLOR_INFOBK = 24;

COLORREF GetSysColor(int index);
HBRUSH GetSysColorBrush(int index);  // belongs to the system: deleting it does nothing

// --- Device contexts and the objects selected into them ----------------------------------------------------
// GetDC, BeginPaint and their partners are in platform/window/painting.h.

HDC CreateCompatibleDC(HDC dc);  // draws on the bitmap that is selected next; 0 stands for the screen
BOOL DeleteDC(HDC dc);
int SaveDC(HDC dc);
BOOL RestoreDC(HDC dc, int saved);  // -1: the latest

inline constexpr int HORZRES = 8;
inline constexpr int VERTRES = 10;
inline constexpr int BITSPIXEL = 12;
inline constexpr int PLANES = 14;
inline constexpr int NUMCOLORS = 24;
inline constexpr int LOGPIXELSX = 88;
inline constexpr int LOGPIXELSY = 90;
int GetDeviceCaps(HDC dc, int index);

// Answers the object that was selected before.
HGDIOBJ SelectObject(HDC dc, HGDIOBJ object);
// A device context that it is still selected into goes on using it.
BOOL DeleteObject(HGDIOBJ object);
// Fills a BITMAP, LOGFONT, LOGPEN or LOGBRUSH; with no buffer it answers the size needed.
int GetObject(HGDIOBJ object, int size, void* buffer);

inline constexpr int WHITE_BRUSH = 0;
inline constexpr int GRAY_BRUSH = 2;
inline constexpr int BLACK_BRUSH = 4;
inline constexpr int NULL_BRUSH = 5;
inline constexpr int BLACK_PEN = 7;
inline constexpr int ANSI_FIXED_FONT = 11;
inline constexpr int ANSI_VAR_FONT = 12;
inline constexpr int SYSTEM_FONT = 13;
inline constexpr int DEFAULT_GUI_FONT = 17;
HGDIOBJ GetStockObject(int index);

// --- Coordinates and clipping ------------------------------------------------------------------------------

BOOL IntersectClipRect(HDC dc, int left, int top, int right, int bottom);

// --- Lines and areas ---------------------------------------------------------------------------------------

struct LOGPEN {
    UINT lopnStyle = 0;
    POINT lopnWidth;  // y unused
    COLORREF lopnColor = 0;
};

struct LOGBRUSH {
    UINT lbStyle = 0;
    COLORREF lbColor = 0;
    UINT_PTR lbHatch = 0;
};

inline constexpr int PS_SOLID = 0;
inline constexpr int PS_DOT = 2;
inline constexpr int PS_NULL = 5;
HPEN CreatePen(int style, int width, COLORREF color);

inline constexpr UINT BS_SOLID = 0;
inline constexpr UINT BS_NULL = 1;
HBRUSH CreateSolidBrush(COLORREF color);

// How a pen meets what is there. With R2_XORPEN drawing the same thing again removes it.
inline constexpr int R2_XORPEN = 7;
inline constexpr int R2_COPYPEN = 13;
int SetROP2(HDC dc, int mode);  // answers the mode before

BOOL MoveToEx(HDC dc, int x, int y, POINT* before);
BOOL LineTo(HDC dc, int x, int y);  // the end point itself stays free
BOOL Polyline(HDC dc, const POINT* points, int count);
BOOL Rectangle(HDC dc, int left, int top, int right, int bottom);  // pen around, brush inside
COLORREF GetPixel(HDC dc, int x, int y);
COLORREF SetPixel(HDC dc, int x, int y, COLORREF color);

// `brush` may also be COLOR_x + 1.
int FillRect(HDC dc, const RECT* rect, HBRUSH brush);
int FrameRect(HDC dc, const RECT* rect, HBRUSH brush);  // one pixel wide

inline constexpr UINT BDR_RAISEDOUTER = 0x1;
inline constexpr UINT BDR_SUNKENOUTER = 0x2;
inline constexpr UINT BDR_RAISEDINNER = 0x4;
inline constexpr UINT BDR_SUNKENINNER = 0x8;
inline constexpr UINT EDGE_SUNKEN = BDR_SUNKENOUTER | BDR_SUNKENINNER;
inline constexpr UINT BF_LEFT = 0x1;
inline constexpr UINT BF_TOP = 0x2;
inline constexpr UINT BF_RIGHT = 0x4;
inline constexpr UINT BF_BOTTOM = 0x8;
inline constexpr UINT BF_RECT = 0xF;
inline constexpr UINT BF_MIDDLE = 0x800;
inline constexpr UINT BF_ADJUST = 0x2000;  // leaves the inside in the rectangle
BOOL DrawEdge(HDC dc, RECT* rect, UINT edge, UINT flags);

inline constexpr UINT DFC_SCROLL = 3;
inline constexpr UINT DFC_BUTTON = 4;
inline constexpr UINT DFCS_SCROLLCOMBOBOX = 5;
inline constexpr UINT DFCS_BUTTONRADIO = 4;
inline constexpr UINT DFCS_BUTTON3STATE = 8;
inline constexpr UINT DFCS_BUTTONPUSH = 0x10;
inline constexpr UINT DFCS_INACTIVE = 0x100;
inline constexpr UINT DFCS_PUSHED = 0x200;
inline constexpr UINT DFCS_CHECKED = 0x400;
inline constexpr UINT DFCS_HOT = 0x1000;
BOOL DrawFrameControl(HDC dc, RECT* rect, UINT type, UINT state);

// --- Fonts and text ----------------------------------------------------------------------------------------

inline constexpr int LF_FACESIZE = 32;

struct LOGFONT {
    LONG lfHeight = 0;  // above 0: the line's height; below 0: that of the letters; both in pixels
    LONG lfWidth = 0;
    LONG lfEscapement = 0;
    LONG lfOrientation = 0;
    LONG lfWeight = 0;
    BYTE lfItalic = 0;
    BYTE lfUnderline = 0;
    BYTE lfStrikeOut = 0;
    BYTE lfCharSet = 0;
    BYTE lfOutPrecision = 0;
    BYTE lfClipPrecision = 0;
    BYTE lfQuality = 0;
    BYTE lfPitchAndFamily = 0;
    char lfFaceName[LF_FACESIZE] = {};
};

inline constexpr int FW_NORMAL = 400;
inline constexpr int FW_BOLD = 700;
inline constexpr BYTE DEFAULT_CHARSET = 1;
inline constexpr BYTE FIXED_PITCH = 1;
inline constexpr BYTE VARIABLE_PITCH = 2;
HFONT CreateFontIndirect(const LOGFONT* font);

struct TEXTMETRIC {
    LONG tmHeight = 0;
    LONG tmAscent = 0;
    LONG tmDescent = 0;
    LONG tmInternalLeading = 0;
    LONG tmExternalLeading = 0;
    LONG tmAveCharWidth = 0;
    LONG tmMaxCharWidth = 0;
    LONG tmWeight = 0;
    BYTE tmItalic = 0;
    BYTE tmUnderlined = 0;
    BYTE tmStruckOut = 0;
    BYTE tmPitchAndFamily = 0;
    BYTE tmCharSet = 0;
};
BOOL GetTextMetrics(HDC dc, TEXTMETRIC* metrics);
BOOL GetTextExtentPoint32(HDC dc, const char* text, int length, SIZE* size);  // `length` in bytes

inline constexpr int TRANSPARENT = 1;
inline constexpr int OPAQUE = 2;
COLORREF SetTextColor(HDC dc, COLORREF color);  // these three answer the value before
COLORREF SetBkColor(HDC dc, COLORREF color);
int SetBkMode(HDC dc, int mode);
COLORREF GetTextColor(HDC dc);

BOOL TextOut(HDC dc, int x, int y, const char* text, int length);

inline constexpr UINT DT_LEFT = 0x0;
inline constexpr UINT DT_CENTER = 0x1;
inline constexpr UINT DT_RIGHT = 0x2;
inline constexpr UINT DT_VCENTER = 0x4;
inline constexpr UINT DT_BOTTOM = 0x8;
inline constexpr UINT DT_WORDBREAK = 0x10;
inline constexpr UINT DT_SINGLELINE = 0x20;
inline constexpr UINT DT_EXPANDTABS = 0x40;
inline constexpr UINT DT_NOCLIP = 0x100;
inline constexpr UINT DT_CALCRECT = 0x400;  // draws nothing, fits the rectangle to the text
inline constexpr UINT DT_NOPREFIX = 0x800;  // without it "&" underlines the next letter
inline constexpr UINT DT_PATH_ELLIPSIS = 0x4000;
inline constexpr UINT DT_END_ELLIPSIS = 0x8000;
inline constexpr UINT DT_HIDEPREFIX = 0x100000;
int DrawText(HDC dc, const char* text, int length, RECT* rect, UINT format);  // answers the text's height

// --- Bitmaps -----------------------------------------------------------------------------------------------

struct BITMAP {
    LONG bmType = 0;
    LONG bmWidth = 0;
    LONG bmHeight = 0;
    LONG bmWidthBytes = 0;
    WORD bmPlanes = 0;
    WORD bmBitsPixel = 0;
    void* bmBits = nullptr;  // always null: bits are read by drawing
};

// The records of a packed bitmap and of a bitmap file, to the byte.
#pragma pack(push, 2)
struct BITMAPFILEHEADER {
    WORD bfType = 0x4D42;
    DWORD bfSize = 0;
    WORD bfReserved1 = 0;
    WORD bfReserved2 = 0;
    DWORD bfOffBits = 0;
};
#pragma pack(pop)
static_assert(sizeof(BITMAPFILEHEADER) == 14);

struct BITMAPINFOHEADER {
    DWORD biSize = 40;
    LONG biWidth = 0;
    LONG biHeight = 0;  // above 0: the lowest row comes first
    WORD biPlanes = 1;
    WORD biBitCount = 0;
    DWORD biCompression = 0;
    DWORD biSizeImage = 0;
    LONG biXPelsPerMeter = 0;
    LONG biYPelsPerMeter = 0;
    DWORD biClrUsed = 0;
    DWORD biClrImportant = 0;
};
static_assert(sizeof(BITMAPINFOHEADER) == 40);

struct RGBQUAD {
    BYTE rgbBlue = 0;
    BYTE rgbGreen = 0;
    BYTE rgbRed = 0;
    BYTE rgbReserved = 0;
};

// The colour table has as many entries as the header says.
struct BITMAPINFO {
    BITMAPINFOHEADER bmiHeader;
    RGBQUAD bmiColors[1];
};

inline constexpr DWORD BI_RGB = 0;
inline constexpr UINT DIB_RGB_COLORS = 0;
inline constexpr DWORD CBM_INIT = 4;

HBITMAP CreateBitmap(int width, int height, UINT planes, UINT bitsPixel, const void* bits);
HBITMAP CreateCompatibleBitmap(HDC dc, int width, int height);
HBITMAP CreateDIBitmap(HDC dc, const BITMAPINFOHEADER* header, DWORD flags, const void* bits,
                       const BITMAPINFO* info, UINT usage);
int SetDIBits(HDC dc, HBITMAP bitmap, UINT firstRow, UINT rows, const void* bits, const BITMAPINFO* info,
              UINT usage);
// Rows from the top, padded to 2 bytes, in the bitmap's own depth.
LONG SetBitmapBits(HBITMAP bitmap, DWORD size, const void* bits);

inline constexpr DWORD SRCCOPY = 0x00CC0020;
inline constexpr DWORD SRCPAINT = 0x00EE0086;   // OR
inline constexpr DWORD SRCAND = 0x008800C6;     // AND
inline constexpr DWORD SRCINVERT = 0x00660046;  // XOR
inline constexpr DWORD PATCOPY = 0x00F00021;
inline constexpr DWORD PATINVERT = 0x005A0049;
inline constexpr DWORD DSTINVERT = 0x00550009;
inline constexpr DWORD BLACKNESS = 0x00000042;
inline constexpr DWORD WHITENESS = 0x00FF0062;
BOOL BitBlt(HDC to, int x, int y, int width, int height, HDC from, int fromX, int fromY, DWORD operation);
BOOL PatBlt(HDC dc, int x, int y, int width, int height, DWORD operation);

// COLORONCOLOR takes the nearest pixel. The others average, which keeps thin lines of a reduced page
// readable.
inline constexpr int BLACKONWHITE = 1;
inline constexpr int COLORONCOLOR = 3;
inline constexpr int HALFTONE = 4;
int SetStretchBltMode(HDC dc, int mode);  // answers the mode before
BOOL StretchBlt(HDC to, int x, int y, int width, int height, HDC from, int fromX, int fromY, int fromWidth,
                int fromHeight, DWORD operation);
// Answers the number of rows read, 0 on failure.
int StretchDIBits(HDC dc, int x, int y, int width, int height, int fromX, int fromY, int fromWidth,
                  int fromHeight, const void* bits, const BITMAPINFO* info, UINT usage, DWORD operation);

// --- Bitmaps and icons out of resources and files ----------------------------------------------------------

inline constexpr UINT IMAGE_BITMAP = 0;
inline constexpr UINT IMAGE_ICON = 1;
inline constexpr UINT LR_LOADFROMFILE = 0x10;
inline constexpr UINT LR_LOADTRANSPARENT = 0x20;  // the first pixel's colour becomes the window colour
inline constexpr UINT LR_DEFAULTSIZE = 0x40;
inline constexpr UINT LR_LOADMAP3DCOLORS = 0x1000;  // three greys become the button colours
inline constexpr UINT LR_SHARED = 0x8000;

// The system's icons, for LoadIcon(0, ...)
inline const char* const IDI_APPLICATION = reinterpret_cast<const char*>(std::uintptr_t{32512});
inline const char* const IDI_HAND = reinterpret_cast<const char*>(std::uintptr_t{32513});
inline const char* const IDI_QUESTION = reinterpret_cast<const char*>(std::uintptr_t{32514});
inline const char* const IDI_EXCLAMATION = reinterpret_cast<const char*>(std::uintptr_t{32515});
inline const char* const IDI_ASTERISK = reinterpret_cast<const char*>(std::uintptr_t{32516});
inline const char* const IDI_ERROR = IDI_HAND;
inline const char* const IDI_WARNING = IDI_EXCLAMATION;
inline const char* const IDI_INFORMATION = IDI_ASTERISK;

// Names may be numbers below 0x10000 (MAKEINTRESOURCE).
HANDLE LoadImage(HINSTANCE module, const char* name, UINT type, int width, int height, UINT flags);
HBITMAP LoadBitmap(HINSTANCE module, const char* name);
HICON LoadIcon(HINSTANCE module, const char* name);  // shared by all; module 0: one of the system's icons

inline constexpr UINT DI_NORMAL = 3;
BOOL DrawIcon(HDC dc, int x, int y, HICON icon);
BOOL DrawIconEx(HDC dc, int x, int y, HICON icon, int width, int height, UINT step, HBRUSH flickerFree,
                UINT flags);
