// Four printing engines, invented but different, and how light their paper is: from 0 to 1. What the data file says about
// them is measured here.
#pragma once

#include <span>
#include <vector>

#include "platform/types.h"

struct Engine {
    const char* name;
    double ink;     // light of paper that is covered all over
    double spread;  // how much of the place beside it a dot covers, too
};

inline constexpr double paperLight = 0.86;

std::span<const Engine> Engines();

// How light a darkness of the page (0 to 255) should look.
double ReferenceLight(int darkness);

// A pattern of dots that repeats over the paper; each is 0 to `largest`.
struct Dots {
    int columns;
    std::vector<int> sizes;
    int largest;
};
double MeasureLight(const Engine& engine, const Dots& dots);
