// Dark parts of a page with light writing on them, such as the heading of a letter or a whole brochure. What looks like a
// border or a line there is none.
#pragma once

#include <functional>
#include <vector>

#include "imaging/pixel_rows.h"
#include "platform/types.h"

// Of a page in black and white, with rows as in bits.h. Each is as large as its ground goes on without a break.
std::vector<RECT> FindWrittenGrounds(const PixelRows& page, int dotsPerInch);

// Whether light writing stands beside what was found to be the paper. Then that is only a part of it, and the rest is as dark
// as what lies behind the page. `readDark`: a byte a dot of the row, not 0 where it is dark.
bool IsWrittenBeside(const RECT& paper, int width, int lines, int dotsPerInch,
                     const std::function<void(int y, BYTE* dark)>& readDark);

// Lines of light letters on dark ground, level ones and such as run up or down.
std::vector<RECT> FindLightLines(const PixelRows& page, int dotsPerInch);
