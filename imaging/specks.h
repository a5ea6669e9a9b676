#pragma once

#include "imaging/pixel_rows.h"

// Removes what fits into a square of `largest` pixels and touches nothing of its colour, not even by a corner. Rows are as
// in bits.h.
void RemoveSpecks(const WritableRows& page, int largest, bool black = true);
