// Both sides of a sheet in one picture.
#include <algorithm>

#include "imaging/mink/filters.h"
#include "imaging/mink/pipeline.h"

namespace {

// The page with more levels; they are grey.
Page Deepen(const Page& page, int bits) {
    Page deeper(page, page.width, page.height, bits);
    for (int y = 0; y < page.height; y++) {
        const BYTE* row = page.Row(y);
        BYTE* target = deeper.Row(y);
        for (int x = 0; x < page.width; x++) {
            // Pixels lie from the high bit down: with 4 bits, x = 3 begins at bit 12, so it is
            // row[1] shifted by 0.
            const int bit = x * page.bits, levels = (1 << page.bits) - 1;
            const int value = row[bit / 8] >> (8 - page.bits - bit % 8) & levels;
            // With one bit 1 is black, so it is turned round. Four bits are stretched to the whole
            // range: 10 becomes 170.
            const auto grey = static_cast<BYTE>((page.bits == 1 ? 1 - value : value) * 255 / levels);
            if (bits == 4) {
                // The even pixel clears the low half, which the odd one then fills, so x has to
                // run upwards.
                target[x / 2] = static_cast<BYTE>(x % 2 ? (target[x / 2] & 0xF0) | grey >> 4 : grey & 0xF0);
            } else if (bits == 8) {
                target[x] = grey;
            } else {
                target[3 * x] = grey;
                // Where the light comes first, 128 in the other two bytes means no colour.
                target[3 * x + 1] = target[3 * x + 2] = page.order == 2 ? 128 : grey;
            }
        }
    }
    return deeper;
}

// Brings a side to the common depth. The order is set first, because Deepen fills the colour bytes
// by it.
Page Take(const ZELK_IMG_INF& image, int bits, BYTE order) {
    Page page(image);
    page.order = order;
    return page.bits == bits ? std::move(page) : Deepen(page, bits);
}

// Puts the side's top left corner at (left, top). Rows stored from the bottom are turned over on
// the way: of 100 rows, y = 0 takes row 99.
void Place(const Page& side, bool bottomFirst, const Page& whole, int left, int top) {
    for (int y = 0; y < side.height; y++) {
        CopyPixels(side, 0, bottomFirst ? side.height - 1 - y : y, whole, left, top + y, side.width);
    }
}

}  // namespace

int ImgFlt_ComposeImg(const ZELK_IMG_INF* front, const ZELK_IMG_INF* back, const ComposeParams* parameters,
                      ZELK_IMG_INF* composed) {
    return CatchError([&] {
        if (!front || !back || !parameters || !composed || parameters->placement > BackAbove)
            throw IMG_FLT_ERR_OTHERS;
        const int bits = std::max(front->bitsPixel, back->bitsPixel);
        // If the depths differ, the deeper side decides: the other one is grey and fits either
        // order.
        const BYTE order = front->bitsPixel == bits ? front->orderRGB : back->orderRGB;
        const Page first = Take(*front, bits, order), second = Take(*back, bits, order);

        const ComposePlacement placement{parameters->placement};
        const bool sideBySide = placement == BackRight || placement == BackLeft;
        // 1000 x 800 and 900 x 850 make 1900 x 850 side by side, or 1000 x 1650 one above the
        // other.
        const Page whole(first, sideBySide ? first.width + second.width : std::max(first.width, second.width),
                         sideBySide ? std::max(first.height, second.height) : first.height + second.height,
                         bits);
        // Sides of different size leave a strip that neither of them covers.
        for (int y = 0; y < whole.height; y++) whole.Paint(y, 0, whole.width, Shade::White);
        Place(first, front->dataUpDown, whole, placement == BackLeft ? second.width : 0,
              placement == BackAbove ? second.height : 0);
        Place(second, back->dataUpDown, whole, placement == BackRight ? first.width : 0,
              placement == BackBelow ? first.height : 0);

        // Filled in as a copy, so that the caller's record stays as it was if DeliverInBlock
        // throws.
        ZELK_IMG_INF result = *front;
        result.pOrgImg = composed->pOrgImg;
        result.dataDIB = 1;
        // Place has already put the top row first, whatever the sides were.
        result.dataUpDown = 0;
        result.orderRGB = order;
        DeliverInBlock(whole, result);
        *composed = result;
    });
}
