// What setup is asked for on its command line.
#pragma once

#include "installer/script/host.h"

namespace installer {

struct CommandLine {
    bool silent = false;   // "/s", "/qn": no window, no question
    bool updates = false;  // "/update", "/updatesetup": no windows before the first page
    std::string groupPolicyPath, selfExtractor, logFile, mediaFolder;  // "/g=", "/m=", "/l=", "/p="
    Pairs variables;                                                   // NAME=value
    Texts unknown;  // whatever else there is; scripts may know it

    bool ShowsStart() const { return !silent && !updates; }
};

CommandLine ParseCommandLine(const Texts& arguments);  // without the program's name

}  // namespace installer
