// Other programs: starting them, and whether they run.
#pragma once

#include <string>

#include "installer/script/script.h"

namespace installer {

// The exit code; -1 when it can't be started. Without waiting, the code that a running program has (259).
int ShellExecuteWait(const std::string& file, const std::string& parameters, bool shown, bool wait);

struct UserProgram {
    std::string program;
    std::string parameters;
    std::string folder;  // empty: the present one
    Texts environment;   // "NAME=value" each; none: as here
    std::string user, password, domain;
    int showMode = 0;  // 0 shown, 1 hidden, 2 maximised, 3 minimised, 4 minimised and not active
    bool wait = false;
};
// The exit code or a failure: -2 right to log on missing, -3 wrong name or password, -4 access denied, -5
// other log-on failure, -8 right to start missing, -9 program not found, -10 other failure as that user, -11
// failure as this one.
int RunAsUser(const UserProgram& program);

bool IsProcessRunning(const std::string& name);                                // file name, any letter case
int GetServiceState(const std::string& computer, const std::string& service);  // -1: there is none
bool IsServiceRunning(const std::string& service);

}  // namespace installer
