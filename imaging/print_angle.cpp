#include "imaging/print_angle.h"

#include <algorithm>

#include "imaging/bits.h"
#include "platform/drawing/light.h"

namespace {

// Where black ends: below, or with `across` to its right. In hundredths of an inch.
template <typename IsBlackAt>
LineDots FindEdges(const PixelRows& page, int dotsPerInch, bool across, IsBlackAt isBlackAt) {
    constexpr int thinning = 4;  // between the lines that are looked along
    const int hundredth = std::max(dotsPerInch / 100, 1);
    const int right = across ? 1 : thinning, down = across ? thinning : 1;
    const int columns = page.width / (hundredth * right), rows = page.lines / (hundredth * down);
    std::vector<std::uint8_t> black(static_cast<std::size_t>(columns) +
                                    1);  // above, and to the left in the first one
    LineDots dots;
    for (int y = 0; y < rows; ++y) {
        const std::uint8_t* row = page.Row(y * down * hundredth);
        black[0] = 0;
        for (int x = 0; x < columns; ++x) {
            const bool isBlack = isBlackAt(row, x * right * hundredth);
            std::uint8_t& before = black[across ? 0 : static_cast<std::size_t>(x) + 1];
            if (before && !isBlack) {
                const auto toRight = static_cast<float>(x * right), below = static_cast<float>(y * down);
                dots.push_back(across ? LineDot{-below, toRight} : LineDot{toRight, below});
            }
            before = isBlack;
        }
    }
    return dots;
}

LineDots FindEdges(const PixelRows& page, int dotsPerInch, bool countsInk, bool across) {
    constexpr int middle = 128;
    if (page.bits == 1) return FindEdges(page, dotsPerInch, across, IsBlack);
    if (page.bits == 24)
        return FindEdges(page, dotsPerInch, across, [&](const std::uint8_t* row, int x) {
            return (LightOf(row[3 * x], row[3 * x + 1], row[3 * x + 2]) < middle) != countsInk;
        });
    return FindEdges(page, dotsPerInch, across,
                     [&](const std::uint8_t* row, int x) { return (row[x] < middle) != countsInk; });
}

}  // namespace

LineAngle FindPrintAngle(const PixelRows& page, int dotsPerInch, bool countsInk, bool across) {
    constexpr double widest = 10;
    constexpr float blur = 2;
    constexpr std::size_t leastDots = 200;
    const LineDots dots = FindEdges(page, dotsPerInch, countsInk, across);
    return dots.size() < leastDots ? LineAngle{} : FindLineAngle({&dots, 1}, widest, blur);
}
