#pragma once

#include <optional>
#include <string>
#include <vector>

struct Options {
    // Of these a name that is empty is a mistake, and not the current folder, or none.
    std::optional<std::string> folder;
    std::optional<std::string> share, stopSharing;  // by which other computers know scanners of this one
    std::string source;                             // of the paper, by its name
    std::string size;
    bool isSinglePage = false;
    bool choosesScanner = false;
    std::string scanner;  // by its name; without one the user is asked
    bool showsSettings = false;
    bool hasWindow = false;
    bool wantsHelp = false;
};

// Throws a std::invalid_argument that says what is wrong.
Options ReadOptions(const std::vector<std::string>& arguments);
