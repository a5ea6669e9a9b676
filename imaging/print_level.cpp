#include "imaging/print_level.h"

#include <algorithm>
#include <array>
#include <numeric>

#include "platform/drawing/light.h"

int FindPrintLevel(const PixelRows& page, bool countsInk, int least) {
    constexpr int step = 4;           // dots, both ways: enough to know the paper
    constexpr int fairPart = 20;      // a twentieth
    constexpr int fainterPrint = 64;  // what shows through from the other side is lighter
    constexpr int backing = 64;       // may be as light beside a small sheet
    std::array<int, 256> dots{};
    for (int y = 0; y < page.lines; y += step) {
        const std::uint8_t* row = page.Row(y);
        for (int x = 0; x < page.width; x += step) {
            const std::uint8_t* dot = row + 3 * x;
            ++dots[page.bits == 24 ? LightOf(dot[0], dot[1], dot[2]) : countsInk ? 255 - row[x] : row[x]];
        }
    }
    const int count = std::accumulate(dots.begin() + backing, dots.end(), 0);
    int paper = 255;
    for (int lighter = dots[255]; paper > 0 && lighter * fairPart < count; lighter += dots[--paper]) {
    }
    return std::max(least, paper - fainterPrint);
}
