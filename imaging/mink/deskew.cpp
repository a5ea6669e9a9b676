// Deskewing, and the output of a fixed size that goes with it.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "imaging/mink/edges.h"
#include "imaging/mink/filters.h"

namespace {

constexpr double degrees = 180 / std::numbers::pi;
constexpr int largestSkew = 20;  // degrees; what is more crooked isn't a page that went in askew

PaperSearch FindPaper(const Page& page, const ZELK_IMG_PRM& parameters) {
    if (parameters.maskSide == 0)
        if (const auto paper = FindOutlinedPaper(page)) return {.paper = paper};
    Page search = FindLight(page, parameters.blackLevel);
    const int strip = std::min(parameters.maskWidth / 2, search.width);
    for (int y = 0; y < search.height; y++) {
        if (parameters.maskSide == 1) search.Paint(y, 0, strip, Shade::Black);
        if (parameters.maskSide == 2) search.Paint(y, search.width - strip, search.width, Shade::Black);
    }
    if (parameters.maskSide) BlackenShortRuns(search);
    return {.image = std::move(search)};
}

bool CanTurn(double angle) {
    if (!(std::abs(angle) <= std::numbers::pi / 2)) return false;
    return std::abs(std::round(angle * degrees)) <= largestSkew;
}

std::int64_t Centred(LONG a, LONG b, int size) {
    return (std::abs(std::int64_t{b} - a) + 1) / 2 + a - (size + 1) / 2;
}

Page FixSize(const Page& page, const ZELK_IMG_PRM& parameters, const PagePoints& points, bool turned) {
    const int width = parameters.fixSizeX ? static_cast<int>(parameters.fixSizeX) : page.width;
    const int height = parameters.fixSizeY ? static_cast<int>(parameters.fixSizeY) : page.height;
    const std::int64_t left = parameters.fixedPosition == 1   ? points.left.x
                              : parameters.fixedPosition == 2 ? points.right.x + 1 - width
                                                              : Centred(points.left.x, points.right.x, width);
    const std::int64_t top = turned ? points.top.y : Centred(points.top.y, points.bottom.y, height);
    return Cut(page, left, top, width, height);
}

void TurnSearch(Page& search, const Page& turned, double angle, Pivot middle, BYTE blackLevel) {
    search = Rotate(search, angle, {middle.x / 2, middle.y / 2}, true);
    // Turning shifts an edge by a pixel, and no dark line may stay along the paper.
    const Page dark = FindDark(turned, blackLevel, 2);
    const BYTE* other = dark.Row(0);
    for (BYTE& byte : search.Rows(0, search.height)) byte |= *other++;
}

// Where it lies on the page that has been turned.
void TurnPaper(TurnedArea& paper, double angle, Pivot middle) {
    const double right = paper.middleX - middle.x, down = paper.middleY - middle.y;
    paper.middleX = middle.x + std::cos(angle) * right - std::sin(angle) * down;
    paper.middleY = middle.y + std::sin(angle) * right + std::cos(angle) * down;
    paper.angle += angle * degrees;
}

double FindAngle(const PaperSearch& search) {
    return search.paper ? -search.paper->angle / degrees : -std::atan(EstimateSkew(*search.image));
}

}  // namespace

void Deskew(Page& page, ZELK_IMG_PRM& parameters, PaperSearch& search) {
    const bool isTold = parameters.deskew == 2, isFixed = parameters.fixSizeX || parameters.fixSizeY;
    if (!isTold || isFixed || parameters.crop == 1) search = FindPaper(page, parameters);
    const double angle = isTold ? parameters.deskewAngle : FindAngle(search);
    const bool turned = CanTurn(angle);
    if (turned) parameters.deskewAngle = angle;
    if (turned && angle != 0) {
        const Pivot middle{static_cast<double>(page.width / 2), static_cast<double>(page.height / 2)};
        page = Rotate(page, angle, middle, parameters.smoothing);
        if (search.paper) TurnPaper(*search.paper, angle, middle);
        if (search.image) TurnSearch(*search.image, page, angle, middle, parameters.blackLevel);
    }

    if (!isFixed) return;
    parameters.fixSizeX = std::min(parameters.fixSizeX, static_cast<DWORD>(page.width));
    parameters.fixSizeY = std::min(parameters.fixSizeY, static_cast<DWORD>(page.height));
    page = FixSize(page, parameters, LocatePaper(page, search, parameters.blackLevel), turned);
    search = {};  // it shows the page as it was before
}
