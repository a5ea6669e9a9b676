/*
 * Writes parameters as words of name, equals sign and number, and reads such words back in any
 * order. Spaces separate the words, so a parameter's name may contain neither a space nor an
 * equals sign.
 */
#include "makers/processing/engine.h"

#include <algorithm>
#include <charconv>

std::string WriteSettings(const std::vector<Parameter>& parameters) {
    std::string text;
    for (const Parameter& parameter : parameters)
        text +=
            (text.empty() ? "" : " ") + std::string(parameter.name) + "=" + std::to_string(parameter.value);
    return text;
}

// What isn't in the text stays, and so does what it can't become.
void ReadSettings(std::string_view text, std::vector<Parameter>& parameters) {
    while (!text.empty()) {
        const std::string_view word = text.substr(0, text.find(' '));
        // The last word has no space after it; the minimum keeps the cut within the text.
        text.remove_prefix(std::min(word.size() + 1, text.size()));
        const std::size_t equals = std::min(word.find('='), word.size());
        const auto parameter = std::ranges::find(parameters, word.substr(0, equals), &Parameter::name);
        if (parameter == parameters.end() || equals == word.size()) continue;
        LONG value = parameter->value;
        // Without a readable number value stays as it was: fill=x changes nothing, while fill=12x
        // gives 12.
        std::from_chars(word.data() + equals + 1, word.data() + word.size(), value);
        const auto& choices = parameter->choices;
        if (choices.empty() || parameter->isMask ||
            std::ranges::find(choices, value, &Choice::value) != choices.end())
            parameter->value = value;
    }
}
