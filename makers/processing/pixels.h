// The pixels of a page as engines see them. They stay in the runtime's memory until one is changed; copies
// share them as long.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "imaging/turn_upright.h"
#include "platform/types.h"

class Pixels {
  public:
    // Pages in black and white, grey and 24-bit colour. Others come empty, and engines leave them alone. 16 greys are 8 bits a
    // pixel here.
    static Pixels Of(HANDLE page);

    Pixels() = default;
    Pixels(const Pixels& like, BYTE fill);  // of the same size and kind
    Pixels Part(const RECT& area) const;

    bool IsEmpty() const { return data_.empty(); }
    bool IsBitonal() const { return pixelBits_ == 1; }
    bool IsColor() const { return pixelBits_ == 24; }
    int Width() const { return width_; }
    int Rows() const { return rows_; }
    int DotsPerInch() const { return dotsPerInch_; }
    std::size_t RowBytes() const { return rowBytes_; }
    std::span<const BYTE> Data() const { return data_; }
    std::vector<BYTE> In4Bits() const;  // as a page of 16 greys is delivered; others: empty
    PixelRows AsRows() const { return {data_.data(), rowBytes_, width_, rows_, pixelBits_}; }

    const BYTE* Row(int y) const { return data_.data() + y * rowBytes_; }
    BYTE* EditRow(int y);
    void Clear(int y, int begin, int end);  // makes a part of a row white

    // The value of bytes that are all white or all black.
    BYTE White() const { return zeroIsWhite_ ? 0x00 : 0xFF; }
    BYTE Black() const { return static_cast<BYTE>(~White()); }

    // One row as bytes from 0 (black) to 255; `levels` has room for the width.
    void GetLevels(int y, BYTE* levels) const;
    std::vector<BYTE> GetLevels() const;
    bool IsMostlyDark() const;  // as a negative is

  private:
    void Own(std::vector<BYTE> data);
    void Expand();

    std::span<const BYTE> data_;
    std::shared_ptr<std::vector<BYTE>> own_;  // null: the runtime's
    int width_ = 0;
    int rows_ = 0;
    int dotsPerInch_ = 200;
    int pixelBits_ = 0;
    std::size_t rowBytes_ = 0;
    bool zeroIsWhite_ = false;
    bool cameIn4Bits_ = false;
};
