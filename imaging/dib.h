// Device-independent bitmaps, as applications and bitmap files hold them: a header, a colour table and rows from the
// bottom, padded to 4 bytes. Pages have their rows from the top and red first, bitmaps blue first; both ways that is
// taken care of here.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "imaging/turn_upright.h"
#include "platform/drawing/gdi.h"

// Of 1, 4, 8 or 24 bits a pixel.
struct Dib {
    int width = 0, lines = 0, bits = 0;
    int dotsPerInch = 0;               // 0: not told
    std::vector<RGBQUAD> colours;      // none with 24 bits
    std::vector<std::uint8_t> pixels;  // from the top, red first

    PixelRows Rows() const;
};

constexpr std::size_t DibRowBytes(int width, int bits) {
    return (static_cast<std::size_t>(width) * static_cast<std::size_t>(bits) + 31) / 32 * 4;
}

// Up to 8 bits a pixel are levels of grey, 0 is black. With a file header it is a .bmp file, without one what goes into
// global memory.
std::vector<std::uint8_t> PackDib(const PixelRows& rows, int dotsPerInch, bool withFileHeader);
// The same into memory that the caller has for it, of that size.
std::size_t PackedDibSize(const PixelRows& rows, bool withFileHeader);
void PackDib(const PixelRows& rows, int dotsPerInch, bool withFileHeader, std::span<std::uint8_t> to);

// From a file or from memory, with headers of 12 or 40 bytes. Empty when it's damaged, cut off or compressed.
std::optional<Dib> ReadDib(std::span<const std::uint8_t> bytes);
