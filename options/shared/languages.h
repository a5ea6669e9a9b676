// The texts and dialogs of a library. They come from a language module, a file beside it, or from the library itself.
//
//     UseLanguage({.path = "C:\\Scanning\\marten.L07", .build = 3142});
//     SetWindowText(window, Text(5052, {mode + 1}).c_str());
#pragma once

#include <functional>
#include <initializer_list>
#include <string>

#include "platform/system/fill_in.h"
#include "platform/system/resources.h"

struct LanguageModuleFile {
    std::string path;
    WORD build;                   // that it must have, so that it fits the library
    bool isProductBuild = false;  // the product's, not the file's
};

// False when the file is missing or belongs to another build; then everything stays as it is.
bool UseLanguage(const LanguageModuleFile& file);
// Tells the user why UseLanguage couldn't (texts 10000 and 10001 of the library); once for each file.
void TellMissingLanguage(const LanguageModuleFile& file);

// The modules for a language in the order in which they are tried: its own ("L07"), the neutral one ("LNG"), that of the
// user's language, and the English one. `use` says whether it could take that; answers the language of the module, or -1.
LONG UseBestLanguage(LONG wanted, const std::function<bool(const std::string& name, LONG language)>& use);

HMODULE TextModule();
std::string Text(UINT number);
std::string Text(UINT number, std::initializer_list<TextValue> values);
