#include <algorithm>
#include <cstdlib>

#include "imaging/mink/filters.h"
#include "imaging/row_bands.h"

namespace {

RECT LeaveOutHalfDots(const RECT& paper, const Page& page) {
    constexpr int luminanceFirst = 2, leastSide = 64;
    const int width = paper.right - paper.left, height = paper.bottom - paper.top;
    const bool isOnPage =
        std::min(paper.left, paper.top) >= 0 && paper.right <= page.width && paper.bottom <= page.height;
    if (!isOnPage || page.bits < 8 || page.order == luminanceFirst || std::min(width, height) < leastSide)
        return paper;
    const TurnedArea rest = WithoutHalfDots({.middleX = (paper.left + paper.right - 1) / 2.0,
                                             .middleY = (paper.top + paper.bottom - 1) / 2.0,
                                             .width = width,
                                             .lines = height,
                                             .angle = 0},
                                            page.AsRows());
    return {rest.Left(), rest.Top(), rest.Left() + rest.width, rest.Top() + rest.lines};
}

}  // namespace

Page Cut(const Page& page, std::int64_t left, std::int64_t top, int width, int height) {
    Page part(page, width, height, page.bits);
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
    RECT paper{parameters.cropLftX, parameters.cropTopY, parameters.cropRitX + 1, parameters.cropBtmY + 1};
    if (!isTold) paper = BoundsOf(search.On(page, parameters), page);
    const bool trims = parameters.knowsSize == sizeIsKnown && parameters.trimsHalfDots;
    if (!isTold || trims) paper = LeaveOutHalfDots(paper, page);

    const auto distance = [](LONG from, LONG end, int most) {
        return static_cast<int>(std::min<std::int64_t>(std::abs(std::int64_t{end} - 1 - from) + 1, most));
    };
    const int width = distance(paper.left, paper.right, page.width),
              height = distance(paper.top, paper.bottom, page.height);
    if (width == page.width && height == page.height)
        paper = {0, 0, width, height};
    else
        page = Cut(page, paper.left, paper.top, width, height);
    parameters.cropTopX = parameters.cropLftX = paper.left;
    parameters.cropTopY = parameters.cropRitY = paper.top;
    parameters.cropBtmX = parameters.cropRitX = paper.right - 1;
    parameters.cropBtmY = parameters.cropLftY = paper.bottom - 1;
}
