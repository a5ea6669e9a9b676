// How crooked a page is. Where the paper shows before a black backing, its edges tell, otherwise print does.
#include "imaging/print_angle.h"
#include "makers/processing/geometry_filters.h"

double FindSkew(const Pixels& pixels, SkewDirection direction) {
    constexpr double clearGain = 1.05;
    if (const auto page = FindPage(pixels)) return page->angle;
    LineAngle best{.gain = clearGain};
    for (const auto& [edges, across] : {std::pair(HorizontalSkew, false), std::pair(VerticalSkew, true)}) {
        if (!(direction & edges)) continue;
        const LineAngle found =
            FindPrintAngle(pixels.AsRows(), pixels.DotsPerInch(), pixels.White() == 0, across);
        if (found.gain > best.gain) best = found;
    }
    return best.degrees;
}
