/*
 * Checks image, block and output, converts the block's numbers and lets TurnUpright write the
 * upright page to `output`.
 */
#include "makers/brisca/rmslant.h"

#include <iterator>

#include "makers/brisca/library.h"
#include "platform/system/module.h"

DWORD rm_slant(const BriscaImage* image, const PageBlock* page, BYTE* output) {
    return Tried([&] {
        if (!image || !image->IsSound() || !page || !output || page->pageWidth <= 0 || page->pageLines <= 0)
            return false;
        const PixelRows rows = image->Rows();
        // The middle comes in half dots: 1701 means 850.5. White is 0 where ink is counted, else
        // 255. Rows end on full bytes, so 1701 dots of one bit take 213.
        TurnUpright(
            rows,
            {.middleX = page->middleX / 2.0,
             .middleY = page->middleY / 2.0,
             .width = static_cast<int>(page->pageWidth),
             .lines = static_cast<int>(page->pageLines),
             .angle = page->angle / 1000.0},
            image->CountsInk() ? 0 : 255, output,
            (static_cast<std::size_t>(page->pageWidth) * static_cast<std::size_t>(rows.bits) + 7) / 8);
        return true;
    });
}

ExportTable ModuleExports() {
    return {{"rm_slant", rm_slant}};
}
