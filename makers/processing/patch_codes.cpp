#include <algorithm>
#include <array>
#include <map>

#include "imaging/patch_codes.h"
#include "makers/processing/detectors.h"

// Bars lie across the page. Columns all over it are read; the code counts that enough of them show.
void PatchcodeDetection::Process(Page& page) {
    constexpr int columns = 60, dark = 128;
    const Pixels& pixels = page.pixels;
    std::vector<BYTE> levels(pixels.Width());
    std::array<std::vector<BYTE>, columns> isDark;  // from top to bottom
    for (int y = 0; y < pixels.Rows(); ++y) {
        pixels.GetLevels(y, levels.data());
        for (int column = 0; column < columns; ++column)
            isDark[column].push_back(levels[levels.size() * (2 * column + 1) / (2 * columns)] < dark);
    }
    std::map<char, int> seen;
    for (const std::vector<BYTE>& column : isDark) {
        const std::vector<PatchCode> codes = FindPatchCodes(column, pixels.DotsPerInch());
        if (!codes.empty()) ++seen[codes.front().letter];
    }
    const auto most = std::ranges::max_element(seen, {}, [](const auto& entry) { return entry.second; });
    if (most == seen.end()) return;
    const double shown = static_cast<double>(most->second) / columns;  // of the page's width
    if (shown * 100 >= Get(0) && shown * pixels.Width() >= shortestPatchBar * pixels.DotsPerInch())
        page.codes.push_back({.text = {most->first}});
}
