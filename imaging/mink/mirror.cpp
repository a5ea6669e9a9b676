#include <algorithm>

#include "imaging/bits.h"
#include "imaging/mink/filters.h"
#include "imaging/row_bands.h"

void Mirror(Page& page) {
    ForRowBands(page.height, page.rowBytes, [&](int first, int last) {
        for (int y = first; y < last; y++) {
            BYTE* row = page.Row(y);
            if (page.bits < 8) {
                MirrorPixels(row, page.width, page.bits);
            } else if (page.bits == 8) {
                std::reverse(row, row + page.width);
            } else {
                for (BYTE *left = row, *right = row + 3 * (page.width - 1); left < right;
                     left += 3, right -= 3) {
                    std::swap_ranges(left, left + 3, right);
                }
            }
        }
    });
}
