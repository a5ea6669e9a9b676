#include <vector>

#include "imaging/bits.h"
#include "imaging/halftone.h"
#include "imaging/mink/filters.h"
#include "imaging/row_bands.h"

namespace {

Page Dither(const Page& page, const HalftonePattern& pattern) {
    Page result(page, page.width, page.height, 1);
    const auto width = static_cast<std::size_t>(page.width);
    std::vector<BYTE> limits[8];
    for (std::size_t y = 0; y < 8; y++) {
        for (std::size_t x = 0; x < width; x++) limits[y].push_back(pattern[y][x % 8]);
    }
    ForRowBands(page.height, page.rowBytes, [&](int first, int end) {
        std::vector<BYTE> black(width);
        for (int y = first; y < end; y++) {
            FindDarker(page.Row(y), limits[y % 8].data(), page.width, black.data());
            PackPixels(black.data(), page.width, result.Row(y));
        }
    });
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
