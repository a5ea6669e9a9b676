// Language numbers: the main language in the lower ten bits, its kind above.
#pragma once

#include "platform/types.h"

// Packs a main language and its kind into one number and takes the main language out again.
inline constexpr WORD LANG_NEUTRAL = 0x00;
inline constexpr WORD LANG_ARABIC = 0x01;
inline constexpr WORD LANG_GERMAN = 0x07;
inline constexpr WORD LANG_ENGLISH = 0x09;
inline constexpr WORD LANG_SPANISH = 0x0A;
inline constexpr WORD LANG_FRENCH = 0x0C;
inline constexpr WORD LANG_KOREAN = 0x12;
inline constexpr WORD LANG_PORTUGUESE = 0x16;

inline constexpr WORD SUBLANG_DEFAULT = 0x01;
inline constexpr WORD SUBLANG_ENGLISH_US = 0x01;

constexpr WORD MAKELANGID(WORD language, WORD kind) {
    // German (0x07) with kind 1 gives 0x0407. The kind has six bits; the cast drops what lies
    // above.
    return static_cast<WORD>(kind << 10 | language);
}
constexpr WORD PRIMARYLANGID(WORD language) {
    return language & 0x3FF;
}
