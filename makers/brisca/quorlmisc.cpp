/*
 * Judges blank pages through IsBlankPageEx2 from simpler arguments; IsBlankPage counts in percent
 * and goes through IsBlankPageEx.
 */
#include "makers/brisca/quorlmisc.h"

#include <algorithm>

#include "platform/system/module.h"

int IsBlankPageEx(const BriscaImage* image, int most, int level, int whole) {
    // Negative numbers would become huge as DWORD. As 0, `whole` is refused, and `most` allows no
    // print at all.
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

ExportTable ModuleExports() {
    return {
        {"DetectWidth", DetectWidth},
        {"IsBlankPage", IsBlankPage},
        {"IsBlankPageEx", IsBlankPageEx},
    };
}
