// Finds how crooked a page lies in a scanned image, and where its corners are ("leveret.dll").
//
//     auto* detect = FindExport<decltype(CalcDetectSkew)>(LoadLibrary("leveret.dll"), "CalcDetectSkew");
//     if (detect(width, height, rowBytes, pixels, &angle, &corners, &size, darkPage, accuracy)) ...
//
// LoadLibrary and FindExport are in platform/system/module.h.
// "leveret.INI" beside the library may set the defaults. Calls may run side by side.
//
// It is for other programs. The Ruvudaz drivers offer to crop pages where it is installed, but find them with
// sheet/sheet.h, which stands noise, dust and dark pictures; neither the library nor its file changes their pages.
#pragma once

#include "platform/types.h"

// The upright page turned by the angle, in pixels of the image.
struct PageCorners {
    POINT topLeft;
    POINT topRight;
    POINT bottomLeft;
    POINT bottomRight;
};
static_assert(sizeof(PageCorners) == 8 * sizeof(LONG));

// `firstRow` is the top row; 1, 8 or 24 bits a pixel, as `rowBytes` and `width` say. `darkPage`: the page is
// what is darker than the threshold, else what is lighter. Low 16 bits of `accuracyAndThreshold`: accuracy 1
// to 4; high 16 bits: grey threshold; 0 takes the default.
// 1 when the page was found, with `angle` in degrees, clockwise; 0 leaves the results as they are.
int CalcDetectSkew(int width, int height, int rowBytes, const BYTE* firstRow, double* angle,
                   PageCorners* corners, SIZE* size, int darkPage, DWORD accuracyAndThreshold);
