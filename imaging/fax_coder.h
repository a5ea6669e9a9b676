// Rows of black and white to Group 4.
//
//     FaxCoder coder(width);
//     coder.Add(rows, rowBytes);
//     coder.Finish();
//     use(coder.Coded());
#pragma once

#include <span>
#include <vector>

#include "platform/types.h"

struct tiff;

// libtiff codes only into files: this one exists in memory and keeps what isn't its header.
class FaxCoder {
  public:
    explicit FaxCoder(int width);
    ~FaxCoder();
    FaxCoder(const FaxCoder&) = delete;
    FaxCoder& operator=(const FaxCoder&) = delete;

    bool Add(std::span<BYTE> rows, std::size_t rowBytes);  // false: the rest is lost
    void Finish();
    std::vector<BYTE>& Coded() { return coded_; }
    LONG Rows() const { return static_cast<LONG>(row_); }

  private:
    static std::ptrdiff_t Write(void* coder, void* data, std::ptrdiff_t size);
    static std::uint64_t Seek(void* coder, std::uint64_t offset, int whence);

    tiff* file_;
    std::uint64_t position_ = 0;
    std::uint64_t size_ = 0;
    std::vector<BYTE> coded_;
    std::uint32_t row_ = 0;
};

// The other way: a bit a pixel, the first one highest. Empty when it's damaged. `fillOrder` is that of the coded bytes.
std::vector<BYTE> DecodeGroup4(std::span<const BYTE> data, int width, int rows, int fillOrder);
