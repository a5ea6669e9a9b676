#include <algorithm>
#include <numeric>
#include <vector>

#include "imaging/patch_codes.h"
#include "makers/processing/detectors.h"

// Bars lie across the page. Columns all over it are read, from top to bottom, as wide as a halftone's pattern.
static PatchCodeSearch::Code FindPatchCode(const Pixels& pixels, bool isNegative) {
    constexpr int dark = 128, width = 8;
    const int step = PatchCodeSearch::Step(pixels.DotsPerInch());
    std::vector<BYTE> levels(pixels.Width());
    std::vector<std::vector<BYTE>> columns((levels.size() + step - 1) / step);  // 1: dark
    for (int y = 0; y < pixels.Rows(); ++y) {
        pixels.GetLevels(y, levels.data());
        for (std::size_t i = 0; i < columns.size(); ++i) {
            const auto first = levels.begin() + static_cast<std::ptrdiff_t>(i * step);
            const auto end = first + std::min<std::ptrdiff_t>(width, levels.end() - first);
            const bool isDark = std::accumulate(first, end, 0) < dark * (end - first);
            columns[i].push_back(isDark != isNegative);
        }
    }
    PatchCodeSearch search(pixels.DotsPerInch());
    for (const std::vector<BYTE>& column : columns) search.Read(column);
    return search.Found();
}

void PatchcodeDetection::Process(Page& page) {
    const Pixels& pixels = page.pixels;
    PatchCodeSearch::Code code = FindPatchCode(pixels, false);
    if (!code.letter && pixels.IsMostlyDark()) code = FindPatchCode(pixels, true);
    if (code.letter && code.inches * pixels.DotsPerInch() * 100 >= Get(0) * pixels.Width())
        page.codes.push_back({.text = {code.letter}});
}
