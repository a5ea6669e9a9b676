#include "imaging/mink/paper.h"

#include <algorithm>

#include "imaging/bits.h"
#include "imaging/mink/edges.h"
#include "imaging/mink/filters.h"
#include "imaging/sheet/light_writing.h"

namespace {

// A photograph in black and white may have no edges to be seen, but what is black all around it shows nothing.
std::optional<PaperPlace> FindLight(const Page& page, int dotsPerInch) {
    if (!FindLightLines(page.AsRows(), dotsPerInch).empty()) return std::nullopt;
    const Page dark = FindDark(page, 0);
    BlackenShortRuns(dark);
    int left = dark.width, right = 0, top = dark.height, bottom = 0;
    for (int y = 0; y < dark.height; y++) {
        const int first = FindPixel(dark.Row(y), 0, dark.width, false);
        if (first == dark.width) continue;
        left = std::min(left, first),
        right = std::max(right, FindLastPixel(dark.Row(y), dark.width, false) + 1);
        top = std::min(top, y), bottom = y + 1;
    }
    if (std::min(right - left, bottom - top) < dotsPerInch) return std::nullopt;  // a few spots
    return PaperPlace{{.middleX = (left + right - 1) / 2.0,
                       .middleY = (top + bottom - 1) / 2.0,
                       .width = right - left,
                       .lines = bottom - top,
                       .angle = 0}};
}

}  // namespace

static std::optional<PaperPlace> LookForPaper(const Page& page, const ZELK_IMG_PRM& parameters) {
    constexpr int luminanceFirst = 2, usual = 200;
    const int dotsPerInch = page.dpiX > 0 ? page.dpiX : usual;
    Page seen = page;
    if (page.bits == 4) seen = WithBytes(page);
    if (page.bits == 24 && page.order == luminanceFirst) seen = MakeGrey(page);
    // The strip is left out: painted it would be darker than what lies behind the paper.
    const bool isLeft = parameters.maskSide == 1, isRight = parameters.maskSide == 2;
    const int strip = parameters.deskew != 0 && (isLeft || isRight) ? parameters.maskWidth : 0;
    const int first = isLeft ? strip : 0;
    if (strip >= page.width) return std::nullopt;
    if (strip > 0) seen = Cut(seen, first, 0, page.width - strip, page.height);
    // The level may be the backing's mean, and lamps grow lighter.
    SheetView view{.countsInk = page.bits == 1, .lightestBacking = parameters.blackLevel * 5 / 4};
    if (parameters.knowsSize == sizeIsKnown)
        view.chosen = {parameters.paperWidth * 25.4 / dotsPerInch,
                       parameters.paperLines * 25.4 / dotsPerInch};
    auto paper = ScannedSheet(seen.AsRows(), dotsPerInch, view).Paper();
    if (!paper && page.bits == 1) paper = FindLight(seen, dotsPerInch);
    if (paper) paper->middleX += first;
    return paper;
}

std::optional<PaperPlace> FindPaper(const Page& page, const ZELK_IMG_PRM& parameters) {
    if (parameters.knowsSize != sizeIsKnown) return LookForPaper(page, parameters);
    PaperOnImage& known = parameters.paper;
    if (!known.isSought) {
        const auto paper = LookForPaper(page, parameters);
        known = {.isSought = 1};
        if (paper) known = {paper->middleX, paper->middleY, paper->angle, paper->width, paper->lines, 1, 1};
        return paper;
    }
    if (!known.isSeen) return std::nullopt;
    return PaperPlace{{known.middleX, known.middleY, known.width, known.lines, known.angle}};
}
