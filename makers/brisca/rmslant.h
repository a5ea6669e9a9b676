// Brisca's library that makes crooked pages upright, "rmslant.dll".
#pragma once

#include "makers/brisca/quorlip.h"

// Takes the page as DetectWidth has found it out of the image. `output` gets its rows, without padding. Answers a
// BriscaError.
DWORD rm_slant(const BriscaImage* image, const PageBlock* page, BYTE* output);
