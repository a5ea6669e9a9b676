/*
 * Works on paths as text, looks up what exists, and changes files and folders, while scripts'
 * backslash paths are turned into Linux ones where the system needs them. ListFolder is the common
 * base: sizes, walks and deletions all start from its entries. The walks don't enter links to
 * folders, so a deletion stays within the tree it was given. Several changes go through a HeldPath
 * and then use its Place() instead of the path given. Functions that add a file name to a folder
 * rely on the folder's closing backslash, which AddBackslash supplies.
 */
#include "installer/script/files.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>

#include "installer/script/machine.h"
#include "installer/script/texts.h"
#include "platform/system/errors.h"
#include "platform/system/held_path.h"
#include "platform/system/security.h"
#include "platform/system/shell.h"

namespace installer {

// --- Texts of paths ---

std::string AddBackslash(std::string_view path) {
    std::string closed(path);
    if (!closed.empty() && !closed.ends_with('\\') && !closed.ends_with('/')) closed += '\\';
    return closed;
}

std::string RemoveBackslash(std::string_view path) {
    // A lone "/" stays, since without it nothing would be left of the root folder. Only one
    // separator goes: "C:\" becomes "C:".
    if (path.ends_with('\\') || (path.ends_with('/') && path.size() > 1)) path.remove_suffix(1);
    return std::string(path);
}

std::string FileNameWithoutExt(std::string_view path) {
    const std::string name = FileNameOf(path);
    // Only the last extension goes: "a.tar.gz" gives "a.tar". Without a dot rfind gives npos, and
    // substr then takes the whole name.
    return name.substr(0, name.rfind('.'));
}
std::string FileExtNoDot(std::string_view path) {
    const std::string name = FileNameOf(path);
    const std::size_t dot = name.rfind('.');
    return dot == std::string::npos ? "" : name.substr(dot + 1);
}

bool IsWholePath(std::string_view path) {
    return path.find_first_of("\\/") == 0 || path.find(':') == 1;
}

std::string FolderNamed(const std::string& typed) {
    // A path that starts with "/" is whole but in Linux form, so it goes through the conversion
    // like a relative one; "C:\x" only gets its backslash.
    const bool isSystemPath = typed.empty() || (IsWholePath(typed) && !typed.starts_with('/'));
    return AddBackslash(isSystemPath ? typed : SystemPath(TypedPath(typed)));
}

std::string PathForPrograms(std::string_view path) {
    const std::string place = LinuxPath(path);
    // Puts the closing slash back when the conversion has dropped it, so that a folder still reads
    // as one.
    return path.ends_with('\\') && !place.ends_with('/') ? place + "/" : place;
}

std::string WordForPrograms(const std::string& word) {
    // find gives npos without "=", and adding 1 wraps it to 0, so the whole word counts as the
    // path. In "--in=C:\x" the start is 5 and "C:\x" gets converted.
    const std::size_t start = word.find('=') + 1;  // 0 without one
    const std::string path = word.substr(start);
    // A semicolon or line break hints at several paths or other text, and such a word is left as
    // it is.
    const bool isPath = path.find(":\\") == 1 && path.find_first_of(";\r\n") == path.npos;
    return isPath ? word.substr(0, start) + PathForPrograms(path) : word;
}

bool IsLegalFileName(std::string_view path) {
    const std::size_t last = path.find_last_of("\\:");
    if (last != std::string_view::npos) path.remove_prefix(last + 1);
    // "C:\a\b?" is judged by "b?" and fails. A "/" isn't cut off above, so "a/b" fails as well,
    // while an empty last part passes.
    return path.find_first_of("/:*?\"<>|") == std::string_view::npos;
}

bool IsPlainName(std::string_view text) {
    // The backslash needs its own test, because IsLegalFileName looks only behind the last one and
    // would accept "a\b".
    return !text.empty() && text != "." && text != ".." && text.find('\\') == text.npos &&
           IsLegalFileName(text);
}

// --- What is there ---

struct FolderEntry {
    std::string name;
    bool isFolder;
    bool isLink;
    std::int64_t size;
};

static std::vector<FolderEntry> ListFolder(const std::string& mask) {
    std::vector<FolderEntry> entries;
    WIN32_FIND_DATA found;
    const HANDLE search = FindFirstFile(mask.c_str(), &found);
    if (search == INVALID_HANDLE_VALUE) return entries;
    do {
        const std::string name = found.cFileName;
        // Without this the recursive walks would enter the same folder, or the one above it,
        // without end.
        if (name == "." || name == "..") continue;
        // The high half is widened before the shift, which would overflow in 32 bits: high 1 and
        // low 5 make 4294967301.
        entries.push_back({name, (found.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY) != 0,
                           (found.dwFileAttributes & FILE_ATTRIBUTE_REPARSE_POINT) != 0,
                           static_cast<std::int64_t>(found.nFileSizeHigh) << 32 | found.nFileSizeLow});
    } while (FindNextFile(search, &found));
    FindClose(search);
    return entries;
}

std::int64_t GetFileSize64(const std::string& path) {
    // The path serves as its own mask, so the size comes from the folder's listing and the file
    // needn't be opened.
    const std::vector<FolderEntry> found = ListFolder(path);
    return found.empty() ? 0 : found.front().size;
}

// The path itself or the next one around it for which `isFound` holds.
static std::string Nearest(std::string path, bool (*isFound)(const std::string& path)) {
    path = RemoveBackslash(path);
    while (!path.empty() && !isFound(path)) {
        const std::string parent = RemoveBackslash(FolderOf(path));
        // At the top a path is its own parent, and the loop would never end. What is returned then
        // may not fulfil `isFound`.
        if (parent == path) break;
        path = parent;
    }
    // RemoveBackslash has made "C:\" into "C:", which on Windows means the drive's current folder,
    // so the backslash comes back.
    return path.size() == 2 && path[1] == ':' ? path + "\\" : path;
}

std::string NearestFolder(const std::string& path) {
    return Nearest(path, FolderExists);
}

std::string NearestThere(const std::string& path) {
    return Nearest(path, [](const std::string& each) { return FileExists(each) || FolderExists(each); });
}

bool IsSafeForPrograms(const std::string& path) {
    // For a path that isn't there yet, the nearest existing place around it is judged. An ordinary
    // account passes without a check.
    return !IsAdministrator() || NobodyElseCanWrite(LinuxPath(NearestThere(path)));
}

bool SharesFolder(const std::string& path) {
    struct stat folder {};
    if (IsAdministrator() || stat(LinuxPath(NearestThere(path)).c_str(), &folder) != 0) return false;
    // In a folder with the sticky bit, others can't remove or rename what isn't theirs. So a new
    // "/tmp/x" isn't shared by way of /tmp, while "/tmp" itself, being there and writable for
    // everyone, is.
    const bool isGuarded = folder.st_mode & S_ISVTX && !FolderExists(path);
    // The second half also counts a folder that belongs to neither root nor this user, whatever
    // its mode.
    return (folder.st_mode & S_IWOTH && !isGuarded) || (folder.st_uid != 0 && folder.st_uid != geteuid());
}

std::string LinkOfOthers(const std::string& path) {
    const std::string link = HeldPath(LinuxPath(path)).ForeignLink();
    return link.empty() ? "" : SystemPath(link);
}

std::string FileBehind(const std::string& path) {
    const std::string place = LinuxPath(path);
    std::error_code error;
    const std::filesystem::path file = std::filesystem::canonical(place, error);
    // canonical fails for a file that isn't there, and the path then comes back unchanged, as it
    // does when root may not follow.
    const bool isFollowed = !error && (!IsAdministrator() || NobodyElseCanWrite(place));
    return isFollowed ? SystemPath(file.string()) : path;
}

std::int64_t DiskFreeSpaceOfPath(const std::string& path) {
    const std::string folder = NearestFolder(path);
    ULARGE_INTEGER free{};
    // Asks for the nearest folder that exists, since the path itself may still have to be made.
    if (folder.empty() || !GetDiskFreeSpaceEx(folder.c_str(), &free, nullptr, nullptr)) return -1;
    return static_cast<std::int64_t>(free.QuadPart);
}

// False when the step ended the walk.
static bool Walk(const std::string& folder, const std::string& mask, bool recurse, bool folders,
                 const WalkStep& step, Texts& found) {
    const auto add = [&](const std::string& path) {
        if (step && !step(path)) return false;
        found.push_back(path);
        return true;
    };
    if (recurse || folders) {
        // Lists everything, not just what fits the mask, because fitting files may lie in folders
        // whose names don't fit.
        for (const FolderEntry& entry : ListFolder(folder + "*.*")) {
            if (!entry.isFolder) continue;
            const std::string path = folder + entry.name;
            const bool enters = recurse && !entry.isLink;
            // A refusal deep down is passed up through every level, so the whole walk ends at
            // once.
            if (enters && !Walk(path + "\\", mask, recurse, folders, step, found)) return false;
            // The step is asked about each folder even when folders aren't collected; only `add`
            // puts the path into the result.
            if (folders ? !add(path) : step && !step(path)) return false;
        }
    }
    // ListSubfolders gets here with a mask that ends in a backslash, so there is no file name to
    // look for.
    if (mask.empty()) return true;
    for (const FolderEntry& entry : ListFolder(folder + mask)) {
        if (!entry.isFolder && !add(folder + entry.name)) return false;
    }
    return true;
}

Texts FindAllFiles(const std::string& mask, bool recurse, bool folders, const WalkStep& step) {
    Texts found;
    Walk(FolderOf(mask), FileNameOf(mask), recurse, folders, step, found);
    return found;
}

Texts ListSubfolders(const std::string& folder, bool recurse) {
    return FindAllFiles(AddBackslash(folder), recurse, true);
}

bool MeansWholeDrive(std::string_view pattern) {
    const std::string folder = FolderOf(pattern);
    const bool hasDrive = folder.find(':') == 1;
    // "C:\\*.*" is left when the variable in the middle is empty: nothing but separators after the
    // drive, and a wildcard, so true. "C:\app\*.*" has a folder name, and "C:\x.txt" means one
    // file; both give false.
    return folder.find_first_not_of("\\/", hasDrive ? 2 : 0) == folder.npos &&
           (!hasDrive || FileNameOf(pattern).find_first_of("*?") != std::string::npos);
}

// --- Changes ---

// One by one, each in the folder around it that is held.
static bool MakeFolders(const std::filesystem::path& folder, OthersUse others) {
    const bool isThere = FolderExists(folder);
    // Parents come first; the recursion ends at a folder that exists or at a path without a
    // parent.
    if (!isThere && folder.has_parent_path() && !MakeFolders(folder.parent_path(), others)) return false;
    const HeldPath held(folder);
    // MakeSureDirectoryPathExists makes folders only up to the last separator, hence the added
    // "/".
    if (!MakeSureDirectoryPathExists((held.Place() + "/").c_str())) return false;
    // A folder that was there before keeps its mode. O_NOFOLLOW keeps the change from reaching
    // through a link in the folder's place.
    if (!isThere)
        SetOthersUse(Descriptor(open(held.Place().c_str(), O_RDONLY | O_NOFOLLOW | O_CLOEXEC)), others);
    return true;
}

bool ForceFolder(const std::string& folder, OthersUse others) {
    return folder.empty() ? Fail(ERROR_PATH_NOT_FOUND) : MakeFolders(LinuxPath(folder), others);
}

void SetOthersUse(int file, OthersUse others) {
    struct stat status;
    if (fstat(file, &status) != 0) return;
    const mode_t own = others.canRead ? status.st_mode & 0500 : 0;
    // Copies the owner's read and start bits to group and others, never the write bit: 0600
    // becomes 0644 and 0700 becomes 0755 with `canRead`. With `cantWrite` the mask takes write
    // from both, so 0777 becomes 0755.
    fchmod(file, (status.st_mode & (others.cantWrite ? 07755 : 07777)) | own >> 3 | own >> 6);
}

static void MakeWritable(const std::string& file) {
    SetFileAttributes(file.c_str(), FILE_ATTRIBUTE_NORMAL);
}

void DeleteFolderContents(const std::string& folder, bool recurse) {
    const std::string start = AddBackslash(folder);
    // An empty folder would leave the bare mask "*.*", which means the current folder.
    if (start.empty()) return;
    for (const FolderEntry& entry : ListFolder(start + "*.*")) {
        const std::string path = start + entry.name;
        if (!entry.isFolder) {
            MakeWritable(path);
            DeleteFile(path.c_str());
        } else if (recurse) {
            // Of a link only the link itself is removed; what it leads to stays.
            if (!entry.isLink) DeleteFolderContents(path, true);
            RemoveDirectory(path.c_str());
        }
    }
}

bool RemoveFolderTree(const std::string& folder) {
    if (!FolderExists(folder)) return true;
    DeleteFolderContents(folder, true);
    // Deleting the contents reports nothing, but anything left makes this call fail, so its result
    // speaks for the whole tree.
    return RemoveDirectory(RemoveBackslash(folder).c_str());
}

// Whether something has gone.
static bool DeleteFitting(const std::string& folder, const std::string& mask, const WalkStep& step,
                          Texts& left) {
    bool hasGone = false;
    const HeldPath held(LinuxPath(folder));
    const std::string place = held.Place() + "/";
    // Listed before going into subfolders, and with folders among the entries: one whose own name
    // fits may go even if nothing was deleted in it.
    const std::vector<FolderEntry> fitting = ListFolder(place + mask);
    for (const FolderEntry& entry : ListFolder(place + "*.*")) {
        if (!entry.isFolder) continue;
        // The step and the list of leftovers get the path as the caller knows it, while the
        // deletions use the held place.
        const std::string path = folder + entry.name;
        step(path);
        const bool isEmptied = !entry.isLink && DeleteFitting(path + "\\", mask, step, left);
        const bool mayGo =
            isEmptied || std::ranges::find(fitting, entry.name, &FolderEntry::name) != fitting.end();
        // RemoveDirectory refuses a folder that still holds something, so `mayGo` needn't prove it
        // empty. One that was empty before and doesn't fit the mask stays.
        if (mayGo && RemoveDirectory((place + entry.name).c_str())) hasGone = true;
    }
    for (const FolderEntry& entry : fitting) {
        if (entry.isFolder) continue;
        const std::string path = folder + entry.name;
        step(path);
        MakeWritable(HeldPath(LinuxPath(path)).Place());
        if (DeleteFile((place + entry.name).c_str())) {
            hasGone = true;
        } else {
            left.push_back(path);
        }
    }
    return hasGone;
}

Texts DeleteAllFiles(const std::string& mask, const WalkStep& step) {
    Texts left;
    // The step must hold a function: unlike Walk, DeleteFitting calls it without testing, and an
    // empty std::function throws.
    DeleteFitting(FolderOf(mask), FileNameOf(mask), step, left);
    return left;
}

void DeleteFileOnReboot(const std::string& path) {
    MoveFileEx(path.c_str(), nullptr, MOVEFILE_DELAY_UNTIL_REBOOT);
}

bool ReplaceFile(const std::string& source, const std::string& target, const std::function<bool()>& goesOn) {
    // Cleared before the copy because a read-only target would refuse it, and again afterwards
    // because a copy takes over the source's attributes.
    if (FileExists(target)) MakeWritable(target);
    if (!CopyFileWhile(goesOn, source.c_str(), target.c_str(), FALSE)) return false;
    MakeWritable(target);
    return true;
}

bool CopyFileIfChanged(const std::string& source, const std::string& target,
                       const std::function<bool()>& goesOn) {
    if (!ForceFolder(FolderOf(target))) return false;
    const HeldPath held(LinuxPath(target), HeldPath::ItsName);
    // Size alone decides: a target of 1000 bytes stays when the source has 1000, whatever they
    // contain.
    if (FileExists(held.Place()) && GetFileSize64(source) == GetFileSize64(held.Place())) return true;
    return ReplaceFile(source, held.Place(), goesOn);
}

bool CopyFolderTree(const std::string& source, const std::string& target, bool move) {
    const std::string from = AddBackslash(source);
    for (const std::string& file : FindAllFiles(from + "*.*", true, false)) {
        // Cuts the source's prefix off: from "C:\a\" the file "C:\a\b\c.txt" lands in the target
        // as "b\c.txt". Folders are made only for files, so empty ones aren't copied.
        const std::string copy = AddBackslash(target) + file.substr(from.size());
        if (!ForceFolder(FolderOf(copy))) return false;
        if (!move) {
            if (!ReplaceFile(file, copy)) return false;
            continue;
        }
        MakeWritable(copy);
        // MoveFile doesn't replace an existing file, so the old one has to go first.
        DeleteFile(copy.c_str());
        if (!MoveFile(file.c_str(), copy.c_str())) return false;
    }
    // Reached only when each file found has moved, as a failure returns earlier; it clears away
    // the folders left behind.
    if (move) RemoveFolderTree(source);
    return true;
}

// --- The user's folders ---

std::string GetShellFolderPath(int folder) {
    char path[MAX_PATH] = {};
    if (SHGetFolderPath(0, folder, 0, 0, path) != 0) return "";
    return AddBackslash(path);
}

std::string GetAppDataFolder(bool allUsers) {
    if (allUsers) return GetShellFolderPath(CSIDL_COMMON_APPDATA);
    const std::string local = GetShellFolderPath(CSIDL_LOCAL_APPDATA);
    // Falls back to the roaming folder when there is no local one.
    return local.empty() ? GetShellFolderPath(CSIDL_APPDATA) : local;
}

std::string GetDefaultInstallRoot() {
    if (HasOwnRoot()) return GetShellFolderPath(CSIDL_PROGRAM_FILES);
    return SystemPath(IsAdministrator() ? "/opt" : HomeFolder() + "/.local/opt") + "\\";
}

std::string GetMenuFolder(bool allUsers) {
    const bool isShared = allUsers && !HasOwnRoot();
    // Linux desktops look for menu entries in "applications" below the shared and the user's own
    // data folder.
    return SystemPath((isShared ? "/usr/local/share" : HomeFolder() + "/.local/share") + "/applications") +
           "\\";
}

std::string GetDesktopFolder() {
    return AddBackslash(SystemPath(UsersFolder("DESKTOP", "Desktop")));
}

}  // namespace installer
