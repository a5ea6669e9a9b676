#include "makers/brisca/quorlmisc.h"

#include <algorithm>
#include <iterator>

#include "platform/system/module.h"

int IsBlankPageEx(const BriscaImage* image, int most, int level, int whole) {
    const auto positive = [](int value) { return static_cast<DWORD>(std::max(value, 0)); };
    const BlankPageBlock block{.most = positive(most),
                               .level = positive(level),
                               .whole = positive(whole),
                               .countsInk = image && image->CountsInk(),
                               .innerArea = 100};
    return IsBlankPageEx2(image, &block);
}

int IsBlankPage(const BriscaImage* image, int percent, int level) {
    return IsBlankPageEx(image, percent, level, 100);
}

const ModuleExport moduleExports[] = {
    {"DetectWidth", 0, ExportedFunction(&DetectWidth)},
    {"IsBlankPage", 0, ExportedFunction(&IsBlankPage)},
    {"IsBlankPageEx", 0, ExportedFunction(&IsBlankPageEx)},
};
const std::size_t moduleExportCount = std::size(moduleExports);
