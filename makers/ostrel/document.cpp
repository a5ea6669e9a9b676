#include "makers/ostrel/document.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>
#include <numeric>
#include <vector>

#include "imaging/page_search.h"

namespace {

using Levels = std::vector<std::uint8_t>;

// What the sensor sees in each column without paper.
Levels ReadBacking(const HipPicture& control, int width) {
    const PixelRows lines = RowsOf(control);
    const auto columns = static_cast<std::size_t>(lines.width);
    std::vector<int> sums(columns);
    Levels ink(columns);
    for (int y = 0; y < lines.lines; ++y) {
        RowToInk(lines, y, ink.data());
        for (std::size_t x = 0; x < columns; ++x) sums[x] += ink[x];
    }
    for (std::size_t x = 0; x < columns; ++x) ink[x] = static_cast<std::uint8_t>(sums[x] / lines.lines);
    ink.resize(static_cast<std::size_t>(width), ink.back());
    return ink;
}

bool IsWhite(const Levels& backing) {
    constexpr std::size_t light = 100;
    return std::accumulate(backing.begin(), backing.end(), std::size_t{0}) < light * backing.size();
}

// Before a white backing paper shows only by its tint and by what is printed on it. All of that belongs to the document, but
// print alone doesn't tell where it ends.
std::optional<TurnedArea> WithAllPrint(const TurnedArea& tinted, const PixelRows& ink, int dotsPerInch,
                                       const Levels& backing) {
    constexpr int seen = 25, step = 2;
    const double angle = tinted.angle * std::numbers::pi / 180, cosine = std::cos(angle),
                 sine = std::sin(angle);
    const double millimetre = dotsPerInch / 25.4, reach = std::hypot(ink.width, ink.lines);
    const auto places = static_cast<std::size_t>(2 * reach / millimetre) + 1;
    const auto grain = static_cast<int>(millimetre * millimetre / (step * step));  // of dust
    std::vector<int> across(places), down(places);  // dots in each millimetre of the straightened picture
    std::int64_t count = 0;
    for (int y = 0; y < ink.lines; y += step) {
        const std::uint8_t* row = ink.Row(y);
        for (int x = 0; x < ink.width; x += step) {
            if (std::abs(row[x] - backing[static_cast<std::size_t>(x)]) <= seen) continue;
            const double right = x - tinted.middleX, below = y - tinted.middleY;
            ++across[static_cast<std::size_t>((right * cosine + below * sine + reach) / millimetre)];
            ++down[static_cast<std::size_t>((below * cosine - right * sine + reach) / millimetre)];
            ++count;
        }
    }
    if (2 * count * step * step < std::int64_t{tinted.width} * tinted.lines) return std::nullopt;

    // From the middle to the first and the last place with print.
    const auto ends = [&](const std::vector<int>& dots, int size) {
        const auto isPrint = [&](int dot) { return dot > grain; };
        const auto first = std::ranges::find_if(dots, isPrint) - dots.begin();
        const auto behind = std::find_if(dots.rbegin(), dots.rend(), isPrint).base() - dots.begin();
        return std::pair(std::min(static_cast<double>(first) * millimetre - reach, -size / 2.0),
                         std::max(static_cast<double>(behind) * millimetre - reach, size / 2.0));
    };
    const auto [left, right] = ends(across, tinted.width);
    const auto [top, bottom] = ends(down, tinted.lines);
    const double middle = (left + right) / 2, centre = (top + bottom) / 2;
    return TurnedArea{.middleX = tinted.middleX + middle * cosine - centre * sine,
                      .middleY = tinted.middleY + middle * sine + centre * cosine,
                      .width = static_cast<int>(std::lround(right - left)),
                      .lines = static_cast<int>(std::lround(bottom - top)),
                      .angle = tinted.angle};
}

}  // namespace

std::optional<TurnedArea> FindDocument(const PixelRows& ink, int dotsPerInch, const HipPicture& control) {
    if (!control.data) return FindPage(ink, dotsPerInch, true);
    const Levels backing = ReadBacking(control, ink.width);
    const auto page = FindPage(ink, dotsPerInch, backing);
    return page && IsWhite(backing) ? WithAllPrint(*page, ink, dotsPerInch, backing) : page;
}
