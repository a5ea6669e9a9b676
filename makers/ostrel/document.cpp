#include "makers/ostrel/document.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>
#include <numeric>
#include <vector>

namespace {

using Levels = std::vector<std::uint8_t>;

struct Backing {
    Levels ink;  // that the sensor sees in each column without paper
    int margin;  // by which it may see it otherwise

    bool IsWhite() const {
        constexpr std::size_t light = 100;
        return std::accumulate(ink.begin(), ink.end(), std::size_t{0}) < light * ink.size();
    }
};

Backing ReadBacking(const HipPicture& control, int width) {
    constexpr int least = 8, most = 25;
    const PixelRows lines = RowsOf(control);
    const auto columns = static_cast<std::size_t>(lines.width);
    std::vector<int> sums(columns);
    Levels row(columns), ink(columns);
    for (int y = 0; y < lines.lines; ++y) {
        RowToInk(lines, y, row.data());
        for (std::size_t x = 0; x < columns; ++x) sums[x] += row[x];
    }
    for (std::size_t x = 0; x < columns; ++x) ink[x] = static_cast<std::uint8_t>(sums[x] / lines.lines);
    int noise = 0;
    for (int y = 0; y < lines.lines; ++y) {
        RowToInk(lines, y, row.data());
        for (std::size_t x = 0; x < columns; ++x) noise = std::max(noise, std::abs(row[x] - ink[x]));
    }
    ink.resize(static_cast<std::size_t>(width), ink.back());
    return {std::move(ink), std::clamp(2 * noise, least, most)};
}

// Before a white backing paper shows only by its tint and by what is printed on it. All of that belongs to the document, but
// print alone doesn't tell where it ends.
std::optional<FoundPage> WithAllPrint(const FoundPage& tinted, const PixelRows& ink, int dotsPerInch,
                                      const Backing& backing) {
    constexpr int step = 2;
    const double angle = tinted.angle * std::numbers::pi / 180, cosine = std::cos(angle),
                 sine = std::sin(angle);
    const double millimetre = dotsPerInch / 25.4, reach = 2 * std::hypot(ink.width, ink.lines);
    const auto places = static_cast<std::size_t>(2 * reach / millimetre) + 1;
    std::vector<int> across(places),
        down(places);  // printed dots beside it, in each millimetre from the middle on
    std::int64_t inside = 0;
    for (int y = 0; y < ink.lines; y += step) {
        const std::uint8_t* row = ink.Row(y);
        for (int x = 0; x < ink.width; x += step) {
            if (std::abs(row[x] - backing.ink[static_cast<std::size_t>(x)]) <= backing.margin) continue;
            const double right = (x - tinted.middleX) * cosine + (y - tinted.middleY) * sine,
                         below = (y - tinted.middleY) * cosine - (x - tinted.middleX) * sine;
            const bool isBeside = 2 * std::abs(right) > tinted.width + millimetre,
                       isAboveOrBelow = 2 * std::abs(below) > tinted.lines + millimetre;
            if (isBeside) ++across[static_cast<std::size_t>((right + reach) / millimetre)];
            if (isAboveOrBelow) ++down[static_cast<std::size_t>((below + reach) / millimetre)];
            inside += !isBeside && !isAboveOrBelow;
        }
    }
    if (2 * inside * step * step < std::int64_t{tinted.width} * tinted.lines) return std::nullopt;

    // From the middle to the first and the last place with more than a grain of dust, and a little paper around it.
    const auto ends = [&, margin = 3 * millimetre](const std::vector<int>& dots, int size) {
        const auto isPrint = [&](int count) { return count * step * step > millimetre * millimetre; };
        const auto first = std::ranges::find_if(dots, isPrint) - dots.begin();
        const auto behind = std::find_if(dots.rbegin(), dots.rend(), isPrint).base() - dots.begin();
        return std::pair(std::min(static_cast<double>(first) * millimetre - reach - margin, -size / 2.0),
                         std::max(static_cast<double>(behind) * millimetre - reach + margin, size / 2.0));
    };
    const auto [left, right] = ends(across, tinted.width);
    const auto [top, bottom] = ends(down, tinted.lines);
    const double middle = (left + right) / 2, centre = (top + bottom) / 2;
    return FoundPage{{.middleX = tinted.middleX + middle * cosine - centre * sine,
                      .middleY = tinted.middleY + middle * sine + centre * cosine,
                      .width = static_cast<int>(std::lround(right - left)),
                      .lines = static_cast<int>(std::lround(bottom - top)),
                      .angle = tinted.angle}};
}

}  // namespace

std::uint8_t LightOf(const HipPicture& control) {
    if (!control.data) return 255;
    const Levels ink = ReadBacking(control, control.width).ink;
    const std::size_t sum = std::accumulate(ink.begin(), ink.end(), std::size_t{0});
    return static_cast<std::uint8_t>(255 - sum / ink.size());
}

std::optional<FoundPage> FindDocument(const PixelRows& ink, int dotsPerInch, const HipPicture& control) {
    if (!control.data) return FindPage(ink, dotsPerInch, true);
    const Backing backing = ReadBacking(control, ink.width);
    const auto page = FindPage(ink, dotsPerInch, backing.ink);
    return page && backing.IsWhite() ? WithAllPrint(*page, ink, dotsPerInch, backing) : page;
}
