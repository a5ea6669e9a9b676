// How crooked lines lie that are made of dots: lines of print, or the edges of a page.
#pragma once

#include <limits>
#include <span>
#include <vector>

struct LineDot {
    float along, across;
};
using LineDots = std::vector<LineDot>;

struct LineAngle {
    double degrees = 0;
    double clarity = 1;    // how much sharper the lines are than at most other angles
    double fullLines = 0;  // about how many more of them there are than at those
};

// The angle at which the dots make the sharpest lines, up to `widest` degrees to either side. Each group has
// lines of its own. `blur`: how wide lines may look at first; a few times less than they are apart. More dots
// on a line than `fullLine` tell nothing more: so many lines outvote a long one.
constexpr int everyDot = std::numeric_limits<int>::max();
LineAngle FindLineAngle(std::span<const LineDots> groups, double widest, float blur, int fullLine = everyDot);
