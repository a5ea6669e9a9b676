// How crooked print lies on a page: its lines have even lower edges, its columns and margins even right ones.
#pragma once

#include "imaging/line_angle.h"
#include "imaging/turn_upright.h"

// `countsInk`: 0 is white, as always with 1 bit a pixel. `across`: by what stands upright. No gain where there is hardly any
// print.
LineAngle FindPrintAngle(const PixelRows& page, int dotsPerInch, bool countsInk, bool across);
