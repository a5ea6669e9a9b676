/*
 * Checks code pages, cutting, case and order of texts, the filling in of values, dates and
 * languages, translated texts read from a file, and memory blocks. Many tests are tables whose
 * rows run through one loop, so a new case is mostly a new row. The locale tests choose language
 * and country through environment variables and clear them at the end, since later tests run in
 * the same process.
 */
#include <gtest/gtest.h>

#include <cstdlib>

#include "platform/system/files.h"
#include "platform/system/fill_in.h"
#include "platform/system/language_file.h"
#include "platform/system/locale.h"
#include "platform/system/memory.h"
#include "platform/system/text.h"

namespace {

TEST(Text, PassesThroughCodePages) {
    // Each row runs both ways, so it may hold only characters that its code page has. The 1252
    // literal is split because the "e" would count as another digit of the escape before it.
    const struct {
        UINT codePage;
        std::string bytes;
        std::u16string wide;
    } cases[] = {
        {CP_ACP, "Größe €𝄞", u"Größe €𝄞"},
        {1252,
         "Gr\xF6\xDF"
         "e \x80",
         u"Größe €"},
        {932, "\x93\xFA\x96{", u"日本"},
        {936, "\xD6\xD0", u"中"},
        {950, "\xA4\xA4", u"中"},
    };
    for (const auto& row : cases) {
        EXPECT_EQ(Widen(row.bytes, row.codePage), row.wide) << row.codePage;
        EXPECT_EQ(Narrow(row.wide, row.codePage), row.bytes) << row.codePage;
    }
    // The page has no such character, and its one UTF-16 unit becomes one "?".
    EXPECT_EQ(Narrow(u"日 ok", 1252), "? ok");
    // C3 needs a second byte but meets "("; F0 9F lacks two bytes, and each of its bytes counts by
    // itself.
    EXPECT_EQ(Widen("\xC3(\xF0\x9F"), u"\xFFFD(\xFFFD\xFFFD");
}

TEST(Text, FitsIntoBuffersOrSaysWhatIsNeeded) {
    // "ä" would fill the fourth and fifth byte, but the closing zero needs one, so the whole
    // letter is left out.
    char narrow[5];
    EXPECT_EQ(CopyText("abcä", narrow, sizeof(narrow)), 3);
}

TEST(Text, IsComparedAsReadersExpect) {
    EXPECT_TRUE(EqualNoCase("STRASSE ÄÖ.ini", "strasse äö.INI"));
    // Neither byte is UTF-8; they are compared by value and not taken for the same unreadable
    // character.
    EXPECT_FALSE(EqualNoCase("caf\xE9", "caf\xE8"));  // in another code page
    EXPECT_EQ(ToUpper("größe"), "GRÖßE");
    // Signs, digits, letters. Case decides only between "a" and "A", "é" stands where "e" would,
    // and "Z" comes after "f" although its code is lower.
    const char* const inOrder[] = {"_x", "1", "a", "A", "b", "é", "f", "Z"};
    for (std::size_t index = 1; index < std::size(inOrder); ++index)
        EXPECT_LT(lstrcmp(inOrder[index - 1], inOrder[index]), 0) << inOrder[index];
    EXPECT_EQ(lstrcmpi("Ä", "ä"), 0);
}

TEST(Texts, TakeValuesInTheirPlaces) {
    const std::string size = "Größe";
    // Widths count characters, not bytes: "Größe" has 5 in 7 bytes and gets two spaces in a width
    // of 7, while a width of 2 doesn't cut it. A value that itself holds "%d" isn't filled in
    // again, and unknown or unsupplied places stay as written.
    const struct {
        const char* text;
        std::initializer_list<TextValue> values;
        const char* filled;
    } cases[] = {{"Page %d of %ld", {3, 12L}, "Page 3 of 12"},
                 {"%s: %03.2lf mm, %c", {size, 1.5, 'x'}, "Größe: 1.50 mm, x"},
                 {"%-7s|%7s|%-2s|", {size, size, size}, "Größe  |  Größe|Größe|"},
                 {"%04X %u%%", {0xBEEu, 4000000000u}, "0BEE 4000000000%"},
                 {"100 % sure, %d", {1}, "100 % sure, 1"},
                 {"%s and %d", {5, "%d"}, "5 and %d"},  // a translator's mistake
                 {"%d %s %n %", {7}, "7 %s %n %"}};
    for (const auto& row : cases) EXPECT_EQ(FillIn(row.text, row.values), row.filled);
}

TEST(Locale, WritesDatesInItsLanguage) {
    const SYSTEMTIME time = {
        .wYear = 2003, .wMonth = 3, .wDayOfWeek = 1, .wDay = 3, .wHour = 15, .wMinute = 4};
    EXPECT_EQ(FormatDate(1033, time) + " " + FormatTimeOfDay(1033, time), "3/3/2003 3:04:00 PM");
    EXPECT_EQ(FormatShortTime(1033, time) + " " + FormatShortTime(1031, time), "3:04 PM 15:04");
    EXPECT_EQ(FormatTime(1031, "%A, %d. %B %I%p", time), "Montag, 03. März 03PM");
    setenv("SCANNING_LANGUAGE", "de_AT.UTF-8", 1);
    // 0x0C07 is 3079, the German of Austria, and not 1031, that of Germany.
    EXPECT_EQ(GetUserDefaultLangID(), 0x0C07);
    char text[8];
    // The 2 counts the comma and the closing zero.
    EXPECT_EQ(GetLocaleInfo(LOCALE_USER_DEFAULT, LOCALE_SDECIMAL, text, sizeof(text)), 2);
    EXPECT_STREQ(text, ",");
    // Whoever isn't known is no American.
    for (const auto& [name, language] : {std::pair("C.UTF-8", 0x0409),
                                         {"en_IE.UTF-8", 0x1809},
                                         {"en_DK", 0x0809},
                                         {"ar_SA", 0x0401},
                                         {"ar_TN", 0x0401},
                                         {"tr_TR", 0x041F},
                                         {"eo", 0x0809}}) {
        setenv("SCANNING_LANGUAGE", name, 1);
        EXPECT_EQ(GetUserDefaultLangID(), language) << name;
    }
    unsetenv("SCANNING_LANGUAGE");
}

// Desktops in Germany that speak English say so; setups hand the language of their texts on, and services have none.
TEST(Locale, KnowsWhereItsUserWrites) {
    constexpr const char* names[] = {"SCANNING_LANGUAGE", "LC_ALL", "LC_PAPER", "LANG"};
    // Copied into a string, as the loop below overwrites the variable.
    const std::string before = std::getenv(names[0]) ? std::getenv(names[0]) : "";
    // The values stand in the order of `names`. A bare number such as 1033 tells a language but no
    // country, so the next variables decide; "C.UTF-8" in LC_ALL hides the German ones after it,
    // which leaves 0.
    const struct {
        const char* values[4];
        LANGID country;
    } cases[] = {{{"", "", "de_DE.UTF-8", "en_US.UTF-8"}, 0x0407},
                 {{"1033", "", "", "de_DE.UTF-8"}, 0x0407},
                 {{"en_US", "", "de_DE.UTF-8", ""}, 0x0409},
                 {{"", "C.UTF-8", "de_DE.UTF-8", "de_DE.UTF-8"}, 0},
                 {{"1033", "", "", ""}, 0}};
    for (const auto& [values, country] : cases) {
        for (std::size_t i = 0; i < std::size(names); ++i) setenv(names[i], values[i], 1);
        EXPECT_EQ(GetUserCountry("LC_PAPER"), country) << values[0] << values[1] << values[2];
    }
    for (const char* name : names) unsetenv(name);
    if (!before.empty()) setenv(names[0], before.c_str(), 1);
}

// Makers have written them on other computers, and know other forms of a language.
TEST(LanguageFile, HasWesternLettersAndTheFirstFormOfALanguage) {
    // 0xDF is "ß" in page 1252 and no valid UTF-8 here, so the reader has to notice which of the
    // two it has.
    WriteWholeFile("C:\\texts.LOC",
                   "1033=English\r\n3079=Austrian\r\n2055=Swiss\r\n\r\n"
                   "English=Close\r\nAustrian=Schlie\xDF"
                   "en\r\nSwiss=Schliessen\r\n");
    const auto file = LanguageFile::Read("C:\\texts.LOC");
    ASSERT_TRUE(file);
    // The file lists 3079 and 2055 but not 1031, so German falls to the first of its forms, the
    // Austrian one; Swiss is listed and gets its own text.
    constexpr LANGID german = 1031, swiss = 2055;
    EXPECT_EQ(*file->Find("Close", german), "Schließen");
    EXPECT_EQ(*file->Find("Close", swiss), "Schliessen");
}

TEST(Memory, BlocksGrowAndStayWhereTheyAreLocked) {
    const HGLOBAL block = GlobalAlloc(GHND, 100);
    auto* bytes = static_cast<unsigned char*>(GlobalLock(block));
    EXPECT_EQ(bytes[99], 0);
    bytes[0] = 42;
    // The block is locked and the call doesn't allow it to move, so growing it from 100 bytes to 1
    // MiB is refused.
    EXPECT_EQ(GlobalReAlloc(block, 1 << 20, GMEM_ZEROINIT), 0u);
    // FALSE is the normal answer here: the last lock is gone.
    EXPECT_FALSE(GlobalUnlock(block));
    // The memory may move now, but the handle must stay the same.
    EXPECT_EQ(GlobalReAlloc(block, 1 << 20, GMEM_ZEROINIT | GMEM_MOVEABLE), block);
    EXPECT_EQ(GlobalSize(block), std::size_t{1} << 20);
    bytes = static_cast<unsigned char*>(GlobalLock(block));
    // 42 + 0: the old bytes came along, and the new ones are zero.
    EXPECT_EQ(bytes[0] + bytes[(1 << 20) - 1], 42);
    EXPECT_EQ(GlobalFree(block), 0u);
    EXPECT_EQ(GlobalLock(block), nullptr);
}

}  // namespace
