/*
 * Finds where the paper lies on a raw picture, helped by a control picture of the backing.
 * ReadBacking reduces the control to a mean ink for each column and a margin for noise.
 * FindDocument hands the columns to the sheet finder, and the margin too if the backing is light;
 * LightOf averages the same columns into a single value.
 */
#include "makers/ostrel/document.h"

#include <algorithm>
#include <cstdlib>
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

// The control needs at least one line and one column: sums are divided by its lines, and its last
// column is repeated where the page is wider.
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
    // Noise is the largest deviation from a column's mean: 3 gives a margin of 8, 10 gives 20 and
    // 40 gives 25.
    return {std::move(ink), std::clamp(2 * noise, least, most)};
}

}  // namespace

std::uint8_t LightOf(const HipPicture& control) {
    if (!control.data) return 255;
    const Levels ink = ReadBacking(control, control.width).ink;
    const std::size_t sum = std::accumulate(ink.begin(), ink.end(), std::size_t{0});
    return static_cast<std::uint8_t>(255 - sum / ink.size());
}

std::optional<PaperPlace> FindDocument(const PixelRows& ink, int dotsPerInch, const HipPicture& control) {
    SheetView view{.countsInk = true};
    if (!control.data) return ScannedSheet(ink, dotsPerInch, view).Paper();
    const Backing backing = ReadBacking(control, ink.width);
    view.backing = backing.ink;
    if (backing.IsWhite()) view.whiteNoise = backing.margin;
    return ScannedSheet(ink, dotsPerInch, view).Paper();
}
