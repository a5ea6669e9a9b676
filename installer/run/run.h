// Running a script from its check to its end.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "installer/script/engine.h"

namespace installer {

// --- The check ---

struct ScriptFault {
    int line;  // from 0; unbalancedBlocks for the script as a whole
    std::string message;
};
inline constexpr int unbalancedBlocks = 0x7FFFFFFC;

// All faults, by line; none: the script can run.
std::vector<ScriptFault> CompileScript(const Script& script);

// --- The run ---

// Asked before each statement with its number, from 1; false ends the script.
using StatementCallback = std::function<bool(int statement)>;

inline constexpr int exitCodeFaultyScript = 314;

// Runs the script and keeps what the user chose for the next run. The exit code: 314 for a script that fails
// its check, which the log lists, else what the script says; by default 0 when all is done. The error that ended a script
// comes out as ScriptError; it isn't shown yet.
int RunSetupScript(const Script& script, const Product& product, const Setup& setup, Messages& messages,
                   const Host& host, const StatementCallback& callback = {});

// The same on an engine that the caller looks into.
int RunSetupScript(Engine& engine, const StatementCallback& callback = {});

}  // namespace installer
