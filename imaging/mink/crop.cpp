#include <algorithm>
#include <cstdlib>

#include "imaging/mink/edges.h"
#include "imaging/mink/filters.h"
#include "imaging/page_search.h"
#include "imaging/row_bands.h"

namespace {

PagePoints LeaveOutHalfDots(PagePoints points, const Page& page) {
    constexpr int luminanceFirst = 2, leastSide = 64;
    const bool isOnPage = std::min(points.left.x, points.top.y) >= 0 && points.right.x < page.width &&
                          points.bottom.y < page.height;
    if (!isOnPage || page.bits < 8 || page.order == luminanceFirst) return points;
    const int width = points.right.x - points.left.x + 1, height = points.bottom.y - points.top.y + 1;
    if (std::min(width, height) < leastSide) return points;
    const TurnedArea paper = WithoutHalfDots({.middleX = (points.left.x + points.right.x) / 2.0,
                                              .middleY = (points.top.y + points.bottom.y) / 2.0,
                                              .width = width,
                                              .lines = height,
                                              .angle = 0},
                                             page.AsRows());
    points.left.x = paper.Left();
    points.top.y = paper.Top();
    points.right.x = points.left.x + paper.width - 1;
    points.bottom.y = points.top.y + paper.lines - 1;
    return points;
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
    PagePoints points{{parameters.cropTopX, parameters.cropTopY},
                      {parameters.cropBtmX, parameters.cropBtmY},
                      {parameters.cropLftX, parameters.cropLftY},
                      {parameters.cropRitX, parameters.cropRitY}};
    if (parameters.crop != 2) {
        if (!search.paper && !search.image) search.paper = FindOutlinedPaper(page);
        points = LocatePaper(page, search, parameters.blackLevel);
    }
    if (parameters.crop != 2 || parameters.trimsHalfDots) points = LeaveOutHalfDots(points, page);

    const auto distance = [](LONG a, LONG b, int most) {
        return static_cast<int>(std::min<std::int64_t>(std::abs(std::int64_t{b} - a) + 1, most));
    };
    const int width = distance(points.left.x, points.right.x, page.width);
    const int height = distance(points.top.y, points.bottom.y, page.height);
    if (width == page.width && height == page.height) {
        const LONG right = page.width - 1, low = page.height - 1;
        points = {{0, 0}, {right, low}, {0, low}, {right, 0}};
    } else {
        page = Cut(page, points.left.x, points.top.y, width, height);
    }
    parameters.cropTopX = points.top.x;
    parameters.cropTopY = points.top.y;
    parameters.cropBtmX = points.bottom.x;
    parameters.cropBtmY = points.bottom.y;
    parameters.cropLftX = points.left.x;
    parameters.cropLftY = points.left.y;
    parameters.cropRitX = points.right.x;
    parameters.cropRitY = points.right.y;
}
