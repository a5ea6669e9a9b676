/*
 * Turns pages by quarters, with a way of copying chosen by the bits of a pixel. TurnByQuarters
 * copies unturned pages itself, clears the result if pixels are smaller than a byte, and leaves
 * the rest to the matching entry of a table. A right turn takes pixel (x, y) to column lines - 1 -
 * y of row x, a left one to column y of row width - 1 - x, and a half turn reverses both. Where
 * ForRowBands splits the work, each band writes bytes of its own; changes have to keep that.
 */
#include "imaging/quarter_turns.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <vector>

#include "imaging/bits.h"
#include "imaging/row_bands.h"

namespace {

struct Target {
    std::uint8_t* pixels;
    std::size_t rowBytes;
    std::uint8_t* Row(int y) const { return pixels + static_cast<std::size_t>(y) * rowBytes; }
};

constexpr int tile = 32;  // pixels: rows become columns, whose places in memory lie far apart

// ---- Whole bytes

// Along the new rows, so that only reading jumps.
template <std::size_t bytes>
void TurnTile(const PixelRows& page, QuarterTurn turn, const Target& to, int left, int top, int end) {
    // Whatever isn't Right is taken for Left here, so half turns have to be dealt with before.
    const bool isRight = turn == QuarterTurn::Right;
    const auto rowBytes = static_cast<std::ptrdiff_t>(page.rowBytes), step = isRight ? -rowBytes : rowBytes;
    for (int x = left; x < std::min(left + tile, page.width); ++x) {
        // A right turn reads upwards from the tile's last row. Of 100 lines, rows 32 to 63 fill
        // columns 36 to 67: row 63 comes to 100 - 64 = 36, row 32 to 67.
        const std::uint8_t* source = page.Row(isRight ? end - 1 : top) + static_cast<std::size_t>(x) * bytes;
        std::uint8_t* target = to.Row(isRight ? x : page.width - 1 - x) +
                               static_cast<std::size_t>(isRight ? page.lines - end : top) * bytes;
        for (int y = top; y < end; ++y, source += step, target += bytes) std::memcpy(target, source, bytes);
    }
}

template <std::size_t bytes>
void TurnRowRound(const std::uint8_t* source, int width, std::uint8_t* target) {
    // Starts behind the last pixel and steps back before each copy. Pixels change their order, but
    // the bytes within each keep theirs. Source and target mustn't overlap.
    source += static_cast<std::size_t>(width) * bytes;
    for (int x = 0; x < width; ++x, target += bytes) std::memcpy(target, source -= bytes, bytes);
}

template <std::size_t bytes>
void TurnBytes(const PixelRows& page, QuarterTurn turn, const Target& to) {
    ForRowBands(
        page.lines, page.rowBytes,
        [&](int first, int last) {
            for (int top = first; top < last; top += tile) {
                // A band needn't be a multiple of the tile, so the last tile may be lower.
                const int end = std::min(top + tile, last);
                if (turn == QuarterTurn::Half) {
                    for (int y = top; y < end; ++y)
                        TurnRowRound<bytes>(page.Row(y), page.width, to.Row(page.lines - 1 - y));
                    continue;
                }
                for (int left = 0; left < page.width; left += tile)
                    TurnTile<bytes>(page, turn, to, left, top, end);
            }
        },
        tile);
}

// ---- Parts of a byte

void TurnRowsRound(const PixelRows& page, const Target& to) {
    // Only bytes that hold pixels, as the page's rows may be longer: 43 pixels of 2 bits need 11.
    // Reversing the order of the rows and mirroring each one makes the half turn.
    const std::size_t rowBytes = (static_cast<std::size_t>(page.width * page.bits) + 7) / 8;
    ForRowBands(page.lines, page.rowBytes, [&](int first, int end) {
        for (int y = first; y < end; ++y) {
            std::uint8_t* row = to.Row(page.lines - 1 - y);
            std::copy_n(page.Row(y), rowBytes, row);
            MirrorPixels(row, page.width, page.bits);
        }
    });
}

template <int bits>
void TurnParts(const PixelRows& page, QuarterTurn turn, const Target& to) {
    if (turn == QuarterTurn::Half) return TurnRowsRound(page, to);
    constexpr int mask = (1 << bits) - 1, ofByte = 8 / bits;
    const bool isRight = turn == QuarterTurn::Right;
    // Not split into bands: neighbouring rows of the page meet in one byte of the result, four of
    // them at 2 bits, and bands could then change the same byte.
    for (int y = 0; y < page.lines; ++y) {
        for (int x = 0; x < page.width; ++x) {
            // The first pixel is in the highest bits. At 2 bits, x = 5 is in byte 1, shifted by 8
            // - 2 - 2 = 4.
            const int value = page.Row(y)[x / ofByte] >> (8 - bits - x % ofByte * bits) & mask;
            const int column = isRight ? page.lines - 1 - y : y, row = isRight ? x : page.width - 1 - x;
            // Adds to what is there, so the result must be zero beforehand; TurnByQuarters sees to
            // it.
            to.Row(row)[column / ofByte] |=
                static_cast<std::uint8_t>(value << (8 - bits - column % ofByte * bits));
        }
    }
}

// ---- Single bits: squares of eight by eight at once

// The first row is the highest byte.
std::uint64_t Transposed(std::uint64_t square) {
    // Exchanges the bits in `which` with those `distance` places higher. Row 0, column 1 is bit 62
    // and row 1, column 0 is bit 55, hence 7 for single bits; squares of two and of four are then
    // 14 and 28 apart.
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
    if (turn == QuarterTurn::Half) return TurnRowsRound(page, to);
    const bool isRight = turn == QuarterTurn::Right;
    const int columns = (page.lines + 7) / 8;
    const std::vector<std::uint8_t> emptyRow(page.rowBytes);
    // Bands are of the result's byte columns, not of the page's rows, so no two write the same
    // byte. Each column reads eight rows, hence the factor.
    ForRowBands(columns, page.rowBytes * 8, [&](int first, int end) {
        for (int column = first; column < end; ++column) {
            std::array<const std::uint8_t*, 8> rows;  // that become this byte of the result's rows
            for (int i = 0; i < 8; ++i) {
                // Past the last line, empty rows fill the byte with zeros. With 75 lines turned
                // right, column 9 takes rows 2, 1 and 0, then five empty ones.
                const int y = isRight ? page.lines - 1 - column * 8 - i : column * 8 + i;
                rows[static_cast<std::size_t>(i)] = y >= 0 && y < page.lines ? page.Row(y) : emptyRow.data();
            }
            for (int x = 0; x < page.width; x += 8) {
                std::uint64_t square = 0;
                for (const std::uint8_t* row : rows) square = square << 8 | row[x / 8];
                square = Transposed(square);
                // At the right edge fewer rows are written: with 43 pixels, x = 40 leaves three,
                // and the bits that pad the page's rows are dropped.
                for (int i = 0; i < std::min(8, page.width - x); ++i) {
                    const int y = isRight ? x + i : page.width - 1 - x - i;
                    to.Row(y)[column] = static_cast<std::uint8_t>(square >> (56 - 8 * i));
                }
            }
        }
    });
}

// Both CanTurn and TurnByQuarters go by this table, so a new depth needs only an entry here.
constexpr struct {
    int bits;
    void (*turn)(const PixelRows& page, QuarterTurn turn, const Target& to);
} kinds[] = {
    {1, TurnBits},      {2, TurnParts<2>},  {4, TurnParts<4>},  {8, TurnBytes<1>},
    {16, TurnBytes<2>}, {24, TurnBytes<3>}, {32, TurnBytes<4>}, {48, TurnBytes<6>},
};

}  // namespace

bool CanTurn(int bits) {
    return std::ranges::any_of(kinds, [&](const auto& kind) { return kind.bits == bits; });
}

void TurnByQuarters(const PixelRows& page, QuarterTurn turn, std::uint8_t* result,
                    std::size_t resultRowBytes) {
    const int lines = SwapsSides(turn) ? page.width : page.lines;
    const Target to{result, resultRowBytes};
    // Has to be settled first, since the functions in the table would take None for a left turn.
    if (turn == QuarterTurn::None) {
        const std::size_t rowBytes = std::min(page.rowBytes, resultRowBytes);
        for (int y = 0; y < lines; ++y) std::copy_n(page.Row(y), rowBytes, to.Row(y));
        return;
    }
    if (page.bits < 8) std::fill_n(result, resultRowBytes * static_cast<std::size_t>(lines), std::uint8_t{0});
    // For a depth that isn't in the table the loop ends without turning anything; CanTurn tells
    // beforehand.
    for (const auto& kind : kinds) {
        if (kind.bits == page.bits) return kind.turn(page, turn, to);
    }
}
