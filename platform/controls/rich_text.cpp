#include "platform/controls/rich_text.h"

#include <algorithm>
#include <cctype>
#include <vector>

#include "platform/system/text.h"

namespace {

constexpr std::string_view signature = "{\\rtf";

// Groups that hold no words to read.
constexpr std::string_view hiddenGroups[] = {"fonttbl", "colortbl", "stylesheet", "info",      "pict",
                                             "header",  "footer",   "object",     "listtable", "generator"};

constexpr struct {
    std::string_view word;
    std::string_view text;
} signs[] = {
    {"par", "\r\n"},      {"line", "\r\n"},     {"tab", "\t"},           {"cell", "\t"},
    {"row", "\r\n"},      {"emdash", "\u2014"}, {"endash", "\u2013"},    {"bullet", "\u2022"},
    {"lquote", "\u2018"}, {"rquote", "\u2019"}, {"ldblquote", "\u201C"}, {"rdblquote", "\u201D"},
};

class Reader {
  public:
    explicit Reader(std::string_view text) : rest_(text) {}

    std::string read() {
        while (!rest_.empty()) {
            char next = take();
            if (next == '{')
                groups_.push_back(groups_.back());
            else if (next == '}' && groups_.size() > 1)
                groups_.pop_back();
            else if (next == '\\')
                readControl();
            else if (next != '\r' && next != '\n')
                write(std::string_view(&next, 1));
        }
        return std::move(result_);
    }

  private:
    struct Group {
        bool hidden = false;
        int replacementLength = 1;  // letters after a \u that stand for it in older programs
    };

    char take() {
        char next = rest_.front();
        rest_.remove_prefix(1);
        return next;
    }

    void write(std::string_view text) {
        if (skipped_ > 0)
            skipped_--;
        else if (!groups_.back().hidden)
            result_ += text;
    }

    void readControl() {
        if (rest_.empty()) return;
        if (!std::isalpha(static_cast<unsigned char>(rest_.front()))) return readSign(take());
        auto end =
            std::find_if_not(rest_.begin(), rest_.end(), [](unsigned char c) { return std::isalpha(c); });
        std::string_view word = rest_.substr(0, static_cast<std::size_t>(end - rest_.begin()));
        rest_.remove_prefix(word.size());
        obey(word, readNumber());
    }

    int readNumber() {
        bool negative = !rest_.empty() && rest_.front() == '-';
        if (negative) take();
        int number = 0;
        while (!rest_.empty() && std::isdigit(static_cast<unsigned char>(rest_.front()))) {
            // Capped before multiplying, so the number stays at or below 10000009 and can't
            // overflow however many digits follow.
            number = std::min(number, 1000000) * 10 + (take() - '0');
        }
        // One space ends a control word and belongs to it; a second one is text.
        if (!rest_.empty() && rest_.front() == ' ') take();
        return negative ? -number : number;
    }

    void readSign(char sign) {
        if (sign == '*')
            groups_.back().hidden = true;
        else if (sign == '~')
            write("\u00A0");
        else if (sign == '\'' && rest_.size() >= 2)
            writeByte();
        else if (sign == '\\' || sign == '{' || sign == '}')
            write(std::string_view(&sign, 1));
    }

    void writeByte() {
        std::string digits(rest_.substr(0, 2));
        rest_.remove_prefix(2);
        // Two hex digits name one byte of the code page: \'e9 gives 0xE9, which is é in 1252.
        char byte = static_cast<char>(std::strtol(digits.c_str(), nullptr, 16));
        constexpr UINT western = 1252;
        write(Narrow(Widen(std::string_view(&byte, 1), western)));
    }

    void obey(std::string_view word, int number) {
        if (std::find(std::begin(hiddenGroups), std::end(hiddenGroups), word) != std::end(hiddenGroups)) {
            groups_.back().hidden = true;
        } else if (word == "uc") {
            groups_.back().replacementLength = number;
        } else if (word == "u") {
            // The number may be negative, as the format writes it as a signed 16-bit value: -10179
            // wraps to 0xD83D, the first half of a pair.
            writeUnit(static_cast<char16_t>(number));
        } else {
            for (const auto& sign : signs) {
                if (sign.word == word) write(sign.text);
            }
        }
    }

    // Letters beyond the first 65536 come as two.
    void writeUnit(char16_t unit) {
        // Cleared first, or write() would take this letter for a replacement of the one before.
        // The count is set again at the end, also after a first half, since each half has its own
        // replacement letters.
        skipped_ = 0;
        if (unit >= 0xD800 && unit < 0xDC00) {
            firstHalf_ = unit;
        } else {
            write(Narrow(firstHalf_ ? std::u16string{firstHalf_, unit} : std::u16string{unit}));
            firstHalf_ = 0;
        }
        skipped_ = groups_.back().replacementLength;
    }

    std::string_view rest_;
    std::string result_;
    std::vector<Group> groups_ = {{}};
    int skipped_ = 0;
    char16_t firstHalf_ = 0;
};

}  // namespace

std::string PlainText(std::string_view richText) {
    return richText.starts_with(signature) ? Reader(richText).read() : std::string(richText);
}
