// Handles of files: opening, reading, writing and positions.
#include "platform/system/files.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstdlib>

#include "platform/system/errors.h"
#include "platform/system/open_file.h"
#include "platform/system/paths.h"
#include "platform/system/sync.h"

namespace {

class DiskFile final : public OpenFile {
  public:
    explicit DiskFile(int file) : file(file) {}
    ~DiskFile() override {
        // Runs before the members are destroyed, so the name goes while the descriptor is still
        // held.
        if (!deletedPath_.empty()) unlink(deletedPath_.c_str());
    }

    // Reads on until the buffer is full or the file ends, so a short count means the end; at the
    // end itself it is 0 without an error. After a failure done still tells what arrived, but the
    // overlapped record isn't completed.
    DWORD Read(std::span<std::byte> buffer, DWORD& done, OVERLAPPED* overlapped) override {
        if (overlapped) Seek(*overlapped);
        while (done < buffer.size()) {
            const ssize_t count = read(file, buffer.data() + done, buffer.size() - done);
            // A signal came before any byte was read, so the same part is asked for again.
            if (count < 0 && errno == EINTR) continue;
            if (count < 0) return ErrorFromErrno(errno);
            if (count == 0) break;
            done += static_cast<DWORD>(count);
        }
        return Finish(overlapped, done);
    }
    DWORD Write(std::span<const std::byte> data, DWORD& done, OVERLAPPED* overlapped) override {
        if (overlapped) Seek(*overlapped);
        if (!WriteAll(file, data, &done)) return ErrorFromErrno(errno);
        return Finish(overlapped, done);
    }

    int Number() const override { return file; }
    // The process is noted because a forked child inherits the object and would otherwise delete
    // its parent's file when it exits.
    void DeleteAtClose(std::string path) { deletedPath_ = std::move(path), maker_ = getpid(); }
    bool IsDeletedAtClose() const { return !deletedPath_.empty() && maker_ == getpid(); }

    const Descriptor file;

  private:
    void Seek(const OVERLAPPED& overlapped) {
        // OffsetHigh 1 and Offset 0x10 give 0x100000010. This moves the handle's ordinary position
        // too.
        lseek(file, static_cast<off_t>(overlapped.OffsetHigh) << 32 | overlapped.Offset, SEEK_SET);
    }
    // Files are fast enough to be done at once.
    static DWORD Finish(OVERLAPPED* overlapped, DWORD done) {
        if (overlapped) EndTransfer(*overlapped, 0, done);
        return 0;
    }

    std::string deletedPath_;
    pid_t maker_ = 0;
};

// With DiskFile as the kind, handles of devices are refused as invalid. The shared pointer keeps
// the file alive during a call even if another thread closes the handle.
template <typename Kind = OpenFile>
std::shared_ptr<Kind> Find(HANDLE handle) {
    auto file = FindHandle<Kind>(handle);
    if (!file) SetLastError(ERROR_INVALID_HANDLE);
    return file;
}

HANDLE Refuse(DWORD error) {
    SetLastError(error);
    return INVALID_HANDLE_VALUE;
}

// What one opener does with a file and what it keeps others from shows in locks on bytes far behind the
// file's end. They go with the opener, however it ends, and other programs never meet them.
constexpr off_t marks = off_t{1} << 62;
// Each kind of access has two bytes: one locked by those who use it, one by those who deny it to
// others. If the first opener reads and shares nothing, it locks marks, marks + 1 and marks + 3. A
// second reader then finds marks + 1 locked and is refused.
constexpr struct {
    DWORD access, share;
    off_t used, denied;
} uses[] = {{GENERIC_READ, FILE_SHARE_READ, marks, marks + 1},
            {GENERIC_WRITE, FILE_SHARE_WRITE, marks + 2, marks + 3}};

// 0, or ERROR_SHARING_VIOLATION when others are in the way.
DWORD ClaimFile(int file, DWORD access, DWORD share) {
    constexpr int patience = 500;  // milliseconds: one opener at a time, but nobody holds up the others
    // Without taking turns, two openers in conflict could each set their marks, see the other's
    // and both be refused.
    const bool isAlone = LockWholeFile(file, patience);
    // Where the file system can't lock at all, files open without regard to sharing. Running out
    // of patience is different: the marks are still set and checked.
    if (!isAlone && errno != EWOULDBLOCK) return 0;
    // Sets the own mark first and then looks for hostile ones. Own marks are read locks, so many
    // openers can hold the same byte; the question is asked for a write lock, which any of them
    // would block. Locks of the same open file don't get in its way.
    const auto mark = [=](off_t own, off_t hostile) {
        return LockByte(file, F_RDLCK, own) && LockByte(file, F_WRLCK, hostile, F_OFD_GETLK);
    };
    bool free = true;
    for (const auto& use : uses) {
        if (access & use.access) free = free && mark(use.used, use.denied);
        if (!(share & use.share)) free = free && mark(use.denied, use.used);
    }
    if (isAlone) flock(file, LOCK_UN);
    return free ? 0 : ERROR_SHARING_VIOLATION;
}

// What is installed for all accounts none of them can keep for himself.
bool IsForAllReaders(const std::string& path, const struct stat& status, DWORD access) {
    return !(access & GENERIC_WRITE) && status.st_uid != geteuid() &&
           faccessat(AT_FDCWD, path.c_str(), W_OK, AT_EACCESS) != 0;
}

// Never sets O_TRUNC: the file may be emptied only after ClaimFile has agreed.
int OpenMode(DWORD access, DWORD disposition, DWORD flags) {
    int mode = O_CLOEXEC;
    if (access & GENERIC_WRITE) mode |= O_RDWR;  // marks can only be set by those who may read
    if (disposition == CREATE_NEW) mode |= O_CREAT | O_EXCL;
    if (disposition == CREATE_ALWAYS || disposition == OPEN_ALWAYS) mode |= O_CREAT;
    if (flags & FILE_FLAG_WRITE_THROUGH) mode |= O_DSYNC;
    return mode;
}

// Files that go when they are closed also go when the program ends with them open, though not with a child that it has forked.
void DeleteAtExit() {
    // A static is initialised once, so the handler is registered once, however many such files are
    // opened.
    static const int registered = std::atexit([] {
        ForEachHandle([](HANDLE handle, const std::shared_ptr<HandleObject>& object) {
            const auto file = std::dynamic_pointer_cast<DiskFile>(object);
            if (file && file->IsDeletedAtClose()) RemoveHandle(handle);
        });
    });
    static_cast<void>(registered);
}

// The order matters: refuse, open, claim, empty, mark for deletion, and only then give out a
// handle. A refusal in between drops the file and its marks with it.
HANDLE OpenDiskFile(const std::string& path, DWORD access, DWORD share, DWORD disposition, DWORD flags) {
    struct stat status = {};
    // Must be asked before open, which may create the file; emptying, claiming and the last error
    // depend on it.
    const bool existed = stat(path.c_str(), &status) == 0;
    const bool isTrap = IsPipeOfOther(path) || (access & GENERIC_WRITE && IsLinkOfOther(path));
    if (isTrap || (existed && S_ISDIR(status.st_mode))) return Refuse(ERROR_ACCESS_DENIED);
    // The owner's write bit is the read-only mark. open alone would let root past it.
    if (existed && (access & GENERIC_WRITE) && !(status.st_mode & S_IWUSR))
        return Refuse(ERROR_ACCESS_DENIED);

    const int number =
        open(path.c_str(), OpenMode(access, disposition, flags), existed ? 0600 : RightsOfNew(path));
    if (number < 0) {
        // When the file may be created, ENOENT can't mean the file itself, so a folder is missing.
        const bool folderIsMissing =
            errno == ENOENT &&
            (disposition == CREATE_NEW || disposition == CREATE_ALWAYS || disposition == OPEN_ALWAYS);
        if (errno == EEXIST) return Refuse(ERROR_FILE_EXISTS);
        return Refuse(folderIsMissing ? ERROR_PATH_NOT_FOUND : ErrorFromErrno(errno));
    }
    auto file = std::make_shared<DiskFile>(number);
    // Access 0 neither uses the file's content nor claims it.
    if (access != 0 && !(existed && IsForAllReaders(path, status, access)))
        if (const DWORD error = ClaimFile(file->file, access, share)) return Refuse(error);
    // Only now, when nobody else is in the way.
    const bool empties = disposition == CREATE_ALWAYS || disposition == TRUNCATE_EXISTING;
    if (existed && empties && ftruncate(file->file, 0) != 0) return Refuse(ErrorFromErrno(errno));
    if (flags & FILE_FLAG_DELETE_ON_CLOSE) {
        // Set only after the claim, otherwise a refused opener would delete a file that others are
        // using.
        file->DeleteAtClose(path);
        DeleteAtExit();
    }

    const HANDLE handle = AddHandle(std::move(file));
    // Success sets the last error as well, so callers can tell an existing file from a new one.
    SetLastError(
        existed && (disposition == CREATE_ALWAYS || disposition == OPEN_ALWAYS) ? ERROR_ALREADY_EXISTS : 0);
    return handle ? handle : INVALID_HANDLE_VALUE;
}

// The count is passed on after a failure too, as part of the data may have moved.
BOOL Finish(DWORD error, DWORD done, DWORD* count) {
    if (count) *count = done;
    return error == 0 ? TRUE : Fail(error);
}

}  // namespace

DWORD OpenFile::Control(DWORD, std::span<const std::byte>, std::span<std::byte>, DWORD&, OVERLAPPED*) {
    return ERROR_INVALID_FUNCTION;
}

void EndTransfer(OVERLAPPED& record, DWORD error, DWORD count) {
    // Once Internal is set, a thread that polls it may reuse or free the record. So the event is
    // read beforehand, the count is written before the status, and the record isn't touched
    // afterwards.
    const HANDLE event = record.hEvent;
    record.InternalHigh = count;
    std::atomic_ref(record.Internal) = error;
    if (event) SetEvent(event);
}

HANDLE CreateFile(const char* path, DWORD access, DWORD share, const SECURITY_ATTRIBUTES*, DWORD disposition,
                  DWORD flags, HANDLE) {
    if (!path || !*path) return Refuse(ERROR_PATH_NOT_FOUND);
    if (disposition < CREATE_NEW || disposition > TRUNCATE_EXISTING) return Refuse(ERROR_INVALID_PARAMETER);
    const std::string device = DeviceName(path);
    if (device.empty()) return OpenDiskFile(LinuxPath(path), access, share, disposition, flags);
    // A null object means that the last error is already set.
    auto opened = OpenDevice(device, share, flags);
    const HANDLE handle = opened ? AddHandle(std::move(opened)) : 0;
    return handle ? handle : INVALID_HANDLE_VALUE;
}

BOOL ReadFile(HANDLE handle, void* buffer, DWORD size, DWORD* done, OVERLAPPED* overlapped) {
    const auto file = Find(handle);
    if (!file) return FALSE;
    DWORD count = 0;
    const DWORD error = file->Read({static_cast<std::byte*>(buffer), size}, count, overlapped);
    return Finish(error, count, done);
}

BOOL WriteFile(HANDLE handle, const void* buffer, DWORD size, DWORD* done, OVERLAPPED* overlapped) {
    const auto file = Find(handle);
    if (!file) return FALSE;
    DWORD count = 0;
    const DWORD error = file->Write({static_cast<const std::byte*>(buffer), size}, count, overlapped);
    return Finish(error, count, done);
}

BOOL DeviceIoControl(HANDLE handle, DWORD code, const void* input, DWORD inputSize, void* output,
                     DWORD outputSize, DWORD* done, OVERLAPPED* overlapped) {
    const auto file = Find(handle);
    if (!file) return FALSE;
    DWORD count = 0;
    const DWORD error = file->Control(code, {static_cast<const std::byte*>(input), inputSize},
                                      {static_cast<std::byte*>(output), outputSize}, count, overlapped);
    return Finish(error, count, done);
}

BOOL CancelIo(HANDLE handle) {
    const auto file = Find(handle);
    return file ? Finish(file->Cancel(), 0, nullptr) : FALSE;
}

DWORD SetFilePointer(HANDLE handle, LONG distance, LONG* distanceHigh, DWORD method) {
    const auto file = Find<DiskFile>(handle);
    if (!file) return INVALID_SET_FILE_POINTER;
    // With a high half, the low one is unsigned: high 0 and distance -1 go 4294967295 bytes
    // forward. Without it, -1 goes one byte back.
    const off_t whole =
        distanceHigh ? static_cast<off_t>(*distanceHigh) << 32 | static_cast<DWORD>(distance) : distance;
    const int from = method == FILE_BEGIN ? SEEK_SET : method == FILE_CURRENT ? SEEK_CUR : SEEK_END;
    const off_t position = lseek(file->file, whole, from);
    // The low half of a valid position can equal INVALID_SET_FILE_POINTER; a last error of 0 tells
    // the two apart.
    SetLastError(position < 0 ? ErrorFromErrno(errno) : 0);
    if (position < 0) return INVALID_SET_FILE_POINTER;
    if (distanceHigh) *distanceHigh = static_cast<LONG>(position >> 32);
    return static_cast<DWORD>(position);
}

DWORD GetFileSize(HANDLE handle, DWORD* sizeHigh) {
    const auto file = Find<DiskFile>(handle);
    struct stat status = {};
    if (!file || fstat(file->file, &status) != 0) return INVALID_FILE_SIZE;
    // As in SetFilePointer, 0 shows that a low half equal to INVALID_FILE_SIZE is a real size.
    SetLastError(0);
    if (sizeHigh) *sizeHigh = static_cast<DWORD>(status.st_size >> 32);
    // 5 GiB gives 1 in the high half and 0x40000000 here.
    return static_cast<DWORD>(status.st_size);
}
