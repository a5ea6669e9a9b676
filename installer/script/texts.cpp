#include "installer/script/texts.h"

#include <charconv>
#include <cstring>
#include <filesystem>

#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"

namespace installer {

// Without regard to letter case, but each place in it is the same place in the text.
static std::string ForSearch(std::string_view text, bool ignoreCase) {
    std::string searched(text);
    if (ignoreCase) CharUpper(searched.data());
    return searched;
}

std::size_t FindText(std::string_view text, std::string_view search, bool ignoreCase) {
    if (search.empty()) return std::string_view::npos;
    return ForSearch(text, ignoreCase).find(ForSearch(search, ignoreCase));
}
std::size_t FindLastText(std::string_view text, std::string_view search, bool ignoreCase) {
    if (search.empty()) return std::string_view::npos;
    return ForSearch(text, ignoreCase).rfind(ForSearch(search, ignoreCase));
}

std::string ReplaceText(std::string_view text, std::string_view search, std::string_view replacement,
                        bool ignoreCase, bool all) {
    if (search.empty()) return std::string(text);
    const std::string searched = ForSearch(text, ignoreCase);
    const std::string wanted = ForSearch(search, ignoreCase);
    std::string replaced;
    std::size_t done = 0;
    for (std::size_t found = searched.find(wanted); found != std::string::npos;
         found = searched.find(wanted, done)) {
        replaced.append(text.substr(done, found - done)).append(replacement);
        done = found + search.size();
        if (!all) break;
    }
    return replaced.append(text.substr(done));
}

static bool NeedsQuotes(std::string_view entry, char delimiter) {
    if (entry.empty()) return true;
    for (const char c : entry) {
        if (static_cast<unsigned char>(c) <= ' ' || c == '"' || c == delimiter) return true;
    }
    return false;
}

std::string DelimitedText(const Texts& entries, char delimiter) {
    std::string joined;
    for (const std::string& entry : entries) {
        if (&entry != &entries.front()) joined += delimiter;
        joined += NeedsQuotes(entry, delimiter) ? '"' + ReplaceText(entry, "\"", "\"\"", false) + '"' : entry;
    }
    return joined;
}

Texts SplitDelimitedText(std::string_view text, char delimiter) {
    Texts entries;
    std::size_t at = 0;
    while (at < text.size()) {
        std::string entry;
        if (text[at] == '"') {
            for (++at; at < text.size(); ++at) {
                if (text[at] == '"' && (++at == text.size() || text[at] != '"')) break;
                entry += text[at];
            }
        }
        while (at < text.size() && text[at] != delimiter) entry += text[at++];
        entries.push_back(std::move(entry));
        if (at < text.size() && ++at == text.size()) entries.emplace_back();  // a closing delimiter
    }
    return entries;
}

Texts SplitLines(std::string_view text) {
    Texts lines;
    while (!text.empty()) {
        const std::size_t end = text.find_first_of("\r\n");
        lines.emplace_back(text.substr(0, end));
        if (end == std::string_view::npos) break;
        const bool isPair = text.substr(end, 2) == "\r\n";
        text.remove_prefix(end + (isPair ? 2 : 1));
    }
    return lines;
}

std::string JoinLines(const Texts& lines) {
    std::string joined;
    for (const std::string& line : lines) joined.append(line).append("\r\n");
    return joined;
}

std::optional<std::string> ReadText(const std::string& file) {
    constexpr std::uintmax_t longest = 64 << 20;
    std::error_code unknown;
    const std::uintmax_t size = std::filesystem::file_size(LinuxPath(file), unknown);
    if (!unknown && size > longest) return std::nullopt;
    return ReadWholeFile(file);
}

std::optional<Texts> ReadLines(const std::string& file) {
    const std::optional<std::string> content = ReadText(file);
    if (!content) return std::nullopt;
    return SplitLines(FileText(*content).text);
}

static constexpr UINT western = 1252;

static void SwapBytes(std::u16string& text) {
    for (char16_t& unit : text) unit = static_cast<char16_t>(unit << 8 | unit >> 8);
}

FileText::FileText(std::string_view bytes) {
    constexpr std::pair<std::string_view, Letters> marks[] = {
        {"\xEF\xBB\xBF", Utf8}, {"\xFF\xFE", Utf16}, {"\xFE\xFF", SwappedUtf16}};
    for (const auto& [mark, letters] : marks) {
        if (!bytes.starts_with(mark)) continue;
        mark_ = mark;
        letters_ = letters;
    }
    bytes.remove_prefix(mark_.size());
    text = bytes;
    if (letters_ == Utf16 || letters_ == SwappedUtf16) {
        std::u16string wide(bytes.size() / sizeof(char16_t), u'\0');
        std::memcpy(wide.data(), bytes.data(), wide.size() * sizeof(char16_t));
        if (letters_ == SwappedUtf16) SwapBytes(wide);
        text = Narrow(wide);
    } else if (Narrow(Widen(bytes)) != bytes) {
        letters_ = Western;
        text = Narrow(Widen(bytes, western));
    }
}

std::optional<std::string> FileText::Bytes() const {
    std::string bytes = text;
    if (letters_ == Utf16 || letters_ == SwappedUtf16) {
        std::u16string wide = Widen(text);
        if (letters_ == SwappedUtf16) SwapBytes(wide);
        bytes.assign(reinterpret_cast<const char*>(wide.data()), wide.size() * sizeof(char16_t));
    } else if (letters_ == Western) {
        bytes = Narrow(Widen(text), western);
        if (Narrow(Widen(bytes, western)) != text) return std::nullopt;
    }
    return std::string(mark_) + bytes;
}

// Before a quote backslashes count double.
static std::size_t ClosingBackslashes(std::string_view text) {
    const std::size_t last = text.find_last_not_of('\\');
    return text.size() - (last == std::string_view::npos ? 0 : last + 1);
}

bool EndsInQuotes(std::string_view line) {
    bool quoted = false;
    for (std::size_t i = 0; i < line.size(); ++i) {
        if (line[i] == '"' && ClosingBackslashes(line.substr(0, i)) % 2 == 0) quoted = !quoted;
    }
    return quoted;
}

void AppendQuoted(std::string& line, std::string_view value, bool quoteFollows) {
    for (const char c : value) {
        if (c == '"') line.append(ClosingBackslashes(line) + 1, '\\');
        line += c;
    }
    if (quoteFollows) line.append(ClosingBackslashes(line), '\\');
}

std::string QuoteArgument(std::string_view argument) {
    std::string quoted = "\"";
    AppendQuoted(quoted, argument, true);
    return quoted + '"';
}

std::optional<std::int64_t> ParseNumber(std::string_view text) {
    while (text.starts_with(' ')) text.remove_prefix(1);
    if (text.starts_with('+')) text.remove_prefix(1);
    const int hexMark = text.starts_with('$') ? 1 : text.starts_with("0x") || text.starts_with("0X") ? 2 : 0;
    text.remove_prefix(hexMark);
    std::int64_t number = 0;
    const auto [end, error] =
        std::from_chars(text.data(), text.data() + text.size(), number, hexMark ? 16 : 10);
    if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
    return number;
}

}  // namespace installer
