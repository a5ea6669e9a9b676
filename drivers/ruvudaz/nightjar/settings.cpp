// What the TK-28 can be set to, one row each. Rows with a standard name state only what differs from the kit's.
//
// Applications that know other scanners of the maker ask for settings that this one can't follow: those are there, and
// switched off.
#include "drivers/ruvudaz/nightjar/driver.h"
#include "drivers/ruvudaz/scan_type.h"
#include "drivers/ruvudaz/settings_tone.h"
#include "kit/driver/glass.h"
#include "kit/settings/rules.h"
#include "kit/settings/standard_settings.h"
#include "kit/settings/variant.h"

using namespace choice;
using namespace rules;

namespace {

// Keeps the kit's list for the tag and changes only the default. 300 is in the resolution lists of
// all three image types in models.cpp, so the default holds whichever is chosen.
SDKChoiceBaseC DotsPerInch(SDKTagBaseC& tag) {
    return StandardChoice(tag).Default(300);
}

// These are the interface's own numbers: 3 is the back and 4 is duplex, while ScanType has 4 for
// duplex and 2 for the flatbed. OnStart strikes out duplex and back together, so asking for duplex
// answers for both, and a scanner that sees one side keeps just 0, 1 and 2.
SDKChoiceBaseC InterfaceScanTypes(SDKTagBaseC& tag) {
    const bool hasDuplex = tag.Other("ScanType").GetChoice().Offers(scan_type::Duplex);
    return hasDuplex ? List({0, 1, 2, 3, 4}) : List({0, 1, 2});
}

// The & binds before the &&: the lowest bit of the filters, which ImageFilters in models.cpp sets,
// is tested first, and then the image type. In grey or colour the filter rows are switched off
// although the bit is set.
bool HasFilters(SDKTagBaseC& tag) {
    return Can(tag).filters & 1 && IsBitonal(tag);
}

// An application that asks finds the setting, reads 0 and can't switch it on, since 0 is the one
// value on offer. Several rows pass 0 as their id as well, so there the name has to tell them
// apart.
Setting Missing(int id, const char* name) {
    return {.id = id, .name = name, .choice = One(0), .enabled = Never};
}

// clang-format off
constexpr const char* order[] = {
    "Configurations...ScanType", "UIScanType", "PlatenLength", "TwainScanMode...Window", "UIWindow",
    "SubWindow...Dither", "DitherDownloadSupported", "ColorReductMethod...FilterConfigureDlg",
    "SoftwareFeatures...DetectJobSep",
};
// clang-format on

}  // namespace

// Several tone rows hang on Gamma: at 3 CustomGamma can be set, and Shadow and Highlight too
// unless the image is black and white; at 4 GammaDownloadSupported is enabled instead. CustomGamma
// counts tenths, so its range of 1 to 100 means 0.1 to 10.0 and the usual 16 is 1.6. Rows with the
// key Channel are kept per channel, 0 to 2 for red, green and blue. GammaDataLength and the number
// of elements in GammaData are both 256 and have to change together.
std::span<const Setting> NightjarSettings() {
    // clang-format off
    static const Setting own[] = {
        // ---- Scanner and feeder
        {.name = "ScanType", .texts = {{0, "Automatic"}, {2, "Flatbed"}, {3, "ADF (Front Side)"}, {4, "ADF (Duplex)"}},
         .companions = {1138}},
        {.name = "UIScanType", .choice = InterfaceScanTypes, .afterStore = SelectScanType,
         .texts = {{0, "Automatic"}, {1, "Flatbed"}, {2, "ADF (Front Side)"}, {3, "ADF (Back Side)"}, {4, "ADF (Duplex)"}}},

        // ---- Page
        {.name = "UIWindow", .choice = One(0)},
        {.name = "PageSize", .companions = {1140}},
        {.name = "XResolution", .choice = DotsPerInch, .companions = {1139}},
        {.name = "YResolution", .choice = DotsPerInch},
        {.name = "PageOrientation", .companions = {1144}},
        {.name = "ImageWidthInch", .store = StoreExtent<Horizontal>},
        {.name = "ImageLengthInch", .store = StoreExtent<Vertical>},

        // ---- Image type
        {.name = "Mode", .companions = {1137}},
        {.name = "KFactor", .enabled = Never},
        {.name = "DitherDownloadSupported", .choice = One(0), .enabled = Never},
        {.name = "ColorReductMethod", .enabled = Never},

        // ---- Brightness and contrast: parts of the tone curve
        {.name = "BrightnessAuto", .enabled = IsToneAdjustable},
        {.name = "BrightnessManual", .enabled = IsToneAdjustable},
        {.name = "Brightness", .enabled = IsToneAdjustable, .companions = {1164}},
        {.name = "ContrastAuto", .enabled = IsToneAdjustable},
        {.name = "ContrastManual", .enabled = IsToneAdjustable},
        {.name = "Contrast", .enabled = IsToneAdjustable, .companions = {1165}},

        // ---- Preview, dialogs, filters
        {.name = "FilterEnabled", .enabled = HasFilters},
        {.name = "FilterConfigureDlg", .enabled = HasFilters},

        // ---- What this scanner can't do
        Missing(5084, "DetectPageLength"),
        Missing(0, "DetectPageSize"),
        Missing(1110, "Cropping"),
        Missing(0, "EndorserStringEnable"),
        Missing(0, "EnableColorComp"),
        Missing(1440, "DTCSelection"),
        Missing(5134, "OverscanEnable"),
        Missing(0, "Overscan"),
        Missing(1441, "SimpleDTC"),
        Missing(1296, "Emphasis"),
        Missing(1445, "WhiteFollow"),
        Missing(0, "OrderedColorDropout"),
        Missing(1410, "ColorDropout"),
        Missing(1491, "RedBrightness"),
        Missing(1492, "GreenBrightness"),
        Missing(1493, "BlueBrightness"),

        {.id = 1405, .name = "ReverseImageFormat", .choice = List({0, 1}), .enabled = IsBitonal},

        Missing(1446, "Outline"),
        Missing(1792, "SCSIOutline"),
        Missing(1297, "MixedScan"),
        Missing(5473, "MixedScanType"),
        Missing(4194, "Backing"),

        // ---- Tone
        {.id = 1371, .name = "GammaDataLength", .choice = One(256)},
        {.id = 1387, .name = "GammaData", .choice = Range(0, 255).Elements(256), .saved = true},
        {.id = 1295, .name = "Gamma", .choice = List({3, 4}), .texts = {{3, "Custom"}, {4, "Download"}}, .companions = {1128}},
        {.name = "GammaDownloadSupported", .choice = One(1), .enabled = Is<"Gamma", 4>},
        {.name = "EnableCustomColor", .choice = List({0, 1}), .enabled = Is<"Gamma", 3>},

        Missing(5048, "DFDetectEnable"),
        Missing(5318, "DFDetectThicknessEnable"),
        Missing(5319, "DFDetectLengthEnable"),
        Missing(5422, "DFDetectAction"),
        Missing(5368, "DFDetectPaperLength"),

        {.name = "EnableDefault", .choice = List({0, 1}, 1), .readOnly = Never},
        {.id = 5506, .name = "CustomGamma", .keys = {"Channel"}, .choice = Range(1, 100, 1, usualGamma), .enabled = Is<"Gamma", 3>,
         .companions = {1163}},
        {.name = "CustomGammaUI", .type = TypeAscii, .keys = {"Channel"}, .choice = Any(), .enabled = Is<"Gamma", 3>,
         .fetch = FetchGammaText, .store = StoreGammaText, .viewOf = {"CustomGamma"}},
        {.name = "Channel", .choice = List({0, 1, 2}), .enabled = IsOn<"ChannelEnable">, .saved = false,
         .texts = {{0, "Red"}, {1, "Green"}, {2, "Blue"}}},
        {.name = "ChannelEnable", .choice = List({0, 1}), .enabled = All<IsColour, Is<"Gamma", 3>>, .saved = true},
        {.id = 5055, .name = "Shadow", .keys = {"Channel"}, .choice = Range(0, 255, 1, 10),
         .enabled = All<Not<IsBitonal>, Is<"Gamma", 3>>, .companions = {1166}},
        {.id = 5053, .name = "Highlight", .keys = {"Channel"}, .choice = Range(1, 255, 1, 230), .fallback = 255,
         .enabled = All<Not<IsBitonal>, Is<"Gamma", 3>>, .companions = {1167}},
    };
    // clang-format on
    static const std::vector<Setting> settings = InOrder(order, {own});
    // The vector is static because a span owns nothing: a local one would be gone before AddTags
    // in the driver's constructor could read the rows. It is built at the first call, and later
    // drivers share it.
    return settings;
}
