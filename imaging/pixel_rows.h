// Pixels that lie in memory, row by row from the top: to read, or to change in place.
#pragma once

#include <cstddef>
#include <cstdint>

struct PixelRows {
    const std::uint8_t* pixels;
    std::size_t rowBytes;
    int width, lines;
    int bits;  // a pixel

    const std::uint8_t* Row(int y) const { return pixels + static_cast<std::size_t>(y) * rowBytes; }
};

// Who changes them knows how many bits a pixel has.
struct WritableRows {
    std::uint8_t* pixels;
    std::size_t rowBytes;
    int width, lines;

    std::uint8_t* Row(int y) const { return pixels + static_cast<std::size_t>(y) * rowBytes; }
};
