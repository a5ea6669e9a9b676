// Which dots of a page are print: those that are clearly darker than its paper, be they pencil or coloured ink.
//
//     const int level = FindPrintLevel(page, countsInk);
//     if (LightOf(red, green, blue) < level) ++print;
#pragma once

#include "imaging/pixel_rows.h"

// Light below which a dot is print. Paper is the lightest that a fair part of the page shows, so that neither a picture nor a
// dark backing is taken for it; what is darker than `least` is print on any paper. `countsInk`: levels of grey do. For 8
// and 24 bits.
int FindPrintLevel(const PixelRows& page, bool countsInk, int least = 128);
