// The dialogs that all programs share: open and save files, choose a folder, choose a colour.
//
// Tests answer them with ModalScript::chooseFile and chooseColor (testing.h). Where nobody can answer (no
// display, no script) they come back cancelled.
#pragma once

#include <string>
#include <vector>

#include "platform/types.h"

inline constexpr DWORD OFN_READONLY = 0x00000001;
inline constexpr DWORD OFN_OVERWRITEPROMPT = 0x00000002;
inline constexpr DWORD OFN_HIDEREADONLY = 0x00000004;
inline constexpr DWORD OFN_NOCHANGEDIR = 0x00000008;
inline constexpr DWORD OFN_ENABLEHOOK = 0x00000020;
inline constexpr DWORD OFN_ALLOWMULTISELECT = 0x00000200;
inline constexpr DWORD OFN_PATHMUSTEXIST = 0x00000800;
inline constexpr DWORD OFN_FILEMUSTEXIST = 0x00001000;
inline constexpr DWORD OFN_CREATEPROMPT = 0x00002000;
inline constexpr DWORD OFN_EXPLORER = 0x00080000;
inline constexpr DWORD OFN_ENABLESIZING = 0x00800000;

struct OPENFILENAME {
    DWORD lStructSize = sizeof(OPENFILENAME);
    HWND hwndOwner = 0;
    HINSTANCE hInstance = 0;
    const char* lpstrFilter = nullptr;  // "Text files\0*.txt;*.log\0All files\0*.*\0"
    DWORD nFilterIndex = 1;             // from 1; afterwards the chosen one
    char* lpstrFile = nullptr;          // the first name; afterwards the full path
    DWORD nMaxFile = 0;
    char* lpstrFileTitle = nullptr;  // afterwards the name without the folder
    DWORD nMaxFileTitle = 0;
    const char* lpstrInitialDir = nullptr;
    const char* lpstrTitle = nullptr;
    DWORD Flags = 0;
    WORD nFileOffset = 0;               // where the name begins in lpstrFile
    WORD nFileExtension = 0;            // where the extension begins; 0 without one
    const char* lpstrDefExt = nullptr;  // added to a name without an extension
};

inline constexpr DWORD FNERR_BUFFERTOOSMALL = 0x3003;

// FALSE when it is cancelled. Paths have the form that the system's own texts use ("C:\..."). Several files
// with OFN_ALLOWMULTISELECT come as the folder and the names, each with its zero, and one more zero.
BOOL GetOpenFileName(OPENFILENAME* choice);
DWORD CommDlgExtendedError();  // 0 after a cancel

// The same for who has no buffer to fill: `first` is the name that is proposed. Empty when it is cancelled; otherwise
// nFilterIndex is the chosen filter.
std::vector<std::string> AskForFilesToOpen(OPENFILENAME& choice, std::string first = {});
std::string AskForFileToSave(OPENFILENAME& choice, std::string first = {});

// --- Folders ---

inline constexpr UINT BIF_RETURNONLYFSDIRS = 0x0001;
inline constexpr UINT BIF_NEWDIALOGSTYLE = 0x0040;

using PIDLIST = HANDLE;  // a chosen folder; ends with ILFree

struct BROWSEINFO {
    HWND hwndOwner = 0;
    PIDLIST pidlRoot = 0;            // 0: everything
    char* pszDisplayName = nullptr;  // MAX_PATH bytes; afterwards the folder's own name
    const char* lpszTitle = nullptr;
    UINT ulFlags = 0;
};

PIDLIST SHBrowseForFolder(BROWSEINFO* choice);         // 0 when it is cancelled
BOOL SHGetPathFromIDList(PIDLIST folder, char* path);  // MAX_PATH bytes
void ILFree(PIDLIST folder);

// --- Colours ---

inline constexpr DWORD CC_RGBINIT = 0x0001;
inline constexpr DWORD CC_FULLOPEN = 0x0002;
inline constexpr DWORD CC_ENABLEHOOK = 0x0010;
inline constexpr DWORD CC_ANYCOLOR = 0x0100;

struct CHOOSECOLOR {
    DWORD lStructSize = sizeof(CHOOSECOLOR);
    HWND hwndOwner = 0;
    COLORREF rgbResult = 0;
    COLORREF* lpCustColors = nullptr;  // 16 that the user has mixed
    DWORD Flags = 0;
    LPARAM lCustData = 0;
    // With CC_ENABLEHOOK it sees the dialog's messages first, WM_INITDIALOG with this record.
    UINT_PTR (*lpfnHook)(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) = nullptr;
};

BOOL ChooseColor(CHOOSECOLOR* choice);
