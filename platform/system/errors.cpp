/*
 * Keeps the last error of each thread and translates between errno, Windows error numbers and
 * sentences. Functions that fail call Fail or FailWithErrno, which store the number and give the
 * FALSE to return. One table serves both directions: ErrorFromErrno searches it by errno,
 * ErrorText by error number. Both take the first match, so the order of the rows matters.
 */
#include "platform/system/errors.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <iterator>

// Each thread starts with 0 and never sees the errors of another.
static thread_local DWORD lastError = 0;

// Reading doesn't reset the number; it stays until something in this thread stores a new one.
DWORD GetLastError() {
    return lastError;
}

void SetLastError(DWORD error) {
    lastError = error;
}

BOOL Fail(DWORD error) {
    lastError = error;
    return FALSE;
}

// Pass errno straight after the failed call, since any C library call in between may change it.
BOOL FailWithErrno(int number) {
    return Fail(ErrorFromErrno(number));
}

namespace {

// Several errnos may share one error, as EACCES, EPERM and EISDIR all become ERROR_ACCESS_DENIED.
// Each extra row has a null text and must stand after the row with the sentence, because ErrorText
// stops at the first row of an error and makes a string from its text.
struct ErrorRow {
    DWORD error;
    int number;        // errno, 0 when the C library has no such error
    const char* text;  // for a person
};

// The first row with an errno is what that errno becomes.
constexpr ErrorRow errorRows[] = {
    {ERROR_SUCCESS, 0, "The operation completed successfully."},
    {ERROR_INVALID_FUNCTION, 0, "Incorrect function."},
    {ERROR_FILE_NOT_FOUND, ENOENT, "The file was not found."},
    {ERROR_PATH_NOT_FOUND, ENOTDIR, "The folder was not found."},
    {ERROR_TOO_MANY_OPEN_FILES, EMFILE, "Too many files are open."},
    {ERROR_TOO_MANY_OPEN_FILES, ENFILE, nullptr},
    {ERROR_ACCESS_DENIED, EACCES, "Access is denied."},
    {ERROR_ACCESS_DENIED, EPERM, nullptr},
    {ERROR_ACCESS_DENIED, EISDIR, nullptr},
    {ERROR_INVALID_HANDLE, EBADF, "The handle is invalid."},
    {ERROR_NOT_ENOUGH_MEMORY, ENOMEM, "Not enough memory is available."},
    {ERROR_BAD_FORMAT, ENOEXEC, "The program has a wrong format."},
    {ERROR_NOT_SAME_DEVICE, EXDEV, "The file cannot be moved to a different disk."},
    {ERROR_NO_MORE_FILES, 0, "There are no more files."},
    {ERROR_WRITE_PROTECT, EROFS, "The disk is write-protected."},
    {ERROR_NOT_READY, ENODEV, "The device is not ready."},
    {ERROR_NOT_READY, ENXIO, nullptr},
    {ERROR_GEN_FAILURE, 0, "A device attached to the system is not functioning."},
    {ERROR_SHARING_VIOLATION, EWOULDBLOCK, "The file is in use by another program."},
    {ERROR_SHARING_VIOLATION, ETXTBSY, nullptr},
    {ERROR_NOT_SUPPORTED, EOPNOTSUPP, "The request is not supported."},
    {ERROR_FILE_EXISTS, 0, "The file exists."},
    {ERROR_INVALID_PARAMETER, EINVAL, "A parameter is incorrect."},
    {ERROR_BROKEN_PIPE, EPIPE, "The connection has ended."},
    {ERROR_DISK_FULL, ENOSPC, "There is not enough space on the disk."},
    {ERROR_DISK_FULL, EDQUOT, nullptr},
    {ERROR_CALL_NOT_IMPLEMENTED, ENOSYS, "This function is not available on this system."},
    {ERROR_INSUFFICIENT_BUFFER, 0, "The data area is too small."},
    {ERROR_INVALID_NAME, EILSEQ, "The file name is not valid."},
    {ERROR_MOD_NOT_FOUND, 0, "The module was not found."},
    {ERROR_PROC_NOT_FOUND, 0, "The procedure was not found."},
    {ERROR_DIR_NOT_EMPTY, ENOTEMPTY, "The folder is not empty."},
    {ERROR_BUSY, EBUSY, "The resource is in use."},
    {ERROR_ALREADY_EXISTS, EEXIST, "The file already exists."},
    {ERROR_FILENAME_EXCED_RANGE, ENAMETOOLONG, "The file name is too long."},
    {ERROR_MORE_DATA, 0, "More data is available."},
    {ERROR_NO_MORE_ITEMS, 0, "No more data is available."},
    {ERROR_NOT_OWNER, 0, "The caller does not own the mutex."},
    {ERROR_INVALID_ADDRESS, EFAULT, "The address is invalid."},
    {ERROR_OPERATION_ABORTED, ECANCELED, "The transfer was cancelled."},
    {ERROR_SERVICE_DOES_NOT_EXIST, 0, "The service does not exist."},
    {ERROR_IO_DEVICE, EIO, "The device reported an error."},
    {ERROR_CANCELLED, 0, "The operation was cancelled by the user."},
    {ERROR_PRIVILEGE_NOT_HELD, 0, "A required right is not held."},
    {ERROR_LOGON_FAILURE, 0, "The user name or password is incorrect."},
    {1003, 0, "The window can't be opened."},
    {1407, 0, "The window is of an unknown class."},
    {ERROR_INVALID_WINDOW_HANDLE, 0, "The window does not exist."},
    {ERROR_NO_SYSTEM_RESOURCES, 0, "The system has not enough resources."},
    {ERROR_TIMEOUT, ETIMEDOUT, "The time ran out."},
    {ERROR_RESOURCE_NAME_NOT_FOUND, 0, "The resource was not found."},
    {0x80004001, 0, "Not implemented."},
    {0x80004002, 0, "The interface is not supported."},
    {0x80004005, 0, "Unspecified error."},
    {0x80020003, 0, "The object has no such member."},
    {0x80020005, 0, "The value is of another type."},
    {0x80020006, 0, "The name is unknown."},
    {0x8002000A, 0, "The value is out of range."},
    {0x8002000E, 0, "The number of parameters is wrong."},
    {0x80040154, 0, "The class is not registered."},
    {0x800401F0, 0, "The thread is in no apartment."},
};

}  // namespace

DWORD ErrorFromErrno(int number) {
    // 0 in the table marks rows without an errno, so it is answered here and never depends on
    // which of them comes first.
    if (number == 0) return ERROR_SUCCESS;
    const auto row = std::ranges::find(errorRows, number, &ErrorRow::number);
    // An errno without a row still has to count as a failure, hence the general error.
    return row != std::end(errorRows) ? row->error : ERROR_GEN_FAILURE;
}

std::string ErrorText(DWORD error) {
    // For example 0x80070005 becomes 5 and gives "Access is denied." Others, such as 0x80004001,
    // have a different upper half and are looked up whole.
    if ((error & 0xFFFF0000) == 0x80070000) error &= 0xFFFF;  // an HRESULT around a system error
    // A number in the table is found even when no errno leads to it, such as ERROR_MORE_DATA.
    const auto row = std::ranges::find(errorRows, error, &ErrorRow::error);
    return row != std::end(errorRows) ? row->text : "";
}
