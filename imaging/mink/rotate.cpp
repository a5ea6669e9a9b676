#include <algorithm>
#include <cmath>
#include <utility>

#include "imaging/bits.h"
#include "imaging/mink/filters.h"
#include "imaging/row_bands.h"

namespace {

constexpr int fractionBits = 13;
constexpr int one = 1 << fractionBits;

// A position in the source, in 1/8192 pixel, and its way to the next pixel of the row.
struct Walk {
    std::int64_t x, y;
    int stepX, stepY;
};

// Narrows [from, end) to the steps at which start + i * step lies in [0, limit).
void KeepInside(std::int64_t start, int step, std::int64_t limit, int& from, int& end) {
    if (step < 0) return KeepInside(limit - 1 - start, -step, limit, from, end);
    const auto stepsUpTo = [&](std::int64_t distance) {  // the first step that reaches it, or `end`
        if (distance <= 0) return 0;
        return step ? static_cast<int>(std::min<std::int64_t>((distance + step - 1) / step, end)) : end;
    };
    from = std::max(from, stepsUpTo(-start));
    end = stepsUpTo(limit - start);
}

BYTE Blend(int topLeft, int topRight, int lowLeft, int lowRight, int right, int down) {
    const auto part = [](int a, int b) { return (a * b + one / 2) >> fractionBits; };
    const int left = one - right, up = one - down;
    const int sum = part(part(left, up), topLeft) + part(part(right, up), topRight) +
                    part(part(left, down), lowLeft) + part(part(right, down), lowRight);
    return static_cast<BYTE>(std::min(sum, 255));
}

template <int channels, bool smooth>
void RotateBytes(const Page& page, Walk at, int from, int end, BYTE* target) {
    for (int i = from; i < end; i++, at.x += at.stepX, at.y += at.stepY) {
        const BYTE* source =
            page.Row(static_cast<int>(at.y >> fractionBits)) + (at.x >> fractionBits) * channels;
        BYTE* pixel = target + static_cast<std::size_t>(i) * channels;
        for (int c = 0; c < channels; c++) {
            if constexpr (smooth) {
                const BYTE* below = source + page.rowBytes;
                pixel[c] = Blend(source[c], source[c + channels], below[c], below[c + channels],
                                 static_cast<int>(at.x & (one - 1)), static_cast<int>(at.y & (one - 1)));
            } else {
                pixel[c] = source[c];
            }
        }
    }
}

void RotateNibbles(const Page& page, Walk at, int from, int end, bool smooth, BYTE* target) {
    const auto nibble = [&](std::int64_t x, int y) { return page.Row(y)[x / 2] >> (x % 2 ? 0 : 4) & 15; };
    for (int i = from; i < end; i++, at.x += at.stepX, at.y += at.stepY) {
        const std::int64_t x = at.x >> fractionBits;
        const int y = static_cast<int>(at.y >> fractionBits);
        const int value =
            !smooth ? nibble(x, y)
                    : std::min<int>(
                          15, Blend(nibble(x, y), nibble(x + 1, y), nibble(x, y + 1), nibble(x + 1, y + 1),
                                    static_cast<int>(at.x & (one - 1)), static_cast<int>(at.y & (one - 1))));
        BYTE& pair = target[i / 2];
        pair = static_cast<BYTE>(i % 2 ? (pair & 0xF0) | value : (pair & 0x0F) | value << 4);
    }
}

// `black` is a buffer for a row of bytes.
void RotateBits(const Page& page, Walk at, int from, int end, bool smooth, BYTE* black) {
    const std::int64_t lastX = page.width - 1, lastY = page.height - 1;
    const int half = smooth ? one / 2 - 1 : 0;  // to the nearest pixel
    for (int i = from; i < end; i++, at.x += at.stepX, at.y += at.stepY) {
        const auto x = static_cast<int>(std::min((at.x + half) >> fractionBits, lastX));
        const auto y = static_cast<int>(std::min((at.y + half) >> fractionBits, lastY));
        black[i] = IsBlack(page.Row(y), x);
    }
}

}  // namespace

Page Rotate(const Page& page, double angle, Pivot pivot, bool smooth) {
    Page turned(page, page.width, page.height, page.bits);
    const int cosine = static_cast<int>(std::cos(angle) * one),
              sine = static_cast<int>(std::sin(angle) * one);
    const int border = smooth && page.bits > 1 ? 1 : 0;  // blending needs the next pixel

    ForRowBands(page.height, page.rowBytes * (page.bits == 1 ? 8 : 1), [&](int first, int last) {
        std::vector<BYTE> black(page.bits == 1 ? static_cast<std::size_t>(page.width) : 0);
        for (int y = first; y < last; y++) {
            Walk at{std::llround((one - cosine) * pivot.x + sine * (y - pivot.y)),
                    std::llround(one * pivot.y + sine * pivot.x + cosine * (y - pivot.y)), cosine, -sine};
            int from = 0, end = page.width;
            KeepInside(at.x, at.stepX, std::int64_t{page.width - border} << fractionBits, from, end);
            KeepInside(at.y, at.stepY, std::int64_t{page.height - border} << fractionBits, from, end);
            end = std::max(from, end);
            at.x += std::int64_t{at.stepX} * from;
            at.y += std::int64_t{at.stepY} * from;

            BYTE* target = turned.Row(y);
            if (page.bits == 1) {
                std::fill(black.begin(), black.end(), BYTE{1});
                RotateBits(page, at, from, end, smooth, black.data());
                PackPixels(black.data(), page.width, target);
                continue;
            }
            turned.Paint(y, 0, from, Shade::Black);
            turned.Paint(y, end, page.width, Shade::Black);
            if (page.bits == 4)
                RotateNibbles(page, at, from, end, smooth, target);
            else if (page.bits == 8 && smooth)
                RotateBytes<1, true>(page, at, from, end, target);
            else if (page.bits == 8)
                RotateBytes<1, false>(page, at, from, end, target);
            else if (smooth)
                RotateBytes<3, true>(page, at, from, end, target);
            else
                RotateBytes<3, false>(page, at, from, end, target);
        }
    });
    return turned;
}
