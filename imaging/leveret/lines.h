// The straight edges among a side's points.
#pragma once

#include <array>

#include "imaging/leveret/edge_points.h"

// Top and bottom: y = offset + tangent * x; left and right: x = offset - tangent * y. So the sides of an
// upright page that is turned have all the same tangent.
struct Line {
    double tangent = 0;
    double offset = 0;
    int support = 0;  // 0: there is none
};

// The best two, the better one first.
using Candidates = std::array<Line, 2>;
Candidates FindLines(const Image& image, Side side, const std::vector<POINT>& points,
                     const Accuracy& accuracy, int step);
