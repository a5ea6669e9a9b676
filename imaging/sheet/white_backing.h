// Paper on a backing as white as it is.
#pragma once

#include "imaging/sheet/sheet.h"

// `tinted` is what can be told from the backing as a whole; what is printed beside it belongs to the page, too. Nothing when
// there is hardly more than print.
std::optional<PaperPlace> WithPrintBeside(const PaperPlace& tinted, const PixelRows& image, int dotsPerInch,
                                          const SheetView& view);
