#pragma once

#include <cstddef>
#include <cstdint>

struct BitRows {
    std::uint8_t* pixels;  // as in bits.h
    std::size_t rowBytes;
    int width, lines;

    std::uint8_t* Row(int y) const { return pixels + static_cast<std::size_t>(y) * rowBytes; }
};

// Removes what fits into a square of `largest` pixels and touches nothing of its colour, not even by a corner.
void RemoveSpecks(const BitRows& page, int largest, bool black = true);
