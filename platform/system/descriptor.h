// Files of this machine by their numbers.
#pragma once

#include <fcntl.h>

#include <cstddef>
#include <span>
#include <utility>

#include "platform/types.h"

// Closes itself. Below 0 there is no file.
class Descriptor {
  public:
    explicit Descriptor(int number = -1) : number_(number) {}
    Descriptor(Descriptor&& other) noexcept : number_(std::exchange(other.number_, -1)) {}
    Descriptor& operator=(Descriptor other) noexcept {
        std::swap(number_, other.number_);
        return *this;
    }
    ~Descriptor();
    operator int() const { return number_; }

  private:
    int number_;
};

// A lock on one byte of a file, there or not. It ends with the descriptor, however that ends; other
// descriptors of the same process count as strangers. False when others are in the way. F_OFD_GETLK only
// asks.
bool LockByte(int file, short type, off_t byte, int command = F_OFD_SETLK);

// Whoever may read a file can lock it as a whole, and keep it so. False with errno: EWOULDBLOCK when somebody does for so
// long, else the file system has no such locks.
bool LockWholeFile(int file, int milliseconds);

// All bytes, in as many pieces as it takes; false with errno.
bool WriteAll(int file, std::span<const std::byte> data, DWORD* done = nullptr);
