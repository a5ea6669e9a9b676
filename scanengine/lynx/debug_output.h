#pragma once

#include <string>

// Notes for whoever looks into a problem. "DebugMode" in section [Options] of DebugOutput.ini sends them into
// the file DebugOutput.log in the temporary folder (1), to the debugger (2) or into message boxes (3);
// otherwise nowhere.
void WriteDebugOutput(const std::string& text);
