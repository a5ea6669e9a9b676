/*
 * Finds from a small scan how long each colour is to be exposed, then turns scanned dots into a
 * positive. Begin starts a film and gives the first exposures; Measure keeps the levels of each
 * colour and changes the exposures at most once after Begin; MakePositive works from the levels
 * that the last Measure left.
 */
#include "twain/scanner_modules/negative_film.h"

#include <algorithm>
#include <numeric>

namespace twain {

namespace {

constexpr WORD usualExposure = 1000;

}  // namespace

void NegativeFilm::SetSteps(std::size_t colour, std::span<const WORD> steps) {
    steps_[colour].assign(steps.begin(), steps.end());
}

Exposures NegativeFilm::Begin() {
    isExposed_ = false;
    return {StepFor(0, usualExposure), StepFor(1, usualExposure), StepFor(2, usualExposure)};
}

// Gives the highest step that isn't above the exposure, or the lowest when all are: of 500, 1000
// and 1500, 1225 gets 1000. The binary search needs rising steps.
WORD NegativeFilm::StepFor(std::size_t colour, int exposure) const {
    const std::vector<WORD>& steps = steps_[colour];
    if (steps.empty()) return usualExposure;
    const auto above = std::ranges::upper_bound(steps, exposure);
    return above == steps.begin() ? steps.front() : *std::prev(above);
}

// Dust and scratches don't count.
NegativeFilm::Levels NegativeFilm::LevelsOf(std::span<const std::size_t, 256> counts) {
    // Half a percent: of 20000 dots, up to 100 at an end are passed over.
    const std::size_t all = std::accumulate(counts.begin(), counts.end(), std::size_t{0}), dust = all / 200;
    const auto end = [&](int level, int step) {
        for (std::size_t seen = 0; level > 0 && level < 255; level += step) {
            seen += counts[static_cast<std::size_t>(level)];
            if (seen > dust) break;
        }
        return level;
    };
    const Levels levels{counts[0] > dust ? 0 : end(1, 1), counts[255] > dust ? 255 : end(254, -1)};
    // An even area has no range. The full one replaces it, so MakePositive never divides by zero.
    return levels.densest < levels.base ? levels : Levels{};
}

bool NegativeFilm::Measure(const BYTE* pixels, int width, const RECT& part, Exposures& exposures) {
    const std::size_t rowBytes = (static_cast<std::size_t>(width) * 3 + 3) / 4 * 4;
    std::array<std::array<std::size_t, 256>, 3> counts{};
    for (LONG y = part.top; y < part.bottom; ++y) {
        const BYTE* const row = pixels + rowBytes * static_cast<std::size_t>(y);
        for (LONG i = part.left * 3; i < part.right * 3; ++i)
            ++counts[static_cast<std::size_t>(i % 3)][row[i]];
    }
    const Exposures before = exposures;
    for (std::size_t colour = 0; colour < 3; ++colour) {
        constexpr int wanted = 245;  // of the film's base, which is the lightest
        levels_[colour] = LevelsOf(counts[colour]);
        // A base of 200 at 1000 asks for 1225. The second look keeps its exposures, so Measure
        // then returns true.
        if (!isExposed_)
            exposures[colour] = StepFor(colour, before[colour] * wanted / std::max(1, levels_[colour].base));
    }
    isExposed_ = true;
    return exposures == before;
}

void NegativeFilm::MakePositive(std::vector<std::uint8_t>& pixels, int samples) const {
    constexpr std::size_t green = 1;
    std::array<std::array<std::uint8_t, 256>, 3> tables;
    for (std::size_t colour = 0; colour < 3; ++colour) {
        const auto [densest, base] = levels_[samples == 1 ? green : colour];
        // The base turns black and the densest white: between 240 and 40, level 140 becomes 127.
        for (int level = 0; level < 256; ++level)
            tables[colour][static_cast<std::size_t>(level)] =
                static_cast<std::uint8_t>(std::clamp((base - level) * 255 / (base - densest), 0, 255));
    }
    const auto step = static_cast<std::size_t>(samples);
    for (std::size_t i = 0; i < pixels.size(); ++i) pixels[i] = tables[i % step][pixels[i]];
}

}  // namespace twain
