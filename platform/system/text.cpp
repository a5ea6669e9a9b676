/*
 * Decodes and encodes UTF-8, converts it to UTF-16 and other code pages, changes case, and orders
 * and classifies characters. The loops over narrow text take one character with FirstCharacter and
 * drop its bytes; it consumes at least one byte, so they end on damaged text too. Bytes that
 * aren't UTF-8 survive a change of case, compare by their own value and widen to U+FFFD. Code
 * pages other than CP_ACP and CP_UTF8 go through iconv. Case and kinds of letters come from one
 * fixed locale, whatever the user's is.
 */
#include "platform/system/text.h"

#include <iconv.h>
#include <locale.h>
#include <wctype.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <utility>

#include "platform/system/errors.h"

namespace {

// The replacement character. A text may also hold it properly encoded in three bytes; a stray byte
// gives the same code with a length of 1.
constexpr char32_t unreadable = 0xFFFD;

struct Character {
    char32_t code;
    std::size_t bytes;
};

// The first character of a text that isn't empty; a byte that begins none counts as one by itself.
Character FirstCharacter(std::string_view text) {
    const auto byte = [&](std::size_t index) { return static_cast<unsigned char>(text[index]); };
    if (byte(0) < 0x80) return {byte(0), 1};
    const std::size_t length = byte(0) >= 0xF0 ? 4 : byte(0) >= 0xE0 ? 3 : 2;
    // 0x80 to 0xBF only continue a character, 0xC0 and 0xC1 could only begin forms that are too
    // long, and above 0xF4 lies nothing valid. The size is checked here, before the loop reads
    // further bytes.
    if (byte(0) < 0xC2 || byte(0) > 0xF4 || text.size() < length) return {unreadable, 1};
    // Strips the length marks from the first byte. For "€", E2 82 AC, length 3 leaves 2; the loop
    // then makes 0x82 and 0x20AC of it.
    char32_t code = byte(0) & (0x7F >> length);
    for (std::size_t index = 1; index < length; ++index) {
        if ((byte(index) & 0xC0) != 0x80) return {unreadable, 1};
        code = code << 6 | (byte(index) & 0x3F);
    }
    // A character may have only its shortest form; for two bytes the limit of 0xC2 has seen to
    // that. Halves of UTF-16 pairs are refused as well.
    const bool tooLong = (length == 3 && code < 0x800) || (length == 4 && code < 0x10000);
    if (tooLong || code > 0x10FFFF || (code >= 0xD800 && code < 0xE000)) return {unreadable, 1};
    return {code, length};
}

void Append(std::string& text, char32_t code) {
    if (code < 0x80) {
        text += static_cast<char>(code);
        return;
    }
    const int length = code < 0x800 ? 2 : code < 0x10000 ? 3 : 4;
    // The low byte of the shifted 0xF00 is 0xC0, 0xE0 or 0xF0 for lengths 2, 3 and 4; the cast
    // drops what lies above.
    text += static_cast<char>((0xF00 >> length) | code >> (6 * (length - 1)));
    for (int rest = length - 2; rest >= 0; --rest)
        text += static_cast<char>(0x80 | (code >> (6 * rest) & 0x3F));
}

// A machine may lack its users' locales but not this one.
locale_t Letters() {
    static const locale_t letters = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    return letters;
}

char32_t Upper(char32_t code) {
    if (code < 0x80) return code >= 'a' && code <= 'z' ? code - 32 : code;
    return towupper_l(static_cast<wint_t>(code), Letters());
}

char32_t Lower(char32_t code) {
    if (code < 0x80) return code >= 'A' && code <= 'Z' ? code + 32 : code;
    return towlower_l(static_cast<wint_t>(code), Letters());
}

template <typename Change>
std::string Changed(std::string_view text, Change change) {
    std::string result;
    result.reserve(text.size());
    while (!text.empty()) {
        const auto [code, bytes] = FirstCharacter(text);
        // The bytes are copied as they are rather than encoded as U+FFFD, so a name in another
        // code page isn't spoilt.
        if (code == unreadable)
            result += text.substr(0, bytes);
        else
            Append(result, change(code));
        text.remove_prefix(bytes);
    }
    return result;
}

template <typename Change>
char* ChangeInPlace(char* text, Change change) {
    char* position = text;
    for (std::string_view rest = text; !rest.empty();) {
        const std::size_t bytes = FirstCharacter(rest).bytes;
        const std::string changed = Changed(rest.substr(0, bytes), change);
        // Written back only at equal length, so nothing behind it moves. A two-byte "ı", whose
        // capital is the one-byte "I", stays.
        if (changed.size() == bytes) std::memcpy(position, changed.data(), bytes);
        position += bytes;
        rest.remove_prefix(bytes);
    }
    return text;
}

// -1, 0 or 1 by the values that `key` gives for each character. Bytes that are none come last, each a value
// of its own: names in other code pages stay apart.
template <typename Key>
int Compare(std::string_view first, std::string_view second, Key key) {
    const auto next = [&](std::string_view& text) -> char32_t {
        const Character character = FirstCharacter(text);
        const bool isByte = character.code == unreadable && character.bytes == 1;
        // The top bit lifts a stray byte above every key used here: 0xE9 becomes 0x800000E9 and
        // comes after all characters.
        const char32_t value =
            isByte ? 0x80000000 | static_cast<unsigned char>(text[0]) : key(character.code);
        text.remove_prefix(character.bytes);
        return value;
    };
    while (!first.empty() && !second.empty()) {
        const char32_t x = next(first), y = next(second);
        if (x != y) return x < y ? -1 : 1;
    }
    // Here at least one text is used up, and the shorter comes first: "ab" against "abc" gives 0 -
    // 1 = -1.
    return static_cast<int>(!first.empty()) - static_cast<int>(!second.empty());
}

// "é" is ordered beside "e".
char32_t WithoutAccent(char32_t code) {
    // One letter for each code from 0xC0 to 0xFF: "é" is 0xE9, so place 41, which is "e".
    static constexpr std::string_view letters =
        "AAAAAAACEEEEIIIIDNOOOOO*OUUUUYTSaaaaaaaceeeeiiiidnooooo/ouuuuyty";
    return code >= 0xC0 && code <= 0xFF ? static_cast<unsigned char>(letters[code - 0xC0]) : code;
}

// Signs come before digits and digits before letters.
char32_t DictionaryPlace(char32_t code) {
    const char32_t letter = Upper(WithoutAccent(code));
    const auto sign = static_cast<wint_t>(letter);
    // Both offsets exceed the highest code, 0x10FFFF, so the groups can't overlap: "_" is 0x5F,
    // "1" is 0x200031 and "a" is 0x400041.
    return letter + (iswalpha_l(sign, Letters()) ? 0x400000 : iswdigit_l(sign, Letters()) ? 0x200000 : 0);
}

// Converts between a code page and UTF-16, and puts `replacement` where that can't be done.
std::string ConvertBytes(std::string_view text, const char* from, const char* to, std::size_t unit,
                         std::string_view replacement) {
    const iconv_t converter = iconv_open(to, from);
    // A code page that iconv doesn't know gives an empty text.
    if (converter == reinterpret_cast<iconv_t>(-1)) return {};
    std::string result;
    char* input = const_cast<char*>(text.data());
    std::size_t left = text.size();
    while (left > 0) {
        char part[1024];
        char* output = part;
        std::size_t space = sizeof(part);
        const std::size_t done = iconv(converter, &input, &left, &output, &space);
        // Kept before the error is looked at, since iconv may have converted a good stretch before
        // it stopped.
        result.append(part, sizeof(part) - space);
        // E2BIG only means that the part is full; the next turn goes on from where the input
        // stands.
        if (done != static_cast<std::size_t>(-1) || errno == E2BIG) continue;
        result += replacement;
        // Skips one unit, a byte or a UTF-16 half, but no more than is left, so that a text cut
        // short ends the loop as well.
        const std::size_t skipped = std::min(left, unit);
        input += skipped;
        left -= skipped;
    }
    iconv_close(converter);
    return result;
}

std::string_view Part(const char* text, int length) {
    return length < 0 ? std::string_view(text) : std::string_view(text, static_cast<std::size_t>(length));
}

}  // namespace

std::u16string Widen(std::string_view text, UINT codePage) {
    std::u16string wide;
    if (codePage != CP_ACP && codePage != CP_UTF8) {
        // The replacement is "?" in UTF-16LE. Its length is given because the second byte is zero,
        // where a view of the bare literal would end.
        const std::string bytes = ConvertBytes(text, ("CP" + std::to_string(codePage)).c_str(), "UTF-16LE", 1,
                                               std::string_view("?\0", 2));
        wide.resize(bytes.size() / 2);
        // Copied byte for byte, which relies on a little-endian machine; so does Narrow.
        std::memcpy(wide.data(), bytes.data(), wide.size() * 2);
        return wide;
    }
    wide.reserve(text.size());
    while (!text.empty()) {
        const auto [code, bytes] = FirstCharacter(text);
        if (code >= 0x10000) {
            // 0xD7C0 is 0xD800 less 0x40, the share of 0x10000 after the shift. U+1D11E gives
            // 0xD834 and 0xDD1E.
            wide += static_cast<char16_t>(0xD7C0 + (code >> 10));
            wide += static_cast<char16_t>(0xDC00 | (code & 0x3FF));
        } else {
            wide += static_cast<char16_t>(code);
        }
        text.remove_prefix(bytes);
    }
    return wide;
}

std::string Narrow(std::u16string_view text, UINT codePage) {
    if (codePage != CP_ACP && codePage != CP_UTF8) {
        const std::string_view bytes(reinterpret_cast<const char*>(text.data()), text.size() * 2);
        return ConvertBytes(bytes, "UTF-16LE", ("CP" + std::to_string(codePage)).c_str(), 2, "?");
    }
    std::string narrow;
    narrow.reserve(text.size());
    for (std::size_t index = 0; index < text.size(); ++index) {
        char32_t code = text[index];
        const bool first = code >= 0xD800 && code < 0xDC00;
        // Zero at the end of the text, so a first half standing last finds no partner and becomes
        // U+FFFD.
        const char32_t next = index + 1 < text.size() ? text[index + 1] : 0;
        if (first && next >= 0xDC00 && next < 0xE000) {
            // The way back: 0xD834 and 0xDD1E give 0x10000 + 0xD000 + 0x11E = 0x1D11E. The index
            // then skips the second half.
            code = 0x10000 + ((code - 0xD800) << 10) + (next - 0xDC00);
            ++index;
        } else if (code >= 0xD800 && code < 0xE000) {
            code = unreadable;
        }
        Append(narrow, code);
    }
    return narrow;
}

const char* CharNext(const char* position) {
    constexpr std::size_t longest = 4;
    // Looks at four bytes at most and not beyond the closing zero, so a step costs the same
    // however long the text is.
    return *position ? position + FirstCharacter({position, strnlen(position, longest)}).bytes : position;
}

const char* CharPrev(const char* start, const char* position) {
    if (position <= start) return start;
    const char* previous = position - 1;
    while (previous > start && position - previous < 4 && (*previous & 0xC0) == 0x80) --previous;
    const auto length = static_cast<std::size_t>(position - previous);
    // The character found must end exactly at the position. After "a" and a stray 0xA4 it would be
    // "a" with one byte of two, so the step goes back over the stray byte alone.
    return FirstCharacter({previous, length}).bytes == length ? previous : position - 1;
}

char* CharUpper(char* text) {
    return ChangeInPlace(text, Upper);
}

std::string ToUpper(std::string_view text) {
    return Changed(text, Upper);
}

std::string ToLower(std::string_view text) {
    return Changed(text, Lower);
}

int CompareString(LCID, DWORD flags, const char* first, int firstLength, const char* second,
                  int secondLength) {
    if (!first || !second) return Fail(ERROR_INVALID_PARAMETER);
    const std::string_view a = Part(first, firstLength), b = Part(second, secondLength);
    // Three passes, each asked only when the one before finds no difference: letters without
    // accent or case, then accents, then case. So "é" stays beside "e" wherever the texts differ
    // later on.
    int order = Compare(a, b, DictionaryPlace);
    if (order == 0) order = Compare(a, b, Upper);
    // Small letters have the higher numbers and come first.
    if (order == 0 && !(flags & NORM_IGNORECASE)) order = -Compare(a, b, [](char32_t code) { return code; });
    // Gives 1, 2 or 3 for less, equal and greater; lstrcmp and lstrcmpi take the 2 off again.
    return CSTR_EQUAL + order;
}

int lstrcmp(const char* first, const char* second) {
    return CompareString(LOCALE_USER_DEFAULT, 0, first, -1, second, -1) - CSTR_EQUAL;
}

int lstrcmpi(const char* first, const char* second) {
    return CompareString(LOCALE_USER_DEFAULT, NORM_IGNORECASE, first, -1, second, -1) - CSTR_EQUAL;
}

bool EqualNoCase(std::string_view first, std::string_view second) {
    return Compare(first, second, Lower) == 0;
}

bool LessNoCase::operator()(std::string_view first, std::string_view second) const {
    // Uses the same key as EqualNoCase, so a sorted container takes two names for one exactly when
    // that function calls them equal.
    return Compare(first, second, Lower) < 0;
}

BOOL GetStringType(LCID, DWORD kind, const char* text, int length, WORD* types) {
    if (kind != CT_CTYPE1 || !text || !types) return Fail(ERROR_INVALID_PARAMETER);
    static const std::pair<int (*)(wint_t, locale_t), WORD> kinds[] = {
        {iswupper_l, C1_UPPER}, {iswlower_l, C1_LOWER},   {iswdigit_l, C1_DIGIT},
        {iswspace_l, C1_SPACE}, {iswpunct_l, C1_PUNCT},   {iswcntrl_l, C1_CNTRL},
        {iswblank_l, C1_BLANK}, {iswxdigit_l, C1_XDIGIT}, {iswalpha_l, C1_ALPHA}};
    // A negative length takes in the closing zero, so `types` needs a word for that too.
    std::string_view rest = length < 0 ? std::string_view(text, std::strlen(text) + 1) : Part(text, length);
    while (!rest.empty()) {
        const auto [code, bytes] = FirstCharacter(rest);
        WORD type = 0;
        for (const auto& [test, flag] : kinds)
            if (test(static_cast<wint_t>(code), Letters())) type |= flag;
        // Moves on by as many words as the character has bytes, which keeps text and types in
        // step.
        types = std::fill_n(types, bytes, type);
        rest.remove_prefix(bytes);
    }
    return TRUE;
}

int CopyText(std::string_view text, char* buffer, int size) {
    if (size <= 0) return 0;
    // One byte is kept for the closing zero. When the first byte left out continues a character,
    // the cut moves back to that character's start: "abcä" in 5 bytes goes from 4 to 3.
    std::size_t length = std::min(text.size(), static_cast<std::size_t>(size) - 1);
    while (length < text.size() && length > 0 && (text[length] & 0xC0) == 0x80) --length;
    std::memcpy(buffer, text.data(), length);
    buffer[length] = '\0';
    return static_cast<int>(length);
}
