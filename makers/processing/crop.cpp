// Where the paper lies in a picture, and the print on it.
#include <algorithm>

#include "makers/processing/geometry_filters.h"

std::optional<FoundPage> FindPage(const Pixels& pixels) {
    const bool isInk = pixels.White() == 0;
    return FindPage(pixels.AsRows(), pixels.DotsPerInch(), pixels.IsBitonal() != isInk);
}

RECT FindPaper(const Pixels& pixels) {
    const auto page = FindPage(pixels);
    return page ? BoundsOf(*page, pixels.AsRows()) : RECT{0, 0, pixels.Width(), pixels.Rows()};
}

// With a narrow margin around it. What is cut off may have a few specks.
RECT FindPrint(const Pixels& pixels) {
    constexpr int black = 127, mostSpecks = 50;  // dots
    const RECT paper = FindPaper(pixels);
    std::vector<int> inRow(paper.bottom - paper.top), inColumn(paper.right - paper.left);
    std::vector<BYTE> levels(pixels.Width());
    for (LONG y = paper.top; y < paper.bottom; ++y) {
        pixels.GetLevels(y, levels.data());
        for (LONG x = paper.left; x < paper.right; ++x) {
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
