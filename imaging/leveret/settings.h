// How closely pages are searched.
#pragma once

#include <array>

#include "platform/types.h"

struct Accuracy {
    WORD samplePercent;      // density of the samples
    WORD runMode;            // 0, 1: of the edge points on a side only the longest run counts; 2: all do
    WORD refineEdges;        // 1: to the exact pixel
    WORD searchPercent;      // how far from the image's border an edge is looked for
    WORD minSupportPercent;  // share of a side's points that a line needs
    WORD axisLineWeight;     // percent of its support that a line along an axis keeps
    WORD minSidePercent;     // share of the best side's points that a side needs

    bool operator==(const Accuracy&) const = default;
};

struct Settings {
    std::array<Accuracy, 4> levels{{
        {25, 0, 0, 40, 5, 100, 10},
        {25, 0, 1, 60, 10, 100, 10},
        {25, 1, 1, 80, 10, 100, 10},
        {50, 1, 1, 100, 10, 100, 10},
    }};
    WORD level = 3;  // of a caller who asks for none
    WORD threshold = 127;
};

// From the file beside the library; read when that is loaded.
const Settings& GetSettings();
