// How large a preview shows its page, in the numbers that settings and callback know.
#pragma once

#include "kit/preview/area.h"

// The setting's steps over a base: 0 is the base, each step up adds half of it, -1 is a half, -2 a quarter.
std::int64_t ZoomedSize(int step, int base);
int ZoomStep(int size, int base);

// Two numbers in one word, as near to their ratio as 15 bits each allow: `x` low, `y` high.
LONG PackZoom(DWORD x, DWORD y);

// The width of `view` at the resolution of the scan, when it shows an image of another resolution.
int WidthAtScan(int view, SDKRatC imageResolution, SDKRatC scanResolution);

// What an enlarged view shows of an image.
struct ZoomView {
    int base = 1;    // its width at the resolution of the scan
    int zoomed = 1;  // the width of the whole page as it is shown
    SIZE image;      // dots of the image
    int scanWidth = 1;

    int Percent() const;  // of the page that is visible; 100 and more: all of it
    // Where it begins, for scroll bars from 1 to 100.
    POINT Origin(POINT scrolled) const;
};
inline constexpr int mostZoomed = 0x4000;
