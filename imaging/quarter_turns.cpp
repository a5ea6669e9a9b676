#include "imaging/quarter_turns.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <vector>

#include "imaging/row_bands.h"

namespace {

struct Target {
    std::uint8_t* pixels;
    std::size_t rowBytes;
    std::uint8_t* Row(int y) const { return pixels + static_cast<std::size_t>(y) * rowBytes; }
};

// ---- Whole bytes

template <std::size_t bytes>
void CopyPixel(const PixelRows& from, int fromX, int fromY, const Target& to, int x, int y) {
    std::memcpy(to.Row(y) + static_cast<std::size_t>(x) * bytes,
                from.Row(fromY) + static_cast<std::size_t>(fromX) * bytes, bytes);
}

// ---- Parts of a byte. The target is empty before

template <int bits>
void CopyPart(const PixelRows& from, int fromX, int fromY, const Target& to, int x, int y) {
    constexpr int mask = (1 << bits) - 1, ofByte = 8 / bits;
    const int value = from.Row(fromY)[fromX / ofByte] >> (8 - bits - fromX % ofByte * bits) & mask;
    to.Row(y)[x / ofByte] |= static_cast<std::uint8_t>(value << (8 - bits - x % ofByte * bits));
}

// Tile by tile: rows become columns, whose places in memory lie far apart. A band of the page's rows becomes whole
// bytes of the result's.
template <auto copy>
void TurnPixels(const PixelRows& page, QuarterTurn turn, const Target& to) {
    constexpr int tile = 32;
    const int width = page.width, lines = page.lines;
    const auto turnTile = [&](int left, int top, int end) {
        for (int y = top; y < end; ++y) {
            for (int x = left; x < std::min(left + tile, width); ++x) {
                if (turn == QuarterTurn::Half) copy(page, x, y, to, width - 1 - x, lines - 1 - y);
                if (turn == QuarterTurn::Right) copy(page, x, y, to, lines - 1 - y, x);
                if (turn == QuarterTurn::Left) copy(page, x, y, to, y, width - 1 - x);
            }
        }
    };
    const auto turnRows = [&](int first, int end) {
        for (int top = first; top < end; top += tile)
            for (int left = 0; left < width; left += tile) turnTile(left, top, std::min(top + tile, end));
    };
    if (page.bits < 8) return turnRows(0, lines);
    ForRowBands(lines, page.rowBytes, turnRows, tile);
}

// ---- Single bits: squares of eight by eight at once

// The first row is the highest byte.
std::uint64_t Transposed(std::uint64_t square) {
    const auto swap = [&](int distance, std::uint64_t which) {
        const std::uint64_t changed = (square ^ square >> distance) & which;
        square ^= changed ^ changed << distance;
    };
    swap(7, 0x00AA00AA00AA00AA);
    swap(14, 0x0000CCCC0000CCCC);
    swap(28, 0x00000000F0F0F0F0);
    return square;
}

void TurnBits(const PixelRows& page, QuarterTurn turn, const Target& to) {
    if (turn == QuarterTurn::Half) return TurnPixels<CopyPart<1>>(page, turn, to);
    const bool isRight = turn == QuarterTurn::Right;
    const int columns = (page.lines + 7) / 8;
    const std::vector<std::uint8_t> emptyRow(page.rowBytes);
    ForRowBands(columns, page.rowBytes * 8, [&](int first, int end) {
        for (int column = first; column < end; ++column) {
            std::array<const std::uint8_t*, 8> rows;  // that become this byte of the result's rows
            for (int i = 0; i < 8; ++i) {
                const int y = isRight ? page.lines - 1 - column * 8 - i : column * 8 + i;
                rows[static_cast<std::size_t>(i)] = y >= 0 && y < page.lines ? page.Row(y) : emptyRow.data();
            }
            for (int x = 0; x < page.width; x += 8) {
                std::uint64_t square = 0;
                for (const std::uint8_t* row : rows) square = square << 8 | row[x / 8];
                square = Transposed(square);
                for (int i = 0; i < std::min(8, page.width - x); ++i) {
                    const int y = isRight ? x + i : page.width - 1 - x - i;
                    to.Row(y)[column] = static_cast<std::uint8_t>(square >> (56 - 8 * i));
                }
            }
        }
    });
}

constexpr struct {
    int bits;
    void (*turn)(const PixelRows& page, QuarterTurn turn, const Target& to);
} kinds[] = {
    {1, TurnBits},
    {2, TurnPixels<CopyPart<2>>},
    {4, TurnPixels<CopyPart<4>>},
    {8, TurnPixels<CopyPixel<1>>},
    {16, TurnPixels<CopyPixel<2>>},
    {24, TurnPixels<CopyPixel<3>>},
    {32, TurnPixels<CopyPixel<4>>},
    {48, TurnPixels<CopyPixel<6>>},
};

}  // namespace

bool CanTurn(int bits) {
    return std::ranges::any_of(kinds, [&](const auto& kind) { return kind.bits == bits; });
}

void TurnByQuarters(const PixelRows& page, QuarterTurn turn, std::uint8_t* result,
                    std::size_t resultRowBytes) {
    const int lines = SwapsSides(turn) ? page.width : page.lines;
    const Target to{result, resultRowBytes};
    if (turn == QuarterTurn::None) {
        const std::size_t rowBytes = std::min(page.rowBytes, resultRowBytes);
        for (int y = 0; y < lines; ++y) std::copy_n(page.Row(y), rowBytes, to.Row(y));
        return;
    }
    if (page.bits < 8) std::fill_n(result, resultRowBytes * static_cast<std::size_t>(lines), std::uint8_t{0});
    for (const auto& kind : kinds) {
        if (kind.bits == page.bits) return kind.turn(page, turn, to);
    }
}
