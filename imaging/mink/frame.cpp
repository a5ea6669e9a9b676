/*
 * Whitens a strip of `width` pixels along all four sides, in place; twice `width` reaching the
 * height or width whitens everything.
 */
#include <algorithm>

#include "imaging/mink/filters.h"

void PaintFrame(Page& page, int width) {
    const int right = std::max(0, page.width - width);
    for (int y = 0; y < page.height; y++) {
        if (y < width || y >= page.height - width) {
            page.Paint(y, 0, page.width, Shade::White);
        } else {
            page.Paint(y, 0, std::min(width, page.width), Shade::White);
            page.Paint(y, right, page.width, Shade::White);
        }
    }
}
