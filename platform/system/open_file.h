// What stands behind the handles of CreateFile: files and devices.
#pragma once

#include <memory>
#include <span>
#include <string>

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
};

// An exclusive or a shared hold on a file that ends with it. 0, or ERROR_SHARING_VIOLATION when others are in
// the way.
DWORD ClaimShare(int file, DWORD share);

// Null with GetLastError.
std::shared_ptr<OpenFile> OpenDevice(const std::string& name, DWORD share, DWORD flags);

// A descriptor of this machine that closes itself.
class Descriptor {
  public:
    explicit Descriptor(int number) : number_(number) {}
    ~Descriptor();
    Descriptor(const Descriptor&) = delete;
    Descriptor& operator=(const Descriptor&) = delete;
    operator int() const { return number_; }

  private:
    const int number_;
};

DWORD AttributesOf(unsigned mode);

// All bytes, in as many pieces as it takes; false with errno.
bool WriteAll(int file, std::span<const std::byte> data, DWORD* done = nullptr);
