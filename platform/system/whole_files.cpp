// Files that are read, written and copied as a whole, and the locks around them.
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <utility>

#include "platform/system/errors.h"
#include "platform/system/files.h"
#include "platform/system/held_path.h"
#include "platform/system/open_file.h"
#include "platform/system/paths.h"

namespace fs = std::filesystem;

namespace {

// A file that takes the target's place when it is complete, and vanishes when that doesn't happen.
class Replacement {
  public:
    Replacement(std::string target, std::string path, int newFile)
        : file(newFile), target_(std::move(target)), path_(std::move(path)) {}
    ~Replacement() {
        if (file >= 0 && !done_) unlink(path_.c_str());
    }

    bool Write(std::string_view content) {
        return file >= 0 && WriteAll(file, std::as_bytes(std::span(content))) && Commit(true);
    }
    bool Commit(bool replace) {
        done_ = fsync(file) == 0 && Rename(path_, target_, replace);
        return done_;
    }

    const Descriptor file;

  private:
    const std::string target_;
    const std::string path_;
    bool done_ = false;
};

int MakeNew(const std::string& path) {
    return open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, RightsOfNew(path));
}

int MakeNew(std::string& name, const std::function<std::string()>& nextName) {
    for (;;) {
        name = nextName();
        const int file = MakeNew(name);
        if (file >= 0 || errno != EEXIST) return file;
    }
}

// The new file shall be the target, and is as open to others as that one.
int OpenAsTarget(int file, const std::string& path, const std::string& target) {
    struct stat present = {};
    if (file < 0 || stat(target.c_str(), &present) != 0) return file;
    // Where others can't replace files, one may have put his own there, open to all, to change what comes in its place.
    struct stat folder = {};
    const bool isGuarded = stat(fs::absolute(path).parent_path().c_str(), &folder) == 0 &&
                           folder.st_mode & S_ISVTX && present.st_uid != geteuid();
    fchmod(file, (present.st_mode & (isGuarded ? 0755 : 0777)) | S_IRUSR | S_IWUSR);
    return file;
}

// Under a name of its own, since others may be writing the same target. Nothing takes the place of a device or a pipe:
// without "/dev/null" a whole computer stands still.
Replacement Replace(const std::string& target) {
    static std::atomic<unsigned> next = 0;
    if (IsDeviceOrPipe(target)) return errno = EACCES, Replacement(target, "", -1);
    std::string path;
    const int file =
        MakeNew(path, [&] { return target + "." + std::to_string(getpid()) + "-" + std::to_string(next++); });
    return {target, path, OpenAsTarget(file, path, target)};
}

// "page-007". Four digits and more begin with a letter: so pages stay in order where names are sorted as texts.
std::string PageName(int number) {
    const std::string digits = std::to_string(number);
    const bool isLong = digits.size() > 3;
    return "page-" +
           (isLong ? std::string(1, static_cast<char>('a' + digits.size() - 4))
                   : std::string(3 - digits.size(), '0')) +
           digits;
}

int LastPageIn(const std::string& folder) {
    int last = 0;
    std::error_code ignored;
    for (const auto& entry : fs::directory_iterator(folder, ignored)) {
        const std::string name = entry.path().stem();
        int number = 0;
        if (std::sscanf(name.c_str(), "page-%*[a-z]%d", &number) != 1)
            std::sscanf(name.c_str(), "page-%d", &number);
        if (number > last && PageName(number) == name) last = number;
    }
    return last;
}

// Whoever may read a copy may run it when the source is a program.
mode_t RightsOfCopy(mode_t source, int target) {
    struct stat made = {};
    fstat(target, &made);
    const mode_t rights = made.st_mode & (source & S_IWUSR ? 0666 : 0444);
    return source & S_IXUSR ? rights | (rights & 0444) >> 2 : rights;
}

// Where the bytes belong when `path` is a link. The file takes the place of one that isn't to be followed.
std::string FollowLinks(const std::string& path) {
    std::error_code error;
    const fs::path target = fs::canonical(path, error);
    return error || HeldPath::IsHeld(path) || IsLinkOfOther(path) ? path : target.string();
}

bool CopyBytes(int source, int target, const std::function<bool()>& goesOn) {
    std::vector<std::byte> buffer(1 << 20);
    for (;;) {
        if (goesOn && !goesOn()) return errno = ECANCELED, false;
        const ssize_t count = read(source, buffer.data(), buffer.size());
        if (count == 0) return true;
        if (count < 0 && errno == EINTR) continue;
        if (count < 0 || !WriteAll(target, {buffer.data(), static_cast<std::size_t>(count)})) return false;
    }
}

// Nobody waits for who may write into a pipe, whoever has put it there.
Descriptor OpenToRead(std::string_view path, struct stat& status) {
    Descriptor file(open(LinuxPath(path).c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC));
    if (file < 0 || fstat(file, &status) != 0) return Descriptor();
    if (!S_ISFIFO(status.st_mode)) return file;
    errno = EACCES;
    return Descriptor();
}

}  // namespace

static Stream StreamOf(int file, const char* mode) {
    if (file < 0) return FailWithErrno(errno), nullptr;
    Stream stream(fdopen(file, mode));
    // What waits in a buffer is written once more by each child that the program forks, and ends with exit().
    if (stream) std::setvbuf(stream.get(), nullptr, _IONBF, 0);
    return stream;
}

Stream OpenStream(std::string_view path, const char* mode) {
    const std::string file = LinuxPath(path);
    // Through open, for the rights of new files.
    const bool appends = mode[0] == 'a', writes = mode[0] == 'w';
    const bool both = std::string_view(mode).find('+') != std::string_view::npos;
    const int access = both ? O_RDWR : appends || writes ? O_WRONLY : O_RDONLY;
    const bool isNew = std::string_view(mode).find('x') != std::string_view::npos;
    const int made = (appends || writes ? O_CREAT : 0) | (appends ? O_APPEND : 0) | (writes ? O_TRUNC : 0) |
                     (isNew ? O_EXCL : 0);
    const bool isTrap = !isNew && (IsPipeOfOther(file) || (access != O_RDONLY && IsLinkOfOther(file)));
    if (isTrap) return Fail(ERROR_ACCESS_DENIED), nullptr;
    const int number = open(file.c_str(), access | made | O_CLOEXEC, made ? RightsOfNew(file) : 0);
    return StreamOf(number, mode);
}

Stream OpenNewStream(std::string& name, const std::function<std::string()>& nextName) {
    return StreamOf(MakeNew(name, nextName), "w+b");
}

// Anybody can make a file that is larger than all memory.
static bool HasRoomFor(off_t size) {
    static const off_t memory = sysconf(_SC_PHYS_PAGES) * sysconf(_SC_PAGESIZE);
    return size <= memory / 2;
}

std::optional<std::string> ReadWholeFile(std::string_view path) {
    struct stat status = {};
    const Descriptor file = OpenToRead(path, status);
    if (file < 0) return FailWithErrno(errno), std::nullopt;
    if (!HasRoomFor(status.st_size)) return FailWithErrno(ENOMEM), std::nullopt;
    // One more, to meet its end without growing: that takes as much memory again.
    std::string content(status.st_size > 0 ? static_cast<std::size_t>(status.st_size) + 1 : 0, '\0');
    std::size_t length = 0;
    for (;;) {
        if (length == content.size())
            content.resize(length + 4096);  // it may have grown, or not know its size
        const ssize_t count = read(file, content.data() + length, content.size() - length);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) return FailWithErrno(errno), std::nullopt;
        if (count == 0) break;
        length += static_cast<std::size_t>(count);
    }
    content.resize(length);
    return content;
}

bool WriteWholeFile(std::string_view path, std::string_view content) {
    const std::string target = FollowLinks(LinuxPath(path));
    if (!MakeSureDirectoryPathExists(target.c_str())) return false;
    return Replace(target).Write(content) || FailWithErrno(errno);
}

BOOL CopyFile(const char* source, const char* target, BOOL failIfExists) {
    return CopyFileWhile({}, source, target, failIfExists);
}

BOOL CopyFileWhile(const std::function<bool()>& goesOn, const char* source, const char* target,
                   BOOL failIfExists) {
    if (!source || !target) return Fail(ERROR_INVALID_PARAMETER);
    struct stat status = {};
    const Descriptor from = OpenToRead(source, status);
    if (from < 0) return FailWithErrno(errno);
    if (S_ISDIR(status.st_mode)) return Fail(ERROR_ACCESS_DENIED);

    const std::string path = FollowLinks(LinuxPath(target));
    const DWORD present = GetFileAttributes(path.c_str());
    if (present != INVALID_FILE_ATTRIBUTES) {
        if (failIfExists) return Fail(ERROR_FILE_EXISTS);
        if (present & (FILE_ATTRIBUTE_READONLY | FILE_ATTRIBUTE_DIRECTORY)) return Fail(ERROR_ACCESS_DENIED);
    }
    Replacement file = Replace(path);
    const timespec times[] = {status.st_atim, status.st_mtim};
    const bool copied = file.file >= 0 && CopyBytes(from, file.file, goesOn) &&
                        fchmod(file.file, RightsOfCopy(status.st_mode, file.file)) == 0 &&
                        futimens(file.file, times) == 0 && file.Commit(!failIfExists);
    if (copied) return TRUE;
    return errno == EEXIST ? Fail(ERROR_FILE_EXISTS) : FailWithErrno(errno);
}

std::optional<std::string> MakeNumberedFile(const std::string& folder, const char* ending, int& lastNumber) {
    const std::string place = LinuxPath(folder);
    if (lastNumber == 0) lastNumber = LastPageIn(place);
    std::string path;
    const Descriptor file(MakeNew(path, [&] { return place + "/" + PageName(++lastNumber) + "." + ending; }));
    return file >= 0 ? std::optional(path) : std::nullopt;
}

// A holder takes its lock file away, so those who were waiting for that one have to begin again.
static bool IsStillThere(int file, const std::string& path) {
    struct stat locked = {}, present = {};
    return fstat(file, &locked) == 0 && stat(path.c_str(), &present) == 0 &&
           locked.st_ino == present.st_ino && locked.st_dev == present.st_dev;
}

// Whoever may change the file may lock it, and nobody else. On network disks only what is open for writing can be locked.
static int OpenLockFile(const std::string& lockFile, const std::string& file) {
    const int there = open(lockFile.c_str(), O_RDWR | O_NONBLOCK | O_NOFOLLOW | O_CLOEXEC);
    if (there >= 0 || errno != ENOENT) return there;
    const int made = open(lockFile.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    struct stat status = {};
    const bool isShared =
        made >= 0 && stat(file.c_str(), &status) == 0 && status.st_mode & (S_IWGRP | S_IWOTH);
    if (isShared) fchmod(made, 0600 | (status.st_mode & 0022) << 1 | (status.st_mode & 0022));
    return made;
}

// Milliseconds. A lock takes some of them, unless somebody else wants to be in the way.
static int PatienceWith(int lockFile) {
    struct stat status = {};
    const bool isOwn =
        fstat(lockFile, &status) == 0 && status.st_uid == geteuid() && !(status.st_mode & 0077);
    return isOwn ? 60'000 : 3'000;
}

FileLock::FileLock(const std::string& path) : path_(LinuxPath(path)) {
    const std::string lockFile = path_ + ".lock";
    if (!MakeSureDirectoryPathExists(lockFile.c_str())) return;
    do {
        if (file_ >= 0) close(file_);
        file_ = OpenLockFile(lockFile, path_);
        if (file_ >= 0 && !LockWholeFile(file_, PatienceWith(file_)) && errno == EWOULDBLOCK) {
            close(std::exchange(file_, -1));
            return;
        }
    } while (file_ >= 0 ? !IsStillThere(file_, lockFile) : errno == EEXIST);
}

FileLock::~FileLock() {
    if (file_ < 0) return;
    unlink((path_ + ".lock").c_str());
    close(file_);
}

bool FileLock::Write(std::string_view content) const {
    const std::string target = FollowLinks(path_);
    const DWORD present = GetFileAttributes(target.c_str());
    if (present != INVALID_FILE_ATTRIBUTES && present & (FILE_ATTRIBUTE_READONLY | FILE_ATTRIBUTE_DEVICE))
        return Fail(ERROR_ACCESS_DENIED);
    if (file_ < 0) return Replace(target).Write(content) || FailWithErrno(errno);
    const std::string path = target + ".new";
    unlink(path.c_str());
    return Replacement(target, path, OpenAsTarget(MakeNew(path), path, target)).Write(content) ||
           FailWithErrno(errno);
}
