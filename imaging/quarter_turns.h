// Pages turned by quarters, without a loss.
#pragma once

#include "imaging/turn_upright.h"

enum class QuarterTurn { None, Right, Half, Left };  // Right is clockwise

// That makes a page upright, by its Orientation in TIFF's sense; mirrored ones aren't turned.
constexpr QuarterTurn TurnOfOrientation(int orientation) {
    switch (orientation) {
        case 3: return QuarterTurn::Half;
        case 6: return QuarterTurn::Right;
        case 8: return QuarterTurn::Left;
        default: return QuarterTurn::None;
    }
}

constexpr bool SwapsSides(QuarterTurn turn) {
    return turn == QuarterTurn::Right || turn == QuarterTurn::Left;
}

// Whether there are rows of so many bits a pixel: 1, 2, 4, 8, 16, 24, 32 and 48.
bool CanTurn(int bits);

// `result` has room for all rows of the turned page. The bits that pad its rows become 0.
void TurnByQuarters(const PixelRows& page, QuarterTurn turn, std::uint8_t* result,
                    std::size_t resultRowBytes);
