// Texts in blocks and in files of older versions: one byte a letter, in code page 1252.
#pragma once

#include <string>
#include <string_view>

inline constexpr unsigned westernCodePage = 1252;

std::string ToWestern(std::string_view text);
std::string FromWestern(std::string_view text);  // what is UTF-8 stays as it is
// As all versions write it, into settings files and memory sections. Text that FromWestern wouldn't bring back stays
// UTF-8.
std::string ToWesternStore(std::string_view text);
