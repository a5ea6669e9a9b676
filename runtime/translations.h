// What drivers' language files hold, for tools that check them.
#pragma once

#include <string>
#include <vector>

#include "runtime/lw1.h"

// In the user's language, of all files that "KESTREL" has loaded.
RUNTIME_API std::vector<std::string> TranslationsOf(const char* moduleName);
