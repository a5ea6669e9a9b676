// Every text of the tool is English in the code and looked up in the user's language: "KT41.LOC", a file as told in
// platform/system/language_file.h. Line feeds and tabs stand there as "\n" and "\t".
#pragma once

#include <string>

#include "platform/system/fill_in.h"
#include "platform/types.h"

void SetLanguage(LANGID language);  // before the first text; without it, the user's own
std::string Translated(const std::string& english, std::initializer_list<TextValue> values = {});
