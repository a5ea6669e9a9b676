#include "installer/setup/wizard/page_colors.h"

#include "platform/system/text.h"

namespace installer {

namespace {

struct NamedColor {
    const char* name;
    COLORREF color;
};
constexpr NamedColor colors[] = {
    {"clBlack", RGB(0, 0, 0)},        {"clWhite", RGB(255, 255, 255)}, {"clGray", RGB(128, 128, 128)},
    {"clSilver", RGB(192, 192, 192)}, {"clRed", RGB(255, 0, 0)},       {"clMaroon", RGB(128, 0, 0)},
    {"clGreen", RGB(0, 128, 0)},      {"clLime", RGB(0, 255, 0)},      {"clBlue", RGB(0, 0, 255)},
    {"clNavy", RGB(0, 0, 128)},       {"clYellow", RGB(255, 255, 0)},  {"clOlive", RGB(128, 128, 0)},
    {"clAqua", RGB(0, 255, 255)},     {"clTeal", RGB(0, 128, 128)},    {"clFuchsia", RGB(255, 0, 255)},
    {"clPurple", RGB(128, 0, 128)},
};
struct SystemColor {
    const char* name;
    int index;
};
constexpr SystemColor systemColors[] = {
    {"clBtnFace", COLOR_BTNFACE},
    {"clWindow", COLOR_WINDOW},
    {"clWindowText", COLOR_WINDOWTEXT},
    {"clBtnText", COLOR_BTNTEXT},
    {"clBtnShadow", COLOR_BTNSHADOW},
    {"clGrayText", COLOR_GRAYTEXT},
    {"clHighlight", COLOR_HIGHLIGHT},
    {"clHighlightText", COLOR_HIGHLIGHTTEXT},
    {"clInfoBk", COLOR_INFOBK},
    {"clBtnHighlight", COLOR_BTNHIGHLIGHT},
    {"clActiveCaption", COLOR_ACTIVECAPTION},
};

}  // namespace

COLORREF ParseColor(const PageObject& object, std::string_view property, COLORREF otherwise) {
    const std::string text = object.Text(property);
    for (const auto& [name, color] : colors)
        if (EqualNoCase(name, text)) return color;
    for (const auto& [name, index] : systemColors)
        if (EqualNoCase(name, text)) return GetSysColor(index);
    const int number = object.Number(property, -1);
    return number < 0 ? otherwise : static_cast<COLORREF>(number) & 0xFFFFFF;
}

}  // namespace installer
