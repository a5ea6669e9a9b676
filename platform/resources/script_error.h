#pragma once

#include <stdexcept>
#include <string>

// Where something stands in a script or header.
struct ScriptPlace {
    std::string file;
    int line = 0;
};

class ScriptError : public std::runtime_error {
  public:
    ScriptError(const ScriptPlace& place, const std::string& message)
        : std::runtime_error(place.file + ":" + std::to_string(place.line) + ": error: " + message) {}
};
