// Draws scan windows over the page of a preview.
#pragma once

#include <span>

#include "kit/dialogs/drawing.h"
#include "kit/preview/scan_areas.h"

class AreaPainter {
  public:
    // Labels have the font of `dialogFont`, or the one that the user's language has in its place.
    void UseFont(HFONT dialogFont);

    void Draw(HDC dc, std::span<const ShownArea> areas, ScanAreas& settings, LONG width) const;

  private:
    void DrawFrame(HDC dc, const ShownArea& shown, bool hasHandles) const;

    GdiObject windowPen_{CreatePen(PS_SOLID, 3, RGB(192, 192, 192))};
    GdiObject partPen_{CreatePen(PS_SOLID, 3, RGB(0, 128, 255))};
    GdiObject handleBrush_{CreateSolidBrush(RGB(64, 64, 64))};
    HFONT dialogFont_ = 0;
    HFONT font_ = 0;
    GdiObject ownFont_;
};
