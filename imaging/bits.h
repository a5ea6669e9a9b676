// Rows of 1-bit pixels: the leftmost is the highest bit of its byte, 1 is black.
#pragma once

#include <bit>
#include <cstdint>
#include <cstring>

#include "platform/types.h"

constexpr bool IsBlack(const BYTE* row, int x) {
    return row[x >> 3] >> (7 - (x & 7)) & 1;
}

constexpr int wordPixels = 64;

inline std::uint64_t LoadWord(const BYTE* bytes) {
    std::uint64_t word;
    std::memcpy(&word, bytes, sizeof(word));
    return std::endian::native == std::endian::little ? __builtin_bswap64(word) : word;
}

// Pixels [from, end) that lie in up to eight bytes, the first as the highest bit. Only bytes that hold some are read, or others
// before them in the row.
inline std::uint64_t LoadPixels(const BYTE* row, int from, int end) {
    const int last = (end + 7) / 8;
    std::uint64_t word = 0;
    if (last >= 8) {
        word = LoadWord(row + last - 8) << (from - 8 * (last - 8));
    } else {
        for (int i = 0; i < last; i++) word |= std::uint64_t{row[i]} << (56 - 8 * i);
        word <<= from;
    }
    return word & ~std::uint64_t{0} << (wordPixels - (end - from));
}

// The first pixel of the colour in [from, end); `end` when there is none.
int FindPixel(const BYTE* row, int from, int end, bool black);
// The last one in [0, end); -1 when there is none.
int FindLastPixel(const BYTE* row, int end, bool black);

int CountBlack(const BYTE* row, int from, int end);
// Adds how many lie in each `side` pixels of the row, counted from its beginning.
void CountBlack(const BYTE* row, int from, int end, int side, std::uint16_t* counts);

void FillPixels(BYTE* row, int from, int end, bool black);

// `count` bits, from and to any place in a row.
void CopyBits(const BYTE* source, int sourceBit, BYTE* target, int targetBit, int count);

// Calls use(from, end) for each run of the colour.
template <typename Use>
void ForEachRun(const BYTE* row, int width, bool black, Use use) {
    for (int from = FindPixel(row, 0, width, black); from < width;) {
        const int end = FindPixel(row, from, width, !black);
        use(from, end);
        from = FindPixel(row, end, width, black);
    }
}

// A byte a pixel: 1 where it's below its limit.
void FindDarker(const BYTE* row, const BYTE* limits, int count, BYTE* pixels);

// A byte a pixel, 1 or 0, into bits. The rest of the last byte becomes 0.
void PackPixels(const BYTE* pixels, int count, BYTE* row);
// Back again: a byte a pixel, 255 for 1.
void UnpackPixels(const BYTE* row, int count, BYTE* pixels);

// The other way round, in place. Also for rows of 2, 4, 8 and 24 bits a pixel.
void MirrorPixels(BYTE* row, int width, int bits);
