// Small pieces of black or white. Rows are as in bits.h.
#pragma once

#include <functional>

#include "imaging/pixel_rows.h"
#include "platform/types.h"

// Calls use(box) for each piece of a colour that fits into a square of `largest` pixels and touches nothing else of it, not
// even by a corner. What is found may be changed.
void FindPieces(const PixelRows& page, int largest, bool black, const std::function<void(const RECT&)>& use);

void RemoveSpecks(const WritableRows& page, int largest, bool black = true);

// Only what stands alone, or many together that draw no lines: decimal points, the points on letters and the dots of which
// some printers make them stay.
void RemoveDust(const WritableRows& page, int largest, int dotsPerInch);
