/*
 * Translates between paths with drive letters and the file tree of this machine, and answers the
 * path calls built on that. LinuxPath picks a base folder from the form of a path and lets Resolve
 * walk the parts below it; SystemPath goes the opposite way. Both rest on one Root, made when it
 * is first asked for, so a later change of SCANNING_ROOT doesn't move it. Calls that fill a buffer
 * build the whole text first and leave the copying and the length to CopyResult.
 */
#include "platform/system/paths.h"

#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <sstream>
#include <stdexcept>
#include <vector>

#include "platform/system/errors.h"
#include "platform/system/ini_file.h"
#include "platform/system/lasting.h"
#include "platform/system/loaded_module.h"
#include "platform/system/security.h"
#include "platform/system/text.h"

namespace fs = std::filesystem;

namespace {

// LinuxPath compares this with a drive letter that it has made lower case, so it must stay lower
// case itself.
constexpr std::string_view outsideDrive = "z";  // this machine's own file tree
constexpr char nowhere[] = "/nonexistent";      // as this machine calls the home of users without one

bool IsSlash(char character) {
    return character == '\\' || character == '/';
}

bool HasDrive(std::string_view path) {
    return path.size() >= 2 && path[1] == ':' && std::isalpha(static_cast<unsigned char>(path[0]));
}

// lstat doesn't follow links, so a link whose target is gone still counts as there.
bool Exists(const std::string& path) {
    struct stat status;
    return lstat(path.c_str(), &status) == 0;
}

// Climbs to the nearest folder that exists and makes the missing ones on the way back, each with
// mode 0700. Folders that were there keep their mode, and a failed mkdir goes unreported.
void MakePrivateFolders(const fs::path& path) {
    if (path.empty() || Exists(path)) return;
    MakePrivateFolders(path.parent_path());
    mkdir(path.c_str(), 0700);
}

// Containers and network disks show so what belongs to nobody whom they know. Every computer lists it as an account.
constexpr uid_t ofUnknown = 65534;

// Links are followed, so the owner of the target counts. What can't be examined, or has an owner
// without an account here, isn't taken for another user's.
bool IsOfAnotherUser(const fs::path& path) {
    struct stat file {};
    if (stat(path.c_str(), &file) != 0 || file.st_uid == geteuid() || file.st_uid == ofUnknown) return false;
    return getpwuid(file.st_uid) != nullptr;
}

// Where these are another user's, root would obey what lies there, and leave files that their owner can't change.
bool IsForRoot(const fs::path& folder) {
    constexpr const char* names[] = {"", "c", "registry.txt"};
    return std::ranges::none_of(names, [&](const char* name) { return IsOfAnotherUser(folder / name); });
}

// Anywhere else he would change the whole computer, where a trial was meant.
[[noreturn]] void RefuseToWorkIn(const char* folder) {
    std::fprintf(
        stderr,
        "SCANNING_ROOT names %s, where another user's files lie. Root doesn't work there: start this as that "
        "user, or name another folder.\n",
        folder);
    std::_Exit(EXIT_FAILURE);  // others may be waiting for the root folder
}

struct Root {
    std::string path;
    bool isNamed;  // by SCANNING_ROOT

    Root() {
        const char* const named = std::getenv("SCANNING_ROOT");
        isNamed = named && *named;
        // Comes before any folder is made, so that a refused place stays untouched.
        if (isNamed && geteuid() == 0 && !IsForRoot(named)) RefuseToWorkIn(named);
        const std::string home = HomeFolder();
        // With an empty home this path would be relative, and the root would land in whatever
        // folder the program was started from.
        const fs::path usual = fs::path(home.empty() ? nowhere : home) / ".local/share/scanning";
        const fs::path wanted = fs::absolute(isNamed ? fs::path(named) : usual);
        for (const char* folder : {"c/Windows/System32", "c/Temp"}) MakePrivateFolders(wanted / folder);
        std::error_code error;
        // canonical needs a path that exists, hence the folders first. Links are resolved because
        // IsBelowRoot compares plain text with the current folder, which the system reports
        // without links.
        path = fs::canonical(wanted, error).string();
        if (error) path = wanted.lexically_normal().string();  // the application goes on, and nothing is kept
    }
};

// Parts without "." and empty ones; ".." takes one back and stops at the top.
std::vector<std::string_view> SplitPath(std::string_view path) {
    // The parts are views into the caller's text and last no longer than that. "a\.\b/../c" gives
    // "a" and "c".
    std::vector<std::string_view> parts;
    while (!path.empty()) {
        const auto end = std::ranges::find_if(path, IsSlash);
        const std::string_view part(path.begin(), end);
        // Takes the slash away with its part. The last part may have none behind it, hence the
        // limit.
        path.remove_prefix(std::min(path.size(), part.size() + 1));
        if (part == "..") {
            if (!parts.empty()) parts.pop_back();
        } else if (!part.empty() && part != ".") {
            parts.push_back(part);
        }
    }
    return parts;
}

// The folder's entry of this name in any letter case; of several, the first by name. Empty when there is
// none.
std::string FindEntry(const std::string& folder, std::string_view name) {
    std::string found;
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        const std::string candidate = entry->path().filename().string();
        // Folders are listed in no fixed order; taking the smallest name gives the same answer
        // each time. Of "a.TXT" and "A.txt" that is "A.txt".
        if (EqualNoCase(candidate, name) && (found.empty() || candidate < found)) found = candidate;
    }
    return found;
}

// Tries the path as written first, which spares listing folders. Otherwise each part that isn't
// found is looked up in any letter case; from the first part without an entry on, all stay as
// written, so that new files can be made. With a folder "Temp", "\temp\New.txt" on drive C becomes
// ROOT/c/Temp/New.txt.
std::string Resolve(const std::string& base, std::string_view path) {
    const auto parts = SplitPath(path);
    std::string asWritten = base;
    for (const std::string_view part : parts) asWritten.append("/").append(part);
    if (parts.empty()) return base.empty() ? "/" : base;
    if (Exists(asWritten)) return asWritten;

    std::string resolved = base;
    bool exists = true;
    for (const std::string_view part : parts) {
        std::string next = resolved + "/" + std::string(part);
        if (exists && !Exists(next)) {
            const std::string entry = FindEntry(resolved.empty() ? "/" : resolved, part);
            exists = !entry.empty();
            if (exists) next = resolved + "/" + entry;
        }
        resolved = std::move(next);
    }
    return resolved;
}

std::string CurrentFolder() {
    std::error_code error;
    return fs::current_path(error).string();
}

// From `start` on when it isn't whole; without "." and "..", nor a slash at its end.
std::string WholePath(const std::string& path, const std::string& start) {
    if (path.empty()) return "";
    // Joining drops `start` when the path is whole. "/a/b/" has no file name after its last slash
    // and is cut to "/a/b", while "/" has to stay.
    const fs::path whole = (fs::path(start) / path).lexically_normal();
    return whole.has_filename() || !whole.has_relative_path() ? whole.string() : whole.parent_path().string();
}

DWORD CopyExisting(const char* path, char* buffer, DWORD size) {
    if (!path || !Exists(LinuxPath(path))) return Fail(ERROR_FILE_NOT_FOUND);
    return CopyResult(path, buffer, size);
}

}  // namespace

// Root may have come with somebody else's HOME, as with "sudo -E", or with one that all share, such as /tmp. What lies there
// isn't root's to trust, and what he leaves there its owner couldn't change any more.
static bool IsOwnHome(const char* home) {
    if (geteuid() != 0) return true;
    std::error_code none;
    fs::path place = fs::absolute(home, none);
    // A home that isn't there yet is judged by its nearest existing parent: "/tmp/x/y" without "x"
    // by "/tmp". A dangling link counts as existing and ends the climb.
    while (place.has_relative_path() && !fs::exists(fs::symlink_status(place, none)))
        place = place.parent_path();  // that decides who makes it
    return NobodyElseCanWrite(place);
}

std::string HomeFolder() {
    const char* const home = std::getenv("HOME");
    if (home && *home && IsOwnHome(home)) return home;
    const passwd* const user = getpwuid(geteuid());
    return user && user->pw_dir ? user->pw_dir : "";
}

bool IsBelowRoot(std::string_view path) {
    const std::string root = RootFolder();
    // The next character decides between a folder in the root and one whose name merely begins
    // alike: with the root "/r", "/r/c" is below it and "/rest" isn't.
    return path.starts_with(root) && (path.size() == root.size() || path[root.size()] == '/');
}

// Nothing that Root's constructor calls may come back here: entering the initialisation of a
// static again while it runs is undefined.
static const Root& TheRoot() {
    static Lasting<Root> root;
    return *root;
}
std::string RootFolder() {
    return TheRoot().path;
}
bool HasOwnRoot() {
    return TheRoot().isNamed;
}

constexpr std::string_view exact = "\\\\?\\";

std::string ExactPath(const std::string& linuxPath) {
    return std::string(exact) + linuxPath;
}

std::string LinuxPath(std::string_view path) {
    if (path.empty()) return "";  // names nothing, not the current folder
    // Must come before the test for two backslashes, which this prefix would pass too. "\\?\C:\x"
    // goes on below as "C:\x"; a rest that begins with a slash is taken literally.
    if (path.starts_with(exact)) {
        path.remove_prefix(exact.size());
        if (path.starts_with('/')) return std::string(path);
    }
    if (HasDrive(path)) {
        const std::string drive = ToLower(path.substr(0, 1));
        // Drives have no current folder of their own, so "C:x" means the same as "C:\x".
        return Resolve(drive == outsideDrive ? "" : RootFolder() + "/" + drive, path.substr(2));
    }
    if (path.size() > 2 && path.starts_with("\\\\")) return Resolve(RootFolder() + "/unc", path.substr(2));
    if (path.starts_with('\\')) return Resolve(RootFolder() + "/c", path);

    const bool isWhole = path.starts_with('/');
    // Plain paths outside the root go back untouched, relative ones still relative. Inside the
    // root they take the longer way, where letter case doesn't matter.
    if (path.find('\\') == path.npos && !IsBelowRoot(isWhole ? path : CurrentFolder()))
        return std::string(path);
    if (isWhole) return Resolve("", path);
    // Calls itself once at most, since SystemPath puts a drive or a backslash in front. In
    // ROOT/c/Temp, "..\a.ini" turns into "C:\Temp\..\a.ini" and so into ROOT/c/a.ini.
    return LinuxPath(SystemPath(CurrentFolder()) + "\\" + std::string(path));
}

std::string SystemPath(std::string_view linuxPath) {
    std::string path(linuxPath);
    std::string start = linuxPath.empty() || linuxPath.starts_with('/') ? "Z:" : "";
    if (IsBelowRoot(linuxPath)) {
        // For the root itself there is no slash to skip; without the limit substr would throw.
        const std::string_view rest = linuxPath.substr(std::min(linuxPath.size(), RootFolder().size() + 1));
        const std::string_view top = rest.substr(0, rest.find('/'));
        const bool isDrive = top.size() == 1 && std::isalpha(static_cast<unsigned char>(top[0]));
        if (isDrive) start = ToUpper(top) + ':';
        // The rest keeps its leading slash, which becomes the second backslash: "unc/server/share"
        // ends up as "\\server\share".
        if (top == "unc") start = "\\";
        if (isDrive || top == "unc") path = rest.substr(top.size());
    }
    std::ranges::replace(path, '/', '\\');
    if (start != "\\" && path.empty()) path = "\\";
    return start + path;
}

std::string ShownPath(std::string_view path) {
    return WholePath(LinuxPath(path), CurrentFolder());
}

std::string TypedPath(std::string_view text, std::string_view folder) {
    const std::string_view name = TrimBlanks(text);
    const std::string start = folder.empty() ? CurrentFolder() : std::string(folder);
    if (name == "~" || name.starts_with("~/"))
        if (const std::string home = HomeFolder(); !home.empty())
            return WholePath(home + std::string(name.substr(1)), start);
    // An empty name counts as whole, so that it stays empty instead of naming the start folder.
    // Others are joined to that folder before the translation, which then finds them there in any
    // letter case.
    const bool isWhole = name.empty() || IsSlash(name.front()) || HasDrive(name);
    return WholePath(LinuxPath(isWhole ? std::string(name) : start + "/" + std::string(name)), start);
}

static std::size_t NameStart(std::string_view path) {
    return path.find_last_of("\\/:") + 1;  // 0 without one
}
std::string FolderOf(std::string_view path) {
    return std::string(path.substr(0, NameStart(path)));
}
std::string FileNameOf(std::string_view path) {
    return std::string(path.substr(NameStart(path)));
}

std::string DeviceName(std::string_view path) {
    return std::string(path.starts_with("\\\\.\\") ? path.substr(4) : "");
}

std::string WindowsFolder() {
    return "C:\\Windows";
}

std::string SystemFolder() {
    return "C:\\Windows\\System32";
}

std::string TempFolder() {
    return "C:\\Temp";
}

DWORD CopyResult(std::string_view text, char* buffer, DWORD size) {
    // The closing zero needs room as well: "C:\Temp\" has 8 characters, so a size of 8 gives back
    // 9 and writes nothing. A result below `size` therefore means that the text was copied.
    if (!buffer || text.size() >= size) return static_cast<DWORD>(text.size() + 1);
    std::memcpy(buffer, text.data(), text.size());
    buffer[text.size()] = '\0';
    return static_cast<DWORD>(text.size());
}

DWORD GetTempPath(DWORD size, char* buffer) {
    return CopyResult(TempFolder() + "\\", buffer, size);
}

DWORD GetCurrentDirectory(DWORD size, char* buffer) {
    return CopyResult(SystemPath(CurrentFolder()), buffer, size);
}

BOOL SetCurrentDirectory(const char* path) {
    if (!path) return Fail(ERROR_INVALID_PARAMETER);
    return chdir(LinuxPath(path).c_str()) == 0 ? TRUE : FailWithErrno(errno);
}

DWORD GetFullPathName(const char* path, DWORD size, char* buffer, char** name) {
    if (!path || !*path) return Fail(ERROR_INVALID_NAME);
    const std::string linuxPath = LinuxPath(path);
    const std::string whole =
        SystemPath(linuxPath.starts_with('/') ? linuxPath : CurrentFolder() + "/" + linuxPath);
    const DWORD length = CopyResult(whole, buffer, size);
    // The buffer holds the same text as `whole`, so offsets agree: in "C:\Temp\a.txt" the name
    // starts at 8. When the text didn't fit there is nothing to point to.
    if (name && length < size) *name = buffer + whole.rfind('\\') + 1;
    return length;
}

DWORD GetLongPathName(const char* path, char* buffer, DWORD size) {
    return CopyExisting(path, buffer, size);
}

DWORD GetShortPathName(const char* path, char* buffer, DWORD size) {
    return CopyExisting(path, buffer, size);
}

// Empty entries are dropped, because FindInFolders takes an empty folder to mean the name just as
// it is, which would bring in the current folder.
static void AddFolders(std::vector<std::string>& folders, const char* list, char divider) {
    std::istringstream stream(list);
    for (std::string folder; std::getline(stream, folder, divider);)
        if (!folder.empty()) folders.push_back(folder);
}

std::vector<std::string> ProgramFolders() {
    std::vector<std::string> folders = ModuleFolders();
    folders.insert(folders.end(), {SystemFolder(), WindowsFolder()});
    if (const char* programs = std::getenv("PATH")) AddFolders(folders, programs, ':');
    return folders;
}

std::string FindInFolders(const std::vector<std::string>& folders, const std::string& name) {
    for (const std::string& folder : folders) {
        // The backslash sends even folders from PATH through Resolve, so names are found there in
        // any letter case.
        const std::string file = LinuxPath(folder.empty() ? name : folder + "\\" + name);
        std::error_code unreachable;
        if (fs::is_regular_file(file, unreachable))
            return file.starts_with('/') ? file : CurrentFolder() + "/" + file;
    }
    return "";
}

DWORD SearchPath(const char* path, const char* name, const char* extension, DWORD size, char* buffer,
                 char** found) {
    if (!name || !*name) return Fail(ERROR_INVALID_PARAMETER);
    std::string file = name;
    const std::size_t start = NameStart(file);
    // Looks for a dot in the name alone: "C:\a.b\prog" still gets its extension.
    if (extension && file.find('.', start) == file.npos) file += extension;

    std::vector<std::string> folders;
    if (start > 0) {
        // A name that brings its folder isn't searched for; the empty entry leaves it as it is.
        folders.emplace_back("");
    } else if (path) {
        AddFolders(folders, path, ';');
    } else {
        folders = ProgramFolders();
        if (geteuid() != 0 || NobodyElseCanWrite(CurrentFolder())) folders.push_back(CurrentFolder());
    }
    const std::string place = FindInFolders(folders, file);
    if (place.empty()) return Fail(ERROR_FILE_NOT_FOUND);
    return GetFullPathName(place.c_str(), size, buffer, found);
}
