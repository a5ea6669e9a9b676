#include "makers/brisca/quorlbfun.h"

#include "makers/brisca/library.h"
#include "platform/system/module.h"

DWORD BinalizeRect(const BriscaImage* image, BYTE* output, const RectBlock* block) {
    return Tried([&] {
        if (!IsGrey(image) || !output || !block) return false;
        const bitonal::BlackPage result{output, BriscaBitRowBytes(image->width)};
        if (block->method == RectBlock::ByDiffusion)
            ByErrorDiffusion(GreyRows(*image), result);
        else
            ByThreshold(GreyRows(*image), result,
                        256 - static_cast<int>(std::clamp<DWORD>(block->level, 1, 255)));
        return true;
    });
}

ExportTable ModuleExports() {
    return {{"BinalizeRect", BinalizeRect}};
}
