// Dark parts of a sheet that nobody can tell from what lies behind it: only light writing says that they are there.
#pragma once

#include <vector>

#include "imaging/sheet/sheet.h"

// Where light writing stands beyond an edge of what is `seen`, the sheet goes on: to the chosen or a usual size that the other
// edges fit, else as far from the scan's middle as the opposite edge. Nothing when it is a picture on a dark sheet.
std::optional<PaperPlace> WithDarkParts(const PaperPlace& seen, const std::vector<RECT>& writing,
                                        const PixelRows& image, int dotsPerInch, PaperSize chosen);

// A sheet of which no edge is seen lies in the middle of its scan. Nothing when it has no room for all that is light.
std::optional<PaperPlace> DarkSheetOf(PaperSize size, double angle, const std::vector<RECT>& light,
                                      const PixelRows& image, int dotsPerInch);
