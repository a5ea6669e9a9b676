#include "kit/preview/area.h"

#include <algorithm>

namespace {

using Wide = std::int64_t;

// Rounds halves away from zero, for divisors above 0: 7/2 gives 4 and -7/2 gives -4. So a drag to
// the left covers as many dots as the same drag to the right. A divisor of 0, such as the width of
// an empty view, gives 0.
constexpr Wide DivideRounded(Wide value, Wide divisor) {
    if (divisor == 0) return 0;
    return (value + (value < 0 ? -divisor : divisor) / 2) / divisor;
}

LONG DotsDown(SDKRatC inches, SDKRatC resolution) {
    return static_cast<LONG>(Wide{inches.numerator} * resolution.numerator /
                             (Wide{inches.denominator} * resolution.denominator));
}

LONG DotsRounded(SDKRatC inches, SDKRatC resolution) {
    return static_cast<LONG>(DivideRounded(Wide{inches.numerator} * resolution.numerator,
                                           Wide{inches.denominator} * resolution.denominator));
}

// `dots` in 1/parts of an inch, rounded.
Wide PartsOfInch(Wide dots, SDKRatC resolution, int parts) {
    return DivideRounded(dots * resolution.denominator * parts, resolution.numerator);
}

SDKRatC PositionInInches(Wide dots, SDKRatC resolution, int grid) {
    switch (grid) {
        case UnitInches: return {PartsOfInch(dots, resolution, 8), 8};
        // Counts in 254ths of an inch, tenths of a millimetre, and drops to the whole millimetre:
        // 100 dots at 300 per inch are 85 tenths, so 80/254, or 8 mm.
        case UnitCentimetres: return {PartsOfInch(dots, resolution, 254) / 10 * 10, 254};
        case UnitPoints: return {dots * resolution.denominator * 72 / resolution.numerator, 72};
        default: return {dots * resolution.denominator, resolution.numerator};
    }
}

SDKRatC SizeInInches(Wide dots, SDKRatC resolution, int grid) {
    switch (grid) {
        case UnitInches: return {PartsOfInch(dots, resolution, 8), 8};
        // Sizes go up where positions go down, so that the grid doesn't cut the area short: the
        // same 100 dots give 90/254, or 9 mm.
        case UnitCentimetres: return {(PartsOfInch(dots, resolution, 254) + 9) / 10 * 10, 254};
        // Rounds up for sizes above 0: 101 dots at 300 per inch are 24.24 points and become 25.
        case UnitPoints: return {(dots * resolution.denominator * 72 - 1) / resolution.numerator + 1, 72};
        default: return {dots * resolution.denominator, resolution.numerator};
    }
}

struct InchSpan {
    SDKRatC position, size;
};

InchSpan ToSpan(LONG from, LONG to, SDKRatC resolution, int grid, KeepArea keep) {
    // The points and the plain dots divide by this numerator.
    if (resolution.numerator == 0) return {};
    const SDKRatC position = PositionInInches(from, resolution, grid);
    // Measures the size from where the snapped position will really lie. At 300 per inch in
    // centimetres, 100 to 395 starts at 8 mm, which is dot 94; the 301 dots from there become 26
    // mm and end at 401. The unsnapped 295 dots would become 25 mm and end at 389, short of the
    // edge.
    if (keep == KeepArea::Edges) from = DotsDown(position, resolution);
    return {position, SizeInInches(to - from, resolution, grid)};
}

LONG Scaled(LONG value, LONG to, LONG from) {
    return static_cast<LONG>(DivideRounded(Wide{value} * to, from));
}

void KeepWithin(LONG& from, LONG& to, LONG end) {
    const LONG back = std::max<LONG>(to - end, 0);
    // For 80 to 130 on a page of 100, `back` is 30 and the result 50 to 100. For 10 to 150 the
    // start stops at 0, and the end stays outside at 140.
    const LONG shift = std::max<LONG>(from - back, 0) - from;
    from += shift;
    to += shift;
}

void MoveEdges(LONG& low, LONG& high, bool movesLow, bool movesHigh, LONG distance, LONG least, LONG end) {
    if (movesLow) low = std::clamp<LONG>(low + distance, 0, std::max<LONG>(high - least, 0));
    // Uses the low edge as just moved. Near the end of the page the end wins over `least`, which
    // also keeps the clamp's bounds in order.
    if (movesHigh) high = std::clamp<LONG>(high + distance, std::min(low + least, end), end);
}

void ClipPart(LONG& low, LONG& high, LONG end) {
    constexpr LONG least = 20;
    // In a window of 100, a part from 90 to 300 becomes 80 to 100. A window smaller than `least`
    // is taken whole.
    low = std::clamp<LONG>(low, 0, std::max<LONG>(end - least, 0));
    high = std::clamp<LONG>(high, std::min(std::max(low, LONG{0}) + least, end), end);
}

}  // namespace

RECT ToDots(const InchArea& area, const PageScale& scale) {
    const LONG left = DotsDown(area.x, scale.xResolution), top = DotsDown(area.y, scale.yResolution);
    // The width is rounded by itself and not from the right edge, so a moved area has the same
    // number of dots everywhere.
    return {left, top, left + DotsRounded(area.width, scale.xResolution),
            top + DotsRounded(area.length, scale.yResolution)};
}

InchArea ToInches(const RECT& dots, const PageScale& scale, int grid, KeepArea keep) {
    const InchSpan across = ToSpan(dots.left, dots.right, scale.xResolution, grid, keep);
    const InchSpan down = ToSpan(dots.top, dots.bottom, scale.yResolution, grid, keep);
    return {across.position, down.position, across.size, down.size};
}

RECT ToView(const RECT& dots, const PageScale& scale, SIZE view) {
    const auto [width, length] = scale.page;
    return {Scaled(dots.left, view.cx, width), Scaled(dots.top, view.cy, length),
            Scaled(dots.right, view.cx, width), Scaled(dots.bottom, view.cy, length)};
}

RECT ToPage(const RECT& pixels, const PageScale& scale, SIZE view) {
    const auto [width, length] = scale.page;
    return MovedInside({Scaled(pixels.left, width, view.cx), Scaled(pixels.top, length, view.cy),
                        Scaled(pixels.right, width, view.cx), Scaled(pixels.bottom, length, view.cy)},
                       scale.page);
}

POINT ToPage(POINT distance, const PageScale& scale, SIZE view) {
    return {Scaled(distance.x, scale.page.cx, view.cx), Scaled(distance.y, scale.page.cy, view.cy)};
}

RECT Between(POINT from, POINT to, SIZE view) {
    const auto within = [](LONG value, LONG end) { return std::clamp<LONG>(value, 0, end); };
    // The braces matter: this form of minmax returns values, the one with two arguments would
    // return references to temporaries.
    const auto [left, right] = std::minmax({within(from.x, view.cx), within(to.x, view.cx)});
    const auto [top, bottom] = std::minmax({within(from.y, view.cy), within(to.y, view.cy)});
    return {left, top, right, bottom};
}

RECT MovedInside(const RECT& area, SIZE page) {
    RECT moved = area;
    KeepWithin(moved.left, moved.right, page.cx);
    KeepWithin(moved.top, moved.bottom, page.cy);
    return moved;
}

RECT Resized(RECT area, unsigned edges, POINT distance, SIZE least, SIZE page) {
    MoveEdges(area.left, area.right, edges & LeftEdge, edges & RightEdge, distance.x, least.cx, page.cx);
    MoveEdges(area.top, area.bottom, edges & TopEdge, edges & BottomEdge, distance.y, least.cy, page.cy);
    return area;
}

RECT Shrunk(const RECT& area, LONG border) {
    // Leaves at least one dot of an area that has one: a width of 10 with a border of 6 loses 4 on
    // each side and keeps 2. The border must not be negative.
    const LONG across = std::clamp<LONG>((Width(area) - 1) / 2, 0, border);
    const LONG down = std::clamp<LONG>((Height(area) - 1) / 2, 0, border);
    return {area.left + across, area.top + down, area.right - across, area.bottom - down};
}

RECT ClippedPart(const RECT& part, SIZE window) {
    RECT clipped = part;
    ClipPart(clipped.left, clipped.right, window.cx);
    ClipPart(clipped.top, clipped.bottom, window.cy);
    return clipped;
}
