// Bitmaps and icons alike, for controls that show either.
#pragma once

#include "platform/types.h"

SIZE ImageSize(HANDLE image);  // 0, 0 for neither
void DrawImage(HDC dc, POINT at, HANDLE image);
