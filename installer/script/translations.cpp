#include "installer/script/translations.h"

#include <algorithm>

#include "installer/script/files.h"
#include "installer/script/texts.h"

namespace installer {

std::string Translations::ExpandCompilerVariables(std::string_view text) const {
    std::string expanded(text);
    for (int round = 0; round < mostRounds && expanded.size() <= longestExpansion; ++round) {
        const std::string before = expanded;
        for (const auto& [name, value] : compilerVariables_) {
            expanded = ReplaceText(expanded, "#" + name + "#", value);
        }
        if (expanded == before || expanded.find('$') == std::string::npos) break;
    }
    return expanded;
}

std::string Translations::LocalizeText(const std::string& text, std::string_view key, int number) const {
    const std::string mode = ExpandCompilerVariables("#LOCMODE#");
    const bool isVariable = key.find("GLOSSEN$") != key.npos && key.find("$GLOSSEN") != key.npos;
    if (EqualNoCase(mode, "VARSONLY") && !isVariable) return text;

    for (std::size_t i = 0; i < keys_.size(); ++i) {
        if (!EqualNoCase(keys_[i], key)) continue;
        const std::size_t entry = i + number - 1;
        if (entry >= std::min(keys_.size(), translated_.size())) return text;
        if (!keys_[entry].empty() && !EqualNoCase(keys_[entry], key)) return text;  // the next statement's
        const bool hasChanged = entry >= authored_.size() || authored_[entry] != text;
        if (EqualNoCase(mode, "NEWONLY") && hasChanged) return text;
        return ExpandCompilerVariables(translated_[entry]);
    }
    return text;
}

std::string Translations::AuthoredText(const std::string& text) const {
    const auto found = std::ranges::find(translated_, text);
    const std::size_t entry = found - translated_.begin();
    const bool isAuthored = std::ranges::find(authored_, text) != authored_.end();
    return isAuthored || entry >= std::min(authored_.size(), translated_.size()) ? text : authored_[entry];
}

void Translations::Set(Texts keys, Texts authored, Texts translated) {
    keys_ = std::move(keys);
    authored_ = std::move(authored);
    translated_ = std::move(translated);
}

void Translations::Load(const std::string& folder, const std::string& language) {
    language_ = language;
    Set({}, {}, {});
    if (!IsPlainName(language)) return;
    const std::string stem = AddBackslash(folder) + "translations.";
    Set(ReadLines(stem + "Map").value_or(Texts()), ReadLines(stem + "Original").value_or(Texts()),
        ReadLines(stem + language).value_or(Texts()));
}

}  // namespace installer
