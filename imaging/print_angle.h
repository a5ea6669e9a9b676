// How crooked print lies on a page: its lines have even lower edges, its columns and photographs even sides.
#pragma once

#include "imaging/pixel_rows.h"

// What tells it where both do. Otherwise that counts which tells it more clearly; with `Lines`, text that leaves no doubt is enough.
enum class PrintEdges { Lines, Uprights, Both };

// Degrees, clockwise; 0 where it can't be told. `countsInk`: 0 is white, as always with 1 bit a pixel.
double FindPrintAngle(const PixelRows& page, int dotsPerInch, bool countsInk,
                      PrintEdges edges = PrintEdges::Lines);
