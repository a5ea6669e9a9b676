// The paper's edges, as far as they can be told from the backing.
#pragma once

#include <array>
#include <cmath>
#include <optional>

#include "imaging/sheet/outline.h"

// A line: across = offset + slope * along.
struct Edge {
    LineDots dots;        // that lie on it
    bool isSeen = true;   // else the page goes on beyond the image, and the dot is the outermost of it
    bool isLong = false;  // else it may be a fold or a dark corner
    double share = 1;     // of the outline on this side
    bool isOnly = false;  // what isn't on it is beyond the image
    double offset = 0;

    double Distance(const LineDot& dot, double slope) const {
        return std::abs(dot.across - slope * dot.along - offset);
    }
};

struct Edges : std::array<Edge, 4> {
    double slope = 0;  // of all of them
};

// Nothing when they make no page.
std::optional<Edges> FindEdges(const PageOutline& outline, const BackingContrast& contrast, int dotsPerInch);
