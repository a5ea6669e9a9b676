#include "installer/setup/wizard/html_text.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cstdlib>
#include <map>
#include <utility>

#include "installer/script/texts.h"
#include "platform/system/text.h"

namespace installer {

namespace {

struct Tag {
    std::string name;  // "h1", "/h1"
    std::map<std::string, std::string> attributes;

    std::string Text(const char* attribute) const {
        const auto found = attributes.find(attribute);
        return found == attributes.end() ? "" : found->second;
    }
};

bool IsBlank(char letter) {
    return std::isspace(static_cast<unsigned char>(letter));
}

Tag ParseTag(std::string_view text) {
    Tag tag;
    std::size_t at = 0;
    const auto skip = [&] {
        while (at < text.size() && IsBlank(text[at])) ++at;
    };
    while (at < text.size() && !IsBlank(text[at])) tag.name += static_cast<char>(std::tolower(text[at++]));
    if (tag.name.size() > 1 && tag.name.back() == '/') tag.name.pop_back();
    while (skip(), at < text.size()) {
        const std::size_t end = std::min(text.find_first_of("= \t\r\n", at), text.size());
        const std::string name = ToLower(text.substr(at, end - at));
        at = end;
        skip();
        if (at == text.size() || text[at] != '=') {
            at += at == end && at < text.size();
            continue;
        }
        ++at;
        skip();
        const bool isQuoted = at < text.size() && (text[at] == '"' || text[at] == '\'');
        const std::size_t close = isQuoted ? text.find(text[at], at + 1) : text.find_first_of(" \t\r\n", at);
        const std::size_t start = at + isQuoted;
        tag.attributes[name] = text.substr(start, close == text.npos ? close : close - start);
        at = close == text.npos ? text.size() : close + isQuoted;
    }
    return tag;
}

// "&auml;" and so on: the names that texts of Western Europe use, and any number.
std::string ParseEntity(std::string_view name) {
    static const std::map<std::string_view, const char*> names{
        {"amp", "&"},       {"lt", "<"},     {"gt", ">"},     {"quot", "\""}, {"apos", "'"},
        {"nbsp", "\u00A0"}, {"copy", "©"},   {"reg", "®"},    {"trade", "™"}, {"ndash", "–"},
        {"mdash", "—"},     {"hellip", "…"}, {"auml", "ä"},   {"ouml", "ö"},  {"uuml", "ü"},
        {"Auml", "Ä"},      {"Ouml", "Ö"},   {"Uuml", "Ü"},   {"szlig", "ß"}, {"eacute", "é"},
        {"egrave", "è"},    {"agrave", "à"}, {"ccedil", "ç"}, {"bull", "•"},  {"laquo", "«"},
        {"raquo", "»"},     {"euro", "€"},   {"bdquo", "„"},  {"ldquo", "“"}, {"rdquo", "”"},
    };
    if (const auto found = names.find(name); found != names.end()) return found->second;
    if (!name.starts_with('#')) return "&" + std::string(name) + ";";
    name.remove_prefix(1);
    const bool isHex = name.starts_with('x') || name.starts_with('X');
    name.remove_prefix(isHex);
    unsigned number = 0;
    std::from_chars(name.data(), name.data() + name.size(), number, isHex ? 16 : 10);
    if (number == 0 || number > 0xFFFF) return "?";
    return Narrow(std::u16string(1, static_cast<char16_t>(number)));
}

class Reader {
  public:
    HtmlText Read(std::string_view file) {
        while (!file.empty()) {
            const std::size_t open = file.find('<');
            AddText(file.substr(0, open));
            if (open == file.npos) break;
            file.remove_prefix(open);
            const std::string_view end = file.starts_with("<!--") ? "-->" : ">";
            const std::size_t close = file.find(end);
            if (close == file.npos) break;
            if (end == ">") {
                const Tag tag = ParseTag(file.substr(1, close - 1));
                Take(tag);
                TakeName(tag);
            }
            file.remove_prefix(close + end.size());
        }
        EndBlock();
        return std::move(text_);
    }

  private:
    // --- Words ---

    void AddText(std::string_view text) {
        if (hidden_) return;
        for (std::size_t at = 0; at < text.size(); ++at) {
            if (IsBlank(text[at]) && !preformatted_) {
                blank_ = true;
                continue;
            }
            std::string letter(1, text[at]);
            const std::size_t end = text[at] == '&' ? text.find(';', at) : text.npos;
            constexpr std::size_t longestName = 10;
            if (end != text.npos && end - at < longestName) {
                letter = ParseEntity(text.substr(at + 1, end - at - 1));
                at = end;
            }
            AddLetter(letter);
        }
    }
    void AddLetter(const std::string& letter) {
        if (inTitle_) {
            text_.title += (blank_ && !text_.title.empty() ? " " : "") + letter;
            blank_ = false;
            return;
        }
        if (blank_ && length_ > 0) Put(" ");
        blank_ = false;
        Put(letter);
    }
    void Put(const std::string& letter) {
        const char* escaped = letter == "&"   ? "&amp;"
                              : letter == "<" ? "&lt;"
                              : letter == ">" ? "&gt;"
                                              : nullptr;
        block_.markup += escaped ? escaped : letter;
        length_ += static_cast<int>(letter.size());
    }

    // --- Tags ---

    void TakeName(const Tag& tag) {
        for (const std::string& part : {tag.Text("id"), tag.name == "a" ? tag.Text("name") : ""})
            if (!part.empty()) text_.parts.emplace(part, text_.blocks.size());
    }

    void Take(const Tag& tag) {
        const std::string& name = tag.name;
        const bool closes = name.starts_with('/');
        const std::string plain = closes ? name.substr(1) : name;
        if (plain == "title") {
            inTitle_ = !closes;
        } else if (plain == "script" || plain == "style") {
            hidden_ = !closes;
        } else if (name == "meta") {
            TakeMeta(tag);
        } else if (name == "br") {
            Put("\n");
            blank_ = false;
        } else if (name == "hr") {
            EndBlock();
            text_.blocks.emplace_back().kind = HtmlBlock::Line;
        } else if (plain == "b" || plain == "strong") {
            Style("b", closes);
        } else if (plain == "i" || plain == "em") {
            Style("i", closes);
        } else if (plain == "u") {
            Style("u", closes);
        } else if (plain == "a") {
            EndLink();
            const auto address = tag.attributes.find("href");
            if (address != tag.attributes.end()) BeginLink(address->second);
        } else if (name == "img" && !hidden_) {
            AddPicture(tag);
        } else if (plain == "ul" || plain == "ol") {
            EndBlock();
            if (!closes)
                lists_.push_back(plain == "ol" ? 1 : 0);
            else if (!lists_.empty())
                lists_.pop_back();
        } else if (name == "li") {
            EndBlock();
            block_.kind = HtmlBlock::Item;
            block_.mark = !lists_.empty() && lists_.back() ? std::to_string(lists_.back()++) + "." : "•";
        } else if (plain.size() == 2 && plain[0] == 'h' && plain[1] >= '1' && plain[1] <= '6') {
            EndBlock();
            block_.heading = closes ? 0 : plain[1] - '0';
        } else if (plain == "pre") {
            EndBlock();
            preformatted_ = !closes;
        } else if (plain == "p" || plain == "div" || plain == "tr" || plain == "table" ||
                   plain == "blockquote" || plain == "body" || name == "/li" || plain == "center") {
            EndBlock();
        } else if (name == "td" || name == "th") {
            blank_ = true;
        }
    }

    void AddPicture(const Tag& tag) {
        const auto size = [&](const char* attribute) {
            const std::string text = tag.Text(attribute);
            constexpr int largest = 4096;
            return text.ends_with('%') ? 0 : std::clamp(std::atoi(text.c_str()), 0, largest);
        };
        if (std::exchange(blank_, false) && length_ > 0) Put(" ");
        block_.pictures.push_back({length_, tag.Text("src"), size("width"), size("height")});
        Put("\uFFFC");
    }

    void TakeMeta(const Tag& tag) {
        const auto kind = tag.attributes.find("http-equiv");
        const auto content = tag.attributes.find("content");
        if (kind == tag.attributes.end() || content == tag.attributes.end() ||
            !EqualNoCase(kind->second, "refresh"))
            return;
        const std::size_t address = ToLower(content->second).find("url=");
        if (address == std::string::npos) return;
        text_.refreshSeconds = std::clamp(std::atoi(content->second.c_str()), 0, 86400);
        text_.refreshAddress = content->second.substr(address + 4);
    }

    // --- What is open; pango wants it closed in order and within a block ---

    void Style(const std::string& style, bool closes) {
        const bool pendingBlank = std::exchange(blank_, false);
        if (pendingBlank && length_ > 0) Put(" ");
        CloseStyles();
        const auto open = std::ranges::find(styles_, style);
        if (!closes && open == styles_.end()) styles_.push_back(style);
        if (closes && open != styles_.end()) styles_.erase(open);
        OpenStyles();
    }
    void CloseStyles() {
        for (auto style = styles_.rbegin(); style != styles_.rend(); ++style)
            block_.markup += "</" + *style + ">";
    }
    void OpenStyles() {
        for (const std::string& style : styles_) block_.markup += "<" + style + ">";
    }

    void BeginLink(const std::string& address) {
        if (std::exchange(blank_, false) && length_ > 0) Put(" ");
        block_.links.push_back({length_, length_, address});
        CloseStyles();
        block_.markup += "<span foreground=\"#1F6FB5\" underline=\"single\">";
        inLink_ = true;
        OpenStyles();
    }
    void EndLink() {
        if (!std::exchange(inLink_, false)) return;
        block_.links.back().end = length_;
        CloseStyles();
        block_.markup += "</span>";
        OpenStyles();
    }

    void EndBlock() {
        EndLink();
        CloseStyles();
        block_.indent = static_cast<int>(lists_.size());
        const int heading = block_.heading;
        if (length_ > 0) text_.blocks.push_back(std::move(block_));
        const bool waits = length_ == 0 && block_.kind == HtmlBlock::Item;  // "<li><p>"
        if (!waits) block_ = {};
        block_.heading = length_ == 0 ? heading : 0;
        block_.markup.clear();
        block_.links.clear();
        OpenStyles();
        length_ = 0;
        blank_ = false;
    }

    HtmlText text_;
    HtmlBlock block_;
    int length_ = 0;  // of the block's text, in bytes
    bool blank_ = false, inTitle_ = false, hidden_ = false, preformatted_ = false, inLink_ = false;
    std::vector<std::string> styles_;
    std::vector<int> lists_;  // the next number, 0 for bullets
};

}  // namespace

HtmlText ParseHtml(std::string_view file) {
    return Reader().Read(file);
}

// A page's address as the name of a file: "file:///C|/Guides/a%20b.htm" is "C:\Guides\a b.htm".
std::string FileOfAddress(std::string_view address) {
    std::string name;
    for (std::size_t i = 0; i < address.size(); ++i) {
        const auto isDigit = [&](std::size_t at) {
            return at < address.size() && std::isxdigit(static_cast<unsigned char>(address[at]));
        };
        if (address[i] == '%' && isDigit(i + 1) && isDigit(i + 2)) {
            name += static_cast<char>(std::stoi(std::string(address.substr(i + 1, 2)), nullptr, 16));
            i += 2;
        } else {
            name += address[i];
        }
    }
    if (name.find('/') == std::string::npos) return name;
    for (const char* scheme : {"file:///", "file://"}) name = ReplaceText(name, scheme, "");
    std::ranges::replace(name, '|', ':');
    std::ranges::replace(name, '/', '\\');
    return name;
}

}  // namespace installer
