// The whole life of one setup run: it reads the script behind the program, unpacks its data, loads the
// wizard's pages, runs the script and tidies up.
#pragma once

#include <string>

#include "installer/script/script.h"

namespace installer {

// What the process ends with; a script that ends well chooses its own, 0 by default.
enum ExitCode {
    RuntimeErrorExit = 11,
    NoPayloadExit = 13,
    NoResourceExit = 14,
    DamagedResourceExit = 15,
    NoPackageExit = 16,
};

// `program` is the setup program's file: its data hang behind its image and lie beside it.
int RunSetup(const std::string& program, const Texts& arguments);

}  // namespace installer
