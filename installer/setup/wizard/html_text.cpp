/*
 * Turns a page of HTML into blocks of pango markup, with its title, its named places and where it
 * leads on to. libxml makes a tree of the page, and Reader walks through it, giving each element
 * to Take twice, when it opens and when it closes. Text gathers in block_ until EndBlock moves it
 * to text_. Links and pictures are placed by length_, which counts the text without markup: text
 * goes through Put, while pango's tags are added to the markup directly.
 */
#include "installer/setup/wizard/html_text.h"

#include <libxml/HTMLparser.h>

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <memory>
#include <span>
#include <utility>

#include "installer/script/texts.h"
#include "platform/drawing/text.h"
#include "platform/system/text.h"

namespace installer {

namespace {

bool IsBlank(char letter) {
    // The bytes of letters beyond ASCII may be negative as char, which isspace doesn't allow.
    return std::isspace(static_cast<unsigned char>(letter));
}

// A closing tag comes without its element, so it has no attributes: Has is false and Text is
// empty.
struct Tag {
    std::string name;  // "h1", "/h1"
    xmlNode* element = nullptr;

    bool Has(const char* attribute) const { return element && xmlHasProp(element, Letters(attribute)); }
    std::string Text(const char* attribute) const {
        if (!Has(attribute)) return "";
        // xmlGetProp returns a copy that the caller has to free.
        const std::unique_ptr<xmlChar, decltype(xmlFree)> text(xmlGetProp(element, Letters(attribute)),
                                                               xmlFree);
        return reinterpret_cast<const char*>(text.get());
    }

  private:
    static const xmlChar* Letters(const char* text) { return reinterpret_cast<const xmlChar*>(text); }
};

class Reader {
  public:
    HtmlText Read(xmlNode* page) {
        ReadAll(page);
        // What follows the last block tag is still in block_ and would be lost.
        EndBlock();
        return std::move(text_);
    }

  private:
    void ReadAll(xmlNode* node) {
        for (; node; node = node->next) {
            if (node->type == XML_TEXT_NODE) AddText(reinterpret_cast<const char*>(node->content));
            if (node->type != XML_ELEMENT_NODE) continue;
            const std::string name = reinterpret_cast<const char*>(node->name);
            const Tag tag{name, node};
            Take(tag);
            // After Take, which ends the block before: the name of a heading then leads to the
            // heading, not to the paragraph above it.
            TakeName(tag);
            ReadAll(node->children);
            Take({"/" + name});
        }
    }

    // --- Words ---

    void AddText(std::string_view text) {
        if (hidden_) return;
        for (const char letter : text) {
            if (IsBlank(letter) && !preformatted_) {
                // Only noted here. AddLetter writes it when another letter follows, so a run of
                // blanks becomes one, and those at the ends of a block vanish.
                blank_ = true;
            } else {
                // Goes byte by byte. Longer UTF-8 letters come out whole, as nothing is put
                // between their bytes.
                AddLetter(std::string(1, letter));
            }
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
        // Counts the letter as it is read: "&" adds five bytes to the markup but one to the
        // length.
        length_ += static_cast<int>(letter.size());
    }

    // --- Tags ---

    void TakeName(const Tag& tag) {
        // The number is that of the block still being gathered, so it may be one past the last if
        // no text follows. If a name comes twice, the first one counts.
        for (const std::string& part : {tag.Text("id"), tag.name == "a" ? tag.Text("name") : ""})
            if (!part.empty()) text_.parts.emplace(part, text_.blocks.size());
    }

    struct TagRow {
        std::string_view name;
        void (Reader::*take)(const Tag& tag, bool opens);
    };
    static std::span<const TagRow> Tags() {
        static constexpr TagRow rows[] = {
            {"title", &Reader::TakeTitle},      {"script", &Reader::Hide},
            {"style", &Reader::Hide},           {"meta", &Reader::TakeMeta},
            {"br", &Reader::BreakLine},         {"hr", &Reader::DrawLine},
            {"b", &Reader::TakeBold},           {"strong", &Reader::TakeBold},
            {"i", &Reader::TakeItalic},         {"em", &Reader::TakeItalic},
            {"u", &Reader::Underline},          {"a", &Reader::TakeLink},
            {"img", &Reader::AddPicture},       {"ul", &Reader::TakeList},
            {"ol", &Reader::TakeList},          {"li", &Reader::TakeItem},
            {"h1", &Reader::TakeHeading},       {"h2", &Reader::TakeHeading},
            {"h3", &Reader::TakeHeading},       {"h4", &Reader::TakeHeading},
            {"h5", &Reader::TakeHeading},       {"h6", &Reader::TakeHeading},
            {"pre", &Reader::TakePreformatted}, {"p", &Reader::TakeBlock},
            {"div", &Reader::TakeBlock},        {"tr", &Reader::TakeBlock},
            {"table", &Reader::TakeBlock},      {"blockquote", &Reader::TakeBlock},
            {"body", &Reader::TakeBlock},       {"center", &Reader::TakeBlock},
            {"td", &Reader::TakeCell},          {"th", &Reader::TakeCell},
        };
        return rows;
    }

    // "b" when it opens, "/b" when it closes.
    void Take(const Tag& tag) {
        const bool opens = !tag.name.starts_with('/');
        const std::string_view name = std::string_view(tag.name).substr(opens ? 0 : 1);
        const auto row = std::ranges::find(Tags(), name, &TagRow::name);
        // Other tags change nothing, but the text within them is still read.
        if (row != Tags().end()) (this->*row->take)(tag, opens);
    }

    void TakeTitle(const Tag&, bool opens) { inTitle_ = opens; }
    void Hide(const Tag&, bool opens) { hidden_ = opens; }
    void BreakLine(const Tag&, bool opens) {
        if (!opens) return;
        Put("\n");
        blank_ = false;
    }
    void DrawLine(const Tag&, bool opens) {
        if (!opens) return;
        EndBlock();
        // Goes in directly, as EndBlock leaves out blocks without text.
        text_.blocks.emplace_back().kind = HtmlBlock::Line;
    }
    void TakeBold(const Tag&, bool opens) { Style("b", !opens); }
    void TakeItalic(const Tag&, bool opens) { Style("i", !opens); }
    void Underline(const Tag&, bool opens) { Style("u", !opens); }
    void TakeLink(const Tag& tag, bool) {
        // A link ends where the next begins, so they never nest. Anchors without an address, and
        // closing tags, open none.
        EndLink();
        if (tag.Has("href")) BeginLink(tag.Text("href"));
    }
    void TakeList(const Tag& tag, bool opens) {
        // Before the list changes, because EndBlock takes the indent from the number of open
        // lists: the words before an inner list keep the outer level.
        EndBlock();
        if (opens)
            lists_.push_back(tag.name == "ol" ? 1 : 0);
        else if (!lists_.empty())
            lists_.pop_back();
    }
    void TakeItem(const Tag&, bool opens) {
        EndBlock();
        if (!opens) return;
        block_.kind = HtmlBlock::Item;
        // The first item of a numbered list reads 1 and leaves 2 for the next. Bullets keep their
        // 0.
        block_.mark = !lists_.empty() && lists_.back() ? std::to_string(lists_.back()++) + "." : "•";
    }
    void TakeHeading(const Tag& tag, bool opens) {
        EndBlock();
        // The digit of the name is the level: "h2" gives 2.
        block_.heading = opens ? tag.name[1] - '0' : 0;
    }
    void TakePreformatted(const Tag&, bool opens) {
        EndBlock();
        preformatted_ = opens;
    }
    void TakeBlock(const Tag&, bool) { EndBlock(); }
    // Keeps the cells of a row apart: "A" and "B" become "A B".
    void TakeCell(const Tag&, bool opens) { blank_ = blank_ || opens; }

    void AddPicture(const Tag& tag, bool opens) {
        if (!opens || hidden_) return;
        const auto size = [&](const char* attribute) {
            const std::string text = tag.Text(attribute);
            constexpr int largest = 4096;
            // "120px" gives 120. Shares of the page and what isn't a number give 0, the picture's
            // own size.
            return text.ends_with('%') ? 0 : std::clamp(std::atoi(text.c_str()), 0, largest);
        };
        if (std::exchange(blank_, false) && length_ > 0) Put(" ");
        // Noted before the letter that stands for the picture, so the position is that of its
        // first byte.
        block_.pictures.push_back({length_, tag.Text("src"), size("width"), size("height")});
        Put("\uFFFC");
    }

    void TakeMeta(const Tag& tag, bool) {
        const std::string content = tag.Text("content");
        const std::size_t address = ToLower(content).find("url=");
        if (!EqualNoCase(tag.Text("http-equiv"), "refresh") || address == content.npos) return;
        // "5; URL=next.htm" gives 5 seconds, as atoi stops at the semicolon, and the address
        // "next.htm". The wait is a day at most.
        text_.refreshSeconds = std::clamp(std::atoi(content.c_str()), 0, 86400);
        text_.refreshAddress = content.substr(address + 4);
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
        // The blank before the link is written first, so that it is neither underlined nor counted
        // as part of it.
        if (std::exchange(blank_, false) && length_ > 0) Put(" ");
        block_.links.push_back({length_, length_, address});
        // The span has to lie around the styles, so they are closed before it and opened again
        // inside.
        CloseStyles();
        block_.markup += "<span foreground=\"#1F6FB5\" underline=\"single\">";
        inLink_ = true;
        OpenStyles();
    }
    void EndLink() {
        if (!std::exchange(inLink_, false)) return;
        // Until now the end was the same as the beginning.
        block_.links.back().end = length_;
        CloseStyles();
        block_.markup += "</span>";
        OpenStyles();
    }

    // Delivers the gathered block, if it has text, and begins the next. Open links end here, while
    // open styles are closed and opened again, so bold words go on in the next block.
    void EndBlock() {
        EndLink();
        CloseStyles();
        block_.indent = static_cast<int>(lists_.size());
        const int heading = block_.heading;
        if (length_ > 0) text_.blocks.push_back(std::move(block_));
        const bool waits = length_ == 0 && block_.kind == HtmlBlock::Item;  // "<li><p>"
        if (!waits) block_ = {};
        // A heading that has no text yet passes its level on: in "<h1><div>" the div ends an empty
        // block, and its words are still a heading.
        block_.heading = length_ == 0 ? heading : 0;
        block_.markup.clear();
        block_.links.clear();
        OpenStyles();
        // Reset this late because the lines above still ask whether the block had text.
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

HtmlText ParseHtml(const std::string& file) {
    // What isn't UTF-8 says itself what it is, or is Western European.
    const char* const encoding = ValidText(file) == file ? "UTF-8" : nullptr;
    // Goes on after errors in the page, reports none, and fetches nothing from the network.
    constexpr int options = HTML_PARSE_RECOVER | HTML_PARSE_NOERROR | HTML_PARSE_NOWARNING | HTML_PARSE_NONET;
    const std::unique_ptr<xmlDoc, decltype(&xmlFreeDoc)> page(
        htmlReadMemory(file.data(), static_cast<int>(file.size()), nullptr, encoding, options), &xmlFreeDoc);
    // A page that can't be read gives an empty text.
    return Reader().Read(page ? page->children : nullptr);
}

// A page's address as the name of a file: "file:///C|/Guides/a%20b.htm" is "C:\Guides\a b.htm".
std::string FileOfAddress(std::string_view address) {
    std::string name;
    for (std::size_t i = 0; i < address.size(); ++i) {
        const auto isDigit = [&](std::size_t at) {
            return at < address.size() && std::isxdigit(static_cast<unsigned char>(address[at]));
        };
        // A percent sign without two hexadecimal digits behind it stays as it is: "50%" remains
        // "50%".
        if (address[i] == '%' && isDigit(i + 1) && isDigit(i + 2)) {
            name += static_cast<char>(std::stoi(std::string(address.substr(i + 1, 2)), nullptr, 16));
            i += 2;
        } else {
            name += address[i];
        }
    }
    if (name.find('/') == std::string::npos) return name;
    // The longer one first: the shorter would leave a slash before the drive.
    for (const char* scheme : {"file:///", "file://"}) name = ReplaceText(name, scheme, "");
    std::ranges::replace(name, '|', ':');
    std::ranges::replace(name, '/', '\\');
    return name;
}

}  // namespace installer
