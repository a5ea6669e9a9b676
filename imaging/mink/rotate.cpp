#include <algorithm>
#include <cmath>
#include <vector>

#include "imaging/bits.h"
#include "imaging/mink/filters.h"
#include "imaging/row_bands.h"
#include "imaging/turned_rows.h"

namespace {

constexpr int fractionBits = 13;
constexpr int one = 1 << fractionBits;

BYTE Blend(int topLeft, int topRight, int lowLeft, int lowRight, int right, int down) {
    const auto part = [](int a, int b) { return (a * b + one / 2) >> fractionBits; };
    const int left = one - right, up = one - down;
    const int sum = part(part(left, up), topLeft) + part(part(right, up), topRight) +
                    part(part(left, down), lowLeft) + part(part(right, down), lowRight);
    return static_cast<BYTE>(std::min(sum, 255));
}

// Pixels [from, end) of the new row `y`, each the old one at its place.
void CopyRow(const Page& page, TurnedRow at, int from, int end, const Page& turned, int y) {
    const int slip = static_cast<int>(at.stepX) - one, stepDown = static_cast<int>(at.stepY);
    while (from < end) {
        const int right = static_cast<int>(at.x & (one - 1)), down = static_cast<int>(at.y & (one - 1));
        const int piece =
            std::min({end - from, StepsWithin(right, slip, one), StepsWithin(down, stepDown, one)});
        CopyPixels(page, static_cast<int>(at.x >> fractionBits), static_cast<int>(at.y >> fractionBits),
                   turned, from, y, piece);
        from += piece;
        at.Advance(piece);
    }
}

// The same for 1 bit, where most pieces are shorter than a byte. With `nearest` a place half a pixel before
// the next pixel counts as that.
void CopyBitRow(const Page& page, TurnedRow at, int from, int end, bool nearest, BYTE* target) {
    const std::int64_t lastX = page.width - 1, lastY = page.height - 1;
    const int half = nearest ? one / 2 - 1 : 0;
    std::vector<BYTE> black(static_cast<std::size_t>(page.width), 1);
    for (int i = from; i < end; i++, at.Advance(1)) {
        const auto x = static_cast<int>(std::min((at.x + half) >> fractionBits, lastX));
        const auto y = static_cast<int>(std::min((at.y + half) >> fractionBits, lastY));
        black[static_cast<std::size_t>(i)] = IsBlack(page.Row(y), x);
    }
    PackPixels(black.data(), page.width, target);
}

template <int channels>
void BlendBytes(const Page& page, TurnedRow at, int from, int end, BYTE* target) {
    for (int i = from; i < end; i++, at.Advance(1)) {
        const BYTE* above =
            page.Row(static_cast<int>(at.y >> fractionBits)) + (at.x >> fractionBits) * channels;
        const BYTE* below = above + page.rowBytes;
        const int right = static_cast<int>(at.x & (one - 1)), down = static_cast<int>(at.y & (one - 1));
        BYTE* pixel = target + static_cast<std::size_t>(i) * channels;
        for (int c = 0; c < channels; c++)
            pixel[c] = Blend(above[c], above[c + channels], below[c], below[c + channels], right, down);
    }
}

void BlendNibbles(const Page& page, TurnedRow at, int from, int end, BYTE* target) {
    const auto nibble = [&](std::int64_t x, int y) { return page.Row(y)[x / 2] >> (x % 2 ? 0 : 4) & 15; };
    for (; from < end; from++, at.Advance(1)) {
        const std::int64_t x = at.x >> fractionBits;
        const int y = static_cast<int>(at.y >> fractionBits);
        const int value =
            std::min<int>(15, Blend(nibble(x, y), nibble(x + 1, y), nibble(x, y + 1), nibble(x + 1, y + 1),
                                    static_cast<int>(at.x & (one - 1)), static_cast<int>(at.y & (one - 1))));
        BYTE& pair = target[from / 2];
        pair = static_cast<BYTE>(from % 2 ? (pair & 0xF0) | value : (pair & 0x0F) | value << 4);
    }
}

}  // namespace

Page Rotate(const Page& page, double angle, Pivot pivot, bool smooth) {
    Page turned(page, page.width, page.height, page.bits);
    const int cosine = static_cast<int>(std::cos(angle) * one),
              sine = static_cast<int>(std::sin(angle) * one);
    const int border = smooth && page.bits > 1 ? 1 : 0;  // blending needs the next pixel

    ForRowBands(page.height, page.rowBytes * (page.bits == 1 ? 8 : 1), [&](int first, int last) {
        for (int y = first; y < last; y++) {
            TurnedRow at{std::llround((one - cosine) * pivot.x + sine * (y - pivot.y)),
                         std::llround(one * pivot.y + sine * pivot.x + cosine * (y - pivot.y)), cosine,
                         -sine};
            int from = 0, end = page.width;
            KeepInside(at.x, at.stepX, std::int64_t{page.width - border} << fractionBits, from, end);
            KeepInside(at.y, at.stepY, std::int64_t{page.height - border} << fractionBits, from, end);
            at.Advance(from);

            BYTE* target = turned.Row(y);
            if (page.bits == 1) {
                CopyBitRow(page, at, from, end, smooth, target);
                continue;
            }
            turned.Paint(y, 0, from, Shade::Black);
            turned.Paint(y, end, page.width, Shade::Black);
            if (!smooth)
                CopyRow(page, at, from, end, turned, y);
            else if (page.bits == 4)
                BlendNibbles(page, at, from, end, target);
            else if (page.bits == 8)
                BlendBytes<1>(page, at, from, end, target);
            else
                BlendBytes<3>(page, at, from, end, target);
        }
    });
    return turned;
}
