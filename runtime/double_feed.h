// The settings by which scanners notice that two sheets were fed at once.
#pragma once

namespace double_feed {
inline constexpr int Detects = 5048, ByThickness = 5318, ByLength = 5319, Stops = 5422;
}
