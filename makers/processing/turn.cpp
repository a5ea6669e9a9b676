// Turning a page by a few degrees around its middle.
#include <cmath>
#include <numbers>

#include "imaging/bits.h"
#include "imaging/turned_rows.h"
#include "makers/processing/geometry_filters.h"

namespace {

// Positions are fixed-point numbers with 16 bits of fraction: 1.5 pixels are 98304.
constexpr int unit = 1 << 16;  // a pixel

void TurnBits(const Pixels& from, TurnedRow at, int x, int end, BYTE* row, BYTE fill) {
    for (; x < end; ++x, at.Advance(1)) {
        const bool bit = IsBlack(from.Row(static_cast<int>(at.y >> 16)), static_cast<int>(at.x >> 16));
        // The row comes already filled, so only bits that differ from the fill are flipped. Pixel
        // 10 is bit 0x20 of byte 1.
        if (bit != (fill != 0)) row[x >> 3] = static_cast<BYTE>(row[x >> 3] ^ 0x80 >> (x & 7));
    }
}

// Each byte is mixed from its four neighbours.
template <int bytes>
void TurnBytes(const Pixels& from, TurnedRow at, int x, int end, BYTE* row, BYTE) {
    const std::size_t rowBytes = from.RowBytes();
    for (; x < end; ++x, at.Advance(1)) {
        // The upper 8 bits of the fraction are the weights: at x = 2.25, right is 64, so pixel 2
        // counts 192 and pixel 3 counts 64 of 256.
        const int right = static_cast<int>(at.x >> 8 & 0xFF), down = static_cast<int>(at.y >> 8 & 0xFF);
        const BYTE* pixel = from.Row(static_cast<int>(at.y >> 16)) + (at.x >> 16) * bytes;
        for (int i = 0; i < bytes; ++i, ++pixel) {
            const int upper = pixel[0] * (256 - right) + pixel[bytes] * right;
            const int lower = pixel[rowBytes] * (256 - right) + pixel[rowBytes + bytes] * right;
            // Both mixings scale by 256, together by 65536, which the shift takes out again; four
            // neighbours of 255 give exactly 255.
            row[x * bytes + i] = static_cast<BYTE>((upper * (256 - down) + lower * down) >> 16);
        }
    }
}

}  // namespace

Pixels Turned(const Pixels& pixels, double degrees, BYTE fill) {
    const double angle = degrees * std::numbers::pi / 180;
    const double sine = std::sin(angle), cosine = std::cos(angle);
    const double middleX = pixels.Width() / 2.0, middleY = pixels.Rows() / 2.0;
    const auto turnRow = pixels.IsBitonal() ? TurnBits : pixels.IsColor() ? TurnBytes<3> : TurnBytes<1>;
    // Bits come from the nearest pixel; mixing needs the next one, too.
    const double nearest = pixels.IsBitonal() ? 0.5 : 0;
    const int border = pixels.IsBitonal() ? 0 : 1;
    const auto units = [](double dots) { return static_cast<std::int64_t>(std::lround(dots * unit)); };
    // Starts out filled, so places whose source lies outside the page need no further work.
    Pixels turned(pixels, fill);
    for (int y = 0; y < pixels.Rows(); ++y) {
        // Goes backwards, from each target row to where its first pixel comes from, so no target
        // pixel is left out. At 0 degrees this is column 0 of row y.
        const double x0 = -middleX * cosine - (y - middleY) * sine,
                     y0 = -middleX * sine + (y - middleY) * cosine;
        TurnedRow at{units(x0 + middleX + nearest), units(y0 + middleY + nearest), units(cosine),
                     units(sine)};
        int x = 0, end = pixels.Width();
        // The row functions check no bounds themselves, so x and end must be narrowed for both
        // axes first. The position still belongs to column 0 and has to be advanced to x
        // afterwards.
        KeepInside(at.x, at.stepX, std::int64_t{pixels.Width() - border} * unit, x, end);
        KeepInside(at.y, at.stepY, std::int64_t{pixels.Rows() - border} * unit, x, end);
        at.Advance(x);
        turnRow(pixels, at, x, end, turned.EditRow(y), fill);
    }
    return turned;
}
