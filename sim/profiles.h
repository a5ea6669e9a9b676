// Every family of scanners that can be simulated. A new one is a file in profiles/ and a row in profiles.cpp.
#pragma once

#include <memory>
#include <span>
#include <string>

#include "sim/scanner.h"

namespace sim {

struct Profile {
    const char* name;
    std::shared_ptr<Scanner> (*create)(const std::string& section);
};

extern const std::span<const Profile> profiles;

}  // namespace sim
