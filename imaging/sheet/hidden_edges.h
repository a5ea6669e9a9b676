// Dark parts of a sheet that nobody can tell from what lies behind it: only light writing says that they are there.
#pragma once

#include <vector>

#include "imaging/sheet/sheet.h"

// `seen`: what stands out of the sheet; nothing where all of it is dark, and lies at `angle`. `writing`: lines of light letters.
// Where some stand beyond an edge, the sheet goes on: by the usual size of paper that the other edges fit, or by the chosen one,
// else up to the image's border. Nothing when none of that is known.
std::optional<PaperPlace> WithDarkParts(const std::optional<PaperPlace>& seen, double angle,
                                        const std::vector<RECT>& writing, const PixelRows& image,
                                        int dotsPerInch, PaperSize chosen);
