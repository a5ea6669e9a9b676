// What happens before the first statement and what the runner does after the last one.
#pragma once

#include <string>

#include "installer/script/engine.h"

namespace installer {

// Decides between a new installation, maintenance and an upgrade, and finds earlier choices.
void Bootstrap(Engine& engine);

// The variables that every script finds.
Texts PredefinedNames();
void SetPredefinedVariables(Engine& engine);
void SetClock(Engine& engine);        // DATE and TIME
void SetCachePlaces(Engine& engine);  // UNINSTALLLINK and ENGINECACHE, which follow ALLUSERS

// Sets LANGUAGE; false when the user cancels the question.
bool ChooseLanguage(Engine& engine);
void LoadTranslations(Engine& engine);  // those for LANGUAGE

// What the statement needs from the web or the setup's media is there afterwards, or a ScriptError says why
// not.
void ProvideWebMedia(Engine& engine, const std::string& blockFolder);

// Asks for the folder of the original setup until `file` is in it or in its folder "data". Empty: cancelled.
std::string LocateSources(Engine& engine, const std::string& file);

}  // namespace installer
