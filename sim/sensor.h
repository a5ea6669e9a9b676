// A sensor that sees less towards its edges, in each colour a little differently, and no two columns alike. A driver reads
// lines of white from it, makes factors of them and sends these back; then pages are even:
//
//     const Sensor sensor_{10200};
//     level = 255 * sensor_.Gain(column * unitsPerInch / resolution, colour);   // a line of white
//     window.gains = sensor_.GainsFor(window, factors_);                         // a page
//
// A factor that is wrong shows as a stripe, colours that are mixed up as a cast.
#pragma once

#include "sim/picture.h"

namespace sim {

class Sensor {
  public:
    // As wide as the paper's path, in 1/1200 inch. The other side's sensor has another number.
    explicit Sensor(int width, double atEdges = 0.6, unsigned number = 0)
        : width_(width), atEdges_(atEdges), number_(number) {}

    // Of the column that begins at `left`, 1/1200 inch: how much of the light it sees, up to 1. Colours are 0 red,
    // 1 green, 2 blue.
    double Gain(int left, int colour) const;

    // For a picture of this window. `factors` have one value for each of its columns; missing ones count as 1.
    ColumnGains GainsFor(const Window& window, const ColumnGains& factors = {}) const;

  private:
    const int width_;
    const double atEdges_;
    const unsigned number_;
};

}  // namespace sim
