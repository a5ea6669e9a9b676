/*
 * Works out sizes from the page's shape without touching a window. Both layouts start from the
 * full height and derive the width; if that is too wide, they take the full width and derive the
 * height. No side of an image becomes less than 1.
 */
#include "kit/preview/layout.h"

#include <algorithm>
#include <cstdint>

namespace {

constexpr LONG margin = 8;   // between the image and the dialog's edge
constexpr LONG nearby = 30;  // counts as beside the edge

LONG Share(LONG size, LONG part, LONG whole) {
    return std::max<LONG>(static_cast<LONG>(std::int64_t{size} * part / std::max<LONG>(whole, 1)), 1);
}

}  // namespace

PreviewLayout LayOutDialog(const PreviewSpace& space) {
    const auto [pageWidth, pageLength] = space.page;
    const LONG top = space.control.y + space.ruler, left = space.control.x + space.ruler;
    const LONG leastBottom = space.dialog.top + space.leastHeight;
    RECT dialog = space.dialog;
    // The least height wins even over the screen's.
    dialog.bottom = std::max(std::min(dialog.bottom, space.screen.cy), leastBottom);

    SIZE image;
    image.cy = std::max<LONG>(dialog.bottom - top - margin, 1);
    image.cx = Share(pageWidth, image.cy, pageLength);
    // A page of 2000 by 3000 dots at a height of 600 is 400 wide. With room for only 300, the
    // height becomes 300 * 3000 / 2000 = 450, and the dialog's bottom moves up with it.
    if (const LONG room = space.screen.cx - margin - left; image.cx > room) {
        image.cx = std::max<LONG>(room, 1);
        image.cy = Share(pageLength, image.cx, pageWidth);
        dialog.bottom = std::max(top + image.cy + margin, leastBottom);
    }
    dialog.right = left + image.cx + margin;
    return {image, dialog};
}

SIZE FitImage(SIZE page, SIZE room) {
    const SIZE high{Share(page.cx, room.cy, page.cy), std::max<LONG>(room.cy, 1)};
    if (high.cx <= room.cx) return high;
    return {std::max<LONG>(room.cx, 1), Share(page.cy, room.cx, page.cx)};
}

bool FillsRightSide(const RECT& control, const RECT& dialog, LONG captionHeight) {
    return control.top <= dialog.top + captionHeight + nearby && control.right >= dialog.right - nearby &&
           control.bottom >= dialog.bottom - nearby;
}
