#pragma once

#include <algorithm>
#include <string_view>

// A text without the blanks around it.
constexpr std::string_view Trimmed(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    return text.substr(0, text.find_last_not_of(' ') + 1);
}
