#include "drivers/brisca/page_tests.h"

#include <algorithm>
#include <map>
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

// The lengths of light and dark in turn, a light one first.
std::vector<int> MeasureRuns(int length, const auto& isDark) {
    std::vector<int> runs{0};
    for (int at = 0; at < length; ++at) {
        if (isDark(at) != (runs.size() % 2 == 0)) runs.push_back(0);
        ++runs.back();
    }
    return runs;
}

}  // namespace

// Bars lie across the way from the sheet's top to its bottom. Lines all over it are read that way, and enough of them
// have to agree, since one could be anything.
char FindPatchCode(const PageImage& page, int dotsPerInch, PatchDirection direction, int level) {
    constexpr int lines = 60, enough = 10, thinnestInInches = 25;
    const bool isUpright = direction == PatchDirection::Upright || direction == PatchDirection::Half;
    const bool isReversed = direction == PatchDirection::Right || direction == PatchDirection::Half;
    const int length = isUpright ? page.lines : page.width, across = isUpright ? page.width : page.lines;
    const int thinnest = std::max(dotsPerInch / thinnestInInches, 2);
    std::map<char, int> votes;
    for (int line = 0; line < lines; ++line) {
        const int beside = across * (2 * line + 1) / (2 * lines);
        const auto runs = MeasureRuns(length, [&](int at) {
            const int along = isReversed ? length - 1 - at : at;
            return isUpright ? IsDark(page, beside, along, level) : IsDark(page, along, beside, level);
        });
        for (std::size_t bar = 1; bar + 7 <= runs.size(); bar += 2) {
            const char letter = ReadPatchCode(&runs[bar], thinnest);
            if (letter && ++votes[letter] >= enough) return letter;
        }
    }
    return 0;
}

}  // namespace brisca
