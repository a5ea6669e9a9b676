/*
 * Finds the patch code on a page of 1, 8 or 24 bits by giving the search in imaging a
 * black-and-white view of it. Rows are converted through a callback as the search asks for them,
 * so no second picture of the page is built here. The direction is turned into the rotation that
 * undoes it.
 */
#include "drivers/brisca/page_tests.h"

#include "imaging/bits.h"
#include "imaging/patch_codes.h"

namespace brisca {

char FindPatchCode(const PageImage& page, int dotsPerInch, PatchDirection direction, int level) {
    // Indexed by the value of PatchDirection, so both lists must keep their order: Right is 1 and
    // picks Left, which turns the sheet back.
    constexpr QuarterTurn turns[] = {QuarterTurn::None, QuarterTurn::Left, QuarterTurn::Half,
                                     QuarterTurn::Right};  // that put it upright again
    // Grey counts ink, colour counts light.
    const auto getLevels = [&](int y, BYTE* levels) {
        const std::uint8_t* row = page.Row(y);
        if (page.bits == 1) UnpackPixels(row, page.width, levels);
        for (int x = 0; x < page.width; ++x) {
            // Everything is brought to 0 for dark and 255 for light first. Grey 200 is ink, so its
            // light is 55 and it counts as dark at level 128. Colour weighs its middle byte twice:
            // 100, 200, 100 gives 600 / 4 = 150, which is light.
            const int light = page.bits == 1   ? 255 - levels[x]
                              : page.bits == 8 ? 255 - row[x]
                                               : (row[3 * x] + 2 * row[3 * x + 1] + row[3 * x + 2]) / 4;
            levels[x] = light < level ? 0 : 255;
        }
    };
    const PatchPage scanned{.width = page.width,
                            .lines = page.lines,
                            .dpiX = dotsPerInch,
                            .dpiY = dotsPerInch,
                            .getLevels = getLevels};
    return ::FindPatchCode(scanned, turns[static_cast<int>(direction)]).letter;
}

}  // namespace brisca
