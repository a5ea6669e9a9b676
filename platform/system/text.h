// Narrow and wide text, code pages, and letters without regard to their case.
#pragma once

#include <string>
#include <string_view>

#include "platform/system/locale.h"
#include "platform/types.h"

inline constexpr UINT CP_ACP = 0;  // what narrow text is: UTF-8
inline constexpr UINT CP_UTF8 = 65001;
// 1252 (Western), 932, 936, 950 and other pages by their numbers are for files and devices that hold them.

// Lengths in characters; -1 means up to and with the closing zero. Without a buffer they give the length
// needed, and 0 with ERROR_INSUFFICIENT_BUFFER when the buffer is too small. What can't be shown becomes a
// "?".

std::u16string Widen(std::string_view text, UINT codePage = CP_ACP);
std::string Narrow(std::u16string_view text, UINT codePage = CP_ACP);

const char* CharNext(const char* position);  // stays at the closing zero
const char* CharPrev(const char* start, const char* position);

// In place; a letter whose other case has another length stays.
char* CharUpper(char* text);
std::string ToUpper(std::string_view text);
std::string ToLower(std::string_view text);

inline constexpr DWORD NORM_IGNORECASE = 1;
inline constexpr int CSTR_EQUAL = 2;

// As a dictionary orders: letters by the alphabet first, then small before capital.
int CompareString(LCID locale, DWORD flags, const char* first, int firstLength, const char* second,
                  int secondLength);
int lstrcmp(const char* first, const char* second);
int lstrcmpi(const char* first, const char* second);

bool EqualNoCase(std::string_view first, std::string_view second);
struct LessNoCase {
    using is_transparent = void;
    bool operator()(std::string_view first, std::string_view second) const;
};

inline constexpr DWORD CT_CTYPE1 = 1;
inline constexpr WORD C1_UPPER = 0x0001;
inline constexpr WORD C1_LOWER = 0x0002;
inline constexpr WORD C1_DIGIT = 0x0004;
inline constexpr WORD C1_SPACE = 0x0008;
inline constexpr WORD C1_PUNCT = 0x0010;
inline constexpr WORD C1_CNTRL = 0x0020;
inline constexpr WORD C1_BLANK = 0x0040;
inline constexpr WORD C1_XDIGIT = 0x0080;
inline constexpr WORD C1_ALPHA = 0x0100;
// One word for each byte of the text; the later bytes of a character repeat the first one's.
BOOL GetStringType(LCID locale, DWORD kind, const char* text, int length, WORD* types);

// For calls that put a text into a buffer: cut to it, never inside a character. Answers the length copied.
int CopyText(std::string_view text, char* buffer, int size);
