#include <vector>

#include "imaging/bits.h"
#include "imaging/mink/filters.h"
#include "imaging/row_bands.h"

namespace {

using Pattern = BYTE[8][8];

constexpr Pattern patterns[] = {
    {{4, 129, 35, 161, 12, 137, 43, 169},
     {192, 67, 224, 98, 200, 75, 231, 106},
     {51, 177, 20, 145, 59, 184, 27, 153},
     {239, 114, 208, 82, 247, 122, 216, 90},
     {16, 141, 47, 173, 8, 133, 39, 165},
     {204, 78, 235, 110, 196, 71, 228, 102},
     {63, 188, 31, 157, 55, 180, 24, 149},
     {251, 126, 220, 94, 243, 118, 212, 86}},
    {{15, 135, 45, 165, 15, 135, 45, 165},
     {195, 75, 225, 105, 195, 75, 225, 105},
     {60, 180, 30, 150, 60, 180, 30, 150},
     {240, 120, 210, 90, 240, 120, 210, 90},
     {15, 135, 45, 165, 15, 135, 45, 165},
     {195, 75, 225, 105, 195, 75, 225, 105},
     {60, 180, 30, 150, 60, 180, 30, 150},
     {240, 120, 210, 90, 240, 120, 210, 90}},
    {{23, 93, 170, 240, 232, 162, 85, 15},
     {77, 108, 155, 185, 178, 147, 100, 70},
     {209, 131, 116, 39, 46, 124, 139, 216},
     {224, 193, 54, 8, 31, 62, 201, 247},
     {232, 162, 85, 15, 23, 93, 170, 240},
     {178, 147, 100, 70, 77, 108, 155, 185},
     {46, 124, 139, 216, 209, 131, 116, 39},
     {31, 62, 201, 247, 224, 193, 54, 8}},
    {{243, 216, 173, 98, 141, 192, 228, 247},
     {220, 177, 102, 51, 94, 137, 188, 224},
     {180, 106, 55, 20, 47, 90, 133, 184},
     {110, 59, 24, 4, 16, 43, 86, 129},
     {114, 63, 27, 8, 12, 39, 82, 157},
     {161, 118, 67, 31, 35, 78, 153, 204},
     {208, 165, 122, 71, 75, 149, 200, 235},
     {239, 212, 169, 126, 145, 196, 231, 251}},
};

Page Dither(const Page& page, const Pattern& pattern) {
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
    if (kind > static_cast<int>(std::size(patterns))) throw IMG_FLT_ERR_DITHER;
    return Dither(page, patterns[kind - 1]);
}
