#include "imaging/patch_codes.h"

#include <algorithm>
#include <iterator>
#include <string>

char ReadPatchCode(const int* runs, int thinnest) {
    constexpr int count = 7;
    if (*std::min_element(runs, runs + count) < thinnest) return 0;
    const int gaps = runs[1] + runs[3] + runs[5];
    std::string wideBars;
    for (int i = 0; i < count; ++i) {
        const double width = 3.0 * runs[i] / gaps;  // in narrow ones
        const bool isBar = i % 2 == 0, isWide = width > 1.75;
        if (width < 0.5 || width > 4 || (isWide && !isBar)) return 0;
        if (isBar) wideBars += isWide ? '1' : '0';
    }
    const auto pattern = std::ranges::find(patchPatterns, wideBars, &PatchPattern::wideBars);
    return pattern == std::end(patchPatterns) ? '\0' : pattern->letter;
}
