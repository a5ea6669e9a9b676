// The dialogs that all programs share: open and save files, choose a folder, choose a colour.
//
// Tests answer them with ModalScript::chooseFile and chooseColor (testing.h). Where nobody can answer (no
// display, no script) they come back cancelled.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/types.h"

inline constexpr DWORD OFN_OVERWRITEPROMPT = 0x00000002;
inline constexpr DWORD OFN_HIDEREADONLY = 0x00000004;
inline constexpr DWORD OFN_ALLOWMULTISELECT = 0x00000200;
inline constexpr DWORD OFN_PATHMUSTEXIST = 0x00000800;
inline constexpr DWORD OFN_FILEMUSTEXIST = 0x00001000;
inline constexpr DWORD OFN_CREATEPROMPT = 0x00002000;
inline constexpr DWORD OFN_EXPLORER = 0x00080000;

struct OPENFILENAME {
    HWND hwndOwner = 0;
    const char* lpstrFilter = nullptr;  // "Text files\0*.txt;*.log\0All files\0*.*\0"
    DWORD nFilterIndex = 1;             // from 1; afterwards the chosen one
    const char* lpstrInitialDir = nullptr;
    const char* lpstrTitle = nullptr;
    DWORD Flags = 0;
    const char* lpstrDefExt = nullptr;  // added to a name without an extension
};

// `first` is the name that is proposed. Empty when it is cancelled. Paths have the form that the system's own texts use
// ("C:\...").
std::vector<std::string> AskForFilesToOpen(OPENFILENAME& choice, const std::string& first = "");
std::string AskForFileToSave(OPENFILENAME& choice, const std::string& first = "");

// Begins at `start`, or in the next folder around it that is there. Nothing when it is cancelled.
std::optional<std::string> AskForFolder(HWND owner, const std::string& prompt, const std::string& start = "");

// --- Colours ---

inline constexpr DWORD CC_RGBINIT = 0x0001;
inline constexpr DWORD CC_FULLOPEN = 0x0002;
inline constexpr DWORD CC_ENABLEHOOK = 0x0010;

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
