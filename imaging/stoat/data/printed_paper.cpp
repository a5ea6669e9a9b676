/*
 * A small model of print: how light paper gets under a repeating pattern of dots, and how light it
 * should look.
 */
#include "imaging/stoat/data/printed_paper.h"

#include <cmath>

std::span<const Engine> Engines() {
    static constexpr Engine engines[] = {
        {"Hadley 40", 0.04, 0.12},  // toner on coated paper
        {"Hadley 90", 0.03, 0.22},
        {"Orsett Jet", 0.05, 0.34},  // ink runs
        {"Wenlow Fine", 0.045, 0.05},
    };
    return engines;
}

double ReferenceLight(int darkness) {
    constexpr double darkest = 0.06, gamma = 2.2;  // the eye sees equal steps
    return darkest + (paperLight - darkest) * std::pow((255 - darkness) / 255.0, gamma);
}

double MeasureLight(const Engine& engine, const Dots& dots) {
    const int columns = dots.columns, rows = static_cast<int>(dots.sizes.size()) / columns;
    const auto cover = [&](int x, int y) {
        // Neighbours beyond an edge come from the opposite side. Adding rows or columns first
        // keeps -1 from giving a negative remainder.
        const int place = (y + rows) % rows * columns + (x + columns) % columns;
        return static_cast<double>(dots.sizes[static_cast<std::size_t>(place)]) / dots.largest;
    };
    double free = 0;
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < columns; ++x) {
            // Each neighbour covers a part of what is still free, so the shares multiply: at
            // spread 0.12, four full neighbours leave 0.88^4 = 0.6 of an empty place.
            double left = 1 - cover(x, y);
            for (const auto& [dx, dy] : {std::pair{-1, 0}, {1, 0}, {0, -1}, {0, 1}})
                left *= 1 - engine.spread * cover(x + dx, y + dy);
            free += left;
        }
    return engine.ink + (paperLight - engine.ink) * free / (rows * columns);
}
