/*
 * Looks up the standard settings by name and completes a driver's rows from them. WithStandard
 * merges a row with its namesake and settles its type, while the Standard functions let a driver's
 * rule call the standard rule for the same tag and fall back on the tag's own cell or plain
 * behaviour where there is none. Both ways go through one index of the four tables, built at the
 * first lookup and only read from then on. Two fixed lists give the usual order of names and the
 * rows that scanners commonly share.
 */
#include "kit/settings/standard_settings.h"

#include <unordered_map>

#include "kit/settings/rules.h"
#include "kit/settings/variant.h"

// The index holds views of the names and pointers to the rows, so the tables behind the spans must
// last as long as the program. emplace keeps the first row of a name: if two tables had the same
// one, the device table would win over area, image and processing.
const Setting* FindStandardSetting(std::string_view name) {
    static const auto settings = [] {
        std::unordered_map<std::string_view, const Setting*> byName;
        for (auto table : {standard::DeviceSettings(), standard::AreaSettings(), standard::ImageSettings(),
                           standard::ProcessingSettings()})
            for (const Setting& row : table) byName.emplace(row.name, &row);
        return byName;
    }();
    const auto found = settings.find(name);
    return found == settings.end() ? nullptr : found->second;
}

namespace {

// Never null: a name without a standard setting gets an empty row, so the callers below need to
// test just the rule that they want.
const Setting& StandardOf(const SDKTagBaseC& tag) {
    static const Setting plain;
    const Setting* standard = FindStandardSetting(tag.GetName());
    return standard ? *standard : plain;
}

// Nothing of what it did before is left, whoever changes it or its keys.
Setting Silenced(const Setting& row) {
    // Built anew instead of cleared, so that members not named here, such as keys, stores and
    // afterChange, fall back to their defaults, and so will members added to Setting later. The
    // type stays, and the one value offered has to suit it: a text for text settings, else 0.
    return {.name = row.name,
            .isSilent = true,
            .type = row.type,
            .choice = row.type == TypeAscii ? choice::OneText("") : choice::One(0),
            .enabled = Never,
            .visible = Never,
            .saved = false};
}

}  // namespace

// The order matters: the type may come from the standard row, whole numbers are assumed only if
// neither row gives one, and Silenced needs the type to pick its choice. A name that isn't
// standard keeps the driver's row as it is, but for these last two steps.
Setting WithStandard(const Setting& row) {
    const Setting* standard = FindStandardSetting(row.name);
    Setting all = standard ? Completed(row, *standard) : row;
    if (!all.type) all.type = TypeLong;
    return all.isSilent ? Silenced(all) : all;
}

// The choice is called without a test, unlike the optional rules below.
SDKChoiceBaseC StandardChoice(SDKTagBaseC& tag) {
    return StandardOf(tag).choice(tag);
}

// No rule means enabled.
bool StandardEnabled(SDKTagBaseC& tag) {
    const Condition enabled = StandardOf(tag).enabled;
    return !enabled || enabled(tag);
}

// Without a standard fetch the value comes straight from the tag's cell, without any rule in
// between.
TagLong StandardFetch(SDKTagBaseC& tag, int element) {
    const auto fetch = StandardOf(tag).fetch.forLong;
    return fetch ? fetch(tag, element) : tag.GetCellLong(element);
}

// Counterpart of StandardFetch: what has no standard store goes into the cell that the fetch would
// read.
void StandardStore(SDKTagBaseC& tag, int element, TagLong value) {
    const auto store = StandardOf(tag).store.forLong;
    store ? store(tag, element, value) : tag.SetCellLong(element, value);
}

void StandardStore(SDKTagBaseC& tag, int element, SDKRatC value) {
    const auto store = StandardOf(tag).store.forRat;
    store ? store(tag, element, value) : tag.SetCellRat(element, value);
}

// Texts have no elements, hence no index.
void StandardStore(SDKTagBaseC& tag, const std::string& text) {
    const auto store = StandardOf(tag).store.forText;
    store ? store(tag, text) : tag.SetCellAscii(text);
}

// Asks the standard row and not the tag's own. A driver's text function can therefore call it for
// the values that it doesn't name itself; TextOf would lead back into that same function without
// end.
std::string StandardText(SDKTagBaseC& tag, TagLong value) {
    return SettingText(StandardOf(tag), tag, value);
}

// The array is static because the span only points to it. Blank lines group the names for the
// reader and mean nothing to the code.
std::span<const char* const> StandardOrder() {
    // clang-format off
    static constexpr const char* order[] = {
        "Configurations", "Config_1", "ScannerID", "Rescan", "DefaultPageSize",

        "Feeder", "ScanType", "TwainScanMode", "ManualFeed", "ManualTimeout", "NopageTimeout", "MaxPages",
        "ScanAhead", "ScanAheadMaxPages", "ScanAheadPages",

        "Window", "SubWindow", "SubWindowCount", "WindowCountFront", "WindowCountBack", "PageSize", "XResolution",
        "YResolution", "ScanOrientation", "DataOrientation", "PageOrientation", "FeedOrientation", "TotalOrientation",
        "SnapCoords", "Units", "XPositionInch", "YPositionInch", "ImageWidthInch", "ImageLengthInch", "XPosition",
        "YPosition", "ImageWidth", "ImageLength",

        "Mode", "SamplesPerPixel", "BitsPerSample", "PhotoMetric", "ScanBitsPerPixel", "ModeLimit", "Compression",
        "Group3Options", "KFactor", "PlanarConfiguration", "FillOrder", "Dither", "ColorReductMethod", "ColorMap",

        "BrightnessAuto", "BrightnessManual", "Brightness", "ContrastAuto", "ContrastManual", "Contrast",

        "PreviewResolution", "PreviewMode", "PreviewSpeed", "PreviewCallback", "MoreSettings", "ExtendedDialog",
        "YieldProc", "UseOldAffects", "Bufsize", "MaxTime", "Bell",

        "FilterEnabled", "FilterParameters", "FilterConfigureDlg", "AnyFilterEnabled", "AnyFilterConfigureDlg",
        "BarcodeOSKA", "BarType", "Barcode25", "Barcode39", "Barcode128", "BarcodeCodabar", "BarcodeUpcA",
        "BarcodeEan8", "Barcode93", "BarcodeUpcE", "BarcodeEan13", "BarcodeAddon2", "BarcodeAddon5",
        "BarAutoReadFront", "BarAutoReadBack", "BarcodeEnabled", "BarcodeParameters", "BarcodeConfigureDlg",
        "PatchcodeEnabled", "PatchcodeParameters",

        "SoftwareFeatures", "BarDataType", "BarDataXPosition", "BarDataYPosition", "BarDataText", "JobSepDetected",
        "DetectJobSep",
    };
    // clang-format on
    return order;
}

// Mostly bare names, which WithStandard can fill in; ScannerID states a choice of its own, which
// accepts any text. The sequence isn't that of StandardOrder: "Window" stands before "Feeder" here
// and behind it there.
std::span<const Setting> UsualSettings() {
    static const Setting settings[] = {
        {.name = "Configurations"},
        {.name = "Config_1"},
        {.name = "ScannerID", .choice = choice::AnyText("")},
        {.name = "Rescan"},
        {.name = "DefaultPageSize"},

        {.name = "Window"},
        {.name = "WindowCountFront"},
        {.name = "WindowCountBack"},
        {.name = "Feeder"},
        {.name = "ScanType"},
        {.name = "ScanAhead"},
        {.name = "ScanAheadMaxPages"},
        {.name = "ScanAheadPages"},
        {.name = "NopageTimeout"},
        {.name = "YieldProc"},
        {.name = "UseOldAffects"},

        {.name = "Mode"},
        {.name = "SamplesPerPixel"},
        {.name = "BitsPerSample"},
        {.name = "PhotoMetric"},
        {.name = "Compression"},
        {.name = "PlanarConfiguration"},
        {.name = "FillOrder"},
        {.name = "XResolution"},
        {.name = "YResolution"},
        {.name = "PageSize"},
        {.name = "Units"},
        {.name = "SnapCoords"},
        {.name = "XPositionInch"},
        {.name = "YPositionInch"},
        {.name = "ImageWidthInch"},
        {.name = "ImageLengthInch"},
        {.name = "XPosition"},
        {.name = "YPosition"},
        {.name = "ImageWidth"},
        {.name = "ImageLength"},
    };
    return settings;
}
