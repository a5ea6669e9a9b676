// Texts of the data source and its modules, from ostrel32.ini and advui.ini: a section for each language.
#pragma once

#include <string>

namespace twain {

// In the language that ostrel32.ini names, or the user's.
std::string LanguageOf(const std::string& privateFile);

std::string ReadText(const std::string& file, const std::string& language, const std::string& key,
                     const std::string& fallback);

}  // namespace twain
