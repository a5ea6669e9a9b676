/*
 * Finds where the paper lies on a scanned page. With a known size, FindPaper searches once and
 * then answers from what it noted in the parameters; otherwise LookForPaper runs on each call.
 * That turns the page into a form that can be searched, leaves out a masked strip and asks
 * ScannedSheet. A 1-bit page without a result gets a second try in FindLight, which takes the
 * bounds of the light parts.
 */
#include "imaging/mink/paper.h"

#include <algorithm>

#include "imaging/bits.h"
#include "imaging/mink/edges.h"
#include "imaging/mink/filters.h"
#include "imaging/sheet/light_writing.h"

namespace {

// A photograph in black and white may have no edges to be seen. Where all is black around its light parts, nothing is lost there.
std::optional<PaperPlace> FindLight(const Page& page, int dotsPerInch) {
    constexpr int most = 500;  // 1 / 500 of the dots around it
    if (!FindLightLines(page.AsRows(), dotsPerInch).empty()) return std::nullopt;
    const Page dark = FindDark(page, 0);
    BlackenShortRuns(dark);
    // It starts inside out, so the first row with white sets all four sides.
    RECT light{page.width, page.height, 0, 0};
    for (int y = 0; y < page.height; y++) {
        const int first = FindPixel(dark.Row(y), 0, page.width, false);
        if (first == page.width) continue;
        light = {std::min(light.left, first), std::min(light.top, y),
                 std::max(light.right, FindLastPixel(dark.Row(y), page.width, false) + 1), y + 1};
    }
    const int width = light.right - light.left, height = light.bottom - light.top;
    if (std::min(width, height) < dotsPerInch) return std::nullopt;  // a few spots
    // Taking off all black and adding back the black inside leaves the white pixels outside the
    // rectangle. With 280,000 pixels around it, 560 white ones pass and 561 don't.
    std::int64_t around = std::int64_t{page.width} * page.height - std::int64_t{width} * height,
                 lost = around;
    for (int y = 0; y < page.height; y++) {
        lost -= CountBlack(page.Row(y), 0, page.width);
        if (light.top <= y && y < light.bottom) lost += CountBlack(page.Row(y), light.left, light.right);
    }
    if (lost * most > around) return std::nullopt;
    // Right and bottom are exclusive, so columns 0 to 9 have their middle at 4.5.
    return PaperPlace{{.middleX = (light.left + light.right - 1) / 2.0,
                       .middleY = (light.top + light.bottom - 1) / 2.0,
                       .width = width,
                       .lines = height,
                       .angle = 0}};
}

}  // namespace

static std::optional<PaperPlace> LookForPaper(const Page& page, const ZELK_IMG_PRM& parameters) {
    constexpr int luminanceFirst = 2;
    const int dotsPerInch = page.DotsPerInch();
    // The copy shares its rows with `page`; the steps below replace `seen` and don't write to it.
    Page seen = page;
    if (page.bits == 4) seen = WithBytes(page);
    if (page.bits == 24 && page.order == luminanceFirst) seen = MakeGrey(page);
    if (IsOnWhite(parameters)) {
        const PixelRows rows = seen.AsRows();
        return PaperPlace{AllOf(rows, FindPrintAngle(rows, dotsPerInch, page.bits == 1))};
    }
    // The strip is left out: painted it would be darker than what lies behind the paper.
    const bool isLeft = parameters.maskSide == 1, isRight = parameters.maskSide == 2;
    const int strip = parameters.deskew != 0 && (isLeft || isRight) ? parameters.maskWidth : 0;
    const int first = isLeft ? strip : 0;
    if (strip >= page.width) return std::nullopt;
    if (strip > 0) seen = Cut(seen, first, 0, page.width - strip, page.height);
    SheetView view{.countsInk = page.bits == 1, .takesDarkImages = true};
    // It may be the backing's mean, and lamps grow lighter. In black and white there are no levels.
    if (page.bits > 1) view.lightestBacking = parameters.blackLevel * 5 / 4;
    // Pixels become millimetres: 2480 at 300 dpi are about 210.
    if (parameters.knowsSize == sizeIsKnown)
        view.chosen = {parameters.paperWidth * 25.4 / dotsPerInch,
                       parameters.paperLines * 25.4 / dotsPerInch};
    auto paper = ScannedSheet(seen.AsRows(), dotsPerInch, view).Paper();
    if (!paper && page.bits == 1) paper = FindLight(seen, dotsPerInch);
    // Back to the whole page: behind a left strip of 40 pixels, a middle at 500 lies at 540.
    if (paper) paper->middleX += first;
    return paper;
}

std::optional<PaperPlace> FindPaper(const Page& page, const ZELK_IMG_PRM& parameters) {
    if (parameters.knowsSize != sizeIsKnown) return LookForPaper(page, parameters);
    PaperOnImage& known = parameters.paper;
    // This is kept in the caller's parameters, so it outlasts the call.
    if (!known.isSought) {
        const auto paper = LookForPaper(page, parameters);
        // Noted also when nothing was found, so that a failed search isn't repeated.
        known = {.isSought = 1};
        if (paper) known = {paper->middleX, paper->middleY, paper->angle, paper->width, paper->lines, 1, 1};
        return paper;
    }
    if (!known.isSeen) return std::nullopt;
    return PaperPlace{{known.middleX, known.middleY, known.width, known.lines, known.angle}};
}
