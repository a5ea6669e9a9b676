/*
 * Turns bitmap records and Cairo images into rows of bytes that run from the top down, whatever
 * order and depth they have in memory. BitmapRows::Of checks a record and works out where its top
 * row lies; choosePalette then prepares tables for packed depths, and row() either points into the
 * caller's bits or unpacks one row with those tables. The bits aren't copied, so they must outlive
 * the BitmapRows. ToPixels takes the result of row() to 32-bit pixels.
 */
#include "platform/drawing/bitmap_rows.h"

#include <cstring>

namespace {

// Keeps the arithmetic on rows small: a bit position in row() is at most 2^20 * 8 = 2^23, which
// fits an int.
constexpr int largestSide = 1 << 20;

bool IsReadable(const BITMAPINFOHEADER& header) {
    if (header.biSize < sizeof(BITMAPINFOHEADER) || header.biCompression != BI_RGB) return false;
    if (header.biWidth <= 0 || header.biWidth > largestSide) return false;
    // Both signs are bounded before std::abs is taken in Of(), which also rules out the one
    // negative number that has no positive counterpart.
    if (header.biHeight == 0 || header.biHeight > largestSide || header.biHeight < -largestSide) return false;
    switch (header.biBitCount) {
        case 1:
        case 2:
        case 4:
        case 8:
        case 24:
        case 32: return true;
        default: return false;
    }
}

}  // namespace

std::size_t DibColors(const BITMAPINFOHEADER& header) {
    // Above 8 bits the pixels don't index a table, so the count is just what the header states. Up
    // to 8 bits 0 means a full table, 16 colours for 4 bits, and larger counts are cut to that.
    if (header.biBitCount > 8) return header.biClrUsed;
    std::size_t all = std::size_t{1} << header.biBitCount;
    return header.biClrUsed ? std::min<std::size_t>(header.biClrUsed, all) : all;
}

BitmapRows::BitmapRows(const Pixels& pixels)
    : first_(reinterpret_cast<const BYTE*>(pixels.row(0))),
      stride_(reinterpret_cast<const BYTE*>(pixels.row(1)) - first_),
      width_(pixels.width()),
      height_(pixels.height()) {}

std::optional<BitmapRows> BitmapRows::Of(const BITMAPINFO* info, const void* bits, int rowCount) {
    if (!info || !bits || !IsReadable(info->bmiHeader)) return std::nullopt;
    const BITMAPINFOHEADER& header = info->bmiHeader;
    BitmapRows rows;
    rows.width_ = header.biWidth;
    rows.height_ = rowCount ? rowCount : std::abs(header.biHeight);
    rows.first_ = static_cast<const BYTE*>(bits);
    rows.stride_ = static_cast<std::ptrdiff_t>(DibStride(header.biWidth, header.biBitCount));
    if (header.biHeight > 0) {
        // The top row is the last in memory: with 3 rows of 8 bytes, first_ becomes bits + 16 and
        // the stride -8, so row(2) is at bits again.
        rows.first_ += rows.stride_ * (rows.height_ - 1);
        rows.stride_ = -rows.stride_;
    }
    rows.channels_ = header.biBitCount == 24 ? 3 : 4;
    if (header.biBitCount <= 8) rows.choosePalette(*info);
    return rows;
}

BitmapRows RowsOf(Bitmap& bitmap) {
    // These rows point into the stored bits, so they hold only until Bitmap::image() drops them.
    if (const StoredPicture* stored = bitmap.stored())
        return *BitmapRows::Of(stored->info(), stored->bits.data());  // it was readable when it was stored
    return BitmapRows(Pixels(bitmap.image().get()));
}

void BitmapRows::choosePalette(const BITMAPINFO& info) {
    packedBits_ = info.bmiHeader.biBitCount;
    palette_.assign(256, 0);
    const BYTE* table = reinterpret_cast<const BYTE*>(&info) + info.bmiHeader.biSize;
    std::memcpy(palette_.data(), table, DibColors(info.bmiHeader) * sizeof(RGBQUAD));

    std::size_t used = std::size_t{1} << packedBits_;
    bool grey = true, plain = packedBits_ == 8;
    for (std::size_t i = 0; i < used; i++) {
        std::uint32_t& pixel = palette_[i];
        // The fourth byte of a table entry is no colour and would spoil the comparisons below.
        pixel &= 0xFFFFFF;
        grey &= pixel == (pixel & 0xFF) * 0x010101;
        plain &= pixel == i * 0x010101;
    }
    if (!grey) return;
    channels_ = 1;
    // Byte values that already are their grey need no table, so row() can return them in place.
    if (plain) packedBits_ = 0;
    if (packedBits_ != 1) return;
    eightGreys_.resize(256);
    for (int value = 0; value < 256; value++) {
        BYTE greys[8];
        // The highest bit is the leftmost pixel: for 0xA0 the first two greys are palette_[1] and
        // palette_[0].
        for (int i = 0; i < 8; i++) greys[i] = static_cast<BYTE>(palette_[value >> (7 - i) & 1]);
        std::memcpy(&eightGreys_[value], greys, 8);
    }
}

const BYTE* BitmapRows::row(int y) {
    const BYTE* packed = first_ + stride_ * y;
    if (!packedBits_) return packed;
    // The 8 spare pixels take what the 1-bit loop writes past the width, as it stores 8 at a time.
    unpacked_.resize((static_cast<std::size_t>(width_) + 8) * channels_);
    BYTE* to = unpacked_.data();
    if (!eightGreys_.empty()) {
        for (int x = 0; x < width_; x += 8) std::memcpy(to + x, &eightGreys_[packed[x / 8]], 8);
        return to;
    }
    int mask = (1 << packedBits_) - 1;
    for (int x = 0; x < width_; x++) {
        int bit = x * packedBits_;
        // With 4 bits, x = 2 gives bit 8: the high half of packed[1], shifted by 4. x = 3 gives
        // bit 12 and shift 0, the low half.
        std::uint32_t pixel = palette_[packed[bit / 8] >> (8 - packedBits_ - bit % 8) & mask];
        std::memcpy(to + static_cast<std::size_t>(x) * channels_, &pixel, channels_);
    }
    return to;
}

void ToPixels(const BYTE* bytes, int channels, std::uint32_t* pixels, int count) {
    if (channels == 4) {
        std::memcpy(pixels, bytes, static_cast<std::size_t>(count) * 4);
    } else if (channels == 3) {
        for (int i = 0; i < count; i++) {
            // Blue comes first in memory: bytes 10, 20, 30 become 0x1E140A.
            pixels[i] = bytes[3 * i] | static_cast<std::uint32_t>(bytes[3 * i + 1]) << 8 |
                        static_cast<std::uint32_t>(bytes[3 * i + 2]) << 16;
        }
    } else {
        for (int i = 0; i < count; i++) pixels[i] = bytes[i] * 0x010101u;
    }
}
