// Cheques as BMP and TIFF files, in memory until they are written.
#pragma once

#include <cstdint>
#include <vector>

#include "imaging/turn_upright.h"

// How the profile calls them. Lines come from the lower edge up: turned a quarter, the cheque is upright.
enum class ImageFormat { Bitmap = 1, UprightBitmap, Tiff, UprightTiff };

struct ImageFile {
    std::vector<std::uint8_t> bytes;
    std::size_t headerBytes = 0;
};

constexpr bool IsImageFormat(int format) {
    return format >= 1 && format <= 4;
}
constexpr bool IsUpright(ImageFormat format) {
    return format == ImageFormat::UprightBitmap || format == ImageFormat::UprightTiff;
}

// Of 1, 4 or 8 bits a dot; 0 is black. With a quality, up to 100, bitmaps in grey become JPEG files.
ImageFile PackImage(const PixelRows& lines, ImageFormat format, int dotsPerInch, int jpegQuality = 0);

// The same lines in black and white: dots from `threshold` on are white.
std::vector<std::uint8_t> MakeBitonal(const PixelRows& lines, int threshold);
