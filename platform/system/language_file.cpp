/*
 * Reads a translation file into two tables: the languages by number, and for each English text its
 * translations by the language's name. A lookup therefore goes from the number to a name through
 * NameOf, and from there to the text. The tables are filled once by the constructor, and the
 * lookups hand out pointers and views into them, which last as long as the object.
 */
#include "platform/system/language_file.h"

#include <algorithm>
#include <charconv>

#include "platform/system/files.h"
#include "platform/system/languages.h"
#include "platform/system/text.h"
#include "platform/system/western_text.h"
#include "platform/system/wide_file.h"

namespace {

std::string Decode(std::string content) {
    // Left in place, the mark would become part of the first key, and "1033" behind it would not
    // be read as a number.
    if (content.starts_with("\xEF\xBB\xBF")) return content.substr(3);
    if (const auto wide = ReadWideFile(content)) return *wide;
    return FromWestern(content);
}

std::string_view TakeLine(std::string_view& text) {
    const std::size_t end = text.find('\n');
    std::string_view line = text.substr(0, end);
    // Without a line end, npos + 1 would be 0 and the caller's loop would never finish; the rest
    // is taken instead.
    text.remove_prefix(end == text.npos ? text.size() : end + 1);
    if (line.ends_with('\r')) line.remove_suffix(1);
    return line;
}

std::string WithLineBreaks(std::string_view line) {
    std::string text;
    // Looks for a backslash followed by the letter n, two characters in the file, hence end + 2.
    for (std::size_t end; (end = line.find("\\n")) != line.npos; line.remove_prefix(end + 2)) {
        text += line.substr(0, end);
        text += '\n';
    }
    text += line;
    return text;
}

}  // namespace

std::optional<LanguageFile> LanguageFile::Read(std::string_view path) {
    auto content = ReadWholeFile(path);
    if (!content) return std::nullopt;
    return LanguageFile(Decode(std::move(*content)));
}

LanguageFile::LanguageFile(std::string_view text) {
    // The text whose translations are being read; null outside of a block, where translations are
    // passed over.
    Translations* block = nullptr;
    while (!text.empty()) {
        const std::string_view line = TakeLine(text);
        // Comments leave the block open; an empty line closes it.
        if (line.empty()) block = nullptr;
        if (line.empty() || line[0] == '\'' || line[0] == ';') continue;
        const std::size_t equals = line.find('=');
        if (equals == line.npos) continue;

        const std::string_view key = line.substr(0, equals);
        const std::string value = WithLineBreaks(line.substr(equals + 1));
        LANGID number = 0;
        // A key that begins with a number is a language wherever it stands, even inside a block.
        if (std::from_chars(key.data(), key.data() + key.size(), number).ec == std::errc{}) {
            languages_.emplace_back(number, value);
        } else if (key == "English") {
            // A text that comes twice goes on filling the same table, and the later line wins.
            block = &texts_[value];
            // The English text is its own translation, so Find and FindEnglish know it too.
            block->insert_or_assign("English", value);
        } else if (block) {
            block->insert_or_assign(std::string(key), value);
        }
    }
}

std::string_view LanguageFile::NameOf(LANGID language) const {
    // A LANGID has the language in its low 10 bits and the regional form above; 1 is the main
    // form. Austrian German, 3079, has the language 7, and 1024 | 7 is 1031, German.
    constexpr LANGID mainForm = 1 << 10;
    const LANGID primary = PRIMARYLANGID(language);
    for (const LANGID wanted : {language, static_cast<LANGID>(mainForm | primary)}) {
        const auto found = std::ranges::find(languages_, wanted, &std::pair<LANGID, std::string>::first);
        if (found != languages_.end()) return found->second;
    }
    // Without a main form, the first relative in the file's order serves: 2055 for 3079, if that
    // is all there is.
    for (const auto& [number, name] : languages_)
        if (PRIMARYLANGID(number) == primary) return name;
    return {};
}

const std::string* LanguageFile::Find(std::string_view english, LANGID language) const {
    const auto text = texts_.find(english);
    if (text == texts_.end()) return nullptr;
    const auto translation = text->second.find(NameOf(language));
    return translation == text->second.end() ? nullptr : &translation->second;
}

const std::string* LanguageFile::FindEnglish(std::string_view translation) const {
    // Goes by the tables and not by NameOf, so names without a number, such as "German (once)",
    // are found as well.
    for (const auto& [english, translations] : texts_)
        for (const auto& [language, text] : translations)
            if (EqualNoCase(text, translation)) return &english;
    return nullptr;
}

std::vector<std::string> LanguageFile::TextsIn(LANGID language) const {
    std::vector<std::string> texts;
    for (const auto& [english, translations] : texts_)
        if (const std::string* text = Find(english, language)) texts.push_back(*text);
    return texts;
}

std::set<LANGID> LanguageFile::Languages() const {
    std::set<LANGID> numbers;
    for (const auto& [number, name] : languages_) numbers.insert(number);
    return numbers;
}
