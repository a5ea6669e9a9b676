// A picture as rows of bytes from the top: the form in which bitmaps of every depth are scaled and copied.
//
// A pixel has 1 byte (grey), 3 (blue, green, red) or 4 (with one unused). Rows that lie in memory like that
// are read in place; others are unpacked one at a time.
#pragma once

#include <optional>

#include "platform/drawing/objects.h"

class BitmapRows {
  public:
    explicit BitmapRows(const Pixels& pixels);
    // No value for a record that isn't a bitmap we can read. `bits` holds `rows` rows, or as many as the
    // header says with 0; the caller answers for that.
    static std::optional<BitmapRows> Of(const BITMAPINFO* info, const void* bits, int rows = 0);

    int width() const { return width_; }
    int height() const { return height_; }
    int channels() const { return channels_; }
    const BYTE* row(int y);  // good until the next call

  private:
    BitmapRows() = default;
    void choosePalette(const BITMAPINFO& info);

    const BYTE* first_ = nullptr;
    std::ptrdiff_t stride_ = 0;  // to the row below; negative when the lowest row comes first
    int width_ = 0;
    int height_ = 0;
    int channels_ = 4;
    int packedBits_ = 0;                     // 0: nothing to unpack
    std::vector<std::uint32_t> palette_;     // for every byte value
    std::vector<std::uint64_t> eightGreys_;  // for every byte value of a 1-bit row: its 8 pixels
    std::vector<BYTE> unpacked_;
};

// To read from: a stored picture as it came.
BitmapRows RowsOf(Bitmap& bitmap);

// The bytes of a row in a bitmap record: padded to 4.
constexpr std::size_t DibStride(std::int64_t width, int bitsPixel) {
    return static_cast<std::size_t>((width * bitsPixel + 31) / 32 * 4);
}

// Colour table entries that follow the header.
std::size_t DibColors(const BITMAPINFOHEADER& header);

// `count` pixels of 1, 3 or 4 bytes as 0x00RRGGBB.
void ToPixels(const BYTE* bytes, int channels, std::uint32_t* pixels, int count);

// Copies `from` of the picture, scaled to `to` (device coordinates), into what the device shows of it.
bool CopyRows(DeviceContext& device, const RECT& to, BitmapRows& source, const RECT& from, DWORD operation);
