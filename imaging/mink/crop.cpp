/*
 * Cuts a page down to a rectangle that the caller gives or that the paper search finds. Crop
 * settles the rectangle, may let LeaveOutHalfDots shrink it, has Cut copy that part, and writes
 * the final corners back into the parameters. Rectangles here include their last column and row,
 * while BoundsOf gives ends that lie one past, so Crop converts. Cut also takes rectangles that
 * reach beyond the page and fills what lies outside with black.
 */
#include <algorithm>
#include <cstdlib>

#include "imaging/mink/filters.h"
#include "imaging/row_bands.h"

namespace {

// Both with their last column and row.
RECT LeaveOutHalfDots(const RECT& paper, const Page& page) {
    constexpr int luminanceFirst = 2, leastSide = 64;
    const bool isOnPage =
        std::min(paper.left, paper.top) >= 0 && paper.right < page.width && paper.bottom < page.height;
    // What can't be trimmed comes back unchanged, as do papers with a side under 64 pixels.
    if (!isOnPage || page.bits < 8 || page.order == luminanceFirst) return paper;
    const int width = paper.right - paper.left + 1, height = paper.bottom - paper.top + 1;
    if (std::min(width, height) < leastSide) return paper;
    const TurnedArea rest = WithoutHalfDots({.middleX = (paper.left + paper.right) / 2.0,
                                             .middleY = (paper.top + paper.bottom) / 2.0,
                                             .width = width,
                                             .lines = height,
                                             .angle = 0},
                                            page.AsRows());
    return {rest.Left(), rest.Top(), rest.Left() + rest.width - 1, rest.Top() + rest.lines - 1};
}

}  // namespace

Page Cut(const Page& page, std::int64_t left, std::int64_t top, int width, int height) {
    Page part(page, width, height, page.bits);
    // Columns from `from` up to `end` have a source. With a page 100 wide and a part of 50, left =
    // -10 gives 10 and 50, left = 80 gives 0 and 20. If the part misses the page, both are equal
    // and the rows become black.
    const auto from = static_cast<int>(std::clamp<std::int64_t>(-left, 0, width));
    const auto end = static_cast<int>(std::clamp<std::int64_t>(page.width - left, from, width));
    ForRowBands(height, part.rowBytes, [&](int first, int last) {
        for (int y = first; y < last; y++) {
            const std::int64_t row = top + y;
            if (row < 0 || row >= page.height || from == end) {
                part.Paint(y, 0, width, Shade::Black);
                continue;
            }
            part.Paint(y, 0, from, Shade::Black);
            part.Paint(y, end, width, Shade::Black);
            CopyPixels(page, static_cast<int>(left + from), static_cast<int>(row), part, from, y, end - from);
        }
    });
    return part;
}

void Crop(Page& page, ZELK_IMG_PRM& parameters, PaperSearch& search) {
    const bool isTold = parameters.crop == 2;
    RECT paper{parameters.cropLftX, parameters.cropTopY, parameters.cropRitX, parameters.cropBtmY};
    if (!isTold) {
        const auto [left, top, right, bottom] = BoundsOf(search.On(page, parameters), page);
        paper = {left, top, right - 1, bottom - 1};
    }
    const bool trims = parameters.knowsSize == sizeIsKnown && parameters.trimsHalfDots;
    if (!isTold || trims) paper = LeaveOutHalfDots(paper, page);

    const auto distance = [](LONG first, LONG last, int most) {
        // Both ends count, so 10 to 19 is 10. The 64 bits keep far corners from overflowing.
        return static_cast<int>(std::min<std::int64_t>(std::abs(std::int64_t{last} - first) + 1, most));
    };
    const int width = distance(paper.left, paper.right, page.width),
              height = distance(paper.top, paper.bottom, page.height);
    // A rectangle as large as the page is taken for the page itself, even if it was shifted, and
    // nothing is copied.
    const bool isWhole = width == page.width && height == page.height;
    if (isWhole)
        paper = {0, 0, width - 1, height - 1};
    else
        page = Cut(page, paper.left, paper.top, width, height);
    parameters.cropLftX = paper.left;
    parameters.cropTopY = paper.top;
    parameters.cropRitX = paper.right;
    parameters.cropBtmY = paper.bottom;
    if (isTold && !isWhole) return;  // where else these points lie, the caller knows
    // The corners of an upright rectangle, clockwise from the top left: Top, Rit, Btm, Lft.
    parameters.cropTopX = paper.left;
    parameters.cropRitY = paper.top;
    parameters.cropBtmX = paper.right;
    parameters.cropLftY = paper.bottom;
}
