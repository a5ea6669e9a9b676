// Where the paper lies in a picture, and the print on it.
#include <algorithm>

#include "makers/processing/geometry_filters.h"

namespace {

struct DarkDots {
    std::vector<int> inRow, inColumn;  // of the area
};

DarkDots CountDark(const Pixels& pixels, const RECT& area, int darkest) {
    DarkDots dark{std::vector<int>(area.bottom - area.top), std::vector<int>(area.right - area.left)};
    std::vector<BYTE> levels(pixels.Width());
    for (LONG y = area.top; y < area.bottom; ++y) {
        pixels.GetLevels(y, levels.data());
        for (LONG x = area.left; x < area.right; ++x) {
            const int isDark = levels[x] <= darkest;
            dark.inRow[y - area.top] += isDark;
            dark.inColumn[x - area.left] += isDark;
        }
    }
    return dark;
}

// Cuts off as many rows and columns at each side as `countOutside` says. It gets the dark dots of all lines,
// seen from that side.
template <typename CountOutside>
RECT Trimmed(const Pixels& pixels, const RECT& area, int darkest, CountOutside countOutside) {
    auto [rows, columns] = CountDark(pixels, area, darkest);
    const auto [width, height] = std::pair(area.right - area.left, area.bottom - area.top);
    RECT inside = area;
    inside.left += countOutside(columns, height);
    inside.top += countOutside(rows, width);
    std::ranges::reverse(columns);
    std::ranges::reverse(rows);
    inside.right -= countOutside(columns, height);
    inside.bottom -= countOutside(rows, width);
    return inside.left < inside.right && inside.top < inside.bottom ? inside : area;
}

}  // namespace

RECT FindPaper(const Pixels& pixels, int darkest) {
    const auto countBlack = [](const std::vector<int>& lines, LONG length) {
        const auto isPaper = [&](int dark) { return dark <= length / 2; };
        return std::ranges::find_if(lines, isPaper) - lines.begin();
    };
    return Trimmed(pixels, {0, 0, pixels.Width(), pixels.Rows()}, darkest, countBlack);
}

// With a narrow margin around it. What is cut off may have a few specks.
RECT FindPrint(const Pixels& pixels) {
    const auto countEmpty = [](const std::vector<int>& lines, LONG) {
        constexpr int mostSpecks = 50;  // dots
        int dark = 0;
        const auto isPrint = [&](int more) { return (dark += more) > mostSpecks; };
        return std::ranges::find_if(lines, isPrint) - lines.begin();
    };
    const RECT paper = FindPaper(pixels, 127), print = Trimmed(pixels, paper, 127, countEmpty);
    const LONG margin = pixels.DotsPerInch() / 8;
    return {std::max(print.left - margin, paper.left), std::max(print.top - margin, paper.top),
            std::min(print.right + margin, paper.right), std::min(print.bottom + margin, paper.bottom)};
}
