#pragma once

#include <algorithm>
#include <string_view>

// Of ASCII letters. The C library's toupper asks for the language that the application has set: no Turkish "i" becomes "I".
constexpr char PlainUpper(char letter) {
    return letter >= 'a' && letter <= 'z' ? static_cast<char>(letter - ('a' - 'A')) : letter;
}

// UTF-8 takes one byte or more for a character.
constexpr bool BeginsCharacter(char byte) {
    return (byte & 0xC0) != 0x80;
}

constexpr std::size_t CountCharacters(std::string_view text) {
    return static_cast<std::size_t>(std::ranges::count_if(text, BeginsCharacter));
}
