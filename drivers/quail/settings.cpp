#include "drivers/quail/driver.h"
#include "kit/settings/rules.h"
#include "kit/settings/standard_settings.h"

using namespace choice;

namespace {

constexpr TagLong modes[] = {blackAndWhite, 0x108, 0x308};  // by "UIMode"

SDKChoiceBaseC ImageModes(SDKTagBaseC& tag) {
    const DriverState& state = tag.GetDriver().State();
    return state.dialogRunning && state.dialogFlags & DialogBitonalOnly ? One(0) : List({0, 1, 2});
}
TagLong FetchImageMode(SDKTagBaseC& tag, int) {
    const auto mode = std::ranges::find(modes, tag.Other("Mode").GetLong());
    return mode == std::end(modes) ? 0 : mode - std::begin(modes);
}
void StoreImageMode(SDKTagBaseC& tag, int, TagLong value) {
    tag.Other("Mode").SetLong(0, modes[value]);
}

SDKChoiceBaseC PagesToReadAhead(SDKTagBaseC& tag) {
    return Range(1, Can(tag).maximumPages);
}

// Applications may choose the area themselves.
bool OffersArea(SDKTagBaseC& tag) {
    return tag.GetDriver().State().dialogFlags & DialogShowsRestricted;
}

}  // namespace

std::span<const Setting> QuailSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.name = "Configurations"}, {.name = "Config_1"}, {.name = "ScannerID", .choice = AnyText("")}, {.name = "Rescan"},
        {.name = "DefaultPageSize"},

        {.name = "Feeder"}, {.name = "ScanType"}, {.name = "TwainScanMode"}, {.name = "ManualFeed"},
        {.name = "ManualTimeout"}, {.name = "NopageTimeout"}, {.name = "MaxPages"}, {.name = "ScanAhead"},
        {.name = "ScanAheadMaxPages", .choice = PagesToReadAhead}, {.name = "ScanAheadPages"},

        {.name = "Window"}, {.name = "SubWindow"}, {.name = "SubWindowCount"},
        {.name = "WindowCountFront", .readOnly = Never}, {.name = "WindowCountBack", .readOnly = Never},
        {.name = "PageSize"}, {.name = "XResolution"}, {.name = "YResolution"},
        {.name = "ScanOrientation"}, {.name = "DataOrientation"}, {.name = "PageOrientation"}, {.name = "FeedOrientation"},
        {.name = "TotalOrientation"}, {.name = "SnapCoords"}, {.name = "Units"},
        {.name = "XPositionInch"}, {.name = "YPositionInch"}, {.name = "ImageWidthInch"}, {.name = "ImageLengthInch"},
        {.name = "XPosition"}, {.name = "YPosition"}, {.name = "ImageWidth"}, {.name = "ImageLength"},

        {.name = "Mode"}, {.name = "SamplesPerPixel"}, {.name = "BitsPerSample"}, {.name = "PhotoMetric"},
        {.name = "ScanBitsPerPixel"}, {.name = "ModeLimit"}, {.name = "Compression", .saved = false}, {.name = "Group3Options"},
        {.name = "KFactor"}, {.name = "PlanarConfiguration"}, {.name = "FillOrder"}, {.name = "Dither"},
        {.name = "ColorReductMethod", .saved = false}, {.name = "ColorMap"},
        {.name = "BrightnessAuto"}, {.name = "BrightnessManual", .enabled = Not<Is<"BrightnessAuto", 1>>},
        {.name = "Brightness"},
        {.name = "ContrastAuto"}, {.name = "ContrastManual", .enabled = Not<Is<"ContrastAuto", 1>>}, {.name = "Contrast"},

        {.name = "PreviewResolution"}, {.name = "PreviewMode"}, {.name = "PreviewSpeed"}, {.name = "PreviewCallback"},
        {.name = "MoreSettings"}, {.name = "ExtendedDialog"}, {.name = "YieldProc"}, {.name = "UseOldAffects"},
        {.name = "Bufsize"}, {.name = "MaxTime"}, {.name = "Bell"},

        {.name = "FilterEnabled"}, {.name = "FilterParameters"}, {.name = "FilterConfigureDlg"},
        {.name = "BarcodeOSKA"}, {.name = "BarType"},
        {.name = "Barcode25"}, {.name = "Barcode39"}, {.name = "Barcode128"}, {.name = "BarcodeCodabar"},
        {.name = "BarcodeUpcA"}, {.name = "BarcodeEan8"}, {.name = "Barcode93"}, {.name = "BarcodeUpcE"},
        {.name = "BarcodeEan13"}, {.name = "BarcodeAddon2"}, {.name = "BarcodeAddon5"},
        {.name = "BarAutoReadFront"}, {.name = "BarAutoReadBack"},
        {.name = "BarcodeEnabled"}, {.name = "BarcodeParameters"}, {.name = "BarcodeConfigureDlg"},
        {.name = "SoftwareFeatures"},

        {.name = "UIMode", .choice = ImageModes, .saved = true, .fetch = FetchImageMode, .store = StoreImageMode,
         .viewOf = {"Mode"}},
        {.id = 1403, .name = "DetectPageSize", .choice = List({0, 1})},
        {.id = 5084, .name = "DetectPageLength", .choice = List({0, 1}, 1), .fallback = 1,
         .enabled = Not<IsOn<"DetectPageSize">>},
        {.name = "EnableArea", .choice = List({0, 1}), .enabled = Not<IsOn<"DetectPageSize">>,
         .visible = OffersArea},
        {.id = 1110, .name = "AutoDeskew", .choice = List({0, 1}, 1)},
        // Dialogs show percentages.
        {.name = "UIBrightness", .choice = Range(0, 100, 1, 50)},
        {.name = "UIContrast", .choice = Range(0, 100, 1, 50), .fallback = 50, .enabled = IsOn<"UIMode">},
        {.name = "BMPLogo", .choice = One(1)},
    };
    // clang-format on
    return settings;
}
