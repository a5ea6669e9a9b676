// What every script finds before its first statement: variables and the user's language.
#pragma once

#include <span>
#include <string>

#include "installer/script/engine.h"

namespace installer {

// The variables that every script finds.
struct PredefinedVariable {
    std::string_view name;
    const char* does;  // for who writes scripts; empty: nothing that he needs
    const char* text = nullptr;
    std::string (*find)(const Engine&) = nullptr;  // neither: it has its value from elsewhere
};
std::span<const PredefinedVariable> PredefinedVariables();

// Of those that the user gives, what no statement mentions either.
Texts UnknownVariables(const Script& script, const Pairs& variables);
// What neither setup nor script understands: `unknown` arguments, and answers that are neither TRUE nor FALSE.
Texts WrongArguments(const Script& script, const Pairs& variables, Texts unknown);
void SetPredefinedVariables(Engine& engine);
void SetClock(Engine& engine);        // DATE and TIME
void SetCachePlaces(Engine& engine);  // UNINSTALLLINK and ENGINECACHE, which follow ALLUSERS

// Sets LANGUAGE; false when the user cancels the question.
Texts Languages(const Engine& engine);  // those of the script's texts
bool ChooseLanguage(Engine& engine);
void LoadTranslations(Engine& engine);  // those for LANGUAGE

}  // namespace installer
