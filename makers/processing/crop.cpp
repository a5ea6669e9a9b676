// Where the paper lies in a picture, and the print on it.
#include <algorithm>
#include <utility>

#include "makers/processing/geometry_filters.h"

// The first call takes the scanned pixels out of the page and keeps what it finds; later calls
// return that same answer, even if it is no paper.
const std::optional<PaperPlace>& FindPaper(Page& page) {
    if (std::exchange(page.isPaperSought, true)) return page.paper;
    const Pixels scanned = std::exchange(page.scanned, {});
    ScannedSheet sheet(scanned.AsRows(), scanned.DotsPerInch(), {.countsInk = scanned.White() == 0});
    return page.paper = sheet.Paper();
}

// The paper's place follows the pixels only if it is already known. FindPaper searches the page as
// it came, so it has to run before the page's shape changes.
void Replace(Page& page, Pixels pixels, const TurnedArea& part) {
    page.pixels = std::move(pixels);
    if (page.paper) page.paper = page.paper->On(part);
}

void Cut(Page& page, const RECT& part) {
    const int width = part.right - part.left, lines = part.bottom - part.top;
    // The middle lies between the centres of the outermost dots: columns 10 to 19 have theirs at
    // 14.5.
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
    // Dots add up from line to line: with 30, 15 and 10 of them, two lines count as empty, since
    // the third brings the sum to 55.
    const auto countEmpty = [](auto line, auto end) {
        LONG empty = 0;
        for (int dots = 0; line != end && (dots += *line) <= mostSpecks; ++line) ++empty;
        return empty;
    };
    const LONG left = paper.left + countEmpty(inColumn.begin(), inColumn.end()),
               top = paper.top + countEmpty(inRow.begin(), inRow.end()),
               right = paper.right - countEmpty(inColumn.rbegin(), inColumn.rend()),
               bottom = paper.bottom - countEmpty(inRow.rbegin(), inRow.rend());
    // With no more than 50 black dots in all, each count runs through to the opposite side and the
    // edges cross, so a blank page keeps its whole paper.
    if (left >= right || top >= bottom) return paper;
    const LONG margin = pixels.DotsPerInch() / 8;
    return {std::max(left - margin, paper.left), std::max(top - margin, paper.top),
            std::min(right + margin, paper.right), std::min(bottom + margin, paper.bottom)};
}
