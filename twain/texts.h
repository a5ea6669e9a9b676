// Texts of the data source and its modules, from ostrel32.ini: a section for each language.
#pragma once

#include <string>

namespace twain {

// In the language that the file names, or the user's.
std::string ReadText(const std::string& file, const std::string& key, const std::string& fallback);

}  // namespace twain
