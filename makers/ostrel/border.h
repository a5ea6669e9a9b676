// The dark backing that the sensor sees beside the paper.
#pragma once

#include "makers/ostrel/picture.h"

// A copy of the ink in which it is white, for pages in black and white. No rows: none is seen.
//
// Paper has no dents. What lies between anything that can't be backing is kept, so a photo may reach the paper's edge.
Part WithoutBacking(const PixelRows& ink);
