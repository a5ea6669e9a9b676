#include <vector>

#include "imaging/bitonal/bitonal.h"
#include "imaging/bits.h"
#include "imaging/halftone.h"
#include "imaging/mink/filters.h"

namespace {

// Here pages are light, so what comes out is white.
Page Dither(const Page& page, const HalftonePattern& pattern) {
    Page result(page, page.width, page.height, 1);
    bitonal::ByPattern({page.Row(0), page.width, page.height, page.rowBytes},
                       {result.Row(0), result.rowBytes}, {8, 8, {&pattern[0][0], sizeof(pattern)}});
    Invert(result);
    return result;
}

// `errors` and `below` have one more at each end, which nobody reads.
void DiffuseRow(const BYTE* row, std::size_t width, const int* errors, int* below, BYTE* black) {
    int carried = 0;
    for (std::size_t x = 0; x < width; x++) {
        int error = row[x] + ((carried + errors[x + 1]) >> 3);
        black[x] = error < 128;
        if (error >= 128) error -= 255;
        if (!error) continue;
        below[x] += error;
        below[x + 1] += 2 * error;
        below[x + 2] += error;
        carried = 4 * error;
    }
}

// Each pixel hands on what it is too dark or too light by: 4/8 to the right, 1/8, 2/8 and 1/8 below.
Page DiffuseErrors(const Page& page) {
    Page result(page, page.width, page.height, 1);
    const auto width = static_cast<std::size_t>(page.width);
    std::vector<int> errors(width + 2), below(width + 2);
    std::vector<BYTE> black(width);
    for (int y = 0; y < page.height; y++) {
        DiffuseRow(page.Row(y), width, errors.data(), below.data(), black.data());
        PackPixels(black.data(), page.width, result.Row(y));
        errors.assign(width + 2, 0);
        errors.swap(below);
    }
    return result;
}

}  // namespace

Page ApplyHalftone(const Page& page, int kind) {
    if (kind == 0) return DiffuseErrors(page);
    if (kind > static_cast<int>(std::size(halftonePatterns))) throw IMG_FLT_ERR_DITHER;
    return Dither(page, halftonePatterns[kind - 1]);
}
