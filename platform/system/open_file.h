// What stands behind the handles of CreateFile: files and devices.
#pragma once

#include <memory>
#include <span>
#include <string>

#include "platform/system/descriptor.h"
#include "platform/system/devices.h"
#include "platform/system/files.h"
#include "platform/system/handles.h"

class OpenFile : public KernelObject {
  public:
    // The error; ERROR_IO_PENDING when `overlapped` will tell the end.
    virtual DWORD Read(std::span<std::byte> buffer, DWORD& done, OVERLAPPED* overlapped) = 0;
    virtual DWORD Write(std::span<const std::byte> data, DWORD& done, OVERLAPPED* overlapped) = 0;
    virtual DWORD Control(DWORD, std::span<const std::byte>, std::span<std::byte>, DWORD&, OVERLAPPED*);
    virtual DWORD Cancel() { return 0; }
    virtual int Number() const { return -1; }  // on this machine; devices have none
};

// Tells a transfer's end in its record, which the caller may drop from then on.
void EndTransfer(OVERLAPPED& record, DWORD error, DWORD count);

// Null with GetLastError.
std::shared_ptr<OpenFile> OpenDevice(const std::string& name, DWORD share, DWORD flags);

// With `status` of the file itself, or of where a link leads. False with errno when it isn't there.
bool AttributesOf(const std::string& path, struct stat& status, DWORD& attributes);
bool IsDeviceOrPipe(const std::string& linuxPath);
// Within a file system; false with errno, EEXIST when something is in the way that isn't to be replaced.
bool Rename(const std::string& from, const std::string& to, bool replaces);
// Who opens one waits for as long as its owner likes.
bool IsPipeOfOther(const std::string& linuxPath);
// In a folder of several people it may be there to spoil what it leads to.
bool IsLinkOfOther(const std::string& linuxPath);
