// How crooked lines lie that are made of dots: lines of print, or the edges of a page.
#pragma once

#include <span>
#include <vector>

struct LineDot {
    float along, across;
};
using LineDots = std::vector<LineDot>;

struct LineAngle {
    double degrees = 0;
    double clarity = 1;  // how much sharper the lines are than at most other angles
};

// The angle at which the dots make the sharpest lines, up to `widest` degrees to either side. Each group has lines of its
// own. `blur`: how wide lines may look at first; a few times less than they are apart.
LineAngle FindLineAngle(std::span<const LineDots> groups, double widest, float blur);
