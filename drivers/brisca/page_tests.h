// What a page is good for, found out by looking at it.
#pragma once

#include "kit/scan/page_image.h"

namespace brisca {

// How a control sheet lies on the page that was scanned: upright, or turned clockwise by so many quarters.
enum class PatchDirection { Upright, Right, Half, Left };

// The letter of its patch code (imaging/patch_codes.h), 0 when it has none. For pages of 1, 8 or 24 bits, of which what has
// less light than `level` is dark.
char FindPatchCode(const PageImage& page, int dotsPerInch, PatchDirection direction, int level = 128);

}  // namespace brisca
