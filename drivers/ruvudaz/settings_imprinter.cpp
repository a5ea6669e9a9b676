// The imprinter prints a text with a counter on each sheet.
#include <algorithm>

#include "drivers/ruvudaz/settings.h"

using namespace choice;
using namespace rules;

namespace {

bool HasImprinter(SDKTagBaseC& tag) {
    return Driver(tag).Features().hasEndorser;
}
bool CanSetImprinter(SDKTagBaseC& tag) {  // outside dialogs always
    return !InDialog(tag) || IsOn<"EndorserStringEnable">(tag);
}

// Switch and text in one setting, for applications. The text can only be stored while the imprinter is on.
void StoreImprint(SDKTagBaseC& tag, const std::string& text) {
    SDKTagBaseC& enable = tag.Other("EndorserStringEnable");
    // The switch moves on opposite sides of the text. "No %" turns it on and is stored afterwards;
    // an empty text is stored first, while the switch can still be on, and turns it off
    // afterwards.
    if (!text.empty()) enable.ForEachElementSetLong(1);
    tag.Other("EndorserString").SetAscii(text);
    if (text.empty()) enable.SetLong(0, 0);
}

SDKChoiceBaseC ImprintOffsets(SDKTagBaseC& tag) {  // millimetres
    constexpr int least = 5, lastPart = 70;
    // The factor turns inches into millimetres and the cast cuts off the fraction. A length of 11
    // gives 279, and so offsets from 5 to 209.
    const auto page = static_cast<int>(25.4 * static_cast<double>(PageLength(tag.GetDriver()).Whole()));
    // On a short page the end would fall below the start: a length of 2 gives 50 - 70 = -20, which
    // max lifts to 5, so one value is left.
    return Range(least, std::max(page - lastPart, least));
}

// ---- Counter

TagLong FetchLargestCounter(SDKTagBaseC& tag, int) {
    // The largest number in 24 bits for type 32, and five decimal digits for the other type.
    return Is<"EndorserType", 32>(tag) ? 16777215 : 99999;
}

// "EndorserMaxValue" is fetched by FetchLargestCounter, so this range follows "EndorserType": up
// to 16777215 with 32, else up to 99999.
SDKChoiceBaseC CounterStarts(SDKTagBaseC& tag) {
    return Range(0, tag.Other("EndorserMaxValue").GetLong());
}

// ---- Direction: horizontal and down, horizontal and up, vertical and down, vertical and up

TagLong FetchImprintDirection(SDKTagBaseC& tag, int) {
    // Numbers the four pairs from 1 in the order above: vertical (1) and down (0) give 2 + 0 + 1 =
    // 3.
    return 2 * tag.Other("UIEndorserOrientation").GetLong() + tag.Other("UIEndorserDirection").GetLong() + 1;
}
void StoreImprintDirection(SDKTagBaseC& tag, int, TagLong value) {
    // Undoes the sum in FetchImprintDirection. The shift binds before the &, so 3 gives 2 >> 1 =
    // 1, vertical.
    tag.Other("UIEndorserOrientation").ForEachElementSetLong((value - 1) >> 1 & 1);
    // Up has the even numbers, so the inverted lowest bit is the direction: 3 gives 0, down, and 4
    // gives 1, up.
    tag.Other("UIEndorserDirection").ForEachElementSetLong(~value & 1);
}

// ---- Font

bool KnowsFonts(SDKTagBaseC& tag) {
    return Driver(tag).Features().hasFontChoice;
}

SDKChoiceBaseC ImprintFonts(SDKTagBaseC& tag) {
    // The lists are const and shared, so one copy of each, built at the first call, serves later
    // calls too.
    static const auto makeList = [](std::vector<SDKAsciiChoiceItemC> items) {
        return std::make_shared<const std::vector<SDKAsciiChoiceItemC>>(std::move(items));
    };
    static const TextItems wide = makeList({{"Normal~font"}, {"Bold", 1}});
    static const TextItems all = makeList({{"Normal~font"}, {"Bold", 1}, {"Narrow", 2}});
    // Without the narrow font the orientation makes no difference, so it isn't asked for.
    // Unrestricted use skips it too and gets all three fonts.
    if (!Model<&ScannerModel::hasNarrowFont>(tag)) return TextList(wide);
    if (IsUnrestricted(tag)) return TextList(all);
    // The orientation is kept in two settings. Dialogs go by "UIEndorserOrientation", 0 or 1;
    // elsewhere "EndorserOrientation" counts, where the even ones of 1, 2, 5 and 6 are vertical.
    const bool isVertical = InDialog(tag) ? tag.Other("UIEndorserOrientation").GetLong() != 0
                                          : tag.Other("EndorserOrientation").GetLong() % 2 == 0;
    return TextList(isVertical ? wide : all);
}

}  // namespace

// "EndorserStringTag" and "EndorserSelection" are views: the first joins switch and text, the
// second joins the two settings of the dialog for orientation and direction. Text, direction and
// font are only enabled while "EndorserStringEnable" is on, which is why StoreImprint minds the
// order. The range of "EndorserIncStart" hangs on "EndorserMaxValue" and through it on
// "EndorserType", so a change of the type moves it as well.
std::span<const Setting> ImprinterSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.id = 1142, .name = "Endorser", .choice = One(1), .fallback = 1, .declared = HasImprinter, .enabled = CanSetImprinter,
         .texts = {{0, "Pre-scan Endorser"}, {1, "Post-scan Endorser"}, {anyOther, "Default"}}},
        {.id = 1411, .name = "EndorserStringTag", .type = TypeAscii, .choice = Any(), .declared = HasImprinter,
         .fetch = FetchIfOn<"EndorserStringEnable", "EndorserString">, .store = StoreImprint, .viewOf = {"EndorserStringEnable", "EndorserString"}},
        {.name = "EndorserStringEnable", .choice = List({0, 1}), .enabled = All<HasImprinter, IsPageFree>, .saved = true,
         .afterStore = OfferCounter<"EndorserString", "%">},
        {.name = "EndorserString", .type = TypeAscii, .choice = AnyText("%"), .enabled = IsOn<"EndorserStringEnable">,
         .saved = true},
        {.id = 1413, .name = "EndorserYOffset", .choice = ImprintOffsets, .declared = HasImprinter, .enabled = CanSetImprinter,
         .saved = true},
        {.name = "EndorserMaxValue", .choice = Any(0), .enabled = IsOn<"EndorserStringEnable">, .fetch = FetchLargestCounter},
        {.id = 4204, .name = "EndorserType", .choice = List({1, 32}, 32), .declared = HasImprinter, .enabled = CanSetImprinter,
         .saved = true},
        NextNumber({.name = "EndorserIncStart", .choice = CounterStarts, .declared = HasImprinter, .enabled = CanSetImprinter}),
        {.id = 4198, .name = "EndorserIncStep", .choice = List({-2, -1, 0, 1, 2}, 1), .fallback = 1, .declared = HasImprinter,
         .enabled = CanSetImprinter, .saved = true,
         .texts = {{-2, "Decrease by 2"}, {-1, "Decrease by 1"}, {0, "Do not change"}, {1, "Increase by 1"}, {2, "Increase by 2"}},
         .companions = {1155, 1156, 1157, 1160}},
        {.id = 4199, .name = "EndorserOrientation", .choice = List({1, 2, 5, 6}), .fallback = 1, .declared = HasImprinter,
         .enabled = CanSetImprinter, .saved = true},
        {.name = "EndorserSelection", .choice = Range(1, 4), .enabled = IsOn<"EndorserStringEnable">,
         .fetch = FetchImprintDirection, .store = StoreImprintDirection,
         .viewOf = {"UIEndorserDirection", "UIEndorserOrientation"}, .companions = {1155, 1156, 1157}},
        {.name = "UIEndorserDirection", .choice = List({0, 1}), .enabled = IsOn<"EndorserStringEnable">,
         .texts = {{0, "Down"}, {anyOther, "Up"}}},
        {.name = "UIEndorserOrientation", .choice = List({0, 1}), .enabled = IsOn<"EndorserStringEnable">,
         .texts = {{0, "Horizontal"}, {anyOther, "Vertical"}}},
        {.id = 4200, .name = "EndorserFont", .type = TypeAscii, .choice = ImprintFonts, .fallback = "Normal~font",
         .declared = HasImprinter, .enabled = All<KnowsFonts, IsOn<"EndorserStringEnable">>, .visible = KnowsFonts, .saved = true},
        {.name = "EndorserFontNarrowVisible", .choice = Any(), .visible = Model<&ScannerModel::hasNarrowFont>},
        {.id = 5086, .name = "EndorserLastPage", .type = TypeAscii, .choice = AnyText(""), .readOnly = Never},
    };
    // clang-format on
    return settings;
}
