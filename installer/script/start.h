// What every script finds before its first statement: variables and the user's language.
#pragma once

#include <string>

#include "installer/script/engine.h"

namespace installer {

// The variables that every script finds.
Texts PredefinedNames();
// Of those that the user gives, what no statement mentions either.
Texts UnknownVariables(const Script& script, const Pairs& variables);
void SetPredefinedVariables(Engine& engine);
void SetClock(Engine& engine);        // DATE and TIME
void SetCachePlaces(Engine& engine);  // UNINSTALLLINK and ENGINECACHE, which follow ALLUSERS

// Sets LANGUAGE; false when the user cancels the question.
bool ChooseLanguage(Engine& engine);
void LoadTranslations(Engine& engine);  // those for LANGUAGE

}  // namespace installer
