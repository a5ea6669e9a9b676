// A scanner maker's library that takes the colours out of pages and makes black and white of them
// ("Marlpitdcbw.dll").
//
//     auto* drop = FindExport<decltype(Marlpit_DropoutColor)>(library, "Marlpit_DropoutColor");
//     if (drop(&page, &options, &result, 0) != 0) ...
//
// Both functions answer 0 when all went well. They keep no state and may run side by side.
#pragma once

#include "platform/types.h"

struct MarlpitImage {
    enum Kind : DWORD { Ink = 0, Light = 2 };  // what samples count: 0 is white, or 0 is black

    DWORD size = 48;  // says "this layout"
    BYTE* pixels = nullptr;
    DWORD kind = Ink;
    DWORD bits = 8;  // 1, 8, or 24: red, green, blue
    DWORD planes = 1;
    DWORD width = 0;
    DWORD lines = 0;
    DWORD bytesPerLine = 0;
    DWORD byteCount = 0;
    DWORD xResolution = 0;
    DWORD yResolution = 0;
    DWORD reserved = 0;
};

// Black is what is darker than its surroundings.
struct MarlpitDynamic {
    DWORD faintest = 0;   // ink that is seen at all; 96 more is black wherever it is, as in photos
    DWORD reach = 0;      // of the surroundings, in pixels
    DWORD darkPaper = 0;  // light below which paper counts as dark
    DWORD marginOnDark = 0;
    DWORD margin = 0;
};

struct MarlpitBinarization {
    enum Method : DWORD { FixedThreshold, DitherPattern, ErrorDiffusion, DynamicThreshold };

    DWORD method = FixedThreshold;
    DWORD threshold = 0;            // 1 to 255: the higher, the lighter the page
    const BYTE* pattern = nullptr;  // width, height, then for each pixel about the light that makes it white
    const MarlpitDynamic* dynamic = nullptr;
    DWORD version = 4;
};

struct MarlpitDropout {
    enum Method : DWORD { AllColours = 0, NoColour = 2 };  // that vanishes

    DWORD method = NoColour << 16 | 1;
    DWORD greyOutput = 0;  // else black and white
    const MarlpitBinarization* binarization = nullptr;
};

// Takes a 24-bit image of light. The result may lie in the same place; its pixels count light, too.
int Marlpit_DropoutColor(const MarlpitImage* image, const MarlpitDropout* options, MarlpitImage* result,
                         int reserved);

// Makes 1 bit of 8. The result brings its memory and says how long its lines are.
int Marlpit_Binarization(const MarlpitImage* image, const MarlpitBinarization* options, MarlpitImage* result,
                         int reserved);
