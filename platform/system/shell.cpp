/*
 * Decides whether a name means a web address, a document or a program and hands it to the
 * desktop's opener or starts it. ShellExecute fills a SHELLEXECUTEINFO and leaves the decision to
 * ShellExecuteEx; web addresses and documents end in OpenWithDesktop, programs in Start. Apart
 * from that, it turns CSIDL numbers into Windows paths and reads the desktop's own list of user
 * folders.
 */
#include "platform/system/shell.h"

#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <string>

#include "platform/system/errors.h"
#include "platform/system/files.h"
#include "platform/system/machine.h"
#include "platform/system/paths.h"
#include "platform/system/processes.h"
#include "platform/system/text.h"

bool IsWebAddress(std::string_view file) {
    constexpr std::string_view SCHEMES[] = {"http://", "https://", "mailto:"};
    return std::ranges::any_of(SCHEMES, [&](std::string_view scheme) {
        return file.size() > scheme.size() && EqualNoCase(file.substr(0, scheme.size()), scheme);
    });
}

// A missing file is no document, so ShellExecuteEx goes on to start it as a program and reports
// that failure. A folder is one, and so is a file that this process may not execute.
bool IsDocument(const std::string& file) {
    const DWORD attributes = GetFileAttributes(file.c_str());
    if (attributes == INVALID_FILE_ATTRIBUTES) return false;
    return attributes & FILE_ATTRIBUTE_DIRECTORY || access(LinuxPath(file).c_str(), X_OK) != 0;
}

namespace {

// The caller owns the returned process handle and must close it; 0 means that nothing was started.
HANDLE Start(const std::string& commandLine, const char* folder) {
    PROCESS_INFORMATION process;
    if (!CreateProcess(nullptr, commandLine.c_str(), nullptr, nullptr, FALSE, 0, nullptr, folder, nullptr,
                       &process))
        return 0;
    CloseHandle(process.hThread);
    return process.hProcess;
}

// TRUE tells that the opener was started, or the line written, not that the target was really
// shown. Nothing waits for the opener, so its handle is closed at once.
BOOL OpenWithDesktop(const std::string& target) {
    if (const char* const record = std::getenv("SCANNING_OPENED")) {
        const Stream stream = OpenStream(record, "a");
        return stream && std::fprintf(stream.get(), "%s\n", target.c_str()) > 0;
    }
    const HANDLE process = Start(JoinCommandLine({"xdg-open", target}), nullptr);
    if (process) CloseHandle(process);
    return process != 0;
}

struct Folder {
    int number;
    const char* path;  // below the user's own profile, "*" below that of all users, or with a drive
};

// Ends with a backslash because FolderPath appends the text after the "*" directly.
constexpr char COMMON[] = "C:\\Documents and Settings\\All Users\\";

const Folder FOLDERS[] = {
    {CSIDL_DESKTOP, "Desktop"},
    {CSIDL_PROGRAMS, "Start Menu\\Programs"},
    {CSIDL_PERSONAL, "My Documents"},
    {CSIDL_FAVORITES, "Favorites"},
    {CSIDL_STARTUP, "Start Menu\\Programs\\Startup"},
    {CSIDL_RECENT, "Recent"},
    {CSIDL_SENDTO, "SendTo"},
    {CSIDL_STARTMENU, "Start Menu"},
    {CSIDL_MYMUSIC, "My Documents\\My Music"},
    {CSIDL_MYVIDEO, "My Documents\\My Videos"},
    {CSIDL_NETHOOD, "NetHood"},
    {CSIDL_FONTS, "C:\\Windows\\Fonts"},
    {CSIDL_TEMPLATES, "Templates"},
    {CSIDL_COMMON_STARTMENU, "*Start Menu"},
    {CSIDL_COMMON_PROGRAMS, "*Start Menu\\Programs"},
    {CSIDL_COMMON_STARTUP, "*Start Menu\\Programs\\Startup"},
    {CSIDL_COMMON_DESKTOPDIRECTORY, "*Desktop"},
    {CSIDL_APPDATA, "Application Data"},
    {CSIDL_PRINTHOOD, "PrintHood"},
    {CSIDL_LOCAL_APPDATA, "Local Settings\\Application Data"},
    {CSIDL_COMMON_FAVORITES, "*Favorites"},
    {CSIDL_INTERNET_CACHE, "Local Settings\\Temporary Internet Files"},
    {CSIDL_COOKIES, "Cookies"},
    {CSIDL_COMMON_APPDATA, "*Application Data"},
    {CSIDL_PROGRAM_FILES, "C:\\Program Files"},
    {CSIDL_MYPICTURES, "My Documents\\My Pictures"},
    {CSIDL_PROFILE, ""},
    {CSIDL_PROGRAM_FILES_COMMON, "C:\\Program Files\\Common Files"},
    {CSIDL_COMMON_TEMPLATES, "*Templates"},
    {CSIDL_COMMON_DOCUMENTS, "*Documents"},
    {CSIDL_COMMON_ADMINTOOLS, "*Start Menu\\Programs\\Administrative Tools"},
    {CSIDL_ADMINTOOLS, "Start Menu\\Programs\\Administrative Tools"},
    {CSIDL_COMMON_MUSIC, "*Documents\\My Music"},
    {CSIDL_COMMON_PICTURES, "*Documents\\My Pictures"},
    {CSIDL_COMMON_VIDEO, "*Documents\\My Videos"},
    {CSIDL_CDBURN_AREA, "Local Settings\\Application Data\\Microsoft\\CD Burning"},
};

// Empty for a number that isn't in the table. CSIDL_COMMON_DESKTOPDIRECTORY has "*Desktop" and
// gives C:\Documents and Settings\All Users\Desktop; CSIDL_DESKTOP has "Desktop" and lands below
// the user's name instead.
std::string FolderPath(int number) {
    if (number == CSIDL_WINDOWS) return WindowsFolder();
    if (number == CSIDL_SYSTEM) return SystemFolder();
    const Folder* const folder = std::ranges::find(FOLDERS, number, &Folder::number);
    if (folder == std::end(FOLDERS)) return "";
    const std::string path = folder->path;
    if (path.starts_with("C:")) return path;
    if (path.starts_with('*')) return COMMON + path.substr(1);
    char user[256] = "User";
    DWORD size = sizeof(user);
    GetUserName(user, &size);
    // CSIDL_PROFILE has an empty path, and its result must not end in a backslash.
    return std::string("C:\\Documents and Settings\\") + user + (path.empty() ? "" : "\\") + path;
}

}  // namespace

BOOL OpenDocument(const std::string& file) {
    return OpenWithDesktop(LinuxPath(file));
}

BOOL ShellExecuteEx(SHELLEXECUTEINFO* info) {
    // Cleared first, so a failure, a link or a document leaves no old handle for the caller to
    // wait on or close.
    info->hProcess = 0;
    info->hInstApp = 0;
    const std::string file = info->lpFile ? info->lpFile : "";
    if (file.empty()) return Fail(ERROR_FILE_NOT_FOUND);
    if (IsWebAddress(file)) return OpenWithDesktop(file);
    // Only a bare name is looked up as a command, and this comes before the document test: a file
    // of the same name in the current folder can't take the command's place.
    const bool isCommand = file.find_first_of("\\/:") == file.npos && !FindProgram(file).empty();
    if (!isCommand && IsDocument(file)) return OpenDocument(file);

    std::string commandLine = JoinCommandLine({file});
    // The parameters are appended as they are, because the caller has already quoted them as a
    // command line; only the file name goes through JoinCommandLine.
    if (info->lpParameters && *info->lpParameters) commandLine += std::string(" ") + info->lpParameters;
    const HANDLE process = Start(commandLine, info->lpDirectory);
    if (!process) return FALSE;
    // With the flag the handle passes to the caller, who must close it.
    if (info->fMask & SEE_MASK_NOCLOSEPROCESS) {
        info->hProcess = process;
    } else {
        CloseHandle(process);
    }
    return TRUE;
}

INT_PTR ShellExecute(HWND owner, const char* verb, const char* file, const char* parameters,
                     const char* directory, int show) {
    constexpr INT_PTR WORKED = 33;
    SHELLEXECUTEINFO info;
    info.hwnd = owner;
    info.lpVerb = verb;
    info.lpFile = file;
    info.lpParameters = parameters;
    info.lpDirectory = directory;
    info.nShow = show;
    // Error numbers are capped at 32 so that none looks like success: error 2 is returned as 2,
    // error 1400 as 32.
    return ShellExecuteEx(&info) ? WORKED : std::min<INT_PTR>(GetLastError(), WORKED - 1);
}

HRESULT SHGetFolderPath(HWND, int folder, HANDLE, DWORD, char* path) {
    constexpr HRESULT INVALID_ARGUMENT = static_cast<HRESULT>(0x80070057);
    // Callers may add flags such as CSIDL_FLAG_CREATE in the higher bits; the mask drops them, so
    // 0x8005 is looked up as 0x05.
    const std::string found = FolderPath(folder & 0xFF);
    // A length below MAX_PATH leaves room for the final zero that strcpy writes into the caller's
    // buffer.
    if (found.empty() || found.size() >= MAX_PATH) return INVALID_ARGUMENT;
    // The backslash at the end makes the last part count as a folder too; without it that part
    // would be taken for a file name and not created.
    MakeSureDirectoryPathExists((found + "\\").c_str());
    std::strcpy(path, found.c_str());
    return 0;
}

// The list has lines like XDG_DOCUMENTS_DIR="$HOME/Dokumente".
std::string UsersFolder(const std::string& kind, const std::string& usual) {
    // Without a list, or without a line for this kind, the usual name below the home folder stays.
    // The loop doesn't stop at a match, so the last matching line wins. For DOCUMENTS and the home
    // folder /home/user, the line above gives /home/user/Dokumente.
    const std::string home = HomeFolder(), start = "XDG_" + kind + "_DIR=\"";
    std::string folder = home + "/" + usual;
    std::ifstream list(home + "/.config/user-dirs.dirs");
    for (std::string line; std::getline(list, line);) {
        if (!line.starts_with(start) || !line.ends_with('"')) continue;
        folder = line.substr(start.size(), line.size() - start.size() - 1);
        if (folder.starts_with("$HOME")) folder.replace(0, 5, home);
    }
    return folder;
}
