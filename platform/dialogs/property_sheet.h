// Property sheets: a window with one tab a page and OK, Cancel, Apply and Help below.
//
// A page is a dialog template. It is created when it is first shown; its PROPSHEETPAGE comes as
// WM_INITDIALOG's lParam. The sheet talks to its pages with WM_NOTIFY; they answer with DWLP_MSGRESULT.
#pragma once

#include "platform/window/dialog.h"

using HPROPSHEETPAGE = HANDLE;

struct PROPSHEETPAGE;
inline constexpr UINT PSPCB_RELEASE = 1;
inline constexpr UINT PSPCB_CREATE = 2;  // 0 refuses the page
using PFNPSPCALLBACK = UINT (*)(HWND window, UINT message, PROPSHEETPAGE* page);

inline constexpr DWORD PSP_DLGINDIRECT = 0x1;  // the template is in pResource
inline constexpr DWORD PSP_USETITLE = 0x8;
inline constexpr DWORD PSP_HASHELP = 0x20;
inline constexpr DWORD PSP_USECALLBACK = 0x80;
inline constexpr DWORD PSP_PREMATURE = 0x400;  // created together with the sheet
struct PROPSHEETPAGE {
    DWORD dwSize = sizeof(PROPSHEETPAGE);
    DWORD dwFlags = 0;
    HINSTANCE hInstance = 0;
    const char* pszTemplate = nullptr;
    const DialogTemplate* pResource = nullptr;
    HICON hIcon = 0;
    const char* pszTitle = nullptr;
    DLGPROC pfnDlgProc = nullptr;
    LPARAM lParam = 0;
    PFNPSPCALLBACK pfnCallback = nullptr;
};

inline constexpr UINT PSCB_INITIALIZED = 1;  // the sheet's window exists
inline constexpr UINT PSCB_PRECREATE =
    2;  // lParam: the SheetWindow that is about to be made, to be changed at will
using PFNPROPSHEETCALLBACK = int (*)(HWND sheet, UINT message, LPARAM lParam);

struct SheetWindow {
    DWORD style = 0;  // with WS_CHILD the sheet lies inside its owner and has no buttons
    DWORD exStyle = 0;
};

inline constexpr DWORD PSH_PROPTITLE = 0x1;
inline constexpr DWORD PSH_PROPSHEETPAGE = 0x8;  // pages come as records, not as handles
inline constexpr DWORD PSH_NOAPPLYNOW = 0x80;
inline constexpr DWORD PSH_USECALLBACK = 0x100;
inline constexpr DWORD PSH_HASHELP = 0x200;
inline constexpr DWORD PSH_MODELESS = 0x400;  // PropertySheet answers the window; its owner destroys it
struct PROPSHEETHEADER {
    DWORD dwSize = sizeof(PROPSHEETHEADER);
    DWORD dwFlags = 0;
    HWND hwndParent = 0;
    HINSTANCE hInstance = 0;
    HICON hIcon = 0;
    const char* pszCaption = nullptr;
    UINT nPages = 0;
    UINT nStartPage = 0;
    const PROPSHEETPAGE* ppsp = nullptr;
    const HPROPSHEETPAGE* phpage = nullptr;
    PFNPROPSHEETCALLBACK pfnCallback = nullptr;
};

// Above 0: closed with OK, 0: cancelled, -1: failed.
INT_PTR PropertySheet(const PROPSHEETHEADER* header);

// Controls of the sheet, beside IDOK, IDCANCEL and IDHELP.
inline constexpr int IDC_SHEET_TABS = 0x3020;
inline constexpr int IDC_SHEET_APPLY = 0x3021;

inline constexpr UINT PSM_SETCURSEL = WM_USER + 101;
inline constexpr UINT PSM_CHANGED = WM_USER + 104;
inline constexpr UINT PSM_UNCHANGED = WM_USER + 109;
inline constexpr UINT PSM_APPLY = WM_USER + 110;
inline constexpr UINT PSM_GETCURRENTPAGEHWND = WM_USER + 118;

struct PSHNOTIFY {
    NMHDR hdr;
    LPARAM lParam = 0;  // PSN_APPLY: TRUE for OK, FALSE for Apply
};
inline constexpr UINT PSN_SETACTIVE = 0U - 200;
inline constexpr UINT PSN_KILLACTIVE = 0U - 201;  // an answer other than 0 keeps the page
inline constexpr UINT PSN_APPLY = 0U - 202;
inline constexpr UINT PSN_RESET = 0U - 203;
inline constexpr UINT PSN_HELP = 0U - 205;
inline constexpr UINT PSN_QUERYCANCEL = 0U - 209;  // an answer other than 0 keeps the sheet open
inline constexpr LRESULT PSNRET_NOERROR = 0;
inline constexpr LRESULT PSNRET_INVALID = 1;
inline constexpr LRESULT PSNRET_INVALID_NOCHANGEPAGE = 2;
