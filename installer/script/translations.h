// The script's visible texts in the language that the variable LANGUAGE names, and the values that the build
// tool has put aside for "#NAME#".
#pragma once

#include <string>
#include <string_view>

#include "installer/script/script.h"

namespace installer {

// Of a text that goes by the variable which it is for.
inline std::string VariableKey(const std::string& variable) {
    return "GLOSSEN$" + variable + "$GLOSSEN";
}

class Translations {
  public:
    explicit Translations(const Pairs& compilerVariables) : compilerVariables_(compilerVariables) {}

    std::string ExpandCompilerVariables(std::string_view text) const;

    // The text to show for the text number `number` (from 1) of a statement, whose identifier is the key.
    std::string LocalizeText(const std::string& text, std::string_view key, int number) const;

    std::string AuthoredText(const std::string& translated) const;  // back again; others stay as they are

    // Three files side by side: keys, texts as authored, texts in `language`. Nothing is translated without
    // them or without a language.
    void Load(const std::string& folder, const std::string& language);
    void Set(Texts keys, Texts authored, Texts translated);
    const std::string& Language() const { return language_; }

  private:
    const Pairs& compilerVariables_;
    std::string language_;
    Texts keys_, authored_, translated_;
};

}  // namespace installer
