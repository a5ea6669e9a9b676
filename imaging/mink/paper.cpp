#include "imaging/mink/paper.h"

#include "imaging/mink/filters.h"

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
