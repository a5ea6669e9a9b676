/*
 * Fills pages with random bits, turns them each way at every depth that CanTurn names, and
 * compares each pixel with the one at the place where it should have come. Page owns the memory
 * and reads single pixels by its own arithmetic, apart from the code under test.
 */
#include "imaging/quarter_turns.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

namespace {

// `rows` points into `data`, so `data` must be declared before it. A copy would still point to the
// first page's memory; moving keeps the buffer and the pointer valid.
struct Page {
    Page(int width, int lines, int bits)
        : rowBytes((static_cast<std::size_t>(width * bits) + 7) / 8),
          data(rowBytes * static_cast<std::size_t>(lines)),
          rows{data.data(), rowBytes, width, lines, bits} {}
    Page Turned(QuarterTurn turn) const {
        const bool swaps = SwapsSides(turn);
        Page page(swaps ? rows.lines : rows.width, swaps ? rows.width : rows.lines, rows.bits);
        TurnByQuarters(rows, turn, page.data.data(), page.rowBytes);
        return page;
    }
    int At(int x, int y) const {
        const int first = x * rows.bits, byte = rows.Row(y)[first / 8];
        // At 2 bits, x = 5 begins at bit 10: byte 1, shifted by 4. Pixels of whole bytes are
        // compared by their first byte.
        return rows.bits < 8 ? byte >> (8 - rows.bits - first % 8) & ((1 << rows.bits) - 1) : byte;
    }

    std::size_t rowBytes;
    std::vector<std::uint8_t> data;
    PixelRows rows;
};

// Sizes that fill no byte, no square of eight and no tile.
TEST(QuarterTurns, EveryPixelComesToItsPlace) {
    // 43 is 5 * 8 + 3 and 32 + 11; 75 is 9 * 8 + 3 and 2 * 32 + 11.
    constexpr int width = 43, lines = 75;
    std::mt19937 random(1);
    for (const int bits : {1, 2, 4, 8, 16, 24, 32, 48}) {
        Page page(width, lines, bits);
        // Padding bits become random too, so any that strayed into the turned page would show.
        std::ranges::generate(page.data, [&] { return static_cast<std::uint8_t>(random()); });
        const Page right = page.Turned(QuarterTurn::Right), left = page.Turned(QuarterTurn::Left),
                   half = page.Turned(QuarterTurn::Half);
        int wrong = 0;
        for (int y = 0; y < lines; ++y) {
            for (int x = 0; x < width; ++x) {
                const int pixel = page.At(x, y);
                wrong += right.At(lines - 1 - y, x) != pixel;
                wrong += left.At(y, width - 1 - x) != pixel;
                wrong += half.At(width - 1 - x, lines - 1 - y) != pixel;
            }
        }
        EXPECT_EQ(wrong, 0) << bits;
    }
}

}  // namespace
