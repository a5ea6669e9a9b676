/*
 * Lists the settings of the quail driver and gives the rules behind them. Each row names a setting
 * and may add its choices, a fallback, or conditions that enable, show or lock it. "UIMode" holds
 * no value of its own: it is a view of "Mode", translated in both directions through one small
 * array. The rows are merged into the sequence given by the order list, and the finished table is
 * built once and shared by later calls.
 */
#include "drivers/quail/driver.h"
#include "kit/settings/rules.h"
#include "kit/settings/variant.h"

using namespace choice;

namespace {

constexpr TagLong modes[] = {blackAndWhite, 0x108, 0x308};  // by "UIMode"

// The numbers added here are positions in modes, so both must keep the same order: one sample of 1
// bit is 0, one of 8 bits is 1, three of 8 bits are 2.
SDKChoiceBaseC ImageModes(SDKTagBaseC& tag) {
    SDKChoiceBaseC left;
    if (OffersImageType(tag, 1, 1)) left.Add(0);
    if (OffersImageType(tag, 1, 8)) left.Add(1);
    if (OffersImageType(tag, 3, 8)) left.Add(2);
    return left;
}
// A "Mode" of 0x308 is found at position 2. One that isn't in the array reads as 0, black and
// white.
TagLong FetchImageMode(SDKTagBaseC& tag, int) {
    const auto mode = std::ranges::find(modes, tag.Other("Mode").GetLong());
    return mode == std::end(modes) ? 0 : mode - std::begin(modes);
}
// A value outside 0 to 2 is dropped before it can index the array, and "Mode" stays as it was.
void StoreImageMode(SDKTagBaseC& tag, int, TagLong value) {
    if (0 <= value && value < std::ssize(modes)) tag.Other("Mode").SetLong(0, modes[value]);
}

SDKChoiceBaseC PagesToReadAhead(SDKTagBaseC& tag) {
    return Range(1, Can(tag).maximumPages);
}

// A click on the switch would show none, for this kind of picture.
bool HasNoFilters(SDKTagBaseC& tag) {
    // Both must hold: a switch that is on can still be turned off, even while its dialog is
    // disabled.
    return !tag.GetLong() && !tag.Other("FilterConfigureDlg").IsEnabled();
}

// Applications may choose the area themselves.
bool OffersArea(SDKTagBaseC& tag) {
    return tag.GetDriver().State().dialogFlags & DialogShowsRestricted;
}

// clang-format off
constexpr const char* order[] = {
    "Configurations...Mode", "UIMode", "SamplesPerPixel...FilterConfigureDlg", "BarcodeOSKA...BarcodeConfigureDlg",
    "SoftwareFeatures",
};
// clang-format on

}  // namespace

// The span points into a static vector, so it stays valid after the return.
std::span<const Setting> QuailSettings() {
    // clang-format off
    static const Setting own[] = {
        {.name = "ScannerID", .choice = AnyText("")},

        {.name = "ScanAheadMaxPages", .choice = PagesToReadAhead},

        {.name = "Compression", .saved = false},
        {.name = "ColorReductMethod", .saved = false},
        {.name = "BrightnessManual", .enabled = Not<Is<"BrightnessAuto", 1>>},
        {.name = "ContrastManual", .enabled = Not<Is<"ContrastAuto", 1>>},

        {.name = "UIMode", .choice = ImageModes, .saved = true, .fetch = FetchImageMode, .store = StoreImageMode,
         .viewOf = {"Mode"}},
        {.id = 1403, .name = "DetectPageSize", .choice = List({0, 1})},
        {.id = 5084, .name = "DetectPageLength", .choice = List({0, 1}, 1), .fallback = 1,
         .enabled = Not<IsOn<"DetectPageSize">>},
        {.name = "EnableArea", .choice = List({0, 1}), .enabled = Not<IsOn<"DetectPageSize">>,
         .visible = OffersArea},
        {.id = 1110, .name = "AutoDeskew", .choice = List({0, 1}, 1)},
        // Dialogs show percentages.
        {.name = "UIBrightness", .choice = Range(0, 100, 1, 50), .saved = false},
        {.name = "UIContrast", .choice = Range(0, 100, 1, 50), .fallback = 50, .enabled = IsOn<"UIMode">, .saved = false},
        {.name = "FilterEnabled", .readOnly = HasNoFilters},
        {.name = "BMPLogo", .choice = One(1)},
    };
    // clang-format on
    static const std::vector<Setting> settings = InOrder(order, {own});
    return settings;
}
