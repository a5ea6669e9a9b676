/*
 * Cuts source text into words, numbers, texts and signs, each with its place and whether it begins
 * a line. Cut goes back and forth between SkipBlanks, which drops white space and comments, and
 * Read, which takes one token. They share the view of what is left, and characters are consumed
 * through Skip so that the line number keeps up. The result has no End token.
 */
#include "platform/resources/tokens.h"

#include <algorithm>
#include <cctype>

namespace {

class Cutter {
  public:
    // Keeps only a view of the source, which must outlive the Cutter. A UTF-8 byte order mark
    // would otherwise count as part of the first word.
    Cutter(std::string_view source, const std::string& file) : rest_(source), place_{file, 1} {
        if (rest_.starts_with("\xEF\xBB\xBF")) rest_.remove_prefix(3);
    }

    std::vector<Token> Cut() {
        std::vector<Token> tokens;
        // Blanks are skipped before the test for the end, so blanks or a comment at the end of a
        // file yield no token.
        for (SkipBlanks(); !rest_.empty(); SkipBlanks()) {
            // Place and line start are noted before Read moves on, as a text may reach over
            // several lines.
            Token token{.place = place_, .lineStart = lineStart_};
            lineStart_ = false;
            token.kind = Read(token.text);
            tokens.push_back(std::move(token));
        }
        return tokens;
    }

  private:
    static bool StartsWord(char c) {
        // Bytes from 0x80 up count as letters, which keeps words with UTF-8 characters whole.
        return std::isalpha(static_cast<unsigned char>(c)) || c == '_' || c & 0x80;
    }
    static bool InWord(char c) {
        // The dot keeps a name such as x.h in one token.
        return StartsWord(c) || std::isdigit(static_cast<unsigned char>(c)) || c == '.';
    }

    void SkipBlanks() {
        while (!rest_.empty()) {
            if (rest_[0] == '\n') {
                Skip(1);
                lineStart_ = true;
            } else if (std::isspace(static_cast<unsigned char>(rest_[0]))) {
                Skip(1);
            } else if (rest_.starts_with("\\\n") || rest_.starts_with("\\\r\n")) {
                // Unlike a plain line break, this sets no line start, so the directive goes on in
                // the next line.
                Skip(rest_.find('\n') + 1);
            } else if (rest_.starts_with("//")) {
                // Leaves the line break itself for the next round, which marks the line start.
                // Without one, find gives npos and the rest is skipped.
                Skip(std::min(rest_.find('\n'), rest_.size()));
            } else if (rest_.starts_with("/*")) {
                const std::size_t end = rest_.find("*/", 2);
                if (end == rest_.npos) throw ScriptError(place_, "this comment has no end");
                Skip(end + 2);
            } else {
                return;
            }
        }
    }

    Token::Kind Read(std::string& text) {
        // Comes before the test for words, since the L would start one. The prefix is dropped:
        // L"x" and "x" give the same token.
        if (rest_[0] == '"' || rest_.starts_with("L\"")) {
            Skip(rest_[0] == 'L' ? 2 : 1);
            text = ReadText();
            return Token::Text;
        }
        // The character's value isn't kept. It is skipped as a whole so that '"' doesn't open a
        // text.
        if (rest_[0] == '\'') {  // a character constant, only in headers
            std::size_t end = 1;
            while (end < rest_.size() && rest_[end] != '\'' && rest_[end] != '\n')
                end += rest_[end] == '\\' ? 2 : 1;
            Skip(std::min(end + 1, rest_.size()));
            text = "'";
            return Token::Sign;
        }
        const bool number = std::isdigit(static_cast<unsigned char>(rest_[0]));
        std::size_t length = 1;
        if (number || StartsWord(rest_[0])) {
            // In a number an apostrophe separates digits, as in 0x10'00, and doesn't start a
            // character constant.
            while (length < rest_.size() && (InWord(rest_[length]) || (number && rest_[length] == '\'')))
                ++length;
        } else if (rest_.starts_with("<<") || rest_.starts_with(">>") || rest_.starts_with("::") ||
                   rest_.starts_with("&&") || rest_.starts_with("||")) {
            length = 2;
        }
        text = rest_.substr(0, length);
        Skip(length);
        return number ? Token::Number : StartsWord(text[0]) ? Token::Word : Token::Sign;
    }

    std::string ReadText() {
        const ScriptPlace start = place_;
        std::string text;
        for (;;) {
            if (rest_.empty() || rest_[0] == '\n') throw ScriptError(start, "this text has no closing quote");
            const char c = Next();
            if (c == '"') {
                // A doubled quote stands for one: "a""b" is the single text a"b, while "a" "b" are
                // two tokens.
                if (!rest_.starts_with('"')) return text;
                text += Next();
            } else if (c == '\\' && !rest_.empty()) {
                text += ReadEscape();
            } else {
                text += c;
            }
        }
    }

    std::string ReadEscape() {
        const char c = Next();
        switch (c) {
            case 'n': return "\n";
            case 'r': return "\r";
            case 't': return "\t";
            // Built by length, because the literal "\0" would convert to an empty string.
            case '0': return std::string(1, '\0');
            case '\n': return "";
            case 'x': {
                unsigned value = 0;
                std::size_t digits = 0;
                // Takes up to four digits, so a hexadecimal letter right after the code belongs to
                // it: \x41b is 0x41B, not "A" and "b".
                while (digits < 4 && digits < rest_.size() &&
                       std::isxdigit(static_cast<unsigned char>(rest_[digits])))
                    ++digits;
                if (digits == 0) throw ScriptError(place_, "\\x needs hexadecimal digits");
                value = std::stoul(std::string(rest_.substr(0, digits)), nullptr, 16);
                Skip(digits);
                return Utf8(value);
            }
            default: return std::string(1, c);
        }
    }

    // A code has at most 16 bits here, so three bytes are enough: 0xE9 becomes C3 A9, and 0x2026
    // becomes E2 80 A6.
    static std::string Utf8(unsigned code) {
        if (code < 0x80) return {static_cast<char>(code)};
        if (code < 0x800)
            return {static_cast<char>(0xC0 | code >> 6), static_cast<char>(0x80 | (code & 0x3F))};
        return {static_cast<char>(0xE0 | code >> 12), static_cast<char>(0x80 | (code >> 6 & 0x3F)),
                static_cast<char>(0x80 | (code & 0x3F))};
    }

    // Needs at least one character left; callers test for that first.
    char Next() {
        const char c = rest_[0];
        Skip(1);
        return c;
    }
    void Skip(std::size_t length) {
        for (const char c : rest_.substr(0, length)) place_.line += c == '\n';
        rest_.remove_prefix(length);
    }

    std::string_view rest_;
    ScriptPlace place_;
    bool lineStart_ = true;
};

}  // namespace

std::vector<Token> CutTokens(std::string_view source, const std::string& file) {
    return Cutter(source, file).Cut();
}
