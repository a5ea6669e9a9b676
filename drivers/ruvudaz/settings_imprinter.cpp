// Rules of the settings for the imprinter, which prints a text with a counter on each sheet.
#include <algorithm>

#include "drivers/ruvudaz/settings.h"

using namespace choice;

namespace rules {

bool HasImprinter(SDKTagBaseC& tag) {
    return Driver(tag).Features().hasEndorser;
}
bool CanSetImprinter(SDKTagBaseC& tag) {
    return !InDialog(tag) || IsOn<"EndorserStringEnable">(tag);
}

// Switch and text in one setting, for applications. The text can only be stored while the imprinter is on.
void StoreImprint(SDKTagBaseC& tag, const std::string& text) {
    SDKTagBaseC& enable = tag.Other("EndorserStringEnable");
    if (!text.empty()) enable.ForEachElementSetLong(1);
    tag.Other("EndorserString").SetAscii(text);
    if (text.empty()) enable.SetLong(0, 0);
}

SDKChoiceBaseC ImprintOffsets(SDKTagBaseC& tag) {
    constexpr int least = 5, lastPart = 70;
    const auto page = static_cast<int>(25.4 * static_cast<double>(PageLength(tag.GetDriver()).Whole()));
    return Range(least, std::max(page - lastPart, least));
}

// ---- Counter

TagLong FetchLargestCounter(SDKTagBaseC& tag, int) {
    return Is<"EndorserType", 32>(tag) ? 16777215 : 99999;
}

SDKChoiceBaseC CounterStarts(SDKTagBaseC& tag) {
    return Range(0, tag.Other("EndorserMaxValue").GetLong());
}

// ---- Direction: horizontal and down, horizontal and up, vertical and down, vertical and up

TagLong FetchImprintDirection(SDKTagBaseC& tag, int) {
    return 2 * tag.Other("UIEndorserOrientation").GetLong() + tag.Other("UIEndorserDirection").GetLong() + 1;
}
void StoreImprintDirection(SDKTagBaseC& tag, int, TagLong value) {
    tag.Other("UIEndorserOrientation").ForEachElementSetLong((value - 1) >> 1 & 1);
    tag.Other("UIEndorserDirection").ForEachElementSetLong(~value & 1);
}

// ---- Font

bool KnowsFonts(SDKTagBaseC& tag) {
    return Driver(tag).Features().hasFontChoice;
}
bool HasNarrowFont(SDKTagBaseC& tag) {
    return Driver(tag).Model().hasNarrowFont;
}

SDKChoiceBaseC ImprintFonts(SDKTagBaseC& tag) {
    static const auto makeList = [](std::vector<SDKAsciiChoiceItemC> items) {
        return std::make_shared<const std::vector<SDKAsciiChoiceItemC>>(std::move(items));
    };
    static const TextItems wide = makeList({{"Normal~font"}, {"Bold", 1}});
    static const TextItems all = makeList({{"Normal~font"}, {"Bold", 1}, {"Narrow", 2}});
    if (!HasNarrowFont(tag)) return TextList(wide);
    if (IsUnrestricted(tag)) return TextList(all);
    const bool isVertical = InDialog(tag) ? tag.Other("UIEndorserOrientation").GetLong() != 0
                                          : tag.Other("EndorserOrientation").GetLong() % 2 == 0;
    return TextList(isVertical ? wide : all);
}

}  // namespace rules
