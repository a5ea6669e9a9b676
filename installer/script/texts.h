// Texts taken apart, put together and searched. Letter case is that of all languages.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "installer/script/script.h"

namespace installer {

// npos when it isn't there or `search` is empty.
std::size_t FindText(std::string_view text, std::string_view search, bool ignoreCase);
std::size_t FindLastText(std::string_view text, std::string_view search, bool ignoreCase);
std::string ReplaceText(std::string_view text, std::string_view search, std::string_view replacement,
                        bool ignoreCase = true, bool all = true);

// Names stand for texts that may hold further names, and by a mistake their own. An expansion ends after this
// many rounds, or when the text gets longer than this.
inline constexpr int mostRounds = 100;
inline constexpr std::size_t longestExpansion = 1 << 22;

// A list as one text: entries with blanks, quotes or delimiters stand in quotes, quotes in them doubled.
std::string DelimitedText(const Texts& entries, char delimiter = ',');
Texts SplitDelimitedText(std::string_view text, char delimiter = ',');

Texts SplitLines(std::string_view text);    // at CR LF, LF or CR; a last line break opens no further line
std::string JoinLines(const Texts& lines);  // each closed by CR LF
// Of text and settings files. What is larger than 64 MB is neither, and would take many times as much memory.
std::optional<std::string> ReadText(const std::string& file);
std::optional<Texts> ReadLines(const std::string& file);

// What a text file says, and the letters in which it does so: UTF-8, UTF-16 or Western ones. They stay when the text changes.
class FileText {
  public:
    explicit FileText(std::string_view bytes);

    std::string text;                          // UTF-8
    std::optional<std::string> Bytes() const;  // nothing when the file's letters lack one of the text's

  private:
    enum Letters { Utf8, Utf16, SwappedUtf16, Western };  // UTF-16 with the low or the high byte first
    Letters letters_ = Utf8;
    std::string_view mark_;  // in front of the text
};

// --- Command lines, as programs take them apart ---

bool EndsInQuotes(std::string_view line);  // whether a quote is still open
// Adds a value inside quotes so that its own quotes and backslashes are plain characters.
void AppendQuoted(std::string& line, std::string_view value, bool quoteFollows);
std::string QuoteArgument(std::string_view argument);  // one argument, whatever it holds

// Whole numbers, blanks in front allowed, hexadecimal behind "$" or "0x"; nothing for any other text.
std::optional<std::int64_t> ParseNumber(std::string_view text);

}  // namespace installer
