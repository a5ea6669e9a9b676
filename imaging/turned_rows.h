// Rows of a turned page, as ways across the old one. Positions are fixed-point numbers.
//
// A crooked row is made of straight pieces: as long as a step to the right leads to the next pixel of the same
// old row, the old pixels lie side by side, and only the places between them change.
#pragma once

#include <algorithm>
#include <climits>
#include <cstdint>

struct TurnedRow {
    std::int64_t x, y;          // of the next pixel, on the old page
    std::int64_t stepX, stepY;  // to the one after it

    void Advance(int pixels) {
        x += stepX * pixels;
        y += stepY * pixels;
    }
};

// Narrows [from, end) to the steps at which start + i * step lies in [0, limit).
inline void KeepInside(std::int64_t start, std::int64_t step, std::int64_t limit, int& from, int& end) {
    if (step < 0) {
        start = limit - 1 - start;
        step = -step;
    }
    const auto stepsTo = [&](std::int64_t distance) -> std::int64_t {
        if (distance <= 0) return 0;
        return step == 0 ? end : (distance + step - 1) / step;
    };
    from = static_cast<int>(std::clamp<std::int64_t>(stepsTo(-start), from, end));
    end = static_cast<int>(std::clamp<std::int64_t>(stepsTo(limit - start), from, end));
}

// For how many steps a position behind the point (0 to `one` - 1) stays there.
inline int StepsWithin(int position, int step, int one) {
    if (step == 0) return INT_MAX;
    return step > 0 ? (one - position + step - 1) / step : position / -step + 1;
}
