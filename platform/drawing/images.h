// Pictures as handles; bitmaps and icons alike, for controls that show either.
#pragma once

#include "platform/system/resources.h"
#include "platform/types.h"

HICON IconOf(const Picture& picture);  // ends with DeleteObject

SIZE ImageSize(HANDLE image);  // 0, 0 for neither
void DrawImage(HDC dc, POINT at, HANDLE image);
void MakePale(HDC dc, const RECT& area);  // what lies there can't be clicked now
