// The line of magnetic ink at the foot of a cheque.
#pragma once

#include <string>
#include <vector>

#include "scanengine/lynx/resource.h"

struct MicrLine {
    std::string text;  // empty: nothing was read
    bool isE13b = false;
};

struct MicrToken {
    TextId name;
    std::string value;  // empty when the line doesn't have it
};
std::vector<MicrToken> SplitMicrLine(const MicrLine& line);
