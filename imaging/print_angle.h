// How crooked print lies on a page: its lines have even lower edges, its columns and photographs even sides.
#pragma once

#include <optional>

#include "imaging/pixel_rows.h"

// Who is asked first. Where many of them agree, nobody else is; with `Both` everything on the page counts at once.
enum class PrintEdges { Lines, Uprights, Both };

// Degrees, clockwise; nothing where it can't be told. `countsInk`: 0 is white, as always with 1 bit a pixel.
std::optional<double> AskPrint(const PixelRows& page, int dotsPerInch, bool countsInk,
                               PrintEdges first = PrintEdges::Lines);
// The same, with 0 for what can't be told.
double FindPrintAngle(const PixelRows& page, int dotsPerInch, bool countsInk,
                      PrintEdges first = PrintEdges::Lines);
