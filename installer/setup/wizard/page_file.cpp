#include "installer/setup/wizard/page_file.h"

#include <charconv>
#include <cstdint>
#include <stdexcept>

#include "installer/script/texts.h"

namespace installer {

namespace {

constexpr int deepest = 64;  // controls inside each other

std::string Utf8(char32_t character) {
    std::u16string wide;
    if (character >= 0x10000) {
        wide += static_cast<char16_t>(0xD7C0 + (character >> 10));
        wide += static_cast<char16_t>(0xDC00 + (character & 0x3FF));
    } else {
        wide += static_cast<char16_t>(character);
    }
    return Narrow(wide);
}

// --- The text form ---

class PageText {
  public:
    explicit PageText(std::string_view text) : text_(text) {}

    PageObject Read() {
        Next();
        return ReadObject(0);
    }

  private:
    [[noreturn]] void Fail(const std::string& what) const {
        throw std::runtime_error("The page file has " + what + " in line " + std::to_string(line_) + ".");
    }

    void SkipBlanks() {
        for (; at_ < text_.size() && static_cast<unsigned char>(text_[at_]) <= ' '; ++at_)
            line_ += text_[at_] == '\n';
    }

    // The next word, number or sign; strings keep a quote in front.
    void Next() {
        SkipBlanks();
        const std::size_t start = at_;
        if (at_ == text_.size()) {
            token_.clear();
        } else if (text_[at_] == '\'' || text_[at_] == '#') {
            token_ = "'" + ReadString();
        } else if (IsWordLetter(text_[at_])) {
            while (at_ < text_.size() && IsWordLetter(text_[at_])) ++at_;
            token_ = text_.substr(start, at_ - start);
        } else {
            token_ = text_[at_++];
        }
    }

    static bool IsWordLetter(char letter) {
        return std::isalnum(static_cast<unsigned char>(letter)) || letter == '_' || letter == '.' ||
               letter == '-' || letter == '$' || static_cast<unsigned char>(letter) >= 0x80;
    }

    // 'it''s'#13#10'so'
    std::string ReadString() {
        std::string value;
        while (at_ < text_.size()) {
            if (text_[at_] == '\'') {
                value += ReadQuoted();
            } else if (text_[at_] == '#') {
                unsigned character = 0;
                const auto end =
                    std::from_chars(text_.data() + at_ + 1, text_.data() + text_.size(), character);
                if (end.ec != std::errc() || character > 0x10FFFF) Fail("a wrong character");
                at_ = static_cast<std::size_t>(end.ptr - text_.data());
                value += character < 0x100 ? Letter(static_cast<char>(character)) : Utf8(character);
            } else {
                break;
            }
        }
        return value;
    }
    // The build tool counts in its own letters: #128 is the euro.
    static std::string Letter(char byte) {
        constexpr UINT western = 1252;
        return Narrow(Widen(std::string_view(&byte, 1), western));
    }
    std::string ReadQuoted() {
        std::string value;
        for (++at_; at_ < text_.size() && text_[at_] != '\n'; ++at_) {
            if (text_[at_] != '\'') {
                value += text_[at_];
            } else if (at_ + 1 < text_.size() && text_[at_ + 1] == '\'') {
                value += text_[at_++];
            } else {
                ++at_;
                return value;
            }
        }
        Fail("an open quote");
    }

    void Expect(std::string_view sign) {
        if (token_ != sign) Fail("\"" + token_ + "\" in place of \"" + std::string(sign) + "\"");
        Next();
    }
    std::string Take() {
        if (token_.empty()) Fail("its end");
        std::string taken = std::move(token_);
        Next();
        return taken;
    }

    PageObject ReadObject(int depth) {
        if (depth > deepest) Fail("too many controls inside each other");
        if (token_ != "object" && token_ != "inherited" && token_ != "inline") Fail("no object");
        Next();
        PageObject object;
        object.className = Take();
        if (token_ == ":") {
            Next();
            object.name = std::exchange(object.className, Take());
        }
        if (token_ == "[") ReadUntil("]");
        while (token_ != "end") {
            if (token_ == "object" || token_ == "inherited" || token_ == "inline") {
                object.children.push_back(ReadObject(depth + 1));
            } else {
                const std::string property = Take();
                if (token_ != "=") Fail("no value for \"" + property + "\"");
                Next();
                object.properties[property] = ReadValue();
            }
        }
        Next();
        return object;
    }

    std::string ReadValue() {
        if (token_ == "(") return ReadStrings();
        if (token_ == "[") return "[" + ReadUntil("]") + "]";
        if (token_ == "{") return ReadBytes();
        if (token_ == "<") {  // items of their own: none that a page needs
            ReadUntil(">");
            return "";
        }
        return token_.starts_with('\'') ? ReadPieces() : Take();
    }
    std::string ReadPieces() {  // of a text
        std::string text = Take().substr(1);
        while (token_ == "+") {
            Next();
            text += Take().substr(1);
        }
        return text;
    }

    std::string ReadStrings() {
        std::string lines;
        for (Next(); token_ != ")";) lines += ReadPieces() + "\r\n";
        Next();
        return lines;
    }
    std::string ReadUntil(std::string_view end) {
        std::string all;
        for (Next(); token_ != end;) {
            const std::string word = Take();
            all += word == "," ? ", " : word;
        }
        Next();
        return all;
    }
    std::string ReadBytes() {
        std::string digits;
        for (Next(); token_ != "}";) digits += Take();
        Next();
        std::string bytes;
        for (std::size_t i = 0; i + 1 < digits.size(); i += 2) {
            unsigned value = 0;
            if (std::from_chars(digits.data() + i, digits.data() + i + 2, value, 16).ec != std::errc())
                Fail("a wrong byte");
            bytes += static_cast<char>(value);
        }
        return bytes;
    }

    std::string_view text_;
    std::size_t at_ = 0;
    int line_ = 1;
    std::string token_;
};

// --- The binary form ---

class PageBytes {
  public:
    explicit PageBytes(std::string_view bytes) : bytes_(bytes) {}

    PageObject ReadObject(int depth = 0) {
        if (depth > deepest)
            throw std::runtime_error("The page file has too many controls inside each other.");
        if ((Peek() & 0xF0) == 0xF0) {
            const int flags = static_cast<int>(Number(1)) & 0xF;
            constexpr int hasPosition = 2;
            if (flags & hasPosition) ReadValue(depth);
        }
        PageObject object;
        object.className = ShortText();
        object.name = ShortText();
        while (Peek()) {
            const std::string property = ShortText();
            object.properties[property] = ReadValue(depth);
        }
        Number(1);
        while (Peek()) object.children.push_back(ReadObject(depth + 1));
        Number(1);
        return object;
    }

  private:
    std::string_view Take(std::size_t size) {
        if (size > bytes_.size()) throw std::runtime_error("The page file ends early.");
        const std::string_view taken = bytes_.substr(0, size);
        bytes_.remove_prefix(size);
        return taken;
    }
    int Peek() const { return bytes_.empty() ? 0 : static_cast<unsigned char>(bytes_[0]); }

    std::int64_t Number(int size) {  // signed, the lowest byte first
        std::uint64_t value = 0;
        int shift = 0;
        for (const char byte : Take(static_cast<std::size_t>(size))) {
            value |= std::uint64_t{static_cast<unsigned char>(byte)} << shift;
            shift += 8;
        }
        const int unused = 64 - shift;
        return static_cast<std::int64_t>(value << unused) >> unused;
    }
    std::size_t Size(int size) {
        return static_cast<std::size_t>(Number(size)) & (size == 1 ? 0xFF : 0xFFFFFFFF);
    }
    std::string ShortText() { return Ansi(Take(Size(1))); }

    static std::string Ansi(std::string_view text) {
        constexpr UINT western = 1252;
        return Narrow(Widen(text, western));
    }
    std::string WideText() {
        std::u16string text;
        for (std::size_t left = Size(4); left > 0; --left) text += static_cast<char16_t>(Number(2));
        return Narrow(text);
    }

    std::string ReadSet() {
        std::string all;
        while (Peek()) all += (all.empty() ? "" : ", ") + ShortText();
        Number(1);
        return "[" + all + "]";
    }
    std::string ReadList(int depth) {
        std::string lines;
        while (Peek()) lines += ReadValue(depth + 1) + "\r\n";
        Number(1);
        return lines;
    }
    std::string SkipItems(int depth) {  // of a collection: a property list each
        constexpr int begins = 1;
        while (Peek()) {
            if (Peek() != begins) ReadValue(depth + 1);  // its number
            Number(1);
            while (Peek()) {
                ShortText();
                ReadValue(depth + 1);
            }
            Number(1);
        }
        Number(1);
        return "";
    }

    std::string ReadValue(int depth) {
        if (depth > deepest) throw std::runtime_error("The page file has too many lists inside each other.");
        const std::int64_t kind = Number(1);
        switch (kind) {
            case 0:
            case 13: return "";
            case 1: return ReadList(depth);
            case 2: return std::to_string(Number(1));
            case 3: return std::to_string(Number(2));
            case 4: return std::to_string(Number(4));
            case 5: Take(10); return "";  // numbers with a fraction: no control's property is one
            case 6:
            case 7: return ShortText();
            case 8: return "False";
            case 9: return "True";
            case 10: return std::string(Take(Size(4)));
            case 11: return ReadSet();
            case 12: return Ansi(Take(Size(4)));
            case 14: return SkipItems(depth);
            case 15: Take(4); return "";
            case 16:
            case 17: Take(8); return "";
            case 18: return WideText();
            case 19: return std::to_string(Number(8));
            case 20: return std::string(Take(Size(4)));
            default: throw std::runtime_error("The page file has a value of an unknown kind.");
        }
    }

    std::string_view bytes_;
};

}  // namespace

PageObject ParsePage(std::string_view file) {
    constexpr std::string_view mark = "TPF0";
    constexpr std::size_t longestHeader = 64;  // that of a resource may stand in front
    const std::size_t start = file.substr(0, longestHeader).find(mark);
    if (start != file.npos) return PageBytes(file.substr(start + mark.size())).ReadObject();
    if (file.starts_with("\xEF\xBB\xBF")) file.remove_prefix(3);
    return PageText(file).Read();
}

std::string PageObject::Text(std::string_view property, std::string_view otherwise) const {
    const auto found = properties.find(property);
    return std::string(found == properties.end() ? otherwise : found->second);
}
int PageObject::Number(std::string_view property, int otherwise) const {
    return static_cast<int>(ParseNumber(Text(property)).value_or(otherwise));
}
bool PageObject::IsTrue(std::string_view property, bool otherwise) const {
    return EqualNoCase(Text(property, otherwise ? "True" : "False"), "True");
}

}  // namespace installer
