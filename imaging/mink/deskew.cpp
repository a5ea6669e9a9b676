// Deskewing, and the output of a fixed size that goes with it.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "imaging/mink/filters.h"

namespace {

constexpr double degrees = 180 / std::numbers::pi;
constexpr int largestSkew = 20;  // degrees; what is more crooked isn't a page that went in askew

bool CanTurn(double angle) {
    if (!(std::abs(angle) <= std::numbers::pi / 2)) return false;
    return std::abs(std::round(angle * degrees)) <= largestSkew;
}

Page FixSize(const Page& page, const ZELK_IMG_PRM& parameters, const RECT& paper, bool turned) {
    const int width = parameters.fixSizeX ? static_cast<int>(parameters.fixSizeX) : page.width;
    const int height = parameters.fixSizeY ? static_cast<int>(parameters.fixSizeY) : page.height;
    const auto centred = [](LONG from, LONG end, int size) {
        return (end - from) / 2 + from - (size + 1) / 2;
    };
    const LONG left = parameters.fixedPosition == 1   ? paper.left
                      : parameters.fixedPosition == 2 ? paper.right - width
                                                      : centred(paper.left, paper.right, width);
    const LONG top = turned ? paper.top : centred(paper.top, paper.bottom, height);
    Page part = Cut(page, left, top, width, height);
    // It may be a dot longer than the paper, and that would be a line along its end.
    const LONG end = paper.bottom - top, millimetre = page.DotsPerInch() / 25;
    if (end > 0 && height - end <= millimetre)
        for (LONG y = end; y < height; ++y) std::copy_n(part.Row(end - 1), part.rowBytes, part.Row(y));
    return part;
}

}  // namespace

void Deskew(Page& page, ZELK_IMG_PRM& parameters, PaperSearch& search) {
    const bool isTold = parameters.deskew == 2, isFixed = parameters.fixSizeX || parameters.fixSizeY;
    double angle = parameters.deskewAngle;
    if (!isTold || isFixed || parameters.crop == 1) {
        const auto& paper = search.On(page, parameters);
        if (!isTold) angle = paper ? -paper->angle / degrees : 0;
    }
    const bool turned = CanTurn(angle);
    if (turned) parameters.deskewAngle = angle;
    if (turned && angle != 0) {
        const int x = page.width / 2, y = page.height / 2;
        page = Rotate(page, angle, {static_cast<double>(x), static_cast<double>(y)}, parameters.smoothing,
                      IsOnWhite(parameters) ? Shade::White : Shade::Black);
        search.Follow(
            {static_cast<double>(x), static_cast<double>(y), 2 * x + 1, 2 * y + 1, -angle * degrees});
    }

    if (!isFixed) return;
    parameters.fixSizeX = std::min(parameters.fixSizeX, static_cast<DWORD>(page.width));
    parameters.fixSizeY = std::min(parameters.fixSizeY, static_cast<DWORD>(page.height));
    page = FixSize(page, parameters, BoundsOf(search.On(page, parameters), page), turned);
    search = {};  // it shows the page as it was before, and so does the record
    parameters.paper = {};
}
