// Files and folders. Every call takes paths as paths.h describes them and answers FALSE (or what is told
// below) with GetLastError on failure. New files are readable by their user alone.
#pragma once

#include <cstdio>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "platform/system/handles.h"
#include "platform/system/time.h"
#include "platform/types.h"

inline constexpr DWORD GENERIC_READ = 0x80000000;
inline constexpr DWORD GENERIC_WRITE = 0x40000000;
inline constexpr DWORD FILE_SHARE_READ = 1;
inline constexpr DWORD FILE_SHARE_WRITE = 2;

inline constexpr DWORD CREATE_NEW = 1;
inline constexpr DWORD CREATE_ALWAYS = 2;
inline constexpr DWORD OPEN_EXISTING = 3;
inline constexpr DWORD OPEN_ALWAYS = 4;
inline constexpr DWORD TRUNCATE_EXISTING = 5;

inline constexpr DWORD FILE_ATTRIBUTE_READONLY = 0x0001;
inline constexpr DWORD FILE_ATTRIBUTE_DIRECTORY = 0x0010;
inline constexpr DWORD FILE_ATTRIBUTE_DEVICE = 0x0040;  // also named pipes and sockets
inline constexpr DWORD FILE_ATTRIBUTE_NORMAL = 0x0080;
inline constexpr DWORD FILE_ATTRIBUTE_REPARSE_POINT = 0x0400;
inline constexpr DWORD INVALID_FILE_ATTRIBUTES = 0xFFFFFFFF;

inline constexpr DWORD FILE_FLAG_DELETE_ON_CLOSE = 0x04000000;
inline constexpr DWORD FILE_FLAG_OVERLAPPED = 0x40000000;
inline constexpr DWORD FILE_FLAG_WRITE_THROUGH = 0x80000000;

inline constexpr DWORD FILE_BEGIN = 0;
inline constexpr DWORD FILE_CURRENT = 1;
inline constexpr DWORD FILE_END = 2;
inline constexpr DWORD INVALID_SET_FILE_POINTER = 0xFFFFFFFF;
inline constexpr DWORD INVALID_FILE_SIZE = 0xFFFFFFFF;

// A transfer that ends later. `hEvent` is set then, and InternalHigh holds the bytes moved.
struct OVERLAPPED {
    std::uintptr_t Internal = 0;  // the error, 0 when it went well, ERROR_IO_PENDING until the end
    std::uintptr_t InternalHigh = 0;
    DWORD Offset = 0;
    DWORD OffsetHigh = 0;
    HANDLE hEvent = 0;
};

// Opens files and devices ("\\.\Scanner0", see devices.h); INVALID_HANDLE_VALUE on failure. Openers in this
// and in other processes are refused what those before them don't share, and while others do what they don't
// want to share. Opening without any access only tests whether the file is there.
HANDLE CreateFile(const char* path, DWORD access, DWORD share, const SECURITY_ATTRIBUTES* security,
                  DWORD disposition, DWORD flagsAndAttributes, HANDLE templateFile);

BOOL ReadFile(HANDLE file, void* buffer, DWORD size, DWORD* done, OVERLAPPED* overlapped);
BOOL WriteFile(HANDLE file, const void* buffer, DWORD size, DWORD* done, OVERLAPPED* overlapped);
DWORD SetFilePointer(HANDLE file, LONG distance, LONG* distanceHigh, DWORD method);
DWORD GetFileSize(HANDLE file, DWORD* sizeHigh);

BOOL DeviceIoControl(HANDLE device, DWORD code, const void* input, DWORD inputSize, void* output,
                     DWORD outputSize, DWORD* done, OVERLAPPED* overlapped);
BOOL GetOverlappedResult(HANDLE file, OVERLAPPED* overlapped, DWORD* done, BOOL wait);
// Ends the transfers in progress; they count as ended with ERROR_OPERATION_ABORTED before the call returns.
BOOL CancelIo(HANDLE file);

BOOL CopyFile(const char* source, const char* target, BOOL failIfExists);
// The same, for as long as `goesOn` says at every part: a large file takes its time.
BOOL CopyFileWhile(const std::function<bool()>& goesOn, const char* source, const char* target,
                   BOOL failIfExists);
// Refuses an existing target; works across file systems for files.
BOOL MoveFile(const char* source, const char* target);

inline constexpr DWORD MOVEFILE_REPLACE_EXISTING = 1;
inline constexpr DWORD MOVEFILE_COPY_ALLOWED = 2;
inline constexpr DWORD MOVEFILE_DELAY_UNTIL_REBOOT = 4;
// A null target deletes. Nothing has to wait for a restart of this machine: what is delayed is done when this
// program ends.
BOOL MoveFileEx(const char* source, const char* target, DWORD flags);

BOOL DeleteFile(const char* path);  // refuses folders, devices and read-only files
BOOL CreateDirectory(const char* path, const SECURITY_ATTRIBUTES* security);  // one level
BOOL RemoveDirectory(const char* path);  // an empty one, or a link without touching what it points to
BOOL MakeSureDirectoryPathExists(const char* path);  // everything up to the last backslash

// INVALID_FILE_ATTRIBUTES when there is no such file. A link is what it points to, marked as a reparse point.
DWORD GetFileAttributes(const char* path);
BOOL SetFileAttributes(const char* path, DWORD attributes);
bool FileExists(const std::string& path);  // links are what they point to
bool FolderExists(const std::string& path);

struct WIN32_FIND_DATA {
    DWORD dwFileAttributes = 0;
    FILETIME ftCreationTime;
    FILETIME ftLastAccessTime;
    FILETIME ftLastWriteTime;
    DWORD nFileSizeHigh = 0;
    DWORD nFileSizeLow = 0;
    char cFileName[MAX_PATH] = {};
    char cAlternateFileName[14] = {};
};

// Sorted by name without regard to letter case. "*.*" finds every name, also those without a dot; "." and
// ".." are listed. INVALID_HANDLE_VALUE with ERROR_FILE_NOT_FOUND when nothing fits.
HANDLE FindFirstFile(const char* pattern, WIN32_FIND_DATA* data);
BOOL FindNextFile(HANDLE search, WIN32_FIND_DATA* data);
BOOL FindClose(HANDLE search);

// Forms "FOLDER\preNUMBER.TMP". With number 0 a new empty file is made under a free name, else only the name.
UINT GetTempFileName(const char* folder, const char* prefix, UINT number, char* buffer);

union ULARGE_INTEGER {
    struct {
        DWORD LowPart;
        DWORD HighPart;
    } u;
    ULONGLONG QuadPart;
};
BOOL GetDiskFreeSpaceEx(const char* folder, ULARGE_INTEGER* freeForCaller, ULARGE_INTEGER* total,
                        ULARGE_INTEGER* free);

inline constexpr UINT DRIVE_NO_ROOT_DIR = 1;
inline constexpr UINT DRIVE_FIXED = 3;
inline constexpr UINT DRIVE_CDROM = 5;
UINT GetDriveType(const char* root);

// --- For rooms that keep files of their own ---

// The mode with which a new file is made (or a folder or program, with 0777). What lies below the root folder is its
// user's alone; elsewhere it is his output, and his umask and the folder's default rights decide who reads it.
unsigned RightsOfNew(const std::string& linuxPath, unsigned usual = 0666);

// fopen with the system's paths. Bytes are stored as written: end lines with "\r\n" where the file needs it.
struct CloseStream {
    void operator()(std::FILE* stream) const { std::fclose(stream); }
};
using Stream = std::unique_ptr<std::FILE, CloseStream>;
Stream OpenStream(std::string_view path, const char* mode);
// A new file, to be written and read, under the first of the names that nobody has taken. They are paths of Linux.
Stream OpenNewStream(std::string& name, const std::function<std::string()>& nextName);

std::optional<std::string> ReadWholeFile(std::string_view path);

// The old content or the new one, never half of it, whatever happens in between. Makes the folders it needs.
bool WriteWholeFile(std::string_view path, std::string_view content);

// A new, empty file "page-007.tif" behind those that are there, whoever has put them there: his alone who asks, until
// WriteWholeFile or a rename fills it. `lastNumber` is 0 before the first one. Nothing when none can be made, with errno.
std::optional<std::string> MakeNumberedFile(const std::string& folder, const char* ending, int& lastNumber);

// Keeps other processes and threads out of the file `path`, by a lock file "PATH.lock" beside it. Who holds it for seconds
// only wants to be in the way: others write without it then.
class FileLock {
  public:
    explicit FileLock(const std::string& path);
    ~FileLock();
    FileLock(const FileLock&) = delete;
    FileLock& operator=(const FileLock&) = delete;

    // As WriteWholeFile. What a holder leaves unfinished that is killed, the next one clears away.
    bool Write(std::string_view content) const;

  private:
    const std::string path_;
    int file_ = -1;
};
