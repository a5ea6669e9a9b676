// Dialogs from templates, their keyboard, and message boxes.
#pragma once

#include "platform/system/resources.h"
#include "platform/types.h"
#include "platform/window/message.h"
#include "platform/window/window.h"

// TRUE: handled, with the answer in DWLP_MSGRESULT (WM_CTLCOLOR..., WM_VKEYTOITEM, WM_CHARTOITEM,
// WM_QUERYDRAGICON and WM_INITDIALOG answer directly).
using DLGPROC = INT_PTR (*)(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);

inline constexpr char DIALOG_CLASS[] = "#32770";

inline constexpr int IDOK = 1;
inline constexpr int IDCANCEL = 2;
inline constexpr int IDABORT = 3;
inline constexpr int IDRETRY = 4;
inline constexpr int IDIGNORE = 5;
inline constexpr int IDYES = 6;
inline constexpr int IDNO = 7;
inline constexpr int IDHELP = 9;

inline constexpr DWORD DS_ABSALIGN = 0x0001;
inline constexpr DWORD DS_3DLOOK = 0x0004;
inline constexpr DWORD DS_NOFAILCREATE = 0x0010;
inline constexpr DWORD DS_SETFONT = 0x0040;
inline constexpr DWORD DS_MODALFRAME = 0x0080;
inline constexpr DWORD DS_NOIDLEMSG = 0x0100;
inline constexpr DWORD DS_CONTROL = 0x0400;
inline constexpr DWORD DS_CENTER = 0x0800;
inline constexpr DWORD DS_CENTERMOUSE = 0x1000;
inline constexpr DWORD DS_CONTEXTHELP = 0x2000;

inline constexpr UINT DM_GETDEFID = WM_USER + 0;
inline constexpr UINT DM_SETDEFID = WM_USER + 1;
inline constexpr WORD DC_HASDEFID = 0x534B;

// --- Templates ---

// `name` is the template's name or number (MAKEINTRESOURCE) in the module's resources. -1 with the last error
// when there is no such template or a control cannot be made; else what EndDialog was given. The owner is
// disabled meanwhile.
INT_PTR DialogBoxParam(HINSTANCE module, const char* name, HWND owner, DLGPROC procedure, LPARAM parameter);
INT_PTR DialogBox(HINSTANCE module, const char* name, HWND owner, DLGPROC procedure);
HWND CreateDialogParam(HINSTANCE module, const char* name, HWND owner, DLGPROC procedure, LPARAM parameter);
HWND CreateDialog(HINSTANCE module, const char* name, HWND owner, DLGPROC procedure);

// From a template that the caller has made or changed (platform/system/resources.h).
INT_PTR DialogBoxIndirectParam(HINSTANCE module, const DialogTemplate& dialogTemplate, HWND owner,
                               DLGPROC procedure, LPARAM parameter);
HWND CreateDialogIndirectParam(HINSTANCE module, const DialogTemplate& dialogTemplate, HWND owner,
                               DLGPROC procedure, LPARAM parameter);

// For those who make a template: one more visible control, last in tab order, in dialog units.
void AddControl(DialogTemplate& dialogTemplate, const char* className, const std::string& text, DWORD style,
                int id, int x, int y, int width, int height);

BOOL EndDialog(HWND dialog, INT_PTR result);
LRESULT DefDlgProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);

// Tab, arrows, Enter, Escape and letters with Alt for a modeless dialog. TRUE: the message is done with.
BOOL IsDialogMessage(HWND dialog, MSG* message);

// Dialog units of that dialog's font to pixels.
BOOL MapDialogRect(HWND dialog, RECT* rect);
LONG GetDialogBaseUnits();

// --- Controls of a dialog ---

HWND GetDlgItem(HWND dialog, int item);
int GetDlgCtrlID(HWND window);
LRESULT SendDlgItemMessage(HWND dialog, int item, UINT message, WPARAM wParam, LPARAM lParam);
BOOL SetDlgItemText(HWND dialog, int item, const char* text);
UINT GetDlgItemText(HWND dialog, int item, char* buffer, int size);
BOOL SetDlgItemInt(HWND dialog, int item, UINT value, BOOL isSigned);
UINT GetDlgItemInt(HWND dialog, int item, BOOL* translated, BOOL isSigned);
BOOL CheckDlgButton(HWND dialog, int item, UINT state);
UINT IsDlgButtonChecked(HWND dialog, int item);
BOOL CheckRadioButton(HWND dialog, int first, int last, int checked);
HWND GetNextDlgTabItem(HWND dialog, HWND control, BOOL previous);
HWND GetNextDlgGroupItem(HWND dialog, HWND control, BOOL previous);

// --- Message boxes ---

inline constexpr UINT MB_OK = 0x0000;
inline constexpr UINT MB_OKCANCEL = 0x0001;
inline constexpr UINT MB_ABORTRETRYIGNORE = 0x0002;
inline constexpr UINT MB_YESNOCANCEL = 0x0003;
inline constexpr UINT MB_YESNO = 0x0004;
inline constexpr UINT MB_RETRYCANCEL = 0x0005;
inline constexpr UINT MB_ICONHAND = 0x0010;
inline constexpr UINT MB_ICONSTOP = 0x0010;
inline constexpr UINT MB_ICONERROR = 0x0010;
inline constexpr UINT MB_ICONQUESTION = 0x0020;
inline constexpr UINT MB_ICONEXCLAMATION = 0x0030;
inline constexpr UINT MB_ICONWARNING = 0x0030;
inline constexpr UINT MB_ICONASTERISK = 0x0040;
inline constexpr UINT MB_ICONINFORMATION = 0x0040;
inline constexpr UINT MB_DEFBUTTON2 = 0x0100;
inline constexpr UINT MB_SYSTEMMODAL = 0x1000;
inline constexpr UINT MB_SETFOREGROUND = 0x10000;
inline constexpr UINT MB_TOPMOST = 0x40000;

// The pressed button (IDOK...). A null caption reads "Error". 0 with ERROR_INVALID_WINDOW_HANDLE when the
// owner is no window. Where nobody can answer (no display, no scripted answer) it is logged and answered by
// its default button.
int MessageBox(HWND owner, const char* text, const char* caption, UINT type);
// With the buttons in a language; 0: the user's own.
int MessageBoxEx(HWND owner, const char* text, const char* caption, UINT type, WORD language);

// --- Help ---

inline constexpr UINT HELP_CONTEXT = 0x0001;
inline constexpr UINT HELP_QUIT = 0x0002;
inline constexpr UINT HELP_CONTEXTPOPUP = 0x0008;
inline constexpr UINT HELP_CONTEXTMENU = 0x000A;
inline constexpr UINT HELP_FINDER = 0x000B;
inline constexpr UINT HELP_WM_HELP = 0x000C;

// Opens the file with the desktop's program for it; there are no pages to go to in it. Tests see the call (testing.h).
BOOL WinHelp(HWND window, const char* file, UINT command, UINT_PTR data);
