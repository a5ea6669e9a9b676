// Where paper lies on an image, or on a piece of it.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "imaging/sheet/outline.h"

namespace {

constexpr double degree = std::numbers::pi / 180;

// On a side of the area, so many dots inside it. `along`: from -0.5 to 0.5.
POINT PlaceOn(const TurnedArea& area, PageSide side, int depth, double along) {
    const double angle = area.angle * degree, cosine = std::cos(angle), sine = std::sin(angle);
    // Measured from the middle to the side, between centres of dots: a width of 101 and a depth of
    // 3 give 50 - 3 = 47, so on the left side the place lies 47 dots before the middle. A negative
    // depth lies beyond the edge.
    const double edge = ((IsLevel(side) ? area.lines : area.width) - 1) / 2.0 - depth;
    const double across = -Inwards(side) * edge;
    along *= IsLevel(side) ? area.width : area.lines;
    const double right = IsLevel(side) ? along : across, down = IsLevel(side) ? across : along;
    return {static_cast<LONG>(std::lround(area.middleX + right * cosine - down * sine)),
            static_cast<LONG>(std::lround(area.middleY + right * sine + down * cosine))};
}

// The mean along it.
double LevelAlong(const PixelRows& image, const TurnedArea& area, PageSide side, int depth) {
    // Samples sit in the middle of 64 equal parts, so the corners themselves aren't read, and
    // places beyond the image take its nearest dot. Of 24 bits the middle byte counts, else a dot
    // must be one byte, which is why images with 1 bit a dot are dealt with before.
    constexpr int samples = 64;
    double sum = 0;
    for (int i = 0; i < samples; ++i) {
        const POINT place = PlaceOn(area, side, depth, (i + 0.5) / samples - 0.5);
        const std::uint8_t* row = image.Row(std::clamp<int>(place.y, 0, image.lines - 1));
        const int x = std::clamp<int>(place.x, 0, image.width - 1);
        sum += image.bits == 24 ? row[3 * x + 1] : row[x];
    }
    return sum / samples;
}

}  // namespace

TurnedArea WithoutHalfDots(TurnedArea area, const PixelRows& image) {
    if (image.bits == 1) {  // where it is turned, they would be a broken line
        const int dots = area.angle == 0 ? 0 : 1;
        area.width -= dots;
        area.lines -= dots;
        return area;
    }
    // Each side is measured on the area as it was found; otherwise a trimmed side would shift the
    // samples of the next.
    const TurnedArea found = area;
    const double angle = area.angle * degree;
    for (const PageSide side : pageSides) {
        constexpr int beside = -2, inside = 3, most = 2;
        constexpr double leastContrast = 40, backingShown = 0.025;
        const POINT backing = PlaceOn(found, side, beside, 0);
        const bool isSeen =
            0 <= backing.x && backing.x < image.width && 0 <= backing.y && backing.y < image.lines;
        if (!isSeen) continue;
        const double page = LevelAlong(image, found, side, inside);
        const double contrast = LevelAlong(image, found, side, beside) - page;
        if (std::abs(contrast) < leastContrast) continue;
        // What counts is a line's share of backing, whichever of the two is lighter. With a page
        // of 230 and a backing of 10, an outermost line of 120 has a share of 0.5 and goes; the
        // next, of 228, has 0.009 and stays, so one dot is cut.
        int dots = 0;
        while (dots < most && (LevelAlong(image, found, side, dots) - page) / contrast > backingShown) ++dots;
        const double inwards = Inwards(side) * dots / 2.0;
        (IsLevel(side) ? area.lines : area.width) -= dots;
        area.middleX += IsLevel(side) ? -inwards * std::sin(angle) : inwards * std::cos(angle);
        area.middleY += IsLevel(side) ? inwards * std::cos(angle) : inwards * std::sin(angle);
    }
    return area;
}

RECT BoundsOf(const TurnedArea& area, const PixelRows& image) {
    const double angle = area.angle * degree, cosine = std::cos(angle), sine = std::abs(std::sin(angle));
    const double across = ((area.width - 1) * cosine + (area.lines - 1) * sine) / 2,
                 down = ((area.lines - 1) * cosine + (area.width - 1) * sine) / 2;
    const auto place = [](double at, int size) {
        return std::clamp(static_cast<int>(std::lround(at)), 0, size);
    };
    // Right and bottom are exclusive, hence the 1: an upright width of 100 around 49.5 runs from 0
    // to 100.
    return {place(area.middleX - across, image.width), place(area.middleY - down, image.lines),
            place(area.middleX + across + 1, image.width), place(area.middleY + down + 1, image.lines)};
}

RowPart PartOfRow(const PaperPlace& page, int width, int y) {
    const double angle = page.angle * degree, cosine = std::cos(angle), sine = std::sin(angle),
                 below = y - page.middleY;
    const double toSide = page.width / 2.0, toEnd = page.lines / 2.0;
    double first = 0, last = width - 1;
    // Dots for which right * (way to the right on the page) + down * (way down) isn't above the limit.
    const auto keep = [&](double right, double down, double limit) {
        double slope = right * cosine - down * sine;
        // A row that runs along an edge never crosses it. The tiny slope puts the crossing far to
        // the right for rows inside the limit, and far to the left for rows beyond it, which
        // empties the part.
        if (slope == 0) slope = 1e-9;
        const double end = page.middleX + (limit - (right * sine + down * cosine) * below) / slope;
        (slope > 0 ? last : first) = slope > 0 ? std::min(last, end) : std::max(first, end);
    };
    for (const int side : {-1, 1}) {
        keep(side, 0, toSide);
        keep(0, side, toEnd);
    }
    for (std::size_t i = 0; i < page.corners.size(); ++i) {
        const auto [across, down] = page.corners[i];
        if (across == 0 || down == 0) continue;
        // Cuts straight from one edge to the other. With 50 and 100 dots from the middle to the
        // edges and a tear of 10 by 20, the limit is 5 + 5 - 1 = 9; the missing corner itself
        // would give 10.
        const double right = (i % 2 ? 1.0 : -1.0) / across, lower = (i / 2 ? 1.0 : -1.0) / down;
        keep(right, lower, toSide / across + toEnd / down - 1);
    }
    if (first > last) return {width, width};
    return {static_cast<int>(std::ceil(first)), static_cast<int>(std::floor(last)) + 1};
}

PaperPlace PaperPlace::On(const TurnedArea& piece, double scale) const {
    const double turn = piece.angle * degree, cosine = std::cos(turn), sine = std::sin(turn);
    const double right = middleX - piece.middleX, down = middleY - piece.middleY;
    const auto scaled = [&](double dots) { return static_cast<int>(std::lround(dots * scale)); };
    PaperPlace place = *this;
    // The way from the piece's middle is turned back by the piece's angle, then counted from the
    // middle of the new image, whose dots start at 0: 100 dots at a scale of 0.5 have theirs at
    // 24.5.
    place.middleX = (right * cosine + down * sine) * scale + (scaled(piece.width) - 1) / 2.0;
    place.middleY = (down * cosine - right * sine) * scale + (scaled(piece.lines) - 1) / 2.0;
    place.width = scaled(width);
    place.lines = scaled(lines);
    place.angle -= piece.angle;
    for (TornCorner& corner : place.corners) corner = {scaled(corner.across), scaled(corner.down)};
    return place;
}
