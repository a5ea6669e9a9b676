// What each driver asks of its option library.
#pragma once

#include <functional>
#include <vector>

#include "options/option_library.h"

using AskLibrary = std::function<LONG(ExtOptRequest)>;

void AddLibraryPages(const AskLibrary& ask, std::vector<PROPSHEETPAGE>& pages, LONG language = 0);
void PrintState(const AskLibrary& ask);
