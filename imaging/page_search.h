// Where the paper lies on a scan, for who wants to know nothing else: tests and benchmarks.
#pragma once

#include "imaging/sheet/sheet.h"

// `isDark`: the page's bytes are the lower ones.
inline std::optional<PaperPlace> FindPage(const PixelRows& image, int dotsPerInch, bool isDark) {
    return ScannedSheet(image, dotsPerInch, {.countsInk = isDark != (image.bits == 1)}).Paper();
}
