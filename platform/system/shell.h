// Starting programs, opening documents and links, and the user's well-known folders.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/types.h"

inline constexpr DWORD SEE_MASK_NOCLOSEPROCESS = 0x0040;
inline constexpr DWORD SEE_MASK_FLAG_NO_UI = 0x0400;

struct SHELLEXECUTEINFO {
    DWORD cbSize = sizeof(SHELLEXECUTEINFO);
    DWORD fMask = 0;
    HWND hwnd = 0;
    const char* lpVerb = nullptr;
    const char* lpFile = nullptr;
    const char* lpParameters = nullptr;
    const char* lpDirectory = nullptr;
    int nShow = 0;
    HINSTANCE hInstApp = 0;
    HANDLE hProcess = 0;  // with SEE_MASK_NOCLOSEPROCESS, and only for programs
};

// What the desktop opens with a program of its user's: addresses of http, https and mailto, for texts that others have
// written may bring any, and files that are no programs, or folders.
bool IsWebAddress(std::string_view file);
bool IsDocument(const std::string& file);
// That program opens it, whatever it has become since somebody has asked.
BOOL OpenDocument(const std::string& file);

// Programs are started; links (http:, https:, mailto:) and documents go to the desktop's own opener. With
// SCANNING_OPENED set to a file name, links and documents are written there, one a line, in place of being
// opened.
BOOL ShellExecuteEx(SHELLEXECUTEINFO* info);

// Above 32 when it worked, else an error number.
INT_PTR ShellExecute(HWND owner, const char* verb, const char* file, const char* parameters,
                     const char* directory, int show);

inline constexpr int CSIDL_DESKTOP = 0x00;
inline constexpr int CSIDL_PROGRAMS = 0x02;
inline constexpr int CSIDL_PERSONAL = 0x05;
inline constexpr int CSIDL_FAVORITES = 0x06;
inline constexpr int CSIDL_STARTUP = 0x07;
inline constexpr int CSIDL_RECENT = 0x08;
inline constexpr int CSIDL_SENDTO = 0x09;
inline constexpr int CSIDL_STARTMENU = 0x0B;
inline constexpr int CSIDL_MYMUSIC = 0x0D;
inline constexpr int CSIDL_MYVIDEO = 0x0E;
inline constexpr int CSIDL_NETHOOD = 0x13;
inline constexpr int CSIDL_FONTS = 0x14;
inline constexpr int CSIDL_TEMPLATES = 0x15;
inline constexpr int CSIDL_COMMON_STARTMENU = 0x16;
inline constexpr int CSIDL_COMMON_PROGRAMS = 0x17;
inline constexpr int CSIDL_COMMON_STARTUP = 0x18;
inline constexpr int CSIDL_COMMON_DESKTOPDIRECTORY = 0x19;
inline constexpr int CSIDL_APPDATA = 0x1A;
inline constexpr int CSIDL_PRINTHOOD = 0x1B;
inline constexpr int CSIDL_LOCAL_APPDATA = 0x1C;
inline constexpr int CSIDL_COMMON_FAVORITES = 0x1F;
inline constexpr int CSIDL_INTERNET_CACHE = 0x20;
inline constexpr int CSIDL_COOKIES = 0x21;
inline constexpr int CSIDL_COMMON_APPDATA = 0x23;
inline constexpr int CSIDL_WINDOWS = 0x24;
inline constexpr int CSIDL_SYSTEM = 0x25;
inline constexpr int CSIDL_PROGRAM_FILES = 0x26;
inline constexpr int CSIDL_MYPICTURES = 0x27;
inline constexpr int CSIDL_PROFILE = 0x28;
inline constexpr int CSIDL_PROGRAM_FILES_COMMON = 0x2B;
inline constexpr int CSIDL_COMMON_TEMPLATES = 0x2D;
inline constexpr int CSIDL_COMMON_DOCUMENTS = 0x2E;
inline constexpr int CSIDL_COMMON_ADMINTOOLS = 0x2F;
inline constexpr int CSIDL_ADMINTOOLS = 0x30;
inline constexpr int CSIDL_COMMON_MUSIC = 0x35;
inline constexpr int CSIDL_COMMON_PICTURES = 0x36;
inline constexpr int CSIDL_COMMON_VIDEO = 0x37;
inline constexpr int CSIDL_CDBURN_AREA = 0x3B;

// `path` holds MAX_PATH bytes. 0 and a folder that exists, or negative for an unknown number.
HRESULT SHGetFolderPath(HWND owner, int folder, HANDLE token, DWORD flags, char* path);

// Where this machine's desktops keep the user's "DESKTOP", "DOCUMENTS", "DOWNLOAD", "PICTURES": a Linux path, there or not.
// `usual` is its name in HOME where the user's own list doesn't tell another one.
std::string UsersFolder(const std::string& kind, const std::string& usual);
