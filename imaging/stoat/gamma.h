// The gamma table of an engine: for each darkness of the page, the one that it has to be printed with so that it looks as
// the reference wants.
#pragma once

#include <array>
#include <vector>

#include "platform/types.h"

// How light paper is, for 256 steps of darkness; `contrast` for 256 steps of light. `darkness` is added to the reference.
struct Responses {
    std::vector<double> reference, engine, contrast;
    double darkness = 0;
};

std::array<BYTE, 256> CalculateGamma(const Responses& responses);
