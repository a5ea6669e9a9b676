#include <algorithm>
#include <array>
#include <map>

#include "makers/processing/detectors.h"
#include "makers/processing/patch_patterns.h"

namespace {

constexpr std::size_t codeRuns = 7;  // four bars and three gaps

// The letter of the code that these runs of black and white make; 0 when they make none.
char ReadCode(const int* runs) {
    const int gaps = runs[1] + runs[3] + runs[5];
    constexpr int leastGap = 3;
    std::string wideBars;
    for (std::size_t i = 0; i < codeRuns; ++i) {
        const double width = 3.0 * runs[i] / gaps;  // in narrow ones
        const bool isBar = i % 2 == 0, isWide = width > 1.75;
        if (runs[i] < leastGap || width < 0.5 || width > 4 || (isWide && !isBar)) return 0;
        if (isBar) wideBars += isWide ? '1' : '0';
    }
    const auto pattern = std::ranges::find(patchPatterns, wideBars, &PatchPattern::wideBars);
    return pattern == std::end(patchPatterns) ? 0 : pattern->letter;
}

}  // namespace

// Bars lie across the page. Columns all over it are read; the code counts that enough of them show.
void PatchcodeDetection::Process(Page& page) {
    constexpr int columns = 60, dark = 128;
    const Pixels& pixels = page.pixels;
    std::vector<BYTE> levels(pixels.Width());
    std::array<std::vector<int>, columns> runs;  // from top to bottom, a white one first
    runs.fill({0});
    for (int y = 0; y < pixels.Rows(); ++y) {
        pixels.GetLevels(y, levels.data());
        for (int column = 0; column < columns; ++column) {
            const bool isBlack = levels[levels.size() * (2 * column + 1) / (2 * columns)] < dark;
            if (isBlack != (runs[column].size() % 2 == 0)) runs[column].push_back(0);
            ++runs[column].back();
        }
    }
    std::map<char, int> seen;
    for (const std::vector<int>& column : runs) {
        for (std::size_t bar = 1; bar + codeRuns <= column.size(); bar += 2) {
            const char letter = ReadCode(&column[bar]);
            if (letter == 0) continue;
            ++seen[letter];
            break;
        }
    }
    const auto most = std::ranges::max_element(seen, {}, [](const auto& entry) { return entry.second; });
    if (most != seen.end() && most->second * 100 >= columns * Get(0))
        page.codes.push_back({.text = {most->first}});
}
