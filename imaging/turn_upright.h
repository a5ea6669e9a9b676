// A page that lies crooked is made upright, fast: with vectors, on all cores.
#pragma once

#include <array>
#include <cmath>
#include <cstddef>
#include <cstdint>

#include "imaging/pixel_rows.h"

// A rectangle that lies turned on the page.
struct TurnedArea {
    double middleX, middleY;
    int width, lines;
    double angle;  // degrees, clockwise

    // Its first dot, where it isn't turned.
    int Left() const { return static_cast<int>(std::lround(middleX - (width - 1) / 2.0)); }
    int Top() const { return static_cast<int>(std::lround(middleY - (lines - 1) / 2.0)); }
};

// The whole of a page that lies turned by so many degrees.
constexpr TurnedArea AllOf(const PixelRows& page, double angle) {
    return {(page.width - 1) / 2.0, (page.lines - 1) / 2.0, page.width, page.lines, angle};
}

// What the area has beyond the page: a byte for all colours, or one for each. With 1 bit a pixel 0 or 1.
struct Paper {
    constexpr Paper(std::uint8_t level) : bytes{level, level, level} {}
    constexpr Paper(std::uint8_t first, std::uint8_t second, std::uint8_t third)
        : bytes{first, second, third} {}
    std::array<std::uint8_t, 3> bytes;
};

// Bits are always the nearest. Pages that become black and white lose thin strokes when they are blended first.
enum class TurnedBytes { BlendedOfFour, Nearest };

// For 1, 8 or 24 bits a pixel. The new rows have the area's size and the page's bits.
void TurnUpright(const PixelRows& page, const TurnedArea& area, Paper paper, std::uint8_t* result,
                 std::size_t resultRowBytes, TurnedBytes bytes = TurnedBytes::BlendedOfFour);
