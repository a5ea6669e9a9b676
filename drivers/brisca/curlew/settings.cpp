// Everything that a KT-57 can be set to, one row each. Rows with a standard name state only what differs from the kit's
// (kit/settings/standard_settings.h).
#include "drivers/brisca/curlew/settings.h"

#include "kit/settings/table_files.h"
#include "kit/settings/variant.h"

using namespace brisca;
using namespace choice;
using namespace rules;

namespace {

constexpr int mostPages = INT32_MAX;

bool IsKept(const Setting& row) {
    return IsKeptInPreferences(row.name);
}

// clang-format off
constexpr const char* order[] = {
    "Configurations", "Config_1", "ScannerID", "Rescan", "DefaultPageSize", "Feeder", "ScanType", "TwainScanMode",
    "ManualFeed", "ManualTimeout", "NopageTimeout", "MaxPages", "ScanAhead", "ScanAheadMaxPages", "ScanAheadPages",

    "Window", "SubWindow", "SubWindowCount", "WindowCountFront", "WindowCountBack", "PageSize", "XResolution",
    "YResolution", "ScanOrientation", "DataOrientation", "PageOrientation", "FeedOrientation", "TotalOrientation",
    "SnapCoords", "Units", "XPositionInch", "YPositionInch", "ImageWidthInch", "ImageLengthInch", "XPosition",
    "YPosition", "ImageWidth", "ImageLength",

    "Mode", "SamplesPerPixel", "BitsPerSample", "PhotoMetric", "ScanBitsPerPixel", "ModeLimit", "Compression",
    "Group3Options", "KFactor", "PlanarConfiguration", "FillOrder", "Dither", "ColorReductMethod", "ColorMap",
    "BrightnessAuto", "BrightnessManual", "Brightness", "ContrastAuto", "ContrastManual", "Contrast",
    "PreviewResolution", "PreviewMode", "PreviewSpeed", "PreviewCallback",

    "MoreSettings", "ExtendedDialog", "YieldProc", "UseOldAffects", "Bufsize", "SoftwareFeatures", "FilterEnabled",
    "FilterParameters", "FilterConfigureDlg", "MaxTime", "Bell", "DisableTimer",

    "TwainScanModeEx", "ResolutionEx", "ModeEx", "DetectPageSize", "DetectPageSizeEx",

    "ScanSide", "BlankSkip", "BlankSkipSlice", "BlankSkipSliceEx", "KT4XBlankSkip", "KT4XBlankSkipSlice",
    "AutoNewFile", "KT4XAutoNewFile", "AutoStartDelay", "ScanningSpeed", "JobSepDetected",
};
// clang-format on

}  // namespace

std::span<const Setting> CurlewSettings() {
    // clang-format off
    static const Setting own[] = {
        // ---- Scanner and scan
        {.name = "ScannerID", .choice = AnyText("")},
        {.name = "ScanType", .choice = ScanTypes, .fallback = 3, .enabled = ChoosesSides, .device = ScannedSides, .store = StoreScanType,
         .texts = {{3, "Front"}, {4, "Both sides"}}},
        {.name = "TwainScanMode", .choice = SinglePagesOrNot, .afterChange = ChangedSinglePages},
        {.name = "ManualFeed", .choice = ManualFeeds, .afterChange = ChangedFeeding,
         .texts = {{0, "Standard"}, {1, "Manual"}, {2, "Panel"}, {3, "Auto"}}},
        {.name = "ManualTimeout", .enabled = Is<"ManualFeed", 1, 3>},
        {.name = "NopageTimeout", .fetch = FetchEmptyTime},
        {.name = "ScanAhead", .choice = AheadOrNot, .saved = true},
        {.name = "ScanAheadPages", .fetch = FetchPagesAhead},

        // ---- Area and resolution. Both sides have the same
        {.name = "PageSize", .readOnly = IsOn<"DetectPageSizeEx">},
        {.name = "XResolution", .store = StoreXResolution, .text = ResolutionText},
        {.name = "XPositionInch", .readOnly = FindsSize},
        {.name = "YPositionInch", .readOnly = FindsSize},
        {.name = "ImageWidthInch", .readOnly = FindsSize},
        {.name = "ImageLengthInch", .readOnly = FindsSize},
        {.name = "XPosition", .choice = PositionsWithMargin<Horizontal>, .fetch = FetchPositionWithMargin<Horizontal>,
         .store = StorePositionWithMargin<Horizontal>},
        {.name = "YPosition", .choice = PositionsWithMargin<Vertical>, .fetch = FetchPositionWithMargin<Vertical>,
         .store = StorePositionWithMargin<Vertical>},
        {.name = "ImageWidth", .choice = DeliveredDots<Horizontal>, .fetch = FetchDeliveredDots<Horizontal>,
         .store = StoreDeliveredDots<Horizontal>},
        {.name = "ImageLength", .choice = DeliveredDots<Vertical>, .fetch = FetchDeliveredDots<Vertical>,
         .store = StoreDeliveredDots<Vertical>},

        // ---- Image type
        {.name = "Dither", .afterStore = NoteHalftone},
        {.name = "BrightnessAuto", .choice = BrightnessAutomatics, .fallback = 0, .saved = false,
         .fetch = FetchBrightnessAuto, .store = StoreBrightnessAuto, .viewOf = {"Dither"}},
        {.name = "BrightnessManual", .fallback = 128, .enabled = Not<AnyOf<IsOn<"BrightnessAuto">, IsOn<"Gamma">>>},
        {.name = "Brightness", .reported = false, .texts = {{-3, ""}}},
        {.name = "ContrastAuto", .choice = ContrastAutomatics, .fetch = FetchContrastAuto, .store = StoreContrastAuto,
         .afterChange = Changed, .reset = ResetContrastAuto},
        {.name = "ContrastManual", .fallback = 128, .enabled = Not<AnyOf<IsOn<"ContrastAuto">, IsOn<"Gamma">>>},
        {.name = "Contrast", .reported = false, .texts = {{0, ""}}},

        // ---- How applications drive the driver
        {.name = "FilterEnabled", .enabled = IsBitonal},
        {.name = "FilterConfigureDlg", .enabled = IsBitonal},
        {.id = 5632, .name = "DisableTimer", .choice = Any(0), .saved = false},
        {.id = 32767, .name = "WiaHandle", .choice = Any(0), .saved = false},  // an application's own

        // ---- The same in other words, for applications and dialogs
        {.name = "TwainScanModeEx", .choice = Fetchings, .fetch = FetchFetching, .store = StoreFetching,
         .viewOf = {"ScanAhead", "TwainScanMode"},
         .texts = {{0, "Standard"}, {1, "Scan Ahead"}, {2, "Scan Single Page"}}},
        {.name = "ResolutionEx", .choice = Speeds, .fetch = FetchResolution, .store = StoreResolution,
         .viewOf = {"XResolution", "ScanningSpeed"},
         .texts = {{0, "100 dpi"}, {1, "200 dpi"}, {2, "240 dpi"}, {3, "300 dpi"}, {4, "300 dpi (High Speed)"}}},
        {.name = "ModeEx", .choice = ImageKinds, .fetch = FetchImageKind, .store = StoreImageKind,
         .viewOf = {"SamplesPerPixel", "BitsPerSample", "Dither"}, .text = ImageKindText},
        {.id = 1796, .name = "DetectPageSize", .choice = List({0, 1}), .saved = false, .fetch = FetchFindsSize,
         .store = StoreOther<"DetectPageSizeEx">, .viewOf = {"DetectPageSizeEx"}},
        {.id = 1403, .name = "DetectPageSizeEx", .choice = List({0, 1})},
        // Scans leave the chosen size as it is, so that there is nothing to be restored.
        {.id = 1795, .name = "RestorePageSize", .choice = List({0, 1}), .saved = false},

        // ---- Sides, blank ones, new files
        {.name = "ScanSide", .choice = List({0, 1, 2}), .enabled = ChoosesSides, .readOnly = KeepsSides, .fetch = FetchSides, .store = StoreSides,
         .viewOf = {"ScanType", "BlankSkip"}, .texts = {{0, "Simplex"}, {1, "Duplex"}, {2, "Skip blank page"}}},
        {.id = 1793, .name = "BlankSkip", .choice = List({0, 1})},
        {.id = 1794, .name = "BlankSkipSlice", .choice = Range(0, 200, 1, 20), .fallback = LastChosen,
         .enabled = IsOn<"BlankSkip">, .text = TenthsOfPercent},
        SameAs<"BlankSkipSlice">({.name = "BlankSkipSliceEx", .choice = Range(0, 200, 1, 20), .fallback = LastChosenOf<"BlankSkipSlice">,
         .enabled = All<IsOn<"BlankSkip">, Is<"ScanType", 3>>, .text = TenthsOfPercent}),
        SameAs<"BlankSkip">({.id = 5440, .name = "KT4XBlankSkip", .choice = List({0, 1}), .saved = false}),
        {.id = 5441, .name = "KT4XBlankSkipSlice", .type = TypeRational, .choice = Range(0, {1, 5}, {1, 1000}, {1, 50}),
         .fallback = LastBlankShare, .enabled = IsOn<"BlankSkip">, .saved = false, .fetch = FetchBlankShare, .store = StoreBlankShare,
         .viewOf = {"BlankSkipSlice"}},
        {.id = 5336, .name = "AutoNewFile", .choice = NewFiles, .enabled = All<FeedsByHand, HearsOfJobs>,
         .texts = {{0, "None"}, {1, "Auto"}, {2, "Panel"}}},
        SameAs<"AutoNewFile">({.id = 1803, .name = "KT4XAutoNewFile", .enabled = IsEnabledAs<"AutoNewFile">,
         .saved = false}),
        {.id = 1792, .name = "AutoStartDelay", .choice = Range(0, 60), .fallback = LastChosen, .enabled = Is<"ManualFeed", 3>,
         .text = SecondsText},
        {.id = 1408, .name = "ScanningSpeed", .choice = List({0, 1})},
        {.id = 5314, .name = "PatchcodeEnable", .choice = List({0, 1}), .enabled = HearsOfJobs, .afterStore = DetectSeparators,
         .texts = {{0, "Disable"}, {1, "Enable"}}},
        {.name = "DetectJobSep", .choice = List({0, 1, 2}), .reported = false},  // comes back as it was saved: behind the former
        SameAs<"JobSepDetected">({.id = 1874, .name = "TwainJobSepDetected", .choice = List({0, 1}),
         .enabled = All<SpeaksTwain, HearsOfJobs>, .saved = false}),
        {.id = 1829, .name = "ScannedPageCount", .choice = Range(0, mostPages), .saved = false, .store = StoreCount},
        {.id = 1830, .name = "FeedCount", .choice = Range(0, mostPages), .saved = false, .store = StoreCount},

        // ---- What is done with the page
        {.id = 4176, .name = "Deskew", .choice = List({0, 1}), .texts = {{0, "Disable"}, {1, "Enable"}}},
        {.id = 5316, .name = "Margin", .choice = List({0, 1}), .enabled = Not<IsOn<"Deskew">>, .saved = false,
         .fetch = FetchHasMargin, .store = StoreHasMargin, .viewOf = {"MarginLength"}},
        {.id = 5317, .name = "MarginLength", .choice = Margins, .enabled = Not<IsOn<"Deskew">>,
         .text = MarginText},
        {.id = 1410, .name = "DropOut", .choice = Range(0, 3), .enabled = DropsColours, .readOnly = IsColour,
         .texts = {{0, "None"}, {1, "Red"}, {2, "Green"}, {3, "Blue"}}},
        {.id = 1823, .name = "ColorEmphasis", .choice = Range(0, 3), .enabled = DropsColours, .readOnly = IsColour,
         .texts = {{0, "None"}, {1, "Red"}, {2, "Green"}, {3, "Blue"}}},
        {.name = "DropOutEx", .choice = List({0, 1, 2, 3, 0x10000, 0x20000, 0x30000}), .enabled = DropsColours, .readOnly = IsColour,
         .fetch = FetchColourEffect, .store = StoreColourEffect, .viewOf = {"DropOut", "ColorEmphasis"},
         .texts = {{0, "None"}, {1, "Red"}, {2, "Green"}, {3, "Blue"}, {0x10000, "Red Enhance"},
                   {0x20000, "Green Enhance"}, {0x30000, "Blue Enhance"}}},
        {.id = 1821, .name = "CropDetect", .choice = List({0, 1}), .texts = {{0, "Disable"}, {1, "Enable"}}},
        {.id = 4194, .name = "CropMethod", .choice = One(0)},
        {.id = 4736, .name = "TransparencyType", .choice = List({0, 1}), .enabled = IsBitonal,
         .texts = {{0, "Disable"}, {1, "Enable"}}},
        {.id = 1813, .name = "PatchOrientation", .choice = List({1, 2, 3, 4}), .fallback = 1,
         .enabled = IsOn<"PatchcodeEnable">,
         .texts = {{1, "Portrait (0)"}, {2, "Landscape (90)"}, {3, "180 degrees"}, {4, "270 degrees"}}},
        {.id = 1814, .name = "DetectPatchType", .choice = Any(0x3F), .fallback = 0x3F,
         .enabled = IsOn<"PatchcodeEnable">},
        {.name = "KeepsPatchSheets", .choice = List({2, 1}), .enabled = IsOn<"PatchcodeEnable">,
         .fetch = FetchOther<"DetectJobSep">, .store = StoreOther<"DetectJobSep">, .viewOf = {"DetectJobSep"},
         .texts = {{0, "No"}, {1, "As pages"}, {2, "No"}}},
        {.id = 1828, .name = "ColorSmoothing", .choice = Smoothing, .enabled = CanSmooth},
        {.id = 5142, .name = "EdgeEmphasisIntensity", .choice = Range(1, 5, 1, 3), .fallback = 3,
         .texts = {{1, "Softest"}, {2, "Soft"}, {3, "Standard"}, {4, "Sharp"}, {5, "Sharpest"}, {anyOther, "unknown"}}},

        // ---- Tone curves: each side has one for each kind of picture
        {.id = 1295, .name = "Gamma", .choice = List({0, 1}), .texts = {{0, "Standard"}, {1, "Custom"}}},
        {.name = "GammaColor", .choice = ToneCurves, .enabled = IsOn<"Gamma">, .text = ToneCurveText},
        {.id = 1384, .name = "GammaTableRed", .choice = Range(0, 255).Elements(256), .reset = ResetTones},
        {.id = 1385, .name = "GammaTableGreen", .choice = Range(0, 255).Elements(256), .reset = ResetTones},
        {.id = 1386, .name = "GammaTableBlue", .choice = Range(0, 255).Elements(256), .reset = ResetTones},
        {.id = 1387, .name = "GammaTableGrey", .choice = Range(0, 255).Elements(256), .reset = ResetTones},
        {.name = "GammaTableFrontBlack", .choice = Range(0, 255).Elements(256), .saved = true, .reset = ResetTones},
        {.name = "GammaTableFrontDiffused", .choice = Range(0, 255).Elements(256), .saved = true, .reset = ResetTones},
        {.name = "GammaTableBackBlack", .choice = Range(0, 255).Elements(256), .saved = true, .reset = ResetTones},
        {.name = "GammaTableBackDiffused", .choice = Range(0, 255).Elements(256), .saved = true, .reset = ResetTones},
        {.name = "GammaTableBackGrey", .choice = Range(0, 255).Elements(256), .saved = true, .reset = ResetTones},
        {.id = 1368, .name = "GammaLengthRed", .choice = One(256), .fallback = 256},
        {.id = 1369, .name = "GammaLengthGreen", .choice = One(256), .fallback = 256},
        {.id = 1370, .name = "GammaLengthBlue", .choice = One(256), .fallback = 256},
        {.id = 1371, .name = "GammaLengthGrey", .choice = One(256), .fallback = 256},

        {.name = "AddUserPreferenceEnabled", .choice = List({0, 1}), .enabled = CanSavePreference},
        {.name = "UserPreferenceEnabled", .choice = List({0, 1}), .enabled = HasPreference},
        {.name = "UserPreference", .type = TypeAscii, .choice = Preferences, .store = ApplyPreference},
    };
    // clang-format on
    static const std::vector<Setting> settings = Noticed(InOrder(order, {own}), IsKept, Changed);
    return settings;
}
