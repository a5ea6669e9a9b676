#include "imaging/patch_codes.h"

#include <algorithm>
#include <iterator>
#include <string>

namespace {

// The lengths of white and black in turn, beginning with white. What is shorter than `dust` is none.
std::vector<int> MeasureRuns(const std::vector<BYTE>& line, int dust) {
    std::vector<int> runs{0};
    bool black = false;
    for (std::size_t at = 0; at < line.size();) {
        const auto end = static_cast<std::size_t>(
            std::find(line.begin() + static_cast<std::ptrdiff_t>(at), line.end(), !line[at]) - line.begin());
        const int length = static_cast<int>(end - at);
        if (line[at] != black && length >= dust) {
            runs.push_back(0);
            black = !black;
        }
        runs.back() += length;
        at = end;
    }
    return runs;
}

}  // namespace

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

std::vector<PatchCode> FindPatchCodes(const std::vector<BYTE>& line, int dotsPerInch) {
    const std::vector<int> runs = MeasureRuns(line, std::max(1, dotsPerInch / 100));
    const int thinnest = std::max(2, dotsPerInch / 25);
    std::vector<PatchCode> codes;
    int place = runs[0];
    for (std::size_t bar = 1; bar + 7 < runs.size(); bar += 2) {
        const bool standsAlone = std::min(runs[bar - 1], runs[bar + 7]) >= 2 * runs[bar + 1];
        const char letter = standsAlone ? ReadPatchCode(&runs[bar], thinnest) : '\0';
        if (letter) codes.push_back({letter, place});
        place += runs[bar] + runs[bar + 1];
    }
    return codes;
}
