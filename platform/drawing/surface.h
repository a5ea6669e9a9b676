// The door between windows and drawing: a window lends the part of its picture that a device context may draw
// on.
#pragma once

#include <cairo.h>

#include <memory>
#include <vector>

#include "platform/types.h"

using CairoSurface = std::shared_ptr<cairo_surface_t>;

// All zeros. Throws std::bad_alloc when there is no memory: to cairo that is an image without data.
CairoSurface NewImage(cairo_format_t format, int width, int height);

// An image of 0x00RRGGBB pixels (CAIRO_FORMAT_RGB24), white at first. With a scale each unit is that many
// pixels wide and high, and cairo counts in units.
CairoSurface CreateImage(int width, int height, int scale = 1);

struct DrawingArea {
    CairoSurface image;
    POINT origin;               // where the window's own (0, 0) lies in the image, in units
    RECT visible;               // what may be touched, in units of the image...
    std::vector<RECT> covered;  // ... without these
    HWND window = 0;            // whose picture it is
};

HDC CreateDC(const DrawingArea& area);  // ends with DeleteDC

// The context that draws on the device's surface, shifted to the window's origin and clipped to what is
// visible. For painters that need more than lines and rectangles: save and restore it around changes.
cairo_t* CairoContext(HDC dc);
