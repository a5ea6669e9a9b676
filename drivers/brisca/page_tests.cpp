#include "drivers/brisca/page_tests.h"

#include <vector>

#include "imaging/patch_codes.h"

namespace brisca {

namespace {

// Grey counts ink, colour counts light.
bool IsDark(const PageImage& page, int x, int y, int level) {
    const std::uint8_t* row = page.Row(y);
    switch (page.bits) {
        case 1: return row[x / 8] >> (7 - x % 8) & 1;
        case 8: return 255 - row[x] < level;
        default: return (row[3 * x] + 2 * row[3 * x + 1] + row[3 * x + 2]) / 4 < level;
    }
}

}  // namespace

// Bars lie across the way from the sheet's top to its bottom. Lines all over it are read that way.
char FindPatchCode(const PageImage& page, int dotsPerInch, PatchDirection direction, int level) {
    const bool isUpright = direction == PatchDirection::Upright || direction == PatchDirection::Half;
    const bool isReversed = direction == PatchDirection::Right || direction == PatchDirection::Half;
    const int length = isUpright ? page.lines : page.width, across = isUpright ? page.width : page.lines;
    PatchCodeSearch search(dotsPerInch);
    std::vector<BYTE> dots(static_cast<std::size_t>(length));
    for (int beside = 0; beside < across; beside += PatchCodeSearch::Step(dotsPerInch)) {
        for (int at = 0; at < length; ++at) {
            const int along = isReversed ? length - 1 - at : at;
            dots[static_cast<std::size_t>(at)] =
                isUpright ? IsDark(page, beside, along, level) : IsDark(page, along, beside, level);
        }
        search.Read(dots);
    }
    return search.Found().letter;
}

}  // namespace brisca
