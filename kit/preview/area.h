// An area of the page on its way between the settings (inches), the scan (dots) and the preview (pixels).
#pragma once

#include "kit/settings/values.h"
#include "platform/drawing/rectangles.h"

struct InchArea {
    SDKRatC x, y, width, length;
    bool operator==(const InchArea&) const = default;
};

// The page that a preview shows: its size in dots at the resolution of the scan.
struct PageScale {
    SDKRatC xResolution = 1;
    SDKRatC yResolution = 1;
    SIZE page{1, 1};
    bool operator==(const PageScale&) const = default;
};

constexpr SIZE SizeOf(const RECT& area) {
    return {Width(area), Height(area)};
}

RECT ToDots(const InchArea& area, const PageScale& scale);
// With a grid other than UnitDots, positions and sizes are eighths of an inch, whole millimetres or points.
// Then a moved area keeps its size, and a resized one the edges that the user doesn't hold.
enum class KeepArea { Edges, Size };
InchArea ToInches(const RECT& dots, const PageScale& scale, int grid, KeepArea keep);

RECT ToView(const RECT& dots, const PageScale& scale, SIZE view);
RECT ToPage(const RECT& pixels, const PageScale& scale, SIZE view);  // always within the page
POINT ToPage(POINT distance, const PageScale& scale, SIZE view);

RECT Between(POINT from, POINT to, SIZE view);  // what is drawn with the mouse, which may leave the view

// ---- What the user does to it, in dots

enum AreaEdge : unsigned { NoEdge = 0, LeftEdge = 1, TopEdge = 2, RightEdge = 4, BottomEdge = 8 };

RECT MovedInside(const RECT& area, SIZE page);  // keeps its size; one that is too large begins at 0
// Moves the given edges, not closer than `least` to the opposite ones and not beyond the page.
RECT Resized(RECT area, unsigned edges, POINT distance, SIZE least, SIZE page);
RECT Shrunk(const RECT& area, LONG border);  // by as much as it can bear

// A part of a window ends at the window and leaves at least 20 dots of itself.
RECT ClippedPart(const RECT& part, SIZE window);
