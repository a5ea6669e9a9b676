#include "drivers/ruvudaz/settings.h"
#include <algorithm>

#include "drivers/ruvudaz/merlin/driver.h"
#include "kit/settings/variant.h"

using namespace choice;
using namespace rules;

namespace {

SDKChoiceBaseC Imprinters(SDKTagBaseC& tag) {
    return IsUnrestricted(tag) || Driver(tag).Features().hasFrontImprinter ? List({0, 1}, 1) : One(1);
}
bool HasFrontImprinter(SDKTagBaseC& tag) {
    return Driver(tag).Features().hasFrontImprinter;
}

// In any direction.
SDKChoiceBaseC Fonts(SDKTagBaseC&) {
    return TextList(std::vector<SDKAsciiChoiceItemC>{{"Normal~font"}, {"Bold", 1}, {"Narrow", 2}});
}

// The narrow letters as a switch of their own, for applications.
bool HasNarrowSwitch(SDKTagBaseC& tag) {
    return Driver(tag).Model().number == wideModel && IsOn<"EndorserStringEnable">(tag) &&
           tag.Other("EndorserFont").GetAscii() != "Bold";
}
TagLong FetchNarrow(SDKTagBaseC& tag, int) {
    return tag.Other("EndorserFont").GetAscii() == "Narrow";
}
void StoreNarrow(SDKTagBaseC& tag, int element, TagLong isNarrow) {
    if (isNarrow != FetchNarrow(tag, element))
        tag.Other("EndorserFont").SetAscii(isNarrow ? "Narrow" : "Normal~font");
}

}  // namespace

std::span<const Setting> MerlinSettings() {
    // clang-format off
    static const Setting changes[] = {
        {.id = privateId, .name = "FilterDeskew", .saved = false},
        {.id = 4176, .name = "Deskew", .choice = FilterDeskews, .enabled = All<HasFilters, IsPageFree>, .saved = false,
         .fetch = FetchOther<"FilterDeskew">, .store = StoreInAll<"FilterDeskew">, .viewOf = {"FilterDeskew"}},
        {.name = "DeskewFillColor", .enabled = Never},
        {.name = "DeskewDirection", .enabled = Never},
        {.name = "Endorser", .choice = Imprinters, .visible = HasFrontImprinter},
        {.name = "DTCSelection", .text = DtcModeText},
        {.name = "EndorserFont", .choice = Fonts},
        {.name = "EndorserFontNarrow", .choice = List({0, 1}), .enabled = HasNarrowSwitch, .saved = true, .fetch = FetchNarrow,
         .store = StoreNarrow, .viewOf = {"EndorserFont"}},
    };
    // clang-format on
    static const std::vector<Setting> settings = [] {
        std::vector<Setting> all = Vary(
            FamilySettings(), changes,
            {"PlatenLength", "JobSepDetected", "DetectJobSep", "JPEG422", "RedBrightness", "GreenBrightness",
             "BlueBrightness", "WhiteFollow", "SCSIOutline", "MixedScan", "MixedScanType", "UsePrePick"});
        // Applications see the order.
        const auto find = [&](std::string_view name) {
            return std::ranges::find(all, name,
                                     [](const Setting& row) { return std::string_view(row.name); });
        };
        const auto method = find("DTCSelection");
        std::rotate(method, method + 1, find("UseAdvancedDTC") + 1);
        const auto deskew = find("Deskew");
        std::rotate(find("FilterDeskew"), deskew, deskew + 1);
        const auto narrow = find("EndorserFontNarrow");
        std::rotate(find("EndorserFontNarrowVisible"), narrow, narrow + 1);
        return all;
    }();
    return settings;
}
