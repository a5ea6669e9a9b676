// The texts and dialogs of a library. They come from a language module, a file beside it, or from the library itself.
//
//     UseLanguage({.path = "C:\\Scanning\\marten.L07", .build = 3142});
//     SetWindowText(window, Text(5052, {mode + 1}).c_str());
#pragma once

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

HMODULE TextModule();
std::string Text(UINT number);
std::string Text(UINT number, std::initializer_list<TextValue> values);
