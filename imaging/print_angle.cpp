#include "imaging/print_angle.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <vector>

#include "imaging/bits.h"
#include "imaging/line_angle.h"
#include "imaging/row_loop.h"
#include "platform/drawing/light.h"

namespace {

using Level = std::uint8_t;
using Levels = std::vector<Level>;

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
    Level Contrast() const {
        constexpr int places = 64, least = 8;
        const int right = std::max(page.width / places, 1), down = std::max(page.lines / places, 1);
        Levels all, row(static_cast<std::size_t>(page.width / right));
        for (int y = 0; y < page.lines; y += down) {
            ReadRow(y, right, row);
            all.insert(all.end(), row.begin(), row.end());
        }
        const auto middle = all.begin() + static_cast<std::ptrdiff_t>(all.size() / 2);
        std::ranges::nth_element(all, middle);
        return static_cast<Level>(std::max(*middle / 4, least));
    }
};

// Where light rises above what was before.
ROW_LOOP void FindRises(const Level* light, const Level* before, std::size_t count, Level contrast,
                        Level* rises) {
    for (std::size_t x = 0; x < count; ++x)
        rises[x] = static_cast<Level>(std::max(light[x], before[x]) - before[x]) > contrast;
}
ROW_LOOP void FindBeginnings(const Level* rises, const Level* before, std::size_t count, Level* beginnings) {
    for (std::size_t x = 0; x < count; ++x) beginnings[x] = rises[x] > before[x];
}

// Where dark ends: below, or with `across` to its right. In hundredths of an inch.
LineDots FindEdges(const Print& print, int dotsPerInch, bool across) {
    // Between the lines that are looked along. Upright ones are a letter's height apart: no stem tells anything.
    const int thinning = across ? 16 : 4;
    constexpr std::size_t blur = 2;
    const int hundredth = std::max(dotsPerInch / 100, 1);
    const int right = across ? 1 : thinning, down = across ? thinning : 1;
    const int rows = print.page.lines / (hundredth * down);
    const Level contrast = print.Contrast();
    const auto columns = static_cast<std::size_t>(print.page.width / (hundredth * right));
    struct Row {
        Levels light, rises;
    };
    std::array<Row, blur + 1> latest;
    latest.fill({Levels(columns), Levels(columns)});
    Levels beginnings(columns);
    LineDots dots;
    for (int y = 0; y < rows; ++y) {
        const auto earlier = [&, number = static_cast<std::size_t>(y) + latest.size()](
                                 std::size_t by) -> Row& { return latest[(number - by) % latest.size()]; };
        auto& [light, rises] = earlier(0);
        print.ReadRow(y * down * hundredth, right * hundredth, light);
        if (across && columns > blur) {
            FindRises(light.data() + blur, light.data(), columns - blur, contrast, rises.data() + blur);
            FindBeginnings(rises.data() + 1, rises.data(), columns - 1, beginnings.data() + 1);
        } else if (y >= static_cast<int>(blur)) {
            FindRises(light.data(), earlier(blur).light.data(), columns, contrast, rises.data());
            FindBeginnings(rises.data(), earlier(1).rises.data(), columns, beginnings.data());
        }
        for (auto at = beginnings.begin(); (at = std::find(at, beginnings.end(), 1)) != beginnings.end();
             ++at) {
            const auto toRight = static_cast<float>((at - beginnings.begin()) * right),
                       below = static_cast<float>(y * down);
            dots.push_back(across ? LineDot{-below, toRight} : LineDot{toRight, below});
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
    constexpr double clear = 1.5, beyondDoubt = 10, alike = 0.3;
    const Print print{page, countsInk};
    const LineAngle lines = FindAngle(print, dotsPerInch, false);
    if (edges == PrintEdges::Lines && lines.clarity > beyondDoubt) return lines.degrees;
    const LineAngle uprights = FindAngle(print, dotsPerInch, true);
    const bool agree = std::abs(uprights.degrees - lines.degrees) < alike && uprights.clarity > clear;
    if (agree && lines.degrees == 0 && lines.clarity > clear)
        return 0;  // upright edges are too short to tell better
    const bool isUpright =
        agree && edges != PrintEdges::Both ? edges == PrintEdges::Uprights : uprights.clarity > lines.clarity;
    const LineAngle& angle = isUpright ? uprights : lines;
    return angle.clarity > clear ? angle.degrees : 0;
}
