// The line of magnetic ink, the sorter that goes by it, and text that is read from a chosen place.
#include "drivers/brisca/maker_files.h"
#include "drivers/brisca/plover/settings.h"

using namespace brisca;
using namespace choice;
using namespace rules;

namespace {

constexpr int lineLength = 70;  // characters of a magnetic line

// ---- Marks between the numbers of a line

SDKChoiceBaseC Marks(SDKTagBaseC& tag) {  // characters of a magnetic line that aren't digits
    constexpr TagLong cmc7 = 20;
    SDKChoiceBaseC marks = List({0, ':', ';', '<', '='}, ':');
    if (tag.Other("BarType").GetLong() == cmc7) marks.Add('>');
    return marks;
}

std::string MarkText(TagLong mark, const char* none) {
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
constexpr std::initializer_list<ValueText> sorterRules = {{0, "None"},
                                                          {1, "Equal to Value 1 or 2 or ..."},
                                                          {2, "Greater than Value 1"},
                                                          {3, "Less than Value 1"},
                                                          {4, "Between Value 1 and 2, or 3 and 4"},
                                                          {anyOther, "unknown"}};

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

// ---- Rectangles on the page, in millimetres

template <Axis axis>
SDKRatC PageMillimetres(SDKTagBaseC& tag) {
    const SDKRatC inches = tag.Other(axis == Horizontal ? "PageWidthInch" : "PageLengthInch").GetRat();
    return (inches * millimetresPerInch).Whole();
}
template <Axis axis>
SDKChoiceBaseC AreaStarts(SDKTagBaseC& tag) {
    return Range(0, PageMillimetres<axis>(tag) - 1);
}
template <SettingName start, Axis axis>
SDKChoiceBaseC AreaEnds(SDKTagBaseC& tag) {
    const SDKRatC end = PageMillimetres<axis>(tag);
    return Range(tag.Other(start).GetLong() + 1, end, 1, end);
}
template <SettingName start, Axis axis>
SDKChoiceBaseC AreaSizes(SDKTagBaseC& tag) {
    const SDKRatC rest = PageMillimetres<axis>(tag) - tag.Other(start).GetLong();
    return Range(1, rest, 1, rest);
}

// Who has chosen all of the page means all of a larger one, too.
template <Axis axis>
void StoreAreaEnd(SDKTagBaseC& tag, int element, TagLong value) {
    constexpr TagLong end = INT32_MAX;  // reads as the last one offered
    tag.SetCellLong(element, PageMillimetres<axis>(tag) == value ? end : value);
}

}  // namespace

std::span<const Setting> ChequeSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.id = 1859, .name = "MICRReadErrorEnable", .choice = List({0, 1}), .enabled = IsOn<"BarcodeEnable">},
        {.id = 1860, .name = "MICRReadErrorPocket", .choice = List({1, 2}, 2),
         .enabled = IsOn<"MICRReadErrorEnable">},
        {.id = 1861, .name = "MICRDigitCheckEnable", .choice = List({0, 1}), .enabled = IsOn<"BarcodeEnable">},
        {.id = 1862, .name = "MICRDigitCheckNum", .choice = Range(0, lineLength, 1, 10),
         .enabled = IsOn<"MICRDigitCheckEnable">},
        {.id = 1863, .name = "MICRDigitCheckStartChar", .choice = Marks, .enabled = IsOn<"MICRDigitCheckEnable">,
         .text = StartMarkText},
        {.id = 1864, .name = "MICRDigitCheckEndChar", .choice = Marks, .enabled = IsOn<"MICRDigitCheckEnable">,
         .text = EndMarkText},
        {.id = 1865, .name = "MICRDigitCheckPocket", .choice = List({1, 2}, 2),
         .enabled = IsOn<"MICRDigitCheckEnable">},

        {.id = 1866, .name = "FlapperControlEnable", .choice = List({0, 1}), .enabled = IsOn<"BarcodeEnable">},
        {.id = 1867, .name = "FlapperControl", .choice = List({1, 2, 3, 4}), .enabled = IsOn<"FlapperControlEnable">,
         .texts = sorterRules},
        {.name = "FlapperControlEx", .choice = Range(0, 4), .enabled = IsOn<"BarcodeEnable">, .fetch = FetchSorterRule,
         .store = StoreSorterRule, .viewOf = {"FlapperControlEnable", "FlapperControl"}, .texts = sorterRules},
        {.id = 1874, .name = "FlapperControlString1", .type = TypeAscii, .choice = AnyText(""),
         .readOnly = RestsUnless<IsOn<"FlapperControlEnable">>},
        {.id = 1875, .name = "FlapperControlString2", .type = TypeAscii, .choice = AnyText(""),
         .readOnly = RestsUnless<HasMoreValues>},
        {.id = 1876, .name = "FlapperControlString3", .type = TypeAscii, .choice = AnyText(""),
         .readOnly = RestsUnless<HasMoreValues>},
        {.id = 1877, .name = "FlapperControlString4", .type = TypeAscii, .choice = AnyText(""),
         .readOnly = RestsUnless<HasMoreValues>},
        {.id = 1870, .name = "FlapperControlStartSel", .choice = List({0, 1}), .enabled = IsOn<"FlapperControlEnable">,
         .texts = {{0, "Position"}, {1, "Character"}}},
        {.id = 1868, .name = "FlapperControlStartPosition", .choice = Range(0, lineLength - 1),
         .enabled = StartsAtPosition},
        {.id = 1869, .name = "FlapperControlStartPosChar", .choice = Marks, .enabled = StartsAtMark,
         .text = StartMarkText},
        {.id = 1871, .name = "FlapperControlLength", .choice = StretchLengths, .readOnly = RestsUnless<HasStretchLength>},
        {.id = 1873, .name = "FlapperControlEndSel", .choice = List({0, 1}), .enabled = IsOn<"FlapperControlEnable">,
         .texts = {{0, "Length"}, {1, "Character"}}},
        {.id = 1872, .name = "FlapperControlEndPosChar", .choice = Marks, .enabled = EndsAtMark, .text = EndMarkText},
        {.name = "FlapperControlStartPosDlg", .choice = Range(1, lineLength), .fallback = 1, .enabled = StartsAtPosition,
         .fetch = FetchStretchStart, .store = StoreStretchStart, .viewOf = {"FlapperControlStartPosition"}},
        {.name = "FlapperControlPolarity", .choice = List({0, 1}, 1), .enabled = IsOn<"FlapperControlEnable">,
         .fetch = FetchPolarity, .store = StorePolarity, .viewOf = {"FlapperOutputPocket"}},
        {.id = 1884, .name = "FlapperOutputPocket", .choice = List({1, 2}), .enabled = IsOn<"FlapperControlEnable">},

        {.id = 1691, .name = "BarcodeEnable", .choice = List({0, 1})},
        {.name = "BarcodeParameters"},
        {.name = "BarType", .choice = List({0, 19, 20}, 19), .fallback = 19,
         .readOnly = RestsUnless<IsOn<"BarcodeEnable">>, .texts = {{0, "Any"}, {19, "E13B"}, {20, "CMC7"}}},
        {.id = 1693, .name = "BarTypeCount", .choice = Any(), .saved = false, .fetch = FetchTypeCount,
         .store = StoreTypeCount, .reset = KeepValue},
        {.name = "BarAutoReadFront", .choice = List({0, 1}, 1), .fallback = 1, .enabled = Is<"BarcodeEnable", 1>},
        {.name = "BarAutoReadBack", .choice = List({0, 1}, 1), .enabled = IsEnabledAs<"BarType">},
        {.id = 1695, .name = "BarSearchCount", .choice = One(1)},
        {.id = 5338, .name = "BarSearchArea", .choice = List({0, 1})},
        {.id = 1752, .name = "BarSearchX", .choice = AreaStarts<Horizontal>, .enabled = IsOn<"BarSearchArea">, .text = MillimetreText},
        {.id = 1753, .name = "BarSearchY", .choice = AreaStarts<Vertical>, .enabled = IsOn<"BarSearchArea">, .text = MillimetreText},
        {.id = 5339, .name = "BarSearchXEnd", .choice = AreaEnds<"BarSearchX", Horizontal>,
         .fallback = PageMillimetres<Horizontal>, .enabled = IsOn<"BarSearchArea">, .store = StoreAreaEnd<Horizontal>,
         .text = MillimetreText},
        {.id = 5340, .name = "BarSearchYEnd", .choice = AreaEnds<"BarSearchY", Vertical>,
         .fallback = PageMillimetres<Vertical>, .enabled = IsOn<"BarSearchArea">, .store = StoreAreaEnd<Vertical>,
         .text = MillimetreText},
        {.name = "BarSpaceEnable", .choice = List({0, 1}), .readOnly = RestsUnless<IsOn<"BarcodeEnable">>, .saved = true},
        {.name = "BarDataType"},
        {.name = "BarDataXPosition"},
        {.name = "BarDataYPosition"},
        {.id = 1733, .name = "BarDataWidth", .choice = Any(), .saved = false},
        {.id = 1734, .name = "BarDataLength", .choice = Any(), .saved = false},
        {.name = "BarDataText"},
        {.id = 2170, .name = "MicrDataText", .type = TypeAscii, .choice = Any(), .saved = false},
        {.id = 5066, .name = "OCREnabledFront", .choice = List({0, 1}), .enabled = HasOcr},
        {.id = 5067, .name = "OCREnabledBack", .choice = List({0, 1}), .enabled = HasOcr,
         .readOnly = RestsUnless<ScansBack>},
        {.name = "OCREnabled", .choice = List({0, 1}), .enabled = HasOcr, .fetch = FetchReadsText,
         .store = StoreBoth<"OCREnabledFront", "OCREnabledBack">, .viewOf = {"OCREnabledFront", "OCREnabledBack"}},
        {.name = "OCRSpaceEnable", .choice = List({0, 1}), .enabled = ReadsText, .saved = true},
        {.name = "OcrSearchArea", .choice = List({0, 1}, 1), .enabled = ReadsText, .saved = true},
        {.id = 5068, .name = "OCRStartOffsetX", .choice = AreaStarts<Horizontal>, .enabled = IsOn<"OcrSearchArea">, .text = MillimetreText},
        {.id = 5069, .name = "OCRStartOffsetY", .choice = AreaStarts<Vertical>, .enabled = IsOn<"OcrSearchArea">, .text = MillimetreText},
        {.id = 5070, .name = "OCRWidth", .choice = AreaSizes<"OCRStartOffsetX", Horizontal>,
         .fallback = PageMillimetres<Horizontal>, .enabled = IsOn<"OcrSearchArea">, .store = StoreAreaEnd<Horizontal>,
         .text = MillimetreText},
        {.id = 5071, .name = "OCRLength", .choice = AreaSizes<"OCRStartOffsetY", Vertical>,
         .fallback = PageMillimetres<Vertical>, .enabled = IsOn<"OcrSearchArea">, .store = StoreAreaEnd<Vertical>,
         .text = MillimetreText},
        {.id = 5087, .name = "OCRType", .choice = List({3, 4, 10, 11, 19}, 19), .enabled = ReadsText},
        {.name = "OCRTypeEx", .choice = List({19, 3, 4, 10, 11}), .enabled = ReadsText,
         .fetch = FetchOther<"OCRType">, .store = StoreOther<"OCRType">, .viewOf = {"OCRType"},
         .texts = {{3, "OCR-A"}, {4, "OCR-B"}, {10, "Check Writer~font"}, {11, "Universal Character"},
                   {19, "E13B"}, {20, "CMC7"}, {anyOther, ""}}},
        {.id = 5072, .name = "OCRText", .type = TypeAscii, .choice = Any(), .saved = false},
    };
    // clang-format on
    return settings;
}
