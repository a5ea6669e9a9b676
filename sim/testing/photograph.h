// What a camera over the paper would see: what a driver's page is compared with, dot for dot.
//
//     EXPECT_EQ(page.data, Photograph("letter", SheetSide::Front, {.xResolution = 200, ...}, 10200).data);
#pragma once

#include <string>

#include "sim/picture.h"

namespace sim {

// The stack's first sheet. A window without a width or a length sees all of it. Where paper goes through the middle,
// the window lies on a path of this width, in 1/1200 inch; 0: it lies on the paper itself.
inline Picture Photograph(const std::string& paper, SheetSide side, Window window, int pathWidth = 0) {
    const Sheet sheet = ReadStack(paper).front();
    if (window.width == 0) window.width = sheet.width;
    if (window.length == 0) window.length = sheet.length;
    if (pathWidth != 0) window.left += (sheet.width - pathWidth) / 2;
    return *TakePicture(sheet, side, window);
}

}  // namespace sim
