// Where the paper ends and the scanner's dark backing begins.
#pragma once

#include <optional>
#include <vector>

#include "imaging/mink/page.h"
#include "imaging/turn_upright.h"

// A 1-bit page, black where `page` is at most `level`; of the first of each `step` pixels and rows (1 or 2).
Page FindDark(const Page& page, BYTE level, int step);

// Short runs of white are dust and noise on the backing: up to 1.5 mm they become black.
void BlackenShortRuns(const Page& page);

// The first and last white pixel of each column and row, -1 where there is none.
struct EdgeProfiles {
    std::vector<int> top, bottom, left, right;
};
EdgeProfiles FindEdges(const Page& page);

struct PagePoints {
    POINT top, bottom, left, right;
};
// The topmost, lowest, leftmost and rightmost white pixel; the corners when there is none.
PagePoints FindPoints(const Page& page);

// Where the paper lies on a page, or what its edges are looked for in.
struct PaperSearch {
    std::optional<TurnedArea> paper{};  // from its outline: light beside it and soft edges are none of it
    std::optional<Page> image{};        // else a 1-bit picture of half the page's size
};

// A 1-bit picture of half the page's size, in which paper is white, be it dark with light writing on it.
Page FindLight(const Page& page, BYTE blackLevel);

std::optional<TurnedArea> FindOutlinedPaper(const Page& page);

// The points of the paper in `page`, from the search when there is one.
PagePoints LocatePaper(const Page& page, const PaperSearch& search, BYTE blackLevel);
