#include <algorithm>
#include <array>
#include <map>

#include "imaging/patch_codes.h"
#include "makers/processing/detectors.h"

// Bars lie across the page. Columns all over it are read; the code counts that enough of them show.
void PatchcodeDetection::Process(Page& page) {
    constexpr int columns = 60, dark = 128, thinnest = 3;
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
        for (std::size_t bar = 1; bar + 7 <= column.size(); bar += 2) {
            const char letter = ReadPatchCode(&column[bar], thinnest);
            if (letter == 0) continue;
            ++seen[letter];
            break;
        }
    }
    const auto most = std::ranges::max_element(seen, {}, [](const auto& entry) { return entry.second; });
    if (most != seen.end() && most->second * 100 >= columns * Get(0))
        page.codes.push_back({.text = {most->first}});
}
