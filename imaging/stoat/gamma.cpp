#include "imaging/stoat/gamma.h"

#include <algorithm>
#include <cmath>

namespace {

// The step whose light is nearest; of an engine that can't print so dark, its last one.
BYTE FindStep(const std::vector<double>& engine, double light) {
    const auto found = std::ranges::find_if(engine, [&](double step) { return light >= step; });
    if (found == engine.end()) return 255;
    const bool isNextToLighter = found != engine.begin() && light - *found >= *(found - 1) - light;
    return static_cast<BYTE>(found - engine.begin() - isNextToLighter);
}

}  // namespace

std::array<BYTE, 256> CalculateGamma(const Responses& responses) {
    const auto& [reference, engine, contrast, darkness] = responses;
    const double lightest = reference[0], darkest = reference[255];
    std::array<BYTE, 256> table;
    for (std::size_t i = 0; i < table.size(); ++i) {
        const double light = 255 * (reference[i] + darkness - darkest) / (lightest - darkest);
        // A reference without any range, or numbers that are none, come out as the darkest.
        const double step = light > 0 ? std::min(std::round(light), 255.0) : 0;
        table[i] = FindStep(engine, contrast[static_cast<std::size_t>(step)]);
    }
    return table;
}
