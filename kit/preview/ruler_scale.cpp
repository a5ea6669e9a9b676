/*
 * Works out the lines of a ruler without drawing them. Each unit has a table of levels, and a
 * level divides the unit into parts and says at which multiples of a part lines stand and how high
 * they are. GetRulerLines has a level chosen that suits the scale, then walks through the
 * multiples of its finest step and turns each into a pixel position. PixelsPerUnit supplies the
 * scale for the unit.
 */
#include "kit/preview/ruler_scale.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>

namespace {

struct Step {
    int size;  // in parts of a unit
    int height;
};

// The steps go from large to small, and the last one divides all before it, so each multiple of it
// finds its step. Major steps are whole units, which keeps the numbers exact.
struct Level {
    int parts;                  // of a unit
    std::array<Step, 6> steps;  // from the numbered lines down to the finest; ends before a size of 0

    int Major() const { return steps[0].size; }
    // Unused entries are 0. When all six are used, the search gives the end and the last entry is
    // still the right one.
    int Finest() const {
        const auto end = std::ranges::find(steps, 0, &Step::size);
        return std::prev(end)->size;
    }
};

// From coarse to fine.
constexpr Level inches[] = {
    {1, {{{1000, 16}, {500, 6}, {100, 3}}}},
    {1, {{{100, 16}, {50, 6}, {5, 3}}}},
    {1, {{{10, 16}, {5, 6}, {1, 3}}}},
    {2, {{{20, 16}, {10, 6}, {2, 4}, {1, 2}}}},
    {4, {{{40, 16}, {20, 9}, {4, 6}, {2, 4}, {1, 2}}}},
    {8, {{{8, 16}, {4, 6}, {2, 4}, {1, 2}}}},
    {16, {{{16, 16}, {8, 8}, {4, 6}, {2, 4}, {1, 2}}}},
    {32, {{{32, 16}, {16, 10}, {8, 8}, {4, 6}, {2, 4}, {1, 2}}}},
    {64, {{{64, 16}, {32, 10}, {16, 8}, {8, 6}, {4, 4}, {1, 2}}}},
};
constexpr Level centimetres[] = {
    {1, {{{1000, 16}, {500, 6}, {100, 3}}}},
    {1, {{{100, 16}, {50, 6}, {10, 4}, {5, 2}}}},
    {1, {{{10, 16}, {5, 6}, {1, 3}}}},
    {2, {{{20, 16}, {10, 9}, {2, 6}, {1, 3}}}},
    {10, {{{10, 16}, {5, 6}, {1, 3}}}},
    {20, {{{20, 16}, {10, 12}, {2, 6}, {1, 3}}}},
    {100, {{{100, 16}, {50, 12}, {10, 9}, {5, 6}, {1, 3}}}},
};
constexpr Level points[] = {
    {12, {{{110592, 16}, {13824, 6}, {1728, 3}}}}, {12, {{{13824, 16}, {1728, 6}, {432, 3}}}},
    {144, {{{1728, 16}, {144, 6}, {72, 3}}}},      {12, {{{1728, 16}, {864, 6}, {144, 3}}}},
    {24, {{{144, 16}, {24, 6}, {12, 3}}}},         {144, {{{144, 16}, {72, 9}, {24, 6}, {12, 3}}}},
};
constexpr Level dots[] = {
    {1, {{{100000, 16}, {50000, 6}, {10000, 3}}}},
    {1, {{{10000, 16}, {5000, 12}, {1000, 6}, {500, 3}}}},
    {1, {{{1000, 16}, {500, 12}, {100, 6}, {50, 3}}}},
    {1, {{{100, 16}, {50, 6}, {10, 3}}}},
    {1, {{{10, 16}, {5, 6}, {1, 3}}}},
};

std::span<const Level> LevelsOf(int unit) {
    switch (unit) {
        case UnitInches: return inches;
        case UnitCentimetres: return centimetres;
        case UnitPoints: return points;
        default: return dots;
    }
}

// Tries the last level first and takes one whose numbers have room and whose finest lines are 2
// pixels apart. At 40 pixels to an inch and a length of 400, the number 10 needs 2 * 9 + 2 = 20
// pixels; sixteenths fit with 2.5. The first level is taken unchecked when no other fits.
const Level& ChooseLevel(std::span<const Level> levels, double pixelsPerUnit, int end) {
    constexpr int digitWidth = 9, leastLine = 2;
    const auto digits = static_cast<int>(std::to_string(static_cast<long long>(end / pixelsPerUnit)).size());
    for (std::size_t i = levels.size() - 1; i > 0; --i) {
        const double pixels = pixelsPerUnit / levels[i].parts;
        const bool hasRoom = std::floor(pixels * levels[i].Major()) >= digits * digitWidth + 2;
        if (hasRoom && pixels * levels[i].Finest() >= leastLine) return levels[i];
    }
    return levels[0];
}

}  // namespace

std::vector<RulerLine> GetRulerLines(int unit, double pixelsPerUnit, int start, int end) {
    // Guards the divisions by the scale, here and in ChooseLevel.
    if (pixelsPerUnit <= 0) return {};
    const Level& level = ChooseLevel(LevelsOf(unit), pixelsPerUnit, end);
    const double pixels = pixelsPerUnit / level.parts;
    const long long finest = level.Finest();
    std::vector<RulerLine> lines;
    // Counts in whole parts, so rounding errors don't add up along the ruler. The first multiple
    // may still lie before the start and the last one on the end; the check below drops both.
    for (long long at = (static_cast<long long>(start / pixels) + finest - 1) / finest * finest;
         pixels * at <= end; at += finest) {
        const auto position = static_cast<int>(std::lround(pixels * at));
        if (position < start || position >= end) continue;
        // Finds the largest step that divides the place. The finest one does so at the latest, so
        // the search never reaches an entry of 0, where the remainder would be undefined.
        const Step& step =
            *std::ranges::find_if(level.steps, [&](const Step& s) { return at % s.size == 0; });
        RulerLine& line = lines.emplace_back(position, step.height);
        if (step.size == level.Major()) line.label = static_cast<int>(at / level.parts);
    }
    return lines;
}

// An unknown unit counts as dots, just as in LevelsOf, so that scale and table agree. At 50 pixels
// to an inch a centimetre takes 19.7 pixels.
double PixelsPerUnit(int unit, double pixelsPerInch, double pixelsPerDot) {
    switch (unit) {
        case UnitInches: return pixelsPerInch;
        case UnitCentimetres: return pixelsPerInch * 0.3937000124015504;
        case UnitPoints: return pixelsPerInch * 0.013840000000022144;
        default: return pixelsPerDot;
    }
}
