// Dark parts of a page with light writing on them, such as the heading of a letter or a whole brochure. What looks like a
// border or a line there is none.
#pragma once

#include <vector>

#include "imaging/pixel_rows.h"
#include "platform/types.h"

// Of a page in black and white, with rows as in bits.h. Each is as large as its ground goes on without a break.
std::vector<RECT> FindWrittenGrounds(const PixelRows& page, int dotsPerInch);

// The lines of light letters alone, level ones and such as run up or down.
std::vector<RECT> FindLightLines(const PixelRows& page, int dotsPerInch);
