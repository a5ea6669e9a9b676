/*
 * Turns a page about a pivot into a new page of the same size and fills what comes in from outside
 * with one shade. Without smoothing, pages deeper than 1 bit have old pixels copied in runs, at
 * places tracked in fixed point. All others go through TurnUpright, for which 4-bit pages are
 * widened to bytes and packed again afterwards.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "imaging/mink/filters.h"
#include "imaging/row_bands.h"
#include "imaging/turn_upright.h"
#include "imaging/turned_rows.h"

namespace {

// Places count in 1/8192 of a pixel: the low 13 bits are the fraction, the rest is the pixel.
constexpr int fractionBits = 13;
constexpr int one = 1 << fractionBits;

// Pixels [from, end) of the new row `y`, each the old one at its place.
void CopyRow(const Page& page, TurnedRow at, int from, int end, const Page& turned, int y) {
    const int slip = static_cast<int>(at.stepX) - one, stepDown = static_cast<int>(at.stepY);
    // While the old place stays in one row and slips by less than a pixel sideways, neighbours
    // come from neighbours and are copied in one go. At 0.01 radians stepDown is -81, so from a
    // fraction of 4000 about 50 pixels share a row.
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

void CopyPlaces(const Page& page, double angle, Pivot pivot, Shade outside, const Page& turned) {
    const int cosine = static_cast<int>(std::cos(angle) * one),
              sine = static_cast<int>(std::sin(angle) * one);
    ForRowBands(page.height, page.rowBytes, [&](int first, int last) {
        for (int y = first; y < last; y++) {
            // The old place of the new row's pixel 0, turned back about the pivot; each pixel to
            // the right adds the two steps.
            TurnedRow at{std::llround((one - cosine) * pivot.x + sine * (y - pivot.y)),
                         std::llround(one * pivot.y + sine * pivot.x + cosine * (y - pivot.y)), cosine,
                         -sine};
            int from = 0, end = page.width;
            // Both calls narrow [from, end) to pixels whose old place is on the page, so CopyRow
            // reads nothing outside. They count from pixel 0, so `at` may advance only afterwards.
            KeepInside(at.x, at.stepX, std::int64_t{page.width} << fractionBits, from, end);
            KeepInside(at.y, at.stepY, std::int64_t{page.height} << fractionBits, from, end);
            at.Advance(from);
            turned.Paint(y, 0, from, outside);
            turned.Paint(y, end, page.width, outside);
            CopyRow(page, at, from, end, turned, y);
        }
    });
}

// Of 256 shades the nearest of 16.
void PutNibbles(const Page& bytes, const Page& page) {
    // Rounds to the nearest multiple of 17: 100 gives 108 / 17 = 6, which stands for 102.
    const auto nibble = [](int byte) { return (byte + 8) / 17; };
    for (int y = 0; y < page.height; y++) {
        const BYTE* row = bytes.Row(y);  // padded
        // With an odd width the last step reads one byte behind the pixels, which the padding to
        // four bytes always provides.
        for (int x = 0; x < page.width; x += 2)
            page.Row(y)[x / 2] = static_cast<BYTE>(nibble(row[x]) << 4 | nibble(row[x + 1]));
    }
}

Paper PaperOf(const Page& page, Shade shade) {
    const bool isWhite = shade == Shade::White;
    if (page.bits == 1) return Paper(isWhite ? 0 : 1);
    const std::uint8_t light = isWhite ? 255 : 0;
    return page.order == 2 ? Paper(light, 128, 128) : Paper(light);
}

}  // namespace

Page Rotate(const Page& page, double angle, Pivot pivot, bool smooth, Shade outside) {
    Page turned(page, page.width, page.height, page.bits);
    if (!smooth && page.bits > 1) {
        CopyPlaces(page, angle, pivot, outside, turned);
        return turned;
    }
    if (page.bits == 4) {
        // The inner call has 8 bits and smoothing, so it goes straight on to TurnUpright.
        PutNibbles(Rotate(WithBytes(page), angle, pivot, true, outside), turned);
        return turned;
    }
    // TurnUpright is given the middle of the new page as it lies on the old one, so the way from
    // the pivot to the middle is turned as in CopyPlaces.
    const double right = (page.width - 1) / 2.0 - pivot.x, down = (page.height - 1) / 2.0 - pivot.y;
    const double shift = smooth ? 0 : -0.5;  // to the pixel before, in place of the nearest
    const TurnedArea area{.middleX = pivot.x + std::cos(angle) * right + std::sin(angle) * down + shift,
                          .middleY = pivot.y - std::sin(angle) * right + std::cos(angle) * down + shift,
                          .width = page.width,
                          .lines = page.height,
                          .angle = -angle * 180 / std::numbers::pi};
    TurnUpright(page.AsRows(), area, PaperOf(page, outside), turned.Row(0), turned.rowBytes);
    return turned;
}
