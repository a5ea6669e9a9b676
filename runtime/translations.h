// What drivers' language files hold.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "runtime/lw1.h"

// In the user's language, of all files that "KESTREL" has loaded.
RUNTIME_API std::vector<std::string> TranslationsOf(const char* moduleName);
// Does `work` as if this thread's user read one language after the other, until it says that it has found what it looks for.
RUNTIME_API bool FindInAnyLanguage(const std::function<bool()>& work);
