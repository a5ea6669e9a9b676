// Where a ruler has its lines and numbers.
#pragma once

#include <optional>
#include <vector>

#include "kit/settings/values.h"

struct RulerLine {
    int position;  // pixels from the start of the page
    int height;
    std::optional<int> label{};
    bool operator==(const RulerLine&) const = default;
};

// The finest division that leaves room for its numbers. `unit` is a MeasureUnit.
std::vector<RulerLine> GetRulerLines(int unit, double pixelsPerUnit, int start, int end);

double PixelsPerUnit(int unit, double pixelsPerInch, double pixelsPerDot);
