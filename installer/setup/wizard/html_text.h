// Pages of HTML as setup programs use them for readmes and licences: headings, paragraphs, lists, lines, bold
// and italic words, links, pictures. Everything else shows as its plain text.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace installer {

struct HtmlLink {
    int begin, end;  // bytes of the block's text
    std::string address;
};

struct HtmlPicture {
    int at;  // the byte of the block's text where it stands for a letter
    std::string address;
    int width, height;  // 0: its own
};

struct HtmlBlock {
    enum Kind { Paragraph, Item, Line };
    Kind kind = Paragraph;
    int heading = 0;     // 1 to 6, 0: none
    int indent = 0;      // levels
    std::string mark;    // of an item: "•" or "3."
    std::string markup;  // for pango
    std::vector<HtmlLink> links;
    std::vector<HtmlPicture> pictures;
};

struct HtmlText {
    std::string title;
    std::vector<HtmlBlock> blocks;
    std::map<std::string, std::size_t> parts;  // the blocks that links lead to by name
    int refreshSeconds = 0;
    std::string refreshAddress;  // empty: stays
};

HtmlText ParseHtml(const std::string& file);
std::string FileOfAddress(std::string_view address);

}  // namespace installer
