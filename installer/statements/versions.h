// Versions as people write them.
#pragma once

#include <string_view>

#include "platform/system/version.h"

namespace installer {

// "6.0.2800.1106" or "6, 0"; parts that are missing or no number are 0.
FileVersion ParseVersion(std::string_view text);

}  // namespace installer
