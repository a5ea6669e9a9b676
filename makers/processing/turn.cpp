// Turning a page by a few degrees around its middle.
#include <cmath>
#include <numbers>

#include "makers/processing/geometry_filters.h"

namespace {

constexpr int unit = 1 << 16;  // a pixel

// Where the pixels of one row come from, in units.
struct Source {
    std::int64_t x, y;
    std::int64_t stepX, stepY;
};

void TurnBits(const Pixels& from, Source at, BYTE* row, BYTE fill) {
    for (int x = 0; x < from.Width(); ++x, at.x += at.stepX, at.y += at.stepY) {
        const std::int64_t column = (at.x + unit / 2) >> 16, line = (at.y + unit / 2) >> 16;
        if (column < 0 || line < 0 || column >= from.Width() || line >= from.Rows()) continue;
        const int bit = 0x80 >> (column & 7), target = 0x80 >> (x & 7);
        if ((from.Row(static_cast<int>(line))[column >> 3] & bit) != (fill & bit))
            row[x >> 3] = static_cast<BYTE>(row[x >> 3] ^ target);
    }
}

// Each byte is mixed from its four neighbours.
template <int bytes>
void TurnBytes(const Pixels& from, Source at, BYTE* row, BYTE) {
    const std::size_t rowBytes = from.RowBytes();
    for (int x = 0; x < from.Width(); ++x, at.x += at.stepX, at.y += at.stepY) {
        const std::int64_t column = at.x >> 16, line = at.y >> 16;
        if (column < 0 || line < 0 || column + 1 >= from.Width() || line + 1 >= from.Rows()) continue;
        const int right = static_cast<int>(at.x >> 8 & 0xFF), down = static_cast<int>(at.y >> 8 & 0xFF);
        const BYTE* pixel = from.Row(static_cast<int>(line)) + column * bytes;
        for (int i = 0; i < bytes; ++i, ++pixel) {
            const int upper = pixel[0] * (256 - right) + pixel[bytes] * right;
            const int lower = pixel[rowBytes] * (256 - right) + pixel[rowBytes + bytes] * right;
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
    const auto units = [](double dots) { return static_cast<std::int64_t>(std::lround(dots * unit)); };
    Pixels turned(pixels, fill);
    for (int y = 0; y < pixels.Rows(); ++y) {
        const double x0 = -middleX * cosine - (y - middleY) * sine,
                     y0 = -middleX * sine + (y - middleY) * cosine;
        turnRow(pixels, {units(x0 + middleX), units(y0 + middleY), units(cosine), units(sine)},
                turned.EditRow(y), fill);
    }
    return turned;
}
