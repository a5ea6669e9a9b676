#include "imaging/print_angle.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <vector>

#include "imaging/bits.h"
#include "imaging/line_angle.h"
#include "platform/drawing/light.h"

namespace {

using Levels = std::vector<std::uint8_t>;

// The light of every so many dots of a row.
template <typename LightAt>
void ReadLevels(int step, Levels& levels, LightAt lightAt) {
    for (std::size_t i = 0; i < levels.size(); ++i) levels[i] = lightAt(static_cast<int>(i) * step);
}

struct Print {
    const PixelRows& page;
    bool countsInk;

    void ReadRow(int y, int step, Levels& levels) const {
        const std::uint8_t* row = page.Row(y);
        const int flip = countsInk ? 255 : 0;
        if (page.bits == 1)
            ReadLevels(step, levels,
                       [=](int x) { return static_cast<std::uint8_t>(IsBlack(row, x) ? 0 : 255); });
        else if (page.bits == 24)
            ReadLevels(step, levels, [=](int x) {
                return static_cast<std::uint8_t>(LightOf(row[3 * x], row[3 * x + 1], row[3 * x + 2]) ^ flip);
            });
        else
            ReadLevels(step, levels, [=](int x) { return static_cast<std::uint8_t>(row[x] ^ flip); });
    }

    // By how much print is darker than the paper around it, be that white or old, in good light or in bad.
    int Contrast() const {
        constexpr int places = 64, least = 8;
        const int right = std::max(page.width / places, 1), down = std::max(page.lines / places, 1);
        Levels all, row(static_cast<std::size_t>(page.width / right));
        for (int y = 0; y < page.lines; y += down) {
            ReadRow(y, right, row);
            all.insert(all.end(), row.begin(), row.end());
        }
        const auto middle = all.begin() + static_cast<std::ptrdiff_t>(all.size() / 2);
        std::ranges::nth_element(all, middle);
        return std::max(*middle / 4, least);
    }
};

// Where dark ends: below, or with `across` to its right. In hundredths of an inch.
LineDots FindEdges(const Print& print, int dotsPerInch, bool across) {
    // Between the lines that are looked along. Upright ones are a letter's height apart: no stem tells anything.
    const int thinning = across ? 16 : 4;
    constexpr std::size_t blur = 2;
    const int hundredth = std::max(dotsPerInch / 100, 1);
    const int right = across ? 1 : thinning, down = across ? thinning : 1;
    const int rows = print.page.lines / (hundredth * down), contrast = print.Contrast();
    const auto columns = static_cast<std::size_t>(print.page.width / (hundredth * right));
    std::array<Levels, blur + 1> levels;  // of the latest rows
    levels.fill(Levels(columns));
    Levels wasEdge(columns + 1);  // above, and to the left in the first one
    LineDots dots;
    for (int y = 0; y < rows; ++y) {
        Levels& row = levels[static_cast<std::size_t>(y) % levels.size()];
        print.ReadRow(y * down * hundredth, right * hundredth, row);
        const Levels& above = levels[static_cast<std::size_t>(y + 1) % levels.size()];
        if (!across && y < static_cast<int>(blur)) continue;
        wasEdge[0] = 0;
        for (std::size_t x = across ? blur : 0; x < columns; ++x) {
            const bool isEdge = row[x] > (across ? row[x - blur] : above[x]) + contrast;
            std::uint8_t& before = wasEdge[across ? 0 : x + 1];
            if (isEdge && !before) {
                const float toRight = static_cast<float>(x) * static_cast<float>(right),
                            below = static_cast<float>(y * down);
                dots.push_back(across ? LineDot{-below, toRight} : LineDot{toRight, below});
            }
            before = isEdge;
        }
    }
    return dots;
}

LineAngle FindAngle(const Print& print, int dotsPerInch, bool across) {
    constexpr double widest = 10;
    constexpr float blur = 2;
    constexpr std::size_t leastDots = 150;
    const LineDots dots = FindEdges(print, dotsPerInch, across);
    return dots.size() < leastDots ? LineAngle{} : FindLineAngle({&dots, 1}, widest, blur);
}

}  // namespace

double FindPrintAngle(const PixelRows& page, int dotsPerInch, bool countsInk, PrintEdges edges) {
    constexpr double clear = 1.5, alike = 0.3;
    const Print print{page, countsInk};
    const LineAngle lines = FindAngle(print, dotsPerInch, false),
                    uprights = FindAngle(print, dotsPerInch, true);
    const bool agree = std::abs(uprights.degrees - lines.degrees) < alike && uprights.clarity > clear;
    const bool isUpright =
        agree && edges != PrintEdges::Both ? edges == PrintEdges::Uprights : uprights.clarity > lines.clarity;
    const LineAngle& angle = isUpright ? uprights : lines;
    return angle.clarity > clear ? angle.degrees : 0;
}
