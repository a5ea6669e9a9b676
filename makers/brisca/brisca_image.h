// The picture that all image libraries of Brisca take. Most of them write to any memory that has room for the result,
// also to the picture's own.
#pragma once

#include "imaging/turn_upright.h"
#include "platform/types.h"

struct BriscaImage {
    enum Layout : DWORD { Pixels = 0, Planes = 1 };  // only whole pixels are taken

    DWORD size = 52;       // says "this layout"
    BYTE* bits = nullptr;  // the top row
    DWORD reserved[2] = {};
    DWORD width = 0;
    DWORD lines = 0;
    DWORD rowBytes = 0;
    DWORD byteCount = 0;
    DWORD bitsPerSample = 8;    // 1 or 8
    DWORD samplesPerPixel = 1;  // 1: counts ink, 0 is white; 3: red, green and blue, which count light
    DWORD layout = Pixels;
    DWORD xResolution = 0;  // dots an inch
    DWORD yResolution = 0;

    bool CountsInk() const { return samplesPerPixel == 1; }
    PixelRows Rows() const {
        return {bits, rowBytes, static_cast<int>(width), static_cast<int>(lines),
                static_cast<int>(bitsPerSample * samplesPerPixel)};
    }
    bool IsSound() const {
        const DWORD pixelBits = bitsPerSample * samplesPerPixel;
        return size == 52 && bits && layout == Pixels && width > 0 && width < 0x10000 && lines > 0 &&
               lines < 0x1000000 && (pixelBits == 1 || pixelBits == 8 || pixelBits == 24) &&
               ULONGLONG{rowBytes} * 8 >= ULONGLONG{width} * pixelBits;
    }
};

// Rows of black and white that these libraries make aren't padded: 1 is black, the leftmost pixel is the highest bit.
constexpr std::size_t BriscaBitRowBytes(DWORD width) {
    return (width + 7) / 8;
}

enum BriscaError : DWORD { BriscaFine = 0, BriscaNoMemory = 8, BriscaWrongParameter = 87 };
