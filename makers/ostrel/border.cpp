#include "makers/ostrel/border.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <optional>
#include <vector>

#include "imaging/row_bands.h"

namespace {

constexpr int margin = 8;  // levels between which the backing lies: black print differs by more
constexpr int half = 40;   // so much darker than its neighbour is a dot that is half backing

// The way is wider than most paper, and on the glass that lies in the left corner: all of the right end shows the backing.
std::optional<int> LevelOfBacking(const PixelRows& ink) {
    constexpr int step = 8, rim = 2, darkest = 160;
    if (ink.width <= 2 * rim) return std::nullopt;
    std::vector<int> end;
    for (int y = 0; y < ink.lines; y += step) end.push_back(ink.Row(y)[ink.width - 1 - rim]);
    const auto middle = end.begin() + static_cast<std::ptrdiff_t>(end.size() / 2);
    std::ranges::nth_element(end, middle);
    const int level = *middle;
    const auto others = std::ranges::count_if(end, [&](int dot) { return std::abs(dot - level) > margin; });
    const bool isEven = 10 * others <= static_cast<std::ptrdiff_t>(end.size());
    return level >= darkest && isEven ? std::optional(level) : std::nullopt;
}

struct Dot {
    int line, x;
};

// The first dot of a row that is no backing, seen from one of its ends; -1: there is none. Dust has less than three dots, and
// one that is half paper counts as backing.
int FindPaper(const std::uint8_t* row, int from, int step, int count, int backing) {
    constexpr int dust = 3;
    int paper = 0;
    for (int i = 0, x = from; i < count; ++i, x += step) {
        paper = std::abs(row[x] - backing) > margin ? paper + 1 : 0;
        if (paper < dust) continue;
        const int first = x - (dust - 1) * step;
        return row[first] > row[first + step] + half ? first + step : first;
    }
    return -1;
}

// Paper's edge as a line without dents, a place for each row from the first dot's to the last one's. `side` is 1 for the left
// edge and -1 for the right one.
std::vector<int> Straightened(const std::vector<Dot>& dots, int side) {
    std::vector<Dot> corners;
    for (const Dot& dot : dots) {
        const auto isDent = [&](const Dot& before, const Dot& last) {
            return side * (std::int64_t{last.x - before.x} * (dot.line - before.line) -
                           std::int64_t{dot.x - before.x} * (last.line - before.line)) >=
                   0;
        };
        while (corners.size() > 1 && isDent(corners[corners.size() - 2], corners.back())) corners.pop_back();
        corners.push_back(dot);
    }
    std::vector<int> edge;
    for (std::size_t i = 0; i + 1 < corners.size(); ++i) {
        const Dot &from = corners[i], &to = corners[i + 1];
        for (int line = from.line; line < to.line; ++line)
            edge.push_back(from.x + (to.x - from.x) * (line - from.line) / (to.line - from.line));
    }
    edge.push_back(corners.back().x);
    return edge;
}

// Without the dots along an edge that is slanted: the backing is in all of them.
void Shrink(std::vector<int>& edge, int side) {
    const std::vector<int> whole = edge;
    for (std::size_t i = 0; i < whole.size(); ++i) {
        const auto [first, last] =
            std::minmax({whole[i - (i > 0)], whole[i], whole[std::min(i + 1, whole.size() - 1)]});
        edge[i] = side > 0 ? last + 1 : first - 1;
    }
}

}  // namespace

Part WithoutBacking(const PixelRows& ink) {
    const std::optional<int> backing = LevelOfBacking(ink);
    if (!backing) return {};
    std::vector<Dot> left, right;
    for (int y = 0; y < ink.lines; ++y) {
        const int first = FindPaper(ink.Row(y), 0, 1, ink.width, *backing);
        if (first < 0) continue;
        left.push_back({y, first});
        right.push_back({y, FindPaper(ink.Row(y), ink.width - 1, -1, ink.width, *backing)});
    }
    if (left.empty()) return {};
    std::vector<int> lefts = Straightened(left, 1), rights = Straightened(right, -1);

    const auto width = static_cast<std::size_t>(ink.width);
    Part part{.own = NewPageBuffer(width * static_cast<std::size_t>(ink.lines))};
    part.rows = {part.own.get(), width, ink.width, ink.lines, ink.bits};
    const int top = left.front().line, bottom = left.back().line;
    const auto isHalf = [&](int y, int next) {
        const auto at = static_cast<std::size_t>(y - top);
        const int middle = (lefts[at] + rights[at]) / 2;
        return next >= top && next <= bottom && ink.Row(y)[middle] > ink.Row(next)[middle] + half;
    };
    const int begin = top + isHalf(top, top + 1), end = bottom + 1 - isHalf(bottom, bottom - 1);
    if (const auto [least, most] = std::ranges::minmax(lefts); most - least > 2) {
        Shrink(lefts, 1);
        Shrink(rights, -1);
    }
    ForRowBands(ink.lines, width, [&](int first, int last) {
        for (int y = first; y < last; ++y) {
            std::uint8_t* row = part.own.get() + static_cast<std::size_t>(y) * width;
            std::memset(row, 0, width);
            if (y < begin || y >= end) continue;
            const auto at = static_cast<std::size_t>(y - top);
            const int from = lefts[at], count = rights[at] + 1 - from;
            if (count > 0) std::memcpy(row + from, ink.Row(y) + from, static_cast<std::size_t>(count));
        }
    });
    return part;
}
