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
        return all;
    }();
    return settings;
}
