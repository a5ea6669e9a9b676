// Settings as applications choose and read them: by their numbers, for each side.
#pragma once

#include <map>
#include <string>

#include "runtime/lw1.h"

// Most of them get one of their choices, for both sides or for one. Each state is another mixture, and always the same.
void ChooseMixture(ModuleRecord& driver, unsigned state);

std::map<std::string, std::string> ReadAll(ModuleRecord& driver);
