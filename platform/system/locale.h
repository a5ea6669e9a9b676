// The user's language and how it writes numbers and dates.
#pragma once

#include <string>

#include "platform/system/time.h"
#include "platform/types.h"

inline constexpr LCID LOCALE_SYSTEM_DEFAULT = 0x0800;
inline constexpr LCID LOCALE_USER_DEFAULT = 0x0400;

inline constexpr DWORD LOCALE_ILANGUAGE = 0x0001;  // "0409"
inline constexpr DWORD LOCALE_IDEFAULTLANGUAGE = 0x0009;
inline constexpr DWORD LOCALE_SDECIMAL = 0x000E;
inline constexpr DWORD LOCALE_STHOUSAND = 0x000F;
inline constexpr DWORD LOCALE_SSHORTDATE = 0x001F;  // "M/d/yyyy"
inline constexpr DWORD LOCALE_SISO639LANGNAME = 0x0059;  // "de"
inline constexpr DWORD LOCALE_SENGLANGUAGE = 0x1001;
inline constexpr DWORD LOCALE_STIMEFORMAT = 0x1003;  // "h:mm:ss tt"

// From LC_ALL, LC_MESSAGES or LANG; SCANNING_LANGUAGE holds over them ("de_DE", or a number such as 1031).
// English (United States) when they say nothing, and British English when the system doesn't know the language. A
// country that it doesn't know writes as the first one of its language.
LANGID GetUserDefaultLangID();
LCID GetUserDefaultLCID();
LCID GetSystemDefaultLCID();

// Where the user writes and measures, whatever language he reads: the same from LC_ALL, `category` ("LC_PAPER",
// "LC_MEASUREMENT") or LANG. A number in SCANNING_LANGUAGE tells the language alone, as setups do. 0 when they name no
// country, as where services run.
LANGID GetUserCountry(const char* category);
bool UsesLetter(LANGID language);  // the paper of its country; elsewhere it is A4. 0: the user's language

// The length with the closing zero; 0 for a locale or item that isn't known.
int GetLocaleInfo(LCID locale, DWORD item, char* buffer, int size);

// Dates and times in a language, after the pictures that LOCALE_SSHORTDATE and LOCALE_STIMEFORMAT give.
std::string FormatDate(LCID locale, const SYSTEMTIME& time);
std::string FormatTimeOfDay(LCID locale, const SYSTEMTIME& time);
std::string FormatShortTime(LCID locale, const SYSTEMTIME& time);  // without seconds

// strftime with the names of days and months in a language, leaving the process's own locale alone.
std::string FormatTime(LCID locale, const char* format, const SYSTEMTIME& time);
