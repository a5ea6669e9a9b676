// Folders and whole files: making, moving, deleting, attributes and free space.
#include <fcntl.h>
#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <mutex>
#include <vector>

#include "platform/system/errors.h"
#include "platform/system/files.h"
#include "platform/system/open_file.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"

namespace {

// For C library calls that give 0 on success. It reads errno, so nothing may come between the call
// and this.
BOOL Answer(int result) {
    return result == 0 ? TRUE : FailWithErrno(errno);
}

// lstat looks at the link itself, so a link whose target is missing counts too. A missing path is
// no link.
bool IsLink(const std::string& path) {
    struct stat status = {};
    return lstat(path.c_str(), &status) == 0 && S_ISLNK(status.st_mode);
}

// What waits for the program's end.
class DelayedMoves {
  public:
    // Runs when the static object in Delay is destroyed at a normal exit. Entries are handled in
    // the order they were added, so files queued before their folder leave it empty for
    // RemoveDirectory. The flags lack MOVEFILE_DELAY_UNTIL_REBOOT, otherwise the moves would only
    // be queued again.
    ~DelayedMoves() {
        for (const auto& [source, target] : moves_) {
            if (!target.empty())
                MoveFileEx(source.c_str(), target.c_str(), MOVEFILE_REPLACE_EXISTING | MOVEFILE_COPY_ALLOWED);
            else if (!DeleteFile(source.c_str()))
                RemoveDirectory(source.c_str());
        }
    }
    void Add(const char* source, const char* target) {
        const std::lock_guard guard(lock_);
        // An empty target stands for deletion.
        moves_.emplace_back(source, target ? target : "");
    }

  private:
    std::mutex lock_;
    std::vector<std::pair<std::string, std::string>> moves_;
};

// TRUE means only that the move is noted; whether it works shows at the end, when nobody is told.
BOOL Delay(const char* source, const char* target) {
    static DelayedMoves moves;
    moves.Add(source, target);
    return TRUE;
}

}  // namespace

BOOL MoveFile(const char* source, const char* target) {
    return MoveFileEx(source, target, MOVEFILE_COPY_ALLOWED);
}

// Tries a rename first, which keeps the file itself, and falls back to copying and deleting when
// the target is on another file system and the flags permit it.
BOOL MoveFileEx(const char* source, const char* target, DWORD flags) {
    if (!source) return Fail(ERROR_INVALID_PARAMETER);
    // Must come before the check of the target, because a null target is allowed here and means
    // deletion.
    if (flags & MOVEFILE_DELAY_UNTIL_REBOOT) return Delay(source, target);
    if (!target) return Fail(ERROR_INVALID_PARAMETER);

    const std::string from = LinuxPath(source), to = LinuxPath(target);
    const bool replace = flags & MOVEFILE_REPLACE_EXISTING;
    // A rename would put the file in the place of the device or pipe instead of writing to it.
    if (replace && IsDeviceOrPipe(to)) return Fail(ERROR_ACCESS_DENIED);
    if (Rename(from, to, replace)) return TRUE;
    if (errno != EXDEV || !(flags & MOVEFILE_COPY_ALLOWED)) return FailWithErrno(errno);
    if (!CopyFile(source, target, !replace)) return FALSE;
    // The source goes only after the copy has succeeded.
    return Answer(unlink(from.c_str()));
}

BOOL DeleteFile(const char* path) {
    const DWORD attributes = GetFileAttributes(path);
    const std::string file = LinuxPath(path ? path : "");
    // A link is removed by itself, whatever its target is. This stands before the check of the
    // attributes, which describe the target and are invalid when it is missing.
    if (IsLink(file)) return Answer(unlink(file.c_str()));
    // GetFileAttributes has already set the last error.
    if (attributes == INVALID_FILE_ATTRIBUTES) return FALSE;
    struct stat status = {};
    // FILE_ATTRIBUTE_DEVICE would include pipes and sockets, which may be deleted; only character
    // and block devices are refused.
    const bool isDevice =
        stat(file.c_str(), &status) == 0 && (S_ISCHR(status.st_mode) || S_ISBLK(status.st_mode));
    // unlink looks at the rights of the folder, not of the file, so the read-only mark has to be
    // checked here.
    if (isDevice || attributes & (FILE_ATTRIBUTE_DIRECTORY | FILE_ATTRIBUTE_READONLY))
        return Fail(ERROR_ACCESS_DENIED);
    return Answer(unlink(file.c_str()));
}

BOOL CreateDirectory(const char* path, const SECURITY_ATTRIBUTES*) {
    if (!path || !*path) return Fail(ERROR_PATH_NOT_FOUND);
    const std::string folder = LinuxPath(path);
    if (mkdir(folder.c_str(), RightsOfNew(folder, 0777)) == 0) return TRUE;
    // For mkdir ENOENT means that the folder above is missing, while the table would call it a
    // missing file.
    return errno == ENOENT ? Fail(ERROR_PATH_NOT_FOUND) : FailWithErrno(errno);
}

BOOL RemoveDirectory(const char* path) {
    const DWORD attributes = GetFileAttributes(path);
    if (attributes == INVALID_FILE_ATTRIBUTES) return FALSE;
    if (!(attributes & FILE_ATTRIBUTE_DIRECTORY)) return Fail(ERROR_DIRECTORY);
    const std::string folder = LinuxPath(path);
    // The attributes follow links, so a link to a folder gets this far. rmdir would refuse it;
    // unlink takes the link and leaves the folder.
    return Answer(IsLink(folder) ? unlink(folder.c_str()) : rmdir(folder.c_str()));
}

// Makes the folders up to the last separator: "a\b\c.txt" gives a and a\b, while "a\b\c\" gives c
// as well. It calls itself for the part above until it meets a folder that exists or runs out of
// separators.
BOOL MakeSureDirectoryPathExists(const char* path) {
    if (!path) return Fail(ERROR_INVALID_PARAMETER);
    const std::string_view whole = path;
    const std::size_t end = whole.find_last_of("\\/");
    if (end == whole.npos || end == 0) return TRUE;
    const std::string folder(whole.substr(0, end));
    const DWORD attributes = GetFileAttributes(folder.c_str());
    if (attributes != INVALID_FILE_ATTRIBUTES)
        return attributes & FILE_ATTRIBUTE_DIRECTORY ? TRUE : Fail(ERROR_DIRECTORY);
    if (!MakeSureDirectoryPathExists(folder.c_str())) return FALSE;
    // Another thread or program may have made the folder since the check, which is just as good.
    return CreateDirectory(folder.c_str(), nullptr) || GetLastError() == ERROR_ALREADY_EXISTS;
}

DWORD GetFileAttributes(const char* path) {
    struct stat status = {};
    DWORD attributes = 0;
    if (path && AttributesOf(LinuxPath(path), status, attributes)) return attributes;
    SetLastError(path ? ErrorFromErrno(errno) : ERROR_INVALID_NAME);
    return INVALID_FILE_ATTRIBUTES;
}

// True for anything that isn't a folder, devices included. A missing file changes the last error.
bool FileExists(const std::string& path) {
    const DWORD attributes = GetFileAttributes(path.c_str());
    return attributes != INVALID_FILE_ATTRIBUTES && !(attributes & FILE_ATTRIBUTE_DIRECTORY);
}
bool FolderExists(const std::string& path) {
    const DWORD attributes = GetFileAttributes(path.c_str());
    return attributes != INVALID_FILE_ATTRIBUTES && attributes & FILE_ATTRIBUTE_DIRECTORY;
}

bool Rename(const std::string& from, const std::string& to, bool replaces) {
    // RENAME_NOREPLACE lets the kernel check and rename in one step.
    if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), replaces ? 0 : RENAME_NOREPLACE) == 0)
        return true;
    // EINVAL can mean that the file system doesn't know the flag. With replaces no flag was given,
    // so a second try would bring nothing new.
    if (replaces || errno != EINVAL) return false;
    struct stat status = {};  // network disks have to be asked first
    // Callers read errno after a failure, so it is set as the kernel would have done.
    if (lstat(to.c_str(), &status) == 0) return errno = EEXIST, false;
    return rename(from.c_str(), to.c_str()) == 0;
}

bool IsDeviceOrPipe(const std::string& linuxPath) {
    struct stat status = {};
    DWORD attributes = 0;
    return AttributesOf(linuxPath, status, attributes) && (attributes & FILE_ATTRIBUTE_DEVICE);
}

bool IsPipeOfOther(const std::string& linuxPath) {
    struct stat status = {};
    return stat(linuxPath.c_str(), &status) == 0 && S_ISFIFO(status.st_mode) && status.st_uid != geteuid();
}

// True for a link made by neither this account nor root, unless the folder belongs to the link's
// maker. For account 1000, a link by 1001 in a folder of root counts, but one in a folder of 1001
// doesn't.
bool IsLinkOfOther(const std::string& linuxPath) {
    struct stat link = {}, folder = {};
    if (lstat(linuxPath.c_str(), &link) != 0 || !S_ISLNK(link.st_mode)) return false;
    // A bare file name has no parent path until it is made absolute.
    const std::string around = std::filesystem::absolute(linuxPath).parent_path();
    const bool isTrusted = link.st_uid == geteuid() || link.st_uid == 0;
    return !isTrusted && stat(around.c_str(), &folder) == 0 && folder.st_uid != link.st_uid;
}

// Fills status with what a link leads to, while the attributes still tell that it was a link. A
// link without a target fails like a missing file, with errno left for the caller.
bool AttributesOf(const std::string& path, struct stat& status, DWORD& attributes) {
    if (lstat(path.c_str(), &status) != 0) return false;
    const bool isLink = S_ISLNK(status.st_mode);
    if (isLink && stat(path.c_str(), &status) != 0) return false;
    attributes = (isLink ? FILE_ATTRIBUTE_REPARSE_POINT : 0) |
                 (S_ISDIR(status.st_mode)   ? FILE_ATTRIBUTE_DIRECTORY
                  : S_ISREG(status.st_mode) ? 0
                                            : FILE_ATTRIBUTE_DEVICE) |
                 (status.st_mode & S_IWUSR ? 0 : FILE_ATTRIBUTE_READONLY);
    // FILE_ATTRIBUTE_NORMAL is valid only alone, so it stands in for a plain writable file, which
    // has no other mark.
    if (attributes == 0) attributes = FILE_ATTRIBUTE_NORMAL;
    return true;
}

// The file needn't exist yet, so its folder is resolved instead, links included. Below the root
// folder, or when the folder can't be resolved, only the owner keeps rights: 0777 becomes 0700.
unsigned RightsOfNew(const std::string& linuxPath, unsigned usual) {
    std::error_code error;
    const auto folder = std::filesystem::canonical(std::filesystem::absolute(linuxPath).parent_path(), error);
    return error || IsBelowRoot(folder.string()) ? usual & 0700 : usual;
}

BOOL SetFileAttributes(const char* path, DWORD attributes) {
    struct stat status = {};
    const std::string file = LinuxPath(path ? path : "");
    if (stat(file.c_str(), &status) != 0) return FailWithErrno(errno);
    if (S_ISDIR(status.st_mode)) return TRUE;  // the read-only mark of folders never kept anybody out
    // Setting the mark takes write access from everybody, removing it gives it back to the owner
    // alone: 0666 becomes 0444 and then 0644.
    const mode_t mode =
        attributes & FILE_ATTRIBUTE_READONLY ? status.st_mode & ~0222u : status.st_mode | S_IWUSR;
    // st_mode also holds the file type, which chmod doesn't take.
    return Answer(chmod(file.c_str(), mode & 07777));
}

UINT GetTempFileName(const char* folder, const char* prefix, UINT number, char* buffer) {
    if (!folder || !buffer) return Fail(ERROR_INVALID_PARAMETER);
    std::string start = folder;
    if (!start.empty() && start.back() != '\\' && start.back() != '/') start += '\\';
    // At most three characters of the prefix count: "abcdef" and 0x1A give "abc1A.TMP".
    start.append(std::string_view(prefix ? prefix : "").substr(0, 3));
    const auto form = [&](UINT value) {
        char digits[8];
        std::snprintf(digits, sizeof(digits), "%X", value & 0xFFFF);
        return start + digits + ".TMP";
    };
    // Measures the longest number, so every name formed below fits the buffer of MAX_PATH.
    if (form(0xFFFF).size() >= MAX_PATH) return Fail(ERROR_FILENAME_EXCED_RANGE);
    // A number from the caller only forms a name; no file is made or looked for.
    if (number != 0) return CopyText(form(number), buffer, MAX_PATH), number & 0xFFFF;

    // Starting from the clock spares a new run from trying the names of the last one again.
    static std::atomic<UINT> next = GetTickCount();
    for (int attempt = 0; attempt < 0x10000; ++attempt) {
        const UINT value = next++ & 0xFFFF;
        // 0 is the answer for failure and can't be a number.
        if (value == 0) continue;
        const std::string path = LinuxPath(form(value));
        // O_EXCL makes the file and claims its name in one step, so two programs can't get the
        // same one.
        const int file = open(path.c_str(), O_CREAT | O_EXCL | O_CLOEXEC, RightsOfNew(path));
        if (file < 0 && errno == EEXIST) continue;
        if (file < 0) return errno == ENOENT ? Fail(ERROR_DIRECTORY) : FailWithErrno(errno);
        close(file);
        CopyText(form(value), buffer, MAX_PATH);
        return value;
    }
    return Fail(ERROR_FILE_EXISTS);
}

BOOL GetDiskFreeSpaceEx(const char* folder, ULARGE_INTEGER* freeForCaller, ULARGE_INTEGER* total,
                        ULARGE_INTEGER* free) {
    struct statvfs status = {};
    if (statvfs(LinuxPath(folder ? folder : ".").c_str(), &status) != 0) return FailWithErrno(errno);
    // f_bavail leaves out the blocks reserved for root, which f_bfree includes. Both count units
    // of f_frsize bytes.
    if (freeForCaller) freeForCaller->QuadPart = status.f_bavail * status.f_frsize;
    if (total) total->QuadPart = status.f_blocks * status.f_frsize;
    if (free) free->QuadPart = status.f_bfree * status.f_frsize;
    return TRUE;
}

UINT GetDriveType(const char* root) {
    struct statfs status = {};
    if (statfs(LinuxPath(root ? root : "\\").c_str(), &status) != 0) return DRIVE_NO_ROOT_DIR;
    // Anything but an ISO 9660 disc counts as fixed, network disks too.
    return status.f_type == ISOFS_SUPER_MAGIC ? DRIVE_CDROM : DRIVE_FIXED;
}
