#pragma once

#include <algorithm>
#include <string_view>

// UTF-8 takes one byte or more for a character.
constexpr bool BeginsCharacter(char byte) {
    return (byte & 0xC0) != 0x80;
}

constexpr std::size_t CountCharacters(std::string_view text) {
    return static_cast<std::size_t>(std::ranges::count_if(text, BeginsCharacter));
}
