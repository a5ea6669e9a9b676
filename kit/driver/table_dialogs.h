// Asks the user for a file of tables.
#pragma once

#include <string>

#include "platform/types.h"

// AskForTableFile(owner, "Gamma Table (*.QXG)", "*.qxg"). Throws -4526 when the user has none.
std::string AskForTableFile(HWND owner, const char* kind, const char* pattern);
