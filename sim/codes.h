// Bar and patch codes as rows of bars and gaps.
#pragma once

#include <string>
#include <vector>

namespace sim {

struct Bar {
    bool black;
    bool wide;
};

std::vector<Bar> Code39(const std::string& text);  // capitals, digits and " -.$/+%"; others are left out

// Four bars with narrow gaps, two of them wide. Kinds: 1, 2, 3, 4, 6, T.
std::vector<Bar> PatchCode(const std::string& kind);

}  // namespace sim
