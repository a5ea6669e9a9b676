// Cuts the text of a script or header into tokens.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/resources/script_error.h"

struct Token {
    enum Kind { Word, Number, Text, Sign, End };

    Kind kind = End;
    std::string text{};  // of a Text token without quotes, escapes resolved
    ScriptPlace place{};
    bool lineStart = false;

    bool Is(std::string_view word) const { return kind != Text && text == word; }
};

std::vector<Token> CutTokens(std::string_view source, const std::string& file);
