#include "imaging/mink/paper.h"

#include "imaging/mink/filters.h"

static std::optional<PaperPlace> LookForPaper(const Page& page, const ZELK_IMG_PRM& parameters) {
    constexpr int luminanceFirst = 2, usual = 200;
    const int dotsPerInch = page.dpiX > 0 ? page.dpiX : usual;
    Page seen = page;
    if (page.bits == 4) seen = WithBytes(page);
    if (page.bits == 24 && page.order == luminanceFirst) seen = MakeGrey(page);
    if (parameters.maskSide != 0) {
        const bool isLeft = parameters.maskSide == 1;
        const int strip = std::min<int>(parameters.maskWidth, page.width);
        seen = Cut(seen, 0, 0, page.width, page.height);
        for (int y = 0; y < seen.height; y++)
            seen.Paint(y, isLeft ? 0 : page.width - strip, isLeft ? strip : page.width, Shade::Black);
    }
    // The level may be the backing's mean, and lamps grow lighter.
    SheetView view{.countsInk = page.bits == 1, .lightestBacking = parameters.blackLevel * 5 / 4};
    if (parameters.knowsSize == sizeIsKnown)
        view.chosen = {parameters.paperWidth * 25.4 / dotsPerInch,
                       parameters.paperLines * 25.4 / dotsPerInch};
    return ScannedSheet(seen.AsRows(), dotsPerInch, view).Paper();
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
