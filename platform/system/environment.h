// Environment variables. Letter case doesn't matter in their names; TEMP, WINDIR and their like are always
// there.
#pragma once

#include <string>

#include "platform/types.h"

BOOL SetEnvironmentVariable(const char* name, const char* value);  // null removes it
char* GetEnvironmentStrings();  // "NAME=value" texts, closed by an empty one
BOOL FreeEnvironmentStrings(char* strings);
// Puts values in place of %NAME%; unknown names stay.
std::string ExpandEnvironment(const std::string& text);
