// Where the paper ends and the scanner's dark backing begins.
#pragma once

#include <vector>

#include "imaging/mink/page.h"

// A 1-bit page, black where `page` is at most `level`.
Page FindDark(const Page& page, BYTE level);

// Short runs of white are dust and noise on the backing: up to 1.5 mm they become black.
void BlackenShortRuns(const Page& page);

// The first and last white pixel of each column and row, -1 where there is none.
struct EdgeProfiles {
    std::vector<int> top, bottom, left, right;
};
EdgeProfiles FindEdges(const Page& page);
