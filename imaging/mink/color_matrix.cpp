/*
 * Multiplies the colours of each pixel by a 3 by 3 matrix, in place, for lines stored as separate
 * planes. The entry point cuts each line into short chunks and picks the left or right matrix for
 * each. An adjuster for the plane layout then copies the old values of a chunk and has each result
 * mixed from these copies, since every result needs planes that others overwrite.
 */
#include <algorithm>

#include "imaging/mink.h"

namespace {

// One component of `count` pixels: the sum of three planes, each times its factor.
void Mix(const BYTE* a, const BYTE* b, const BYTE* c, const LONG* factors, int shift, BYTE* result,
         int count) {
    // Unsigned sums wrap around where signed ones would be undefined on overflow, and negative
    // factors still come out right after the cast back. With factors 256, 64, -64 and shift 8, the
    // values 200, 100, 50 give 54400 >> 8 = 212.
    const auto f0 = static_cast<DWORD>(factors[0]), f1 = static_cast<DWORD>(factors[1]),
               f2 = static_cast<DWORD>(factors[2]);
    for (int i = 0; i < count; i++) {
        const auto sum = static_cast<LONG>(f0 * a[i] + f1 * b[i] + f2 * c[i]);
        result[i] = static_cast<BYTE>(std::clamp(sum >> shift, 0, 255));
    }
}

// Pixels at a time: their old values wait in a buffer while the planes are written.
constexpr int chunk = 256;

// Holds at most `chunk` values; only the first `count` are set.
struct Chunk {
    explicit Chunk(const BYTE* plane, int count) { std::copy_n(plane, count, values); }
    operator const BYTE*() const { return values; }
    BYTE values[chunk];
};

void AdjustLine(BYTE* planes, int width, int count, const ColorMatrix& matrix) {
    // Keeps the shift within the 32 bits of a sum.
    const int shift = matrix.shift & 31;
    BYTE *p0 = planes, *p1 = p0 + width, *p2 = p1 + width;
    const Chunk a(p0, count), b(p1, count), c(p2, count);
    Mix(a, b, c, matrix.m, shift, p0, count);
    Mix(a, b, c, matrix.m + 3, shift, p1, count);
    Mix(a, b, c, matrix.m + 6, shift, p2, count);
}

// Two lines share red and blue but have a green each. Both greens are mixed with the shared
// planes; the new red takes the second green, the new blue the first.
void AdjustPair(BYTE* planes, int width, int count, const ColorMatrix& matrix) {
    const int shift = matrix.shift & 31;
    BYTE *p0 = planes, *p1 = p0 + width, *p2 = p1 + width, *p3 = p2 + width;
    const Chunk blue(p0, count), green1(p1, count), red(p2, count), green2(p3, count);
    Mix(red, green2, blue, matrix.m, shift, p2, count);
    Mix(red, green1, blue, matrix.m + 3, shift, p1, count);
    Mix(red, green2, blue, matrix.m + 3, shift, p3, count);
    Mix(red, green1, blue, matrix.m + 6, shift, p0, count);
}

// The last line of an odd number has no red of its own.
void AdjustSingle(BYTE* planes, int width, int count, const ColorMatrix& matrix) {
    const int shift = matrix.shift & 31;
    BYTE *p0 = planes, *p1 = p0 + width;
    // Two planes back lies the red of the pair before, so at least one pair must precede this
    // line.
    const Chunk blue(p0, count), green(p1, count), red(p0 - 2 * static_cast<std::ptrdiff_t>(width), count);
    Mix(red, green, blue, matrix.m + 6, shift, p0, count);
    Mix(red, green, blue, matrix.m + 3, shift, p1, count);
}

}  // namespace

void ZELK_ImgFlt_AdjustRGB(BYTE* planes, int width, int lines, int mode, int split, const ColorMatrix* matrix,
                           const ColorMatrix* rightMatrix) {
    mode &= 0xFF;
    if (!planes || !matrix || (split && !rightMatrix) || width <= 0) return;
    if (mode > SharedPlanes || (mode == SharedPlanes && lines < 2)) return;

    const auto forEachChunk = [&](auto adjust) {
        // A chunk ends at the middle, so it needs one matrix only: a split width of 601 gives 256
        // and 44 pixels on the left, 256 and 45 on the right.
        const int middle = split ? width / 2 : width;
        for (int x = 0; x < width;) {
            const int count = std::min(chunk, (x < middle ? middle : width) - x);
            adjust(planes + x, width, count, x < middle ? *matrix : *rightMatrix);
            x += count;
        }
    };
    const auto plane = static_cast<std::size_t>(width);
    if (mode == ThreePlanes) {
        for (int line = 0; line < lines; line++, planes += 3 * plane) forEachChunk(AdjustLine);
        return;
    }
    // The lambda sees `planes` by reference, so after the last pair it points at the odd line.
    for (int line = 0; line + 1 < lines; line += 2, planes += 4 * plane) forEachChunk(AdjustPair);
    if (lines % 2) forEachChunk(AdjustSingle);
}
