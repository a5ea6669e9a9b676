/*
 * Mirrors each row in place; no row needs another, so bands work independently.
 */
#include "imaging/bits.h"
#include "imaging/mink/filters.h"
#include "imaging/row_bands.h"

void Mirror(Page& page) {
    ForRowBands(page.height, page.rowBytes, [&](int first, int last) {
        for (int y = first; y < last; y++) MirrorPixels(page.Row(y), page.width, page.bits);
    });
}
