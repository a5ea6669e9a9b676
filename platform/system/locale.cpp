/*
 * Turns the language settings of the environment into a row of one constant table, and answers
 * questions about a locale or writes dates and times from that row. LanguageOf leads from a code
 * such as "de_AT" to a number, and FindLanguage from a number to its row. FillPicture does the
 * writing for pictures such as "d.M.yyyy"; FormatTime turns its percent fields into such pictures
 * or into names of days and months. Nothing is kept between calls: the environment is read anew
 * whenever the user's language is asked for.
 */
#include "platform/system/locale.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <iterator>
#include <string_view>

#include "platform/system/errors.h"
#include "platform/system/text.h"

namespace {

struct Names {
    std::array<const char*, 7> days;  // from Sunday
    std::array<const char*, 12> months;
    // FormatTime cuts the names of days to this length; those of months get three letters in every
    // language.
    int shortDay;             // letters, with "%a" and "%b"
    const char* dateAndTime;  // "%c"
};

constexpr Names english = {{"Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"},
                           {"January", "February", "March", "April", "May", "June", "July", "August",
                            "September", "October", "November", "December"},
                           3,
                           "%m/%d/%y %H:%M:%S"};
constexpr Names german = {{"Sonntag", "Montag", "Dienstag", "Mittwoch", "Donnerstag", "Freitag", "Samstag"},
                          {"Januar", "Februar", "März", "April", "Mai", "Juni", "Juli", "August", "September",
                           "Oktober", "November", "Dezember"},
                          2,
                          "%d.%m.%Y %H:%M:%S"};
constexpr Names french = {{"dimanche", "lundi", "mardi", "mercredi", "jeudi", "vendredi", "samedi"},
                          {"janvier", "février", "mars", "avril", "mai", "juin", "juillet", "août",
                           "septembre", "octobre", "novembre", "décembre"},
                          3,
                          "%d/%m/%Y %H:%M:%S"};

struct Language {
    // Not unique: nb_NO and no_NO share 0x0414, and a search by number stops at the first of them.
    LANGID id;
    const char* code;  // as LANG writes it; a language's first row stands for countries without one
    const char* englishName;
    const char* shortDate;
    const char* timeOfDay;
    const char* decimal;
    const char* thousand;
    // Languages without names of their own point to the English ones: an Italian date has its own
    // order of day and month, but "%B" writes "March".
    const Names& names;
    bool usesLetter = false;  // its country; others write on A4
};
constexpr bool letter = true;

// The order of the rows matters. The first two are taken by position as American and British
// English. Among rows that begin with the same two letters, the first one answers for countries
// without a row, so a new country belongs below the main one.
constexpr Language languages[] = {
    {0x0409, "en_US", "English", "M/d/yyyy", "h:mm:ss tt", ".", ",", english, letter},
    {0x0809, "en_GB", "English", "dd/MM/yyyy", "HH:mm:ss", ".", ",", english},
    {0x1009, "en_CA", "English", "dd/MM/yyyy", "h:mm:ss tt", ".", ",", english, letter},
    {0x0C09, "en_AU", "English", "d/MM/yyyy", "h:mm:ss tt", ".", ",", english},
    {0x1809, "en_IE", "English", "dd/MM/yyyy", "HH:mm:ss", ".", ",", english},
    {0x1409, "en_NZ", "English", "d/MM/yyyy", "h:mm:ss tt", ".", ",", english},
    {0x1C09, "en_ZA", "English", "yyyy/MM/dd", "hh:mm:ss tt", ".", ",", english},
    {0x4009, "en_IN", "English", "dd-MM-yyyy", "HH:mm:ss", ".", ",", english},
    {0x4809, "en_SG", "English", "d/M/yyyy", "h:mm:ss tt", ".", ",", english},
    {0x3409, "en_PH", "English", "M/d/yyyy", "h:mm:ss tt", ".", ",", english, letter},
    {0x0407, "de_DE", "German", "dd.MM.yyyy", "HH:mm:ss", ",", ".", german},
    {0x0807, "de_CH", "German", "dd.MM.yyyy", "HH:mm:ss", ".", "'", german},
    {0x0C07, "de_AT", "German", "dd.MM.yyyy", "HH:mm:ss", ",", ".", german},
    {0x1007, "de_LU", "German", "dd.MM.yyyy", "HH:mm:ss", ",", ".", german},
    {0x1407, "de_LI", "German", "dd.MM.yyyy", "HH:mm:ss", ".", "'", german},
    {0x040C, "fr_FR", "French", "dd/MM/yyyy", "HH:mm:ss", ",", "\u00A0", french},
    {0x0C0C, "fr_CA", "French", "yyyy-MM-dd", "HH:mm:ss", ",", "\u00A0", french, letter},
    {0x080C, "fr_BE", "French", "d/MM/yyyy", "H:mm:ss", ",", ".", french},
    {0x100C, "fr_CH", "French", "dd.MM.yyyy", "HH:mm:ss", ".", "'", french},
    {0x140C, "fr_LU", "French", "dd/MM/yyyy", "HH:mm:ss", ",", "\u00A0", french},
    {0x0410, "it_IT", "Italian", "dd/MM/yyyy", "H.mm.ss", ",", ".", english},
    {0x0810, "it_CH", "Italian", "dd.MM.yyyy", "HH:mm:ss", ".", "'", english},
    {0x0C0A, "es_ES", "Spanish", "dd/MM/yyyy", "H:mm:ss", ",", ".", english},
    {0x042D, "eu_ES", "Basque", "yyyy/MM/dd", "H:mm:ss", ",", ".", english},
    {0x080A, "es_MX", "Spanish", "dd/MM/yyyy", "hh:mm:ss tt", ".", ",", english, letter},
    {0x2C0A, "es_AR", "Spanish", "dd/MM/yyyy", "hh:mm:ss tt", ",", ".", english},
    {0x340A, "es_CL", "Spanish", "dd-MM-yyyy", "H:mm:ss", ",", ".", english, letter},
    {0x240A, "es_CO", "Spanish", "dd/MM/yyyy", "hh:mm:ss tt", ",", ".", english, letter},
    {0x280A, "es_PE", "Spanish", "dd/MM/yyyy", "hh:mm:ss tt", ".", ",", english},
    {0x540A, "es_US", "Spanish", "M/d/yyyy", "h:mm:ss tt", ".", ",", english, letter},
    {0x0413, "nl_NL", "Dutch", "d-M-yyyy", "H:mm:ss", ",", ".", english},
    {0x0813, "nl_BE", "Dutch", "d/MM/yyyy", "H:mm:ss", ",", ".", english},
    {0x0416, "pt_BR", "Portuguese", "d/M/yyyy", "HH:mm:ss", ",", ".", english},
    {0x0816, "pt_PT", "Portuguese", "dd-MM-yyyy", "H:mm:ss", ",", ".", english},
    {0x041D, "sv_SE", "Swedish", "yyyy-MM-dd", "HH:mm:ss", ",", "\u00A0", english},
    {0x081D, "sv_FI", "Swedish", "d.M.yyyy", "HH:mm:ss", ",", "\u00A0", english},
    {0x0406, "da_DK", "Danish", "dd-MM-yyyy", "HH:mm:ss", ",", ".", english},
    {0x0414, "nb_NO", "Norwegian", "dd.MM.yyyy", "HH:mm:ss", ",", "\u00A0", english},
    {0x0414, "no_NO", "Norwegian", "dd.MM.yyyy", "HH:mm:ss", ",", "\u00A0", english},
    {0x0814, "nn_NO", "Norwegian", "dd.MM.yyyy", "HH:mm:ss", ",", "\u00A0", english},
    {0x040B, "fi_FI", "Finnish", "d.M.yyyy", "H:mm:ss", ",", "\u00A0", english},
    {0x040F, "is_IS", "Icelandic", "d.M.yyyy", "HH:mm:ss", ",", ".", english},
    {0x0415, "pl_PL", "Polish", "yyyy-MM-dd", "HH:mm:ss", ",", "\u00A0", english},
    {0x0405, "cs_CZ", "Czech", "d.M.yyyy", "H:mm:ss", ",", "\u00A0", english},
    {0x041B, "sk_SK", "Slovak", "d.M.yyyy", "H:mm:ss", ",", "\u00A0", english},
    {0x0424, "sl_SI", "Slovenian", "d.M.yyyy", "H:mm:ss", ",", ".", english},
    {0x040E, "hu_HU", "Hungarian", "yyyy.MM.dd.", "H:mm:ss", ",", "\u00A0", english},
    {0x0418, "ro_RO", "Romanian", "dd.MM.yyyy", "HH:mm:ss", ",", ".", english},
    {0x0402, "bg_BG", "Bulgarian", "d.M.yyyy", "HH:mm:ss", ",", "\u00A0", english},
    {0x041A, "hr_HR", "Croatian", "d.M.yyyy", "H:mm:ss", ",", ".", english},
    {0x281A, "sr_RS", "Serbian", "d.M.yyyy", "H:mm:ss", ",", ".", english},
    {0x0408, "el_GR", "Greek", "d/M/yyyy", "h:mm:ss tt", ",", ".", english},
    {0x041F, "tr_TR", "Turkish", "dd.MM.yyyy", "HH:mm:ss", ",", ".", english},
    {0x0425, "et_EE", "Estonian", "d.MM.yyyy", "H:mm:ss", ",", "\u00A0", english},
    {0x0426, "lv_LV", "Latvian", "yyyy.MM.dd.", "H:mm:ss", ",", "\u00A0", english},
    {0x0427, "lt_LT", "Lithuanian", "yyyy.MM.dd", "HH:mm:ss", ",", ".", english},
    {0x0403, "ca_ES", "Catalan", "dd/MM/yyyy", "HH:mm:ss", ",", ".", english},
    {0x0419, "ru_RU", "Russian", "dd.MM.yyyy", "H:mm:ss", ",", "\u00A0", english},
    {0x0422, "uk_UA", "Ukrainian", "dd.MM.yyyy", "H:mm:ss", ",", "\u00A0", english},
    {0x0423, "be_BY", "Belarusian", "dd.MM.yyyy", "H:mm:ss", ",", "\u00A0", english},
    {0x0401, "ar_SA", "Arabic", "dd/MM/yyyy", "hh:mm:ss tt", ".", ",", english},
    {0x0C01, "ar_EG", "Arabic", "dd/MM/yyyy", "hh:mm:ss tt", ".", ",", english},
    {0x3801, "ar_AE", "Arabic", "dd/MM/yyyy", "hh:mm:ss tt", ".", ",", english},
    {0x040D, "he_IL", "Hebrew", "dd/MM/yyyy", "HH:mm:ss", ".", ",", english},
    {0x0429, "fa_IR", "Persian", "dd/MM/yyyy", "hh:mm:ss tt", ".", ",", english},
    {0x0439, "hi_IN", "Hindi", "dd-MM-yyyy", "HH:mm:ss", ".", ",", english},
    {0x041E, "th_TH", "Thai", "d/M/yyyy", "H:mm:ss", ".", ",", english},
    {0x042A, "vi_VN", "Vietnamese", "dd/MM/yyyy", "h:mm:ss tt", ",", ".", english},
    {0x0421, "id_ID", "Indonesian", "dd/MM/yyyy", "H:mm:ss", ",", ".", english},
    {0x043E, "ms_MY", "Malay", "dd/MM/yyyy", "H:mm:ss", ".", ",", english},
    {0x0411, "ja_JP", "Japanese", "yyyy/MM/dd", "H:mm:ss", ".", ",", english},
    {0x0412, "ko_KR", "Korean", "yyyy-MM-dd", "H:mm:ss", ".", ",", english},
    {0x0804, "zh_CN", "Chinese", "yyyy-M-d", "H:mm:ss", ".", ",", english},
    {0x0404, "zh_TW", "Chinese", "yyyy/M/d", "H:mm:ss", ".", ",", english},
    {0x0C04, "zh_HK", "Chinese", "d/M/yyyy", "H:mm:ss", ".", ",", english},
    {0x1004, "zh_SG", "Chinese", "d/M/yyyy", "H:mm:ss", ".", ",", english},
};
// Bound to positions, not to codes: a row put before en_US or en_GB would change the fallback of
// nearly every function here.
constexpr const Language& americanEnglish = languages[0];
constexpr const Language& britishEnglish = languages[1];

// Null when the table has no such number. Callers choose what that means: GetLocaleInfo fails,
// while the formatting functions go on in English.
const Language* FindLanguage(LCID locale) {
    // These three values stand for the user, so they are replaced by the number from the
    // environment before the search. That number may itself have no row, since SCANNING_LANGUAGE
    // can hold any digits.
    if (locale == 0 || locale == LOCALE_USER_DEFAULT || locale == LOCALE_SYSTEM_DEFAULT)
        locale = GetUserDefaultLCID();
    const auto row = std::ranges::find(languages, static_cast<LANGID>(locale), &Language::id);
    return row == std::end(languages) ? nullptr : &*row;
}

// Takes a code or a decimal number. The steps run from the special to the general, and each relies
// on those before it having returned.
LANGID LanguageOf(std::string_view code) {
    // "1031" gives 0x0407. The number isn't checked against the table here; FindLanguage does that
    // later.
    if (!code.empty() && code.find_first_not_of("0123456789") == code.npos)
        return static_cast<LANGID>(std::atoi(std::string(code).c_str()));
    // "de_DE.UTF-8" and "de_DE@euro" both become "de_DE". Without either sign the position is
    // npos, and the whole code stays.
    code = code.substr(0, code.find_first_of(".@"));
    // A bare "en" has to be caught here: it equals no code in the table, so the next test would
    // make it British.
    if (code.empty() || code == "C" || code == "POSIX" || code == "en") return americanEnglish.id;
    // "en_IL" has no row and becomes British. This has to come before the loop, whose search by
    // two letters would find en_US first.
    if (code.starts_with("en") && std::ranges::find(languages, code, &Language::code) == std::end(languages))
        return britishEnglish.id;  // only Americans write as they do
    // Two passes over the table: first with the whole code, then with its first two letters.
    // "de_AT" is found in the first pass as 0x0C07; "de_BE" fails there, and "de" then leads to
    // the first German row, 0x0407.
    for (const std::size_t length : {code.size(), std::size_t{2}})
        for (const Language& language : languages)
            if (length >= 2 && std::string_view(language.code).starts_with(code.substr(0, length)))
                return language.id;
    return britishEnglish.id;
}

// For the functions that return text and have no way to report an unknown locale.
const Language& LanguageOrEnglish(LCID locale) {
    const Language* language = FindLanguage(locale);
    return language ? *language : americanEnglish;
}

// Runs of one letter are fields: "d", "dd", "M", "MM", "yy", "yyyy", "h", "hh", "H", "HH", "m", "mm", "s",
// "ss", "tt".
std::string FillPicture(std::string_view picture, const SYSTEMTIME& time) {
    std::string text;
    while (!picture.empty()) {
        // The length of the run of equal characters at the front. When the run reaches the end of
        // the picture, the search gives npos, and the minimum turns that into what is left.
        // "d.M.yyyy" falls into "d", ".", "M", "." and "yyyy", so 5 March 2024 becomes "5.3.2024".
        const std::size_t length = std::min(picture.find_first_not_of(picture[0]), picture.size());
        // The length of the run is the least width, filled with zeros, and never cuts: 5 gives "5"
        // for "d" and "05" for "dd", but 15 gives "15" for both. With at most four places asked
        // for, the 16-bit fields of SYSTEMTIME fit into the eight bytes.
        const auto number = [&](int value) {
            char digits[8];
            std::snprintf(digits, sizeof(digits), "%0*d", static_cast<int>(std::min<std::size_t>(length, 4)),
                          value);
            text += digits;
        };
        switch (picture[0]) {
            case 'd': number(time.wDay); break;
            case 'M': number(time.wMonth); break;
            // 2005 gives "05" for "yy" and "2005" for "yyyy".
            case 'y': number(length > 2 ? time.wYear : time.wYear % 100); break;
            // Puts the hours on a clock from 1 to 12: 0 becomes 12, 12 stays 12, and 13 becomes 1.
            case 'h': number((time.wHour + 11) % 12 + 1); break;
            case 'H': number(time.wHour); break;
            case 'm': number(time.wMinute); break;
            case 's': number(time.wSecond); break;
            // Written once for the whole run, and in English for every language.
            case 't': text += time.wHour < 12 ? "AM" : "PM"; break;
            // Separators and letters that are no field pass through unchanged, with the whole run
            // at once.
            default: text += picture.substr(0, length);
        }
        // A run has at least one character, so the picture gets shorter each time and the loop
        // ends.
        picture.remove_prefix(length);
    }
    return text;
}

// Steps with CharNext instead of counting bytes: in UTF-8 the "é" of "février" takes two bytes,
// and a cut by bytes could split such a letter.
std::string FirstLetters(const char* name, int count) {
    const char* end = name;
    while (count-- > 0) end = CharNext(end);
    return {name, end};
}

}  // namespace

LANGID GetUserDefaultLangID() {
    // The first variable that isn't empty decides, even when its language is unknown. With LC_ALL
    // set to "C" and LANG to "de_DE", the answer is American English.
    for (const char* name : {"SCANNING_LANGUAGE", "LC_ALL", "LC_MESSAGES", "LANG"})
        if (const char* value = std::getenv(name); value && *value) return LanguageOf(value);
    return americanEnglish.id;
}

// Unlike GetUserDefaultLangID, this tells "no country" (0) apart from American English.
LANGID GetUserCountry(const char* category) {
    for (const char* name : {"SCANNING_LANGUAGE", "LC_ALL", category, "LANG"}) {
        const char* const value = std::getenv(name);
        // A number is passed over like an empty value, and the search goes on with the next
        // variable. So SCANNING_LANGUAGE=1031 with LANG=en_US reads German but measures as in the
        // United States.
        if (!value || !*value || std::isdigit(static_cast<unsigned char>(*value))) continue;
        // Cut before the comparison, so that "C.UTF-8" counts as "C" too.
        const std::string_view place(value, std::strcspn(value, ".@"));
        // "C" ends the search with 0 instead of moving on: LC_ALL stands over LANG even when it
        // names no country.
        return place == "C" || place == "POSIX" ? 0 : LanguageOf(place);
    }
    return 0;
}

// The language number serves as the locale number, with nothing set in the bits above it.
LCID GetUserDefaultLCID() {
    return GetUserDefaultLangID();
}

// User and system aren't told apart: both answers come from the environment of this process.
LCID GetSystemDefaultLCID() {
    return GetUserDefaultLangID();
}

// 0 goes through FindLanguage and so means the user's language. A number without a row gives
// false, which means A4.
bool UsesLetter(LANGID id) {
    const Language* language = FindLanguage(id);
    return language && language->usesLetter;
}

int GetLocaleInfo(LCID locale, DWORD item, char* buffer, int size) {
    const Language* language = FindLanguage(locale);
    if (!language) return Fail(ERROR_INVALID_PARAMETER);
    // Room for four characters and the closing zero: the hexadecimal number, or the letters of the
    // language code.
    char number[5];
    // Written from the row and not from `locale`, so LOCALE_USER_DEFAULT gives the real language,
    // such as "0407", and not "0400".
    std::snprintf(number, sizeof(number), "%04X", language->id);
    const char* text = nullptr;
    switch (item) {
        case LOCALE_ILANGUAGE:
        case LOCALE_IDEFAULTLANGUAGE: text = number; break;
        case LOCALE_SDECIMAL: text = language->decimal; break;
        case LOCALE_STHOUSAND: text = language->thousand; break;
        case LOCALE_SSHORTDATE: text = language->shortDate; break;
        // Takes the code up to the underscore, "de" from "de_DE", and reuses the buffer of the
        // number, which this item doesn't need.
        case LOCALE_SISO639LANGNAME:
            std::snprintf(number, sizeof(number), "%.*s", static_cast<int>(std::strcspn(language->code, "_")),
                          language->code);
            text = number;
            break;
        case LOCALE_SENGLANGUAGE: text = language->englishName; break;
        case LOCALE_STIMEFORMAT: text = language->timeOfDay; break;
        default: return Fail(ERROR_INVALID_PARAMETER);
    }
    // Counts bytes, not letters: the no-break space that some languages put between thousands has
    // two bytes in UTF-8, so its length is 3.
    const int length = static_cast<int>(std::strlen(text)) + 1;
    // A size of 0 only asks for the length, so `buffer` may be null here. The test has to stand
    // before the one that rejects null.
    if (size == 0) return length;
    // Nothing is written when the text doesn't fit; the caller never gets a part of it.
    if (!buffer || size < length) return Fail(ERROR_INSUFFICIENT_BUFFER);
    std::strcpy(buffer, text);
    return length;
}

std::string FormatDate(LCID locale, const SYSTEMTIME& time) {
    return FillPicture(LanguageOrEnglish(locale).shortDate, time);
}

std::string FormatTimeOfDay(LCID locale, const SYSTEMTIME& time) {
    return FillPicture(LanguageOrEnglish(locale).timeOfDay, time);
}

std::string FormatShortTime(LCID locale, const SYSTEMTIME& time) {
    std::string picture = LanguageOrEnglish(locale).timeOfDay;
    if (const std::size_t at = picture.find("ss"); at != picture.npos)
        picture.erase(at - 1, 3);  // and the sign before
    return FillPicture(picture, time);
}

// Unknown locales are written in English. `format` must not be null; an empty one gives an empty
// text.
std::string FormatTime(LCID locale, const char* format, const SYSTEMTIME& time) {
    const Names& names = LanguageOrEnglish(locale).names;
    // The remainders keep both indexes inside the tables whatever the caller has filled in. Months
    // count from 1: 1 gives index 0, 12 gives 11, and an unset 0 also gives 11, December.
    const char* const day = names.days[time.wDayOfWeek % 7];
    const char* const month = names.months[(time.wMonth + 11) % 12];
    std::string text;
    for (const char* at = format; *at; ++at) {
        // A percent sign at the very end is written as it is. Without the second test, the step
        // below would move onto the closing zero and the loop would run past it.
        if (*at != '%' || !at[1]) {
            text += *at;
            continue;
        }
        switch (*++at) {
            case 'A': text += day; break;
            // Monday is "Mon" in English and "Mo" in German.
            case 'a': text += FirstLetters(day, names.shortDay); break;
            case 'B': text += month; break;
            case 'b': text += FirstLetters(month, 3); break;
            // Calls itself with the format of the names table. Those formats contain no "%c"
            // themselves, which is what ends the recursion; one that did would never return.
            case 'c': text += FormatTime(locale, names.dateAndTime, time); break;
            case 'd': text += FillPicture("dd", time); break;
            case 'm': text += FillPicture("MM", time); break;
            case 'y': text += FillPicture("yy", time); break;
            case 'Y': text += FillPicture("yyyy", time); break;
            case 'H': text += FillPicture("HH", time); break;
            // With "%p", 13:05 in the format "%I:%M %p" becomes "01:05 PM".
            case 'I': text += FillPicture("hh", time); break;
            case 'M': text += FillPicture("mm", time); break;
            case 'S': text += FillPicture("ss", time); break;
            case 'p': text += FillPicture("tt", time); break;
            case 'x': text += FormatDate(locale, time); break;
            case 'X': text += FormatTimeOfDay(locale, time); break;
            // "%%" gives "%". An unknown letter stays and loses its percent sign.
            default: text += *at;
        }
    }
    return text;
}
