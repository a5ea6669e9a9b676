// A sheet for a scanner's feeder, drawn by a test.
#pragma once

#include <cairo.h>

#include <string>

#include "platform/system/paths.h"

namespace sim {

// draw(page): in black on white paper. The file is a PNG picture.
template <typename Draw>
void DrawSheet(const std::string& path, int width, int lines, Draw draw) {
    cairo_surface_t* const surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, width, lines);
    cairo_t* const page = cairo_create(surface);
    cairo_set_source_rgb(page, 1, 1, 1);
    cairo_paint(page);
    cairo_set_source_rgb(page, 0, 0, 0);
    draw(page);
    cairo_destroy(page);
    cairo_surface_write_to_png(surface, LinuxPath(path).c_str());
    cairo_surface_destroy(surface);
}

}  // namespace sim
