// The line of magnetic ink, the sorter that goes by it, and text that is read from a chosen place.
#include "drivers/brisca/maker_files.h"
#include "drivers/brisca/plover/settings.h"

using namespace choice;

namespace rules {

// ---- Marks between the numbers of a line

SDKChoiceBaseC Marks(SDKTagBaseC& tag) {
    constexpr TagLong cmc7 = 20;
    SDKChoiceBaseC marks = List({0, ':', ';', '<', '='}, ':');
    if (tag.Other("BarType").GetLong() == cmc7) marks.Add('>');
    return marks;
}

static std::string MarkText(TagLong mark, const char* none) {
    return mark == 0 ? Localised(none) : std::string(1, static_cast<char>(mark));
}
std::string StartMarkText(SDKTagBaseC&, TagLong mark) {
    return MarkText(mark, "(Start)");
}
std::string EndMarkText(SDKTagBaseC&, TagLong mark) {
    return MarkText(mark, "(End)");
}

// ---- The stretch of the line that decides

enum Rule : TagLong { Off, EqualTo, GreaterThan, LessThan, Between };

bool StartsAtPosition(SDKTagBaseC& tag) {
    return IsOn<"FlapperControlEnable">(tag) && !IsOn<"FlapperControlStartSel">(tag);
}
bool StartsAtMark(SDKTagBaseC& tag) {
    return IsOn<"FlapperControlEnable">(tag) && IsOn<"FlapperControlStartSel">(tag);
}
bool EndsAtMark(SDKTagBaseC& tag) {
    return IsOn<"FlapperControlEnable">(tag) && IsOn<"FlapperControlEndSel">(tag);
}

// For "equal" each value has a length of its own.
bool HasStretchLength(SDKTagBaseC& tag) {
    return IsOn<"FlapperControlEnable">(tag) && !IsOn<"FlapperControlEndSel">(tag) &&
           !Is<"FlapperControl", EqualTo>(tag);
}

SDKChoiceBaseC StretchLengths(SDKTagBaseC& tag) {
    constexpr TagLong lineLength = 70;
    return Range(1, lineLength - tag.Other("FlapperControlStartPosition").GetLong());
}

// Users count from 1.
TagLong FetchStretchStart(SDKTagBaseC& tag, int) {
    return tag.Other("FlapperControlStartPosition").GetLong() + 1;
}
void StoreStretchStart(SDKTagBaseC& tag, int, TagLong value) {
    tag.Other("FlapperControlStartPosition").SetLong(0, value - 1);
}

TagLong FetchSorterRule(SDKTagBaseC& tag, int) {
    return IsOn<"FlapperControlEnable">(tag) ? tag.Other("FlapperControl").GetLong() : TagLong{Off};
}
void StoreSorterRule(SDKTagBaseC& tag, int, TagLong value) {
    tag.Other("FlapperControlEnable").SetLong(0, value != Off);
    if (value != Off) tag.Other("FlapperControl").SetLong(0, value);
}

bool HasMoreValues(SDKTagBaseC& tag) {
    return IsOn<"FlapperControlEnable">(tag) && Is<"FlapperControl", EqualTo, Between>(tag);
}

// 1: what follows the rule goes to the first pocket.
TagLong FetchPolarity(SDKTagBaseC& tag, int) {
    return Is<"FlapperOutputPocket", 1>(tag);
}
void StorePolarity(SDKTagBaseC& tag, int, TagLong value) {
    tag.Other("FlapperOutputPocket").SetLong(0, value ? 1 : 2);
}

// ---- Fonts and text

TagLong FetchTypeCount(SDKTagBaseC& tag, int) {
    return tag.Other("BarType").GetCount();
}
void StoreTypeCount(SDKTagBaseC& tag, int, TagLong value) {
    constexpr TagLong fonts = 2;
    if (value >= 1 && value <= fonts) tag.Other("BarType").SetCount(static_cast<int>(value));
}

bool HasOcr(SDKTagBaseC&) {
    static const bool has = brisca::FindMakerFile("OCRmodule.dll").has_value();
    return has;
}

TagLong FetchReadsText(SDKTagBaseC& tag, int) {
    return IsOn<"OCREnabledFront">(tag) || IsOn<"OCREnabledBack">(tag);
}
bool ReadsText(SDKTagBaseC& tag) {
    return FetchReadsText(tag, 0);
}

}  // namespace rules
