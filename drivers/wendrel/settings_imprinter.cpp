// What is printed on the sheets. Applications know one text; empty, it switches the imprinter off.
#include "drivers/wendrel/settings.h"

using namespace choice;
using namespace wendrel::rules;

namespace {

// Before the scan (0) or behind it (1), where the scanner has both.
SDKRatC OnlyImprinter(SDKTagBaseC& tag) {
    // Serves as the fallback of ImprinterType, which is enabled only where the scanner has both
    // imprinters. With just the one behind the scan the result is 1; a scanner with neither gets 1
    // too.
    return Has<&Features::hasImprinterBefore>(tag) ? 0 : 1;
}
// Offers a single value that follows ImprinterType: 0 while that is 0, 1 once it is 1. It is
// worked out from the tag at each call, so it cannot drift from the type.
SDKChoiceBaseC ImprinterSide(SDKTagBaseC& tag) {
    return One(IsOn<"ImprinterType">(tag));
}

// Shared by the reading, the writing and the list of allowed texts, so that the three agree on the
// spelling.
constexpr char bold[] = "Bold";
// Shows the font's name as a checkbox: "Bold" gives 1, any other text 0.
TagLong FetchBold(SDKTagBaseC& tag, int) {
    return tag.Other("ImprinterBoldFont").GetAscii() == bold;
}
// Any value but 0 stores "Bold". The other text has to be spelled as in the list of
// ImprinterBoldFont, where it is also the default.
void StoreBold(SDKTagBaseC& tag, int, TagLong isBold) {
    tag.Other("ImprinterBoldFont").SetAscii(isBold ? bold : "Normal");
}

}  // namespace

// OSKAImprinterString is a view over the switch and the text, which are saved apart from each
// other. Most of the other settings wait for ImprinterEnabled, and that in turn needs an imprinter
// before or behind the scan. ImprinterOrient stores a number from 1 to 4 and not the angle: its
// default 2 has the text "90".
std::span<const Setting> ImprinterSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.id = 1411, .name = "OSKAImprinterString", .type = TypeAscii, .choice = Any(),
         .fetch = FetchIfOn<"ImprinterEnabled", "ImprinterString">, .store = StoreIfAny<"ImprinterEnabled", "ImprinterString">,
         .viewOf = {"ImprinterEnabled", "ImprinterString"}},
        {.name = "ImprinterString", .type = TypeAscii, .choice = AnyText(""), .enabled = IsOn<"ImprinterEnabled">,
         .readOnly = Never, .saved = true},
        {.name = "ImprinterEnabled", .choice = List({0, 1}), .enabled = HasImprinter, .readOnly = Never, .saved = true,
         .afterStore = OfferCounter<"ImprinterString", "#">},
        {.id = 1142, .name = "ImprinterType", .choice = List({0, 1}), .fallback = OnlyImprinter,
         .enabled = All<IsOn<"ImprinterEnabled">, Has<&Features::hasImprinterBefore>, Has<&Features::hasImprinterBehind>>,
         .readOnly = Never, .texts = {{0, "Before Scanning"}, {1, "After Scanning"}}},
        {.id = 1143, .name = "ImprinterSide", .choice = ImprinterSide},
        {.id = 4198, .name = "ImprinterStep", .choice = List({1, 2, 3, 4, 5, 6, 7, 8, 9}), .enabled = IsOn<"ImprinterEnabled">,
         .readOnly = Never},
        {.id = 1413, .name = "ImprinterOffset", .choice = Range(0, 99), .enabled = IsOn<"ImprinterEnabled">, .readOnly = Never},
        {.id = 4199, .name = "ImprinterOrient", .choice = List({1, 2, 3, 4}, 2), .enabled = IsOn<"ImprinterEnabled">,
         .readOnly = Never, .texts = {{1, "0"}, {2, "90"}, {3, "180"}, {4, "270"}}},
        {.name = "ImprinterOrientNumber", .choice = Any(), .saved = false, .fetch = FetchOther<"ImprinterOrient">},
        NextNumber({.name = "ImprinterStart", .choice = Range(1, 9999999), .enabled = IsOn<"ImprinterEnabled">, .readOnly = Never}),
        {.name = "ImprinterBoldFontCheckbox", .choice = List({0, 1}),
         .enabled = All<IsOn<"ImprinterEnabled">, Has<&Features::hasFontChoice>>, .readOnly = Never, .saved = true,
         .fetch = FetchBold, .store = StoreBold, .viewOf = {"ImprinterBoldFont"}},
        {.id = 4200, .name = "ImprinterBoldFont", .type = TypeAscii, .choice = TextList({{bold}, {"Normal"}}).Default("Normal"),
         .fallback = "Normal", .enabled = Has<&Features::hasFontChoice>, .readOnly = Never},
        {.name = "ImprinterAutoIncrement", .choice = List({0, 1}, 1), .enabled = IsOn<"ImprinterEnabled">, .readOnly = Never,
         .saved = true},
    };
    // clang-format on
    return settings;
}
