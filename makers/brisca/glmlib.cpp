#include <iterator>

#include "makers/brisca/library.h"
#include "makers/brisca/text_binarisation.h"
#include "platform/system/module.h"

DWORD GLMKBinarize32(const BriscaImage* image, BYTE* output, const GlintmarkBlock* block) {
    return Tried([&] {
        if (!IsGrey(image) || !output || !block) return false;
        constexpr int darkPattern = 80;  // ink
        ByNeighbourhood(Blurred(Blurred(GreyRows(*image))), {output, BriscaBitRowBytes(image->width)},
                        {.reach = static_cast<int>(std::min<DWORD>(block->reach, 40)),
                         .margin = static_cast<int>(block->margin),
                         .darkPaper = darkPattern,
                         .marginOnDark = static_cast<int>(block->marginOnDark)});
        return true;
    });
}

DWORD VODABinarize32(const BriscaImage* image, BYTE* output, int brightness) {
    return Tried([&] {
        if (!IsGrey(image) || !output) return false;
        constexpr int reach = 16;
        BinariseText(*image, output, reach, brightness);
        return true;
    });
}

const ModuleExport moduleExports[] = {{"GLMKBinarize32", 0, ExportedFunction(&GLMKBinarize32)},
                                      {"VODABinarize32", 0, ExportedFunction(&VODABinarize32)}};
const std::size_t moduleExportCount = std::size(moduleExports);
