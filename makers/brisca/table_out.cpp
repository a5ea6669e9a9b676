#include <iterator>

#include "makers/brisca/library.h"
#include "makers/brisca/text_binarisation.h"
#include "platform/system/module.h"

// Strokes of a ball-point pen have gaps, which are closed before.
DWORD Table_Bina_Ex(const BriscaImage* image, BYTE* output, int brightness) {
    return Tried([&] {
        if (!IsGrey(image) || !output) return false;
        constexpr int reach = 10;  // dots: thin strokes count more than areas
        ByNeighbourhood(bitonal::CloseGaps(GreyRows(*image)), {output, BriscaBitRowBytes(image->width)},
                        SurroundingsFor(reach, brightness));
        return true;
    });
}

const ModuleExport moduleExports[] = {{"Table_Bina_Ex", 0, ExportedFunction(&Table_Bina_Ex)}};
const std::size_t moduleExportCount = std::size(moduleExports);
