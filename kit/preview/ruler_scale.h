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

// `unit` is a MeasureUnit. The finest division that leaves room for its numbers; none without pixels to a unit.
std::vector<RulerLine> GetRulerLines(int unit, double pixelsPerUnit, int start, int end);

double PixelsPerUnit(int unit, double pixelsPerInch, double pixelsPerDot);
