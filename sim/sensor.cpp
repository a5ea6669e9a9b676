/*
 * Works out how much light a column sees as a product of three parts: a falloff towards the edges,
 * a constant per colour and a scatter per column. GainsFor lists these products for a window's
 * columns, each times its factor. Nothing is drawn at random, so factors taken from a white line
 * cancel the same gains later.
 */
#include "sim/sensor.h"

#include <algorithm>

namespace sim {

double Sensor::Gain(int left, int colour) const {
    constexpr double ofColour[] = {1, 0.95, 0.9}, unevenness = 0.04;
    // With a width of 10200, left 5100 gives 0 and full light; left 0 gives -1 and leaves
    // atEdges_.
    const double place = std::clamp(2.0 * left / width_ - 1, -1.0, 1.0);  // from edge to edge
    const double light = 1 - (1 - atEdges_) * place * place;
    // Doubling leaves room for a number_ of 0 or 1, so two such sensors share no value.
    const unsigned column = (static_cast<unsigned>(left) * 3 + static_cast<unsigned>(colour)) * 2 + number_;
    const double own = (column * 2654435761U >> 16) / 65536.0;  // scattered from 0 to 1
    return light * ofColour[colour] * (1 - unevenness * own);
}

ColumnGains Sensor::GainsFor(const Window& window, const ColumnGains& factors) const {
    ColumnGains gains;
    // 64 bits, because width times resolution can outgrow an int.
    const int columns = static_cast<int>(std::int64_t{window.width} * window.xResolution / unitsPerInch);
    for (std::size_t colour = 0; colour < gains.size(); ++colour) {
        for (int x = 0; x < columns; ++x) {
            const int left = window.left + x * unitsPerInch / window.xResolution;
            const auto at = static_cast<std::size_t>(x);
            const double factor = at < factors[colour].size() ? factors[colour][at] : 1;
            gains[colour].push_back(static_cast<float>(Gain(left, static_cast<int>(colour)) * factor));
        }
    }
    return gains;
}

}  // namespace sim
