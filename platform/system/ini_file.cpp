/*
 * Keeps a settings file as a list of lines, each with its exact text and what was understood of
 * it. Lookups go by the understood names, while Text joins the exact texts, so whatever no change
 * touches is written back byte for byte. FindSection gives the lines between a section's head and
 * the next one, and FindKey searches within them. Their results are indexes, which hold until
 * lines are added or removed.
 */
#include "platform/system/ini_file.h"

#include <algorithm>

#include "platform/system/text.h"
#include "platform/system/western_text.h"

namespace {

constexpr std::string_view BLANKS = " \t\r\n";
// For lines made here; lines that were read keep the end they had.
constexpr char LINE_END[] = "\r\n";

// Names may hold brackets, and so may what a person remarks behind them.
std::size_t EndOfName(std::string_view section) {
    // A bracket ends the name when nothing follows it, or a blank and then a remark. In "[Scanner
    // [2] ] ; as in [old]" the first one is followed by " ]" and doesn't count, the second does,
    // and the name is "Scanner [2]".
    std::size_t end = section.find(']');
    for (; end != section.npos; end = section.find(']', end + 1)) {
        const std::string_view rest = section.substr(end + 1);
        if (rest.empty() || (BLANKS.find(rest[0]) != BLANKS.npos && TrimBlanks(rest).starts_with(';'))) return end;
    }
    // When no bracket fits, the last one ends the name; without any, npos is cut to the length and
    // "[A" still gives "A".
    return std::min(section.rfind(']'), section.size());
}

}  // namespace

std::string_view TrimBlanks(std::string_view text) {
    const std::size_t first = text.find_first_not_of(BLANKS);
    if (first == text.npos) return {};
    return text.substr(first, text.find_last_not_of(BLANKS) - first + 1);
}

IniFile::IniFile(std::string_view text) {
    while (!text.empty()) {
        // The line end belongs to the line. Without one, npos is cut to size - 1, and the rest is
        // the last line.
        const std::size_t length = std::min(text.find('\n'), text.size() - 1) + 1;
        lines_.push_back(ReadLine(std::string(text.substr(0, length))));
        text.remove_prefix(length);
    }
}

IniFile::Line IniFile::ReadLine(std::string text) {
    Line line{.text = std::move(text)};
    // A view of line.text, since `text` has been moved from.
    std::string_view content = TrimBlanks(line.text);
    // The mark is skipped for understanding only and stays in line.text. Otherwise a section in
    // the first line wouldn't be seen as one.
    if (content.starts_with("\xEF\xBB\xBF")) content.remove_prefix(3);
    if (content.starts_with('[')) {
        line.beginsSection = true;
        // Converted line by line, so one-byte letters and UTF-8 may stand in the same file;
        // line.text keeps its bytes.
        line.section = FromWestern(TrimBlanks(content.substr(1, EndOfName(content) - 1)));
    } else if (const std::size_t sign = content.find('=');
               sign != content.npos && !content.starts_with(';')) {
        line.hasKey = true;
        // The first "=" divides: "Equal=a=b" has the value "a=b".
        line.key = FromWestern(TrimBlanks(content.substr(0, sign)));
        line.value = FromWestern(TrimBlanks(content.substr(sign + 1)));
    }
    return line;
}

std::string IniFile::Text() const {
    std::string text;
    for (const Line& line : lines_) text += line.text;
    return text;
}

std::vector<std::string> IniFile::Sections() const {
    std::vector<std::string> names;
    for (const Line& line : lines_) {
        if (line.beginsSection) names.push_back(line.section);
    }
    return names;
}

std::vector<std::string> IniFile::Keys(std::string_view section) const {
    std::vector<std::string> keys;
    const auto range = FindSection(section);
    // A missing section gives no keys. Of several sections with one name, the first is used here
    // and in all other lookups.
    for (std::size_t i = range ? range->begin : 0; range && i < range->end; ++i) {
        if (lines_[i].hasKey) keys.push_back(lines_[i].key);
    }
    return keys;
}

std::optional<std::string> IniFile::Find(std::string_view section, std::string_view key) const {
    const auto range = FindSection(section);
    const auto line = range ? FindKey(*range, key) : std::nullopt;
    return line ? std::optional(lines_[*line].value) : std::nullopt;
}

void IniFile::Set(std::string_view section, std::string_view key, std::string_view value) {
    const std::string text = std::string(key) + "=" + std::string(value) + LINE_END;
    auto range = FindSection(section);
    if (!range) {
        Insert(lines_.size(), "[" + std::string(section) + "]" + LINE_END);
        // The new head is the last line by now, so its section is empty and begins at the end.
        range = Range{lines_.size(), lines_.size()};
    }
    if (const auto line = FindKey(*range, key)) {
        // The whole line is replaced, with the key as the caller spells it: "B=1" set through "b"
        // becomes "b=3".
        lines_[*line] = ReadLine(text);
        return;
    }
    // Behind the section's last line that says something: blank lines go on dividing the sections.
    std::size_t position = range->end;
    while (position > range->begin && TrimBlanks(lines_[position - 1].text).empty()) --position;
    Insert(position, text);
}

void IniFile::Remove(std::string_view section, std::string_view key) {
    const auto range = FindSection(section);
    // Takes the first line with this key; a second one, if there is any, counts from then on.
    if (const auto line = range ? FindKey(*range, key) : std::nullopt) lines_.erase(lines_.begin() + *line);
}

void IniFile::RemoveSection(std::string_view section) {
    // begin - 1 is the head itself, and can't go below 0 because begin is always behind a head.
    // Remarks and blank lines up to the next head go too.
    if (const auto range = FindSection(section))
        lines_.erase(lines_.begin() + range->begin - 1, lines_.begin() + range->end);
}

std::optional<IniFile::Range> IniFile::FindSection(std::string_view section) const {
    const auto begins = [](const Line& line) { return line.beginsSection; };
    // Trimmed and converted just as ReadLine does it, or names with blanks or one-byte letters
    // would never match.
    const std::string name = FromWestern(TrimBlanks(section));
    const auto found = std::ranges::find_if(
        lines_, [&](const Line& line) { return line.beginsSection && EqualNoCase(line.section, name); });
    if (found == lines_.end()) return std::nullopt;
    const auto end = std::find_if(found + 1, lines_.end(), begins);
    return Range{static_cast<std::size_t>(found + 1 - lines_.begin()),
                 static_cast<std::size_t>(end - lines_.begin())};
}

std::optional<std::size_t> IniFile::FindKey(Range range, std::string_view key) const {
    const std::string name = FromWestern(TrimBlanks(key));
    for (std::size_t i = range.begin; i < range.end; ++i) {
        if (lines_[i].hasKey && EqualNoCase(lines_[i].key, name)) return i;
    }
    return std::nullopt;
}

void IniFile::Insert(std::size_t position, std::string text) {
    // A last line without an end would otherwise run into the new one: "X=1Y=5".
    if (position > 0 && !lines_[position - 1].text.ends_with('\n')) lines_[position - 1].text += LINE_END;
    lines_.insert(lines_.begin() + position, ReadLine(std::move(text)));
}

std::string_view WithoutQuotes(std::string_view value) {
    // Two characters at least, or a single quote would count as both ends of a pair.
    const bool quoted =
        value.size() >= 2 && (value[0] == '"' || value[0] == '\'') && value.back() == value[0];
    return quoted ? value.substr(1, value.size() - 2) : value;
}
