// Rows of 1-bit pixels: the leftmost is the highest bit of its byte, 1 is black.
#pragma once

#include "platform/types.h"

constexpr bool IsBlack(const BYTE* row, int x) {
    return row[x >> 3] >> (7 - (x & 7)) & 1;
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
