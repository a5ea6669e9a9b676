// Brisca's library for black and white, "quorlbfun.dll".
#pragma once

#include "makers/brisca/brisca_image.h"

struct RectBlock {
    enum Method : DWORD { ByLevel = 0, ByDiffusion = 1 };

    DWORD size = 12;
    DWORD method = ByLevel;
    DWORD level = 128;  // light below which a dot is black
};
// From grey. Answers a BriscaError.
DWORD BinalizeRect(const BriscaImage* image, BYTE* output, const RectBlock* block);
