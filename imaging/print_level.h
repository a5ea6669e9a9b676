// Which dots of a page are print: those that are clearly darker than its paper, be they pencil or coloured ink.
//
//     const int level = FindPrintLevel(page, dotsPerInch, countsInk);
//     if (LightOf(red, green, blue) < level) ++print;
#pragma once

#include "imaging/pixel_rows.h"

// Light below which a dot is print. Paper is the lightest that a fair part of the sheet shows, so that neither a picture nor a
// backing is taken for it, be that black or white; what is darker than `least` is print on any paper. `countsInk`: levels of
// grey do. For 8 and 24 bits.
int FindPrintLevel(const PixelRows& page, int dotsPerInch, bool countsInk, int least = 128);
