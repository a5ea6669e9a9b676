// What stands behind the handles of CreateFile: files and devices.
#pragma once

#include <fcntl.h>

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
    virtual int Number() const { return -1; }  // on this machine; devices have none
};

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

// A lock on one byte of a file, there or not. It ends with the descriptor, however that ends; other
// descriptors of the same process count as strangers. False when others are in the way. F_OFD_GETLK only
// asks.
bool LockByte(int file, short type, off_t byte, int command = F_OFD_SETLK);

// All bytes, in as many pieces as it takes; false with errno.
bool WriteAll(int file, std::span<const std::byte> data, DWORD* done = nullptr);
