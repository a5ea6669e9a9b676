// Where the paper lies in a picture, and the print on it.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "imaging/written_grounds.h"
#include "makers/processing/geometry_filters.h"

const std::optional<FoundPage>& FindPaper(Page& page) {
    if (page.isPaperSought) return page.paper;
    const Pixels scanned = std::exchange(page.scanned, {});
    const bool isInk = scanned.White() == 0;
    page.paper = FindPage(scanned.AsRows(), scanned.DotsPerInch(), scanned.IsBitonal() != isInk);
    page.isPaperSought = true;
    const auto readDark = [&](int y, BYTE* dark) {
        scanned.GetLevels(y, dark);
        std::transform(dark, dark + scanned.Width(), dark, [](BYTE level) { return level < 128; });
    };
    if (page.paper && IsWrittenBeside(BoundsOf(*page.paper, scanned.AsRows()), scanned.Width(),
                                      scanned.Rows(), scanned.DotsPerInch(), readDark))
        page.paper.reset();
    return page.paper;
}

void Replace(Page& page, Pixels pixels, const TurnedArea& part) {
    page.pixels = std::move(pixels);
    if (!page.paper) return;
    const double angle = part.angle * std::numbers::pi / 180, cosine = std::cos(angle),
                 sine = std::sin(angle);
    const double x = page.paper->middleX - part.middleX, y = page.paper->middleY - part.middleY;
    page.paper->middleX = (part.width - 1) / 2.0 + x * cosine + y * sine;
    page.paper->middleY = (part.lines - 1) / 2.0 + y * cosine - x * sine;
    page.paper->angle -= part.angle;
}

void Cut(Page& page, const RECT& part) {
    const int width = part.right - part.left, lines = part.bottom - part.top;
    Replace(page, page.pixels.Part(part),
            {part.left + (width - 1) / 2.0, part.top + (lines - 1) / 2.0, width, lines, 0});
}

// With a narrow margin around it. What is cut off may have a few specks.
RECT FindPrint(Page& page) {
    constexpr int black = 127, mostSpecks = 50;  // dots
    const auto& found = FindPaper(page);
    const Pixels& pixels = page.pixels;
    const RECT paper = found ? BoundsOf(*found, pixels.AsRows()) : RECT{0, 0, pixels.Width(), pixels.Rows()};
    std::vector<int> inRow(paper.bottom - paper.top), inColumn(paper.right - paper.left);
    std::vector<BYTE> levels(pixels.Width());
    for (LONG y = paper.top; y < paper.bottom; ++y) {
        pixels.GetLevels(y, levels.data());
        const RowPart row = found ? PartOfRow(*found, pixels.Width(), y) : RowPart{0, pixels.Width()};
        for (LONG x = std::max<LONG>(row.from, paper.left); x < std::min<LONG>(row.end, paper.right); ++x) {
            const int isPrint = levels[x] <= black;
            inRow[y - paper.top] += isPrint;
            inColumn[x - paper.left] += isPrint;
        }
    }
    const auto countEmpty = [](auto line, auto end) {
        LONG empty = 0;
        for (int dots = 0; line != end && (dots += *line) <= mostSpecks; ++line) ++empty;
        return empty;
    };
    const LONG left = paper.left + countEmpty(inColumn.begin(), inColumn.end()),
               top = paper.top + countEmpty(inRow.begin(), inRow.end()),
               right = paper.right - countEmpty(inColumn.rbegin(), inColumn.rend()),
               bottom = paper.bottom - countEmpty(inRow.rbegin(), inRow.rend());
    if (left >= right || top >= bottom) return paper;
    const LONG margin = pixels.DotsPerInch() / 8;
    return {std::max(left - margin, paper.left), std::max(top - margin, paper.top),
            std::min(right + margin, paper.right), std::min(bottom + margin, paper.bottom)};
}
