// What the user types behind "print_page".
#pragma once

#include <string>
#include <vector>

#include "tools/print_page/page.h"

struct Options {
    std::string image;
    std::string engine;
    std::string folder = ".";
    Printing printing;
    bool listsEngines = false;
    bool wantsHelp = false;
};

extern const char helpText[];

// Throws std::invalid_argument with words for the user.
Options ReadOptions(const std::vector<std::string>& arguments);
