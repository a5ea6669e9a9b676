// Everything that a VM-46 can be set to, one row each. Rows with a standard name state only what differs from the kit's
// (kit/settings/standard_settings.h).
#include "drivers/brisca/plover/settings.h"

#include <algorithm>

#include "drivers/brisca/preferences.h"
#include "kit/settings/table_files.h"
#include "kit/settings/variant.h"

using namespace brisca;
using namespace choice;
using namespace rules;

namespace {

constexpr int mostPages = INT32_MAX;
constexpr int lineLength = 70;  // characters of a magnetic line

constexpr std::initializer_list<ValueText> countReasons = {
    {0, "New File"},  {1, "Separator"},  {2, "New File or Separator"}, {3, "Every Page"},    {4, "Never"},
    {5, "File Mark"}, {6, "Batch Mark"}, {7, "File or Batch Mark"},    {anyOther, "unknown"}};
constexpr std::initializer_list<ValueText> sorterRules = {{0, "None"},
                                                          {1, "Equal to Value 1 or 2 or ..."},
                                                          {2, "Greater than Value 1"},
                                                          {3, "Less than Value 1"},
                                                          {4, "Between Value 1 and 2, or 3 and 4"},
                                                          {anyOther, "unknown"}};

// A side of its own begins like the other one.
template <SettingName front>
SDKRatC FrontValue(SDKTagBaseC& tag) {
    return tag.Other(front).GetLong();
}

// These change without anybody's preference being another one: they follow from others, or wait for him.
constexpr std::string_view outsidePreferences[] = {
    "PhotoMetric",       "ScanBitsPerPixel", "ColorReductMethod", "SnapCoords",
    "BarcodeParameters", "ManualTimeout",    "NopageTimeout",     "PanelMode",
};

bool IsKept(const Setting& row) {
    const bool isSaved = row.saved.value_or(row.id != 0) && row.viewOf.size() == 0;
    return isSaved && std::ranges::find(outsidePreferences, row.name) == std::end(outsidePreferences);
}

// clang-format off
constexpr const char* order[] = {
    "Configurations", "Config_1", "ScannerID", "Rescan", "DefaultPageSize", "Feeder", "ScanType", "TwainScanMode",
    "ManualTimeout", "NopageTimeout", "MaxPages", "ScanAhead", "ScanAheadMaxPages", "ScanAheadPages",

    "Window", "SubWindow", "SubWindowCount", "WindowCountFront", "WindowCountBack", "PageSize", "XResolution",
    "YResolution", "ScanOrientation", "DataOrientation", "PageOrientation", "FeedOrientation", "TotalOrientation",
    "SnapCoords", "XPositionInch", "YPositionInch", "ImageWidthInch", "ImageLengthInch", "XPosition", "YPosition",
    "ImageWidth", "ImageLength",

    "Mode", "SamplesPerPixel", "BitsPerSample", "PhotoMetric", "ScanBitsPerPixel", "ModeLimit", "Compression",
    "Group3Options", "KFactor", "PlanarConfiguration", "FillOrder", "Dither", "ColorReductMethod",

    "ColorMap", "BrightnessAuto", "BrightnessManual", "Brightness", "ContrastAuto", "ContrastManual", "Contrast",
    "PreviewResolution", "PreviewMode", "PreviewSpeed", "PreviewCallback",

    "MoreSettings", "ExtendedDialog", "YieldProc", "UseOldAffects", "Bufsize", "MaxTime", "Bell", "DisableTimer",
    "JobSepDetected", "DetectJobSep",
};
// clang-format on

}  // namespace

std::span<const Setting> PloverSettings() {
    // clang-format off
    static const Setting own[] = {
        // ---- Scanner and scan
        {.name = "ScannerID", .choice = AnyText("")},
        {.name = "ScanType", .choice = List({3, 4}), .saved = false, .fetch = FetchScanType, .device = ScannedSides,
         .store = StoreScanType, .viewOf = {"ScanningSide"}, .texts = {{3, "Front"}, {4, "Both sides"}}},
        {.name = "ManualTimeout", .enabled = FeedsManually},
        {.name = "ScanAhead", .saved = true},

        // ---- Sides, area, resolution
        {.name = "SubWindowCount", .keys = {"Window"}},
        {.name = "PageSize", .readOnly = FindsSize},
        {.name = "DataOrientation", .afterChange = Changed},
        {.name = "XPositionInch", .readOnly = FindsSize},
        {.name = "YPositionInch", .readOnly = FindsSize},
        {.name = "ImageWidthInch", .readOnly = FindsSize},
        {.name = "ImageLengthInch", .readOnly = FindsSize},

        // ---- Brightness
        {.name = "BrightnessAuto", .fallback = 0, .enabled = CanFindBrightness},

        // ---- How applications drive the driver
        {.id = 5632, .name = "DisableTimer", .choice = Any(0), .saved = false},
        {.name = "DetectJobSep", .choice = List({0, 2}), .enabled = HasPanel, .texts = {{0, "Off"}, {2, "On"}}},

        // ---- Feeding, sides, blank pages
        {.name = "DocumentPlace", .choice = DocumentPlaces, .saved = true,
         .texts = {{0, "Auto"}, {1, "Flatbed"}, {2, "Feeder"}}},
        {.name = "ScanningSide", .choice = ScanningSides, .saved = true,
         .texts = {{0, "Simplex"}, {1, "Duplex"}, {2, "Skip blank page"}}},
        SameAs<"ScanAhead">({.name = "ScanAheadEx"}),
        {.id = 2140, .name = "ManualFeedEx", .choice = ManualFeeds, .saved = false, .fetch = FetchManualFeed,
         .store = StoreManualFeed, .viewOf = {"FeedOption", "NotSeparateButton"},
         .texts = {{0, "Standard"}, {1, "Manual"}, {2, "Panel"}, {3, "Auto"}}},
        SameAs<"ManualFeedEx">({.name = "ManualFeedDlg", .enabled = ComesFromFeeder}),
        {.name = "FeedOption", .choice = FeedOptions, .saved = true,
         .texts = {{0, "Standard"}, {2, "Panel"}, {3, "Auto"}}},
        {.name = "NotSeparateButton", .choice = List({0, 1}), .saved = true},
        {.id = 5440, .name = "TagBlankSkip", .choice = List({0, 1}), .saved = false, .fetch = FetchBlankSkip,
         .store = StoreBlankSkip, .viewOf = {"ScanningSide"}},
        SameAs<"TagBlankSkip">({.id = 1793, .name = "BlankSkipCompatible", .saved = false}),
        {.id = 5441, .name = "BlankSkipSlice", .type = TypeRational, .choice = Range(0, {1, 5}, {1, 1000}, {1, 50})},
        {.name = "BlankSkipSliceEx", .choice = Range(0, 200, 1, 20), .fallback = PartsOf<"BlankSkipSlice", 1000>,
         .enabled = IsOn<"TagBlankSkip">, .fetch = FetchParts<"BlankSkipSlice", 1000>,
         .store = StoreParts<"BlankSkipSlice", 1000>, .viewOf = {"BlankSkipSlice"}},
        SameAs<"BlankSkipSliceEx">({.id = 1794, .name = "BlankSkipSliceCompatible", .choice = Range(0, 200, 1, 20),
         .fallback = PartsOf<"BlankSkipSlice", 1000>, .enabled = IsOn<"TagBlankSkip">, .saved = false}),
        {.id = 1797, .name = "ReverseScanType", .choice = List({0, 1}),
         .readOnly = RestsUnless<All<ScansBack, Not<IsOn<"TagSpreadSize">>>>},
        {.name = "TagReadPage", .choice = List({1, 3, 7}), .fetch = FetchReadPage, .store = StoreReadPage,
         .viewOf = {"ScanningSide"}},
        SameAs<"ScanningSide">({.id = 2122, .name = "ScanSide", .saved = false}),
        {.id = 1792, .name = "TagScanWait", .choice = Range(0, 60), .enabled = Is<"ManualFeedEx", 3>,
         .text = SecondsText},
        SameAs<"TagScanWait">({.name = "TagScanWaitDlg", .enabled = All<IsEnabledAs<"TagScanWait">, ComesFromFeeder>}),
        {.id = 1803, .name = "TagBatchPartition", .choice = List({0, 2}), .enabled = HasPanel, .saved = false,
         .fetch = FetchOther<"DetectJobSep">, .store = StoreOther<"DetectJobSep">, .viewOf = {"DetectJobSep"},
         .texts = {{0, "None"}, {1, "Auto"}, {2, "Panel"}}},
        SameAs<"TagBatchPartition">({.name = "TagBatchPartitionEx", .enabled = HasPanel}),
        {.name = "TwainScanModeEx", .choice = List({0, 1, 2}), .fetch = FetchTwainScanMode, .store = StoreTwainScanMode,
         .viewOf = {"ScanAhead", "TwainScanMode"},
         .texts = {{0, "Standard"}, {1, "Scan Ahead"}, {2, "Scan Single Page"}}},
        {.name = "FrontBack", .isSilent = true},

        // ---- Counts, feed checks, orientation
        {.id = 1829, .name = "TagScannedPageCount", .choice = Range(0, mostPages), .saved = false},
        {.id = 1830, .name = "TagFeedCount", .choice = Range(0, mostPages), .saved = false},
        {.id = 2143, .name = "FeederAlignment", .choice = One(0)},
        {.id = 1843, .name = "DuplexOrientation", .choice = List({1, 2}), .fallback = 1, .enabled = Never},
        {.name = "QuorlScanOrientation", .choice = List({1, 2, 3, 4}), .fetch = FetchPageTurn, .store = StorePageTurn,
         .viewOf = {"ScanOrientation", "DataOrientation"},
         .texts = {{1, "0 degrees"}, {2, "90 degrees"}, {3, "180 degrees"}, {4, "270 degrees"}}},
        {.id = 5318, .name = "DetectDoubleFeedThickness", .choice = List({0, 1})},
        {.id = 5319, .name = "DetectDoubleFeedLength", .choice = List({0, 1})},
        {.id = 1844, .name = "DetectDoubleFeedUltrasonic", .choice = List({0, 1}), .enabled = Never},
        {.id = 1845, .name = "DetectStaple", .choice = List({0, 1}), .enabled = Never},
        {.id = 5337, .name = "VerifyCount", .choice = List({0, 1}), .enabled = Never},
        {.id = 1837, .name = "DocumentDetected", .choice = List({0, 1}), .saved = false, .fetch = FetchDocumentDetected},
        {.id = 1110, .name = "AutoDeskew", .choice = List({0, 1}), .enabled = Never},

        // ---- Deskew, gamma
        {.name = "DeskewEx", .choice = List({0, 2}), .fetch = FetchDeskewKind, .store = StoreDeskewKind,
         .viewOf = {"Deskew"},
         .texts = {{0, "Disable"}, {1, "by Roller"}, {2, "by Image"}, {3, "by Roller and Image"}, {anyOther, "unknown"}}},
        {.id = 1885, .name = "ScanMixture", .choice = List({0, 1}), .enabled = Never,
         .texts = {{0, "Same Width"}, {1, "Different Width"}, {anyOther, "unknown"}}},
        {.name = "GammaColor", .choice = List({1, 129}), .fallback = 1, .enabled = IsCustomGamma, .text = GammaSideText},
        {.id = 1387, .name = "GammaGrayFront", .choice = Range(0, 255).Elements(256),
         .afterStore = UseToneTable<"GammaModeGrayFront">, .reset = ResetTones},
        {.id = 1801, .name = "GammaGrayBack", .choice = Range(0, 255).Elements(256),
         .afterStore = UseToneTable<"GammaModeGrayBack">, .reset = ResetTones},
        {.id = 1371, .name = "GammaGrayLength", .choice = One(256), .fallback = 256},
        {.name = "GammaMode", .choice = List({0, 1}, 1), .fallback = 1, .enabled = IsCustomGamma, .fetch = FetchGammaMode,
         .store = StoreGammaMode, .viewOf = {"GammaModeGrayFront", "GammaModeGrayBack"},
         .texts = {{0, "Table"}, {1, "Factor"}}},
        {.name = "GammaModeGrayFront", .choice = List({0, 1}, 1), .fallback = 1, .enabled = IsCustomGamma, .saved = true},
        {.name = "GammaModeGrayBack", .choice = List({0, 1}, 1), .fallback = 1, .enabled = IsCustomGamma, .saved = true},
        {.name = "GammaFactor", .type = TypeRational, .choice = Range({1, 5}, 5, 0, 1), .fallback = 1,
         .enabled = UsesGammaFactor, .fetch = FetchGammaFactor, .store = StoreGammaFactor,
         .viewOf = {"GammaFactorGrayFront", "GammaFactorGrayBack"}, .text = FactorText},
        {.name = "GammaFactorLong", .choice = Range(2, 50, 1, 10), .fallback = 10, .enabled = UsesGammaFactor,
         .fetch = FetchParts<"GammaFactor", 10>, .store = StoreParts<"GammaFactor", 10>, .viewOf = {"GammaFactor"},
         .text = TenthsText},
        {.name = "GammaFactorGrayFront", .type = TypeRational, .choice = Range({1, 5}, 5, 0, 1), .saved = true},
        {.name = "GammaFactorGrayBack", .type = TypeRational, .choice = Range({1, 5}, 5, 0, 1), .saved = true},
        {.id = 1295, .name = "Gamma", .choice = List({0, 1}),
         .texts = {{0, "Standard"}, {1, "Custom"}, {anyOther, "unknown"}}},
        {.name = "GammaOpenDialogEnabled", .choice = List({0, 1}), .enabled = UsesGammaTable},

        // ---- Page size and margin
        {.name = "PageWidthInch", .type = TypeRational, .choice = Any(), .fetch = FetchPageInches<Horizontal>,
         .reset = KeepValue},
        {.name = "PageLengthInch", .type = TypeRational, .choice = Any(), .fetch = FetchPageInches<Vertical>,
         .reset = KeepValue},
        {.name = "PageWidth", .choice = Any(), .fetch = FetchPageDots<Horizontal>, .reset = KeepValue},
        {.name = "PageLength", .choice = Any(), .fetch = FetchPageDots<Vertical>, .reset = KeepValue},
        {.id = 1403, .name = "TagAutoSize", .choice = List({0, 1})},
        {.id = 1839, .name = "TagAutoSizeMedthod", .choice = List({1, 2}), .fallback = 1, .enabled = Never},
        {.name = "TagAutoSizeMedthodEx", .choice = List({0, 1}),
         .fetch = FetchOther<"TagAutoSize">, .store = StoreOther<"TagAutoSize">, .viewOf = {"TagAutoSize"},
         .texts = {{0, "None"}, {1, "Image Width"}, {2, "Guide Plate"}, {anyOther, "unknown"}}},
        {.id = 1842, .name = "TagAutoSizeOption", .choice = List({0, 1}), .enabled = Never},
        SameAs<"PageSize">({.id = 2121, .name = "PageSizeEx", .type = TypeAscii, .saved = false}),
        {.id = 5316, .name = "Margin", .choice = List({0, 1}), .enabled = Not<IsOn<"Deskew">>},
        {.id = 5317, .name = "Marginmm", .choice = Range(0, 10), .enabled = IsOn<"Margin">, .text = MillimetreText},
        SameAs<"Marginmm">({.name = "MarginLengthEx", .choice = Range(0, 10), .enabled = IsOn<"Margin">}),
        {.name = "ImageWidthPlusMargin", .choice = Any(), .fetch = FetchDotsWithMargin<Horizontal>, .reset = KeepValue},
        {.name = "ImageLengthPlusMargin", .choice = Any(), .fetch = FetchDotsWithMargin<Vertical>, .reset = KeepValue},
        {.name = "CustomPageSize", .type = TypeAscii, .choice = AnyText("")},
        {.name = "CustomPageWidthInch", .type = TypeRational, .choice = CustomPageExtents<Horizontal>, .saved = false,
         .text = InchText, .setText = SetInchText},
        {.name = "CustomPageLengthInch", .type = TypeRational, .choice = CustomPageExtents<Vertical>, .saved = false,
         .text = InchText, .setText = SetInchText},
        {.name = "AddPageSizeEnabled", .choice = List({0, 1}), .enabled = CanAddPageSize},
        {.name = "DeletePageSizeEnabled", .choice = List({0, 1}), .enabled = CanDeletePageSize},

        // ---- Border, folded sheets, direction
        {.name = "BorderModeMethod", .choice = List({0, 1, 2}, 1), .fallback = 1, .enabled = Never,
         .texts = {{0, "Framing"}, {1, "Auto-detection"}, {2, "Auto-detect with Margin"}, {anyOther, "unknown"}}},
        {.name = "BorderMarginMM", .choice = Range(0, 10), .enabled = Is<"BorderMode", 3>, .text = MillimetreText},
        {.id = 1811, .name = "BorderMode", .choice = Range(0, 3), .enabled = Never, .saved = false},
        {.id = 1831, .name = "TagSpreadSize", .choice = List({0, 1})},
        {.name = "TagRotationPage", .choice = List({0, 1}), .enabled = Never},
        {.id = 1840, .name = "RecognizeDirection", .choice = List({0, 1})},
        {.id = 1841, .name = "RecognizedAngle", .choice = List({0, 1, 2, 3, 4}, 1), .saved = false},
        {.id = 2164, .name = "PageSizeLegal", .choice = List({0, 1}), .saved = false, .fetch = FetchLegal,
         .store = StoreLegal, .viewOf = {"PageSize"}},
        {.id = 2165, .name = "PageSizeRotated", .choice = List({0, 1}), .enabled = Never, .saved = false},

        // ---- What the host cleans and enhances
        {.id = 5144, .name = "TagGomiErase", .choice = List({0, 1}), .readOnly = RestsUnless<IsBitonal>},
        {.id = 5145, .name = "TagNotchErase", .choice = List({0, 1}), .readOnly = RestsUnless<IsBitonal>},
        {.id = 1819, .name = "MedianFilter", .choice = List({0, 1})},
        {.id = 4176, .name = "Deskew", .choice = List({0, 1})},
        SameAs<"Deskew">({.id = 2166, .name = "DeskewCompatible", .saved = false}),
        {.id = 1821, .name = "CropDetect", .choice = List({0, 2})},
        {.id = 4194, .name = "CropMethod", .choice = One(0)},
        {.id = 5141, .name = "EdgeEmphasis", .choice = List({0, 1})},
        {.id = 5142, .name = "EdgeEmphasisIntensity", .choice = Range(1, 5, 1, 3), .fallback = 3,
         .enabled = IsOn<"EdgeEmphasis">},
        {.name = "EdgeEmphasisEx", .choice = Range(0, 5), .fetch = FetchEdgeLevel, .store = StoreEdgeLevel,
         .viewOf = {"EdgeEmphasis", "EdgeEmphasisIntensity"}},
        {.id = 5143, .name = "AEAdjustment", .choice = Range(1, 255, 1, 128), .fallback = 128,
         .enabled = IsOn<"BrightnessAuto">},
        {.name = "BrightnessEx", .choice = RoutedBrightness, .enabled = IsRoutedBrightnessEnabled,
         .fetch = FetchRoutedBrightness, .store = StoreRoutedBrightness,
         .viewOf = {"AEAdjustment", "TextEnhanceBrightness", "FilterAscBrightness", "BrightnessManual"}},
        {.id = 4880, .name = "FilterTextEnhanced", .choice = List({0, 1})},
        {.id = 1828, .name = "FilterEnhancedColor", .keys = {"Window"}, .choice = List({0, 1}), .enabled = CanSmooth},
        SameAs<"FilterEnhancedColor">({.name = "FilterEnhancedColorInternal", .choice = List({0, 1}), .enabled = CanSmooth}),
        {.id = 5146, .name = "FilterIncreaseThinLine", .choice = List({0, 1}), .readOnly = RestsUnless<IsBitonal>},
        {.id = 1850, .name = "TextEnhanceBrightness", .choice = Range(1, 255, 1, 128), .fallback = 128,
         .enabled = IsOn<"FilterTextEnhanced">},
        {.id = 5149, .name = "FilterAsc", .choice = List({0, 1})},
        {.id = 1851, .name = "FilterAscBrightness", .choice = Range(1, 255, 1, 128), .fallback = 128,
         .enabled = IsOn<"FilterAsc">},

        // ---- Colours that are dropped or made stronger, by the scanner
        {.id = 1823, .name = "ColorEmphasis", .choice = Range(0, 3), .saved = false,
         .fetch = FetchOther<"ColorEmphasisFront">, .store = StoreBoth<"ColorEmphasisFront", "ColorEmphasisBack">,
         .viewOf = {"ColorEmphasisFront", "ColorEmphasisBack"},
         .texts = {{0, "None"}, {1, "Red"}, {2, "Green"}, {3, "Blue"}, {anyOther, "unknown"}}},
        {.name = "ColorEmphasisFront", .choice = Range(0, 3), .saved = true, .text = TextOf<"ColorEmphasis">},
        {.name = "ColorEmphasisBack", .choice = Range(0, 3), .saved = true, .text = TextOf<"ColorEmphasis">},
        {.id = 1410, .name = "DropOut", .choice = Range(0, 3), .saved = false, .fetch = FetchOther<"DropOutFront">,
         .store = StoreBoth<"DropOutFront", "DropOutBack">, .viewOf = {"DropOutFront", "DropOutBack"},
         .texts = {{0, "None"}, {1, "Red"}, {2, "Green"}, {3, "Blue"}, {anyOther, "unknown"}}},
        {.name = "DropOutFront", .choice = Range(0, 3), .saved = true, .text = TextOf<"DropOut">},
        {.name = "DropOutBack", .choice = Range(0, 3), .saved = true, .text = TextOf<"DropOut">},
        SameAs<"DropOutFront">({.name = "DropOutFront2", .enabled = HasDropOut}),
        SameAs<"DropOutBack">({.name = "DropOutBack2", .enabled = HasDropOut}),
        {.name = "ColorEffectTitle", .choice = One(0), .texts = {{0, "Drop-out color"}}},
        {.id = 2147, .name = "ColorEffect", .choice = ColourEffects, .saved = false,
         .fetch = FetchColourEffect<"DropOut", "ColorEmphasis">, .store = StoreColourEffect<"DropOut", "ColorEmphasis">,
         .viewOf = {"DropOut", "ColorEmphasis"}, .text = ColourEffectText},
        {.name = "ColorEffectFront", .choice = ColourEffects,
         .fetch = FetchColourEffect<"DropOutFront", "ColorEmphasisFront">,
         .store = StoreColourEffect<"DropOutFront", "ColorEmphasisFront">,
         .viewOf = {"DropOutFront", "ColorEmphasisFront"}, .text = ColourEffectText},
        {.name = "ColorEffectBack", .choice = ColourEffects, .fetch = FetchColourEffect<"DropOutBack", "ColorEmphasisBack">,
         .store = StoreColourEffect<"DropOutBack", "ColorEmphasisBack">,
         .viewOf = {"DropOutBack", "ColorEmphasisBack"}, .text = ColourEffectText},
        SameAs<"ColorEffectFront">({.name = "ColorEffectFront2", .enabled = HasDropOut}),
        SameAs<"ColorEffectBack">({.name = "ColorEffectBack2", .enabled = HasDropOut, .readOnly = RestsUnless<ScansBack>}),
        {.id = 1886, .name = "EmbossEnhance", .choice = List({0, 1}), .enabled = Never},
        {.id = 4736, .name = "TransparencyType", .choice = List({0, 1}), .enabled = Never},

        // ---- Units, dialogs, panel
        {.name = "Units", .choice = MeasureUnits},
        {.id = 1816, .name = "OptionUnit", .choice = Any(0), .saved = false},
        {.name = "UserPreferenceSelected", .choice = List({0, 1}), .fetch = FetchPreferenceChosen, .reset = KeepValue},
        {.name = "AddUserPreferenceEnabled", .choice = List({0, 1}), .enabled = CanAddPreference},
        {.name = "UserPreferenceEnabled", .choice = List({0, 1}), .enabled = HasPreference},
        {.name = "ModeEx", .choice = ImageKinds, .fetch = FetchImageKind, .store = StoreImageKind,
         .viewOf = {"SamplesPerPixel", "BitsPerSample", "FilterTextEnhanced", "FilterAsc"},
         .texts = {{0, "Black and White"}, {1, "Text Enhanced"}, {2, "Advanced Text Enhancement"},
                   {3, "256-level Gray"}, {4, "24-bit Color"}, {5, "256-level Smoothing Gray"},
                   {6, "24-bit Smoothing Color"}}},
        {.id = 2120, .name = "LastError", .choice = Any(0), .saved = false},
        {.id = 1804, .name = "PanelType", .choice = One(0)},
        {.id = 1805, .name = "PanelMode", .choice = PanelModes, .texts = {{0, "Off"}, {1, "On"}}},
        {.id = 1806, .name = "PrescanMode", .choice = List({0, 1, 2, 3}, 1), .fallback = 1, .enabled = CanChoosePrescan,
         .texts = {{0, "Off"}, {1, "Auto"}, {2, "Manual"}, {3, "All"}, {anyOther, "unknown"}}},
        {.id = 1807, .name = "TagPreScan", .choice = List({0, 1}), .enabled = CanSkipPrescan},

        // ---- The magnetic line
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

        // ---- The sorter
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

        // ---- The imprinter
        {.id = 4204, .name = "EndorserPrintType", .choice = List({0, 1}), .enabled = HasImprinter,
         .afterStore = ShowImprinterState},
        SameAs<"EndorserPrintType">({.id = 5335, .name = "EndorserAddonEnable", .enabled = HasImprinter, .saved = false}),
        SameAs<"EndorserPrintType">({.name = "EndorserEnable", .enabled = HasImprinter}),
        {.id = 5326, .name = "EndorserAddonType", .choice = List({0, 1, 2}), .enabled = Prints,
         .texts = {{0, "Black on White"}, {1, "White on Black"}, {2, "Black or Image"}, {anyOther, "unknown"}}},
        {.name = "EndorserSmallFont", .choice = List({0, 1}), .enabled = Prints, .saved = true},
        {.id = 4200, .name = "EndorserFont", .type = TypeAscii, .choice = ImprintFonts, .fallback = "Standard",
         .enabled = Prints, .saved = false,
         .fetch = FetchImprintFont, .store = StoreImprintFont, .viewOf = {"EndorserSmallFont"}},
        {.id = 5086, .name = "LastPageEndorser", .type = TypeAscii, .choice = AnyText(""), .saved = false},
        {.id = 1411, .name = "EndorserString", .type = TypeAscii, .choice = AnyText("")},
        SameAs<"EndorserString">({.name = "EndorserStringEx", .type = TypeAscii, .readOnly = RestsUnless<Prints>}),
        {.id = 5333, .name = "EndorserTiming", .choice = One(0), .enabled = Prints,
         .texts = {{0, "Every Page"}, {1, "New File"}, {anyOther, "unknown"}}},
        {.id = 5334, .name = "EndorserCharacterOrder", .choice = List({0, 1}), .enabled = Prints,
         .texts = {{0, "Left to Right"}, {1, "Right to Left"}, {anyOther, "unknown"}}},
        {.id = 5052, .name = "EndorserXOffset", .choice = Range(0, 200), .enabled = Prints, .text = MillimetreText},
        {.id = 1413, .name = "EndorserYOffset", .choice = Range(0, 100), .enabled = Prints, .text = MillimetreText},
        {.id = 4199, .name = "EndorserOrientation", .choice = List({1, 2, 3, 4}), .fallback = 1, .enabled = Prints,
         .texts = {{1, "0 degrees"}, {2, "90 degrees"}, {3, "180 degrees"}, {4, "270 degrees"}, {anyOther, "unknown"}}},
        NextNumber({.name = "EndorserIncStart", .choice = Range(0, 999999999, 1, 1), .fallback = 1, .enabled = Prints}),
        {.id = 4198, .name = "EndorserIncStep", .choice = Range(0, 99, 1, 1), .fallback = 1, .enabled = Prints},
        {.id = 5414, .name = "EndorserIncRestart", .choice = Range(0, 999999999, 1, 1), .fallback = 1, .enabled = Prints},
        {.id = 5327, .name = "EndorserIncReason", .choice = List({3, 4}), .fallback = 3, .enabled = Prints, .texts = countReasons},
        {.id = 5328, .name = "EndorserResetReason", .choice = List({4, 6}), .fallback = 4, .enabled = Prints, .texts = countReasons},
        {.name = "EndorserCounterLength", .choice = Range(1, 9, 1, 9), .saved = false},
        {.id = 1838, .name = "EndorserBackSlashChar", .choice = List({0, 1, 2})},
        {.name = "EndorserCounterIndex", .isSilent = true},
        SameAs<"EndorserIncStart">({.name = "EndorserIncStartDlg", .enabled = Prints}),
        SameAs<"EndorserIncStep">({.name = "EndorserIncStepDlg", .enabled = Prints,
         .readOnly = RestsUnless<Is<"EndorserIncReason", 3>>}),
        SameAs<"EndorserIncReason">({.name = "EndorserIncReasonDlg", .fallback = 3, .enabled = Prints}),
        SameAs<"EndorserIncRestart">({.name = "EndorserIncRestartDlg", .enabled = Prints,
         .readOnly = RestsUnless<Is<"EndorserResetReason", 6>>}),
        SameAs<"EndorserResetReason">({.name = "EndorserResetReasonDlg", .fallback = 4, .enabled = Prints}),
        {.id = 1143, .name = "EndorserSide", .choice = One(0)},
        {.id = 1142, .name = "EndorserType", .choice = One(0)},

        // ---- The driver itself
        {.id = 1817, .name = "ScannerProductInfo", .type = TypeAscii, .choice = AnyText(""), .saved = false,
         .fetch = FetchProductInfo, .reset = KeepValue},
        {.id = 1818, .name = "ScannerButton", .choice = Range(0, 3), .enabled = Never},
        {.id = 2141, .name = "DriverIcon16", .choice = DriverIcon<16>, .saved = false},
        {.id = 2142, .name = "DriverIcon32", .choice = DriverIcon<32>, .saved = false},

        // ---- What is read of the page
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
         .fallback = PageMillimetres<Horizontal>, .enabled = IsOn<"BarSearchArea">, .text = MillimetreText},
        {.id = 5340, .name = "BarSearchYEnd", .choice = AreaEnds<"BarSearchY", Vertical>,
         .fallback = PageMillimetres<Vertical>, .enabled = IsOn<"BarSearchArea">, .text = MillimetreText},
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
         .fallback = PageMillimetres<Horizontal>, .enabled = IsOn<"OcrSearchArea">, .text = MillimetreText},
        {.id = 5071, .name = "OCRLength", .choice = AreaSizes<"OCRStartOffsetY", Vertical>,
         .fallback = PageMillimetres<Vertical>, .enabled = IsOn<"OcrSearchArea">, .text = MillimetreText},
        {.id = 5087, .name = "OCRType", .choice = List({3, 4, 10, 11, 19}, 19), .enabled = ReadsText},
        {.name = "OCRTypeEx", .choice = List({19, 3, 4, 10, 11}), .enabled = ReadsText,
         .fetch = FetchOther<"OCRType">, .store = StoreOther<"OCRType">, .viewOf = {"OCRType"},
         .texts = {{3, "OCR-A"}, {4, "OCR-B"}, {10, "Check Writer~font"}, {11, "Universal Character"},
                   {19, "E13B"}, {20, "CMC7"}, {anyOther, ""}}},
        {.id = 5072, .name = "OCRText", .type = TypeAscii, .choice = Any(), .saved = false},

        // ---- Scan panel, brightness of each side, counters
        {.id = 2152, .name = "StartButtonColor", .choice = StartButtons, .saved = false, .fetch = FetchStartButton,
         .store = StoreStartButton, .reset = KeepValue},
        {.id = 2153, .name = "PanelStatusText", .type = TypeAscii, .choice = AnyText(""), .saved = false,
         .store = StoreNothing, .reset = KeepValue},
        SameAs<"BrightnessManual">({.name = "BrightnessManualFront", .enabled = IsEnabledAs<"BrightnessManual">}),
        SameAs<"BrightnessAuto">({.name = "BrightnessAutoFront", .enabled = IsEnabledAs<"BrightnessAuto">}),
        SameAs<"Brightness">({.name = "BrightnessFront", .enabled = IsEnabledAs<"Brightness">}),
        {.name = "BrightnessBackEnabled", .choice = List({0, 1}), .readOnly = RestsUnless<ScansBack>, .saved = true,
         .afterChange = BeginBackBrightness},
        {.name = "BrightnessManualBack", .choice = ChoiceOf<"BrightnessManual">, .fallback = FrontValue<"BrightnessManual">,
         .enabled = IsOn<"BrightnessBackEnabled">, .readOnly = RestsUnless<ScansBack>, .saved = true},
        {.name = "BrightnessAutoBack", .choice = ChoiceOf<"BrightnessAuto">, .fallback = FrontValue<"BrightnessAuto">,
         .enabled = IsOn<"BrightnessBackEnabled">, .readOnly = RestsUnless<ScansBack>, .saved = true},
        {.name = "BrightnessBack", .choice = ChoiceOf<"Brightness">, .fallback = FrontValue<"Brightness">,
         .enabled = IsOn<"BrightnessBackEnabled">, .fetch = FetchBackBrightness, .store = StoreBackBrightness,
         .viewOf = {"BrightnessManualBack", "BrightnessAutoBack"}, .text = BrightnessText},
        SameAs<"ContrastAuto">({.name = "ContrastAutoUser", .enabled = IsEnabledAs<"ContrastAuto">}),
        SameAs<"ContrastManual">({.name = "ContrastManualUser", .enabled = IsEnabledAs<"ContrastManual">}),
        SameAs<"Contrast">({.name = "ContrastUser", .enabled = IsEnabledAs<"Contrast">}),
        {.id = 1846, .name = "ScannerPanelCounter", .choice = Range(0, 99999), .saved = false, .store = StorePanelCounter,
         .reset = KeepValue},
        {.id = 1847, .name = "ScannerTotalCounter", .choice = Range(0, mostPages), .saved = false,
         .fetch = FetchTotalCounter, .store = StoreTotalCounter, .reset = KeepValue},
        {.id = 2171, .name = "TwainBatchsepDlg", .choice = Any(0), .enabled = HasPanel, .saved = false,
         .fetch = FetchNothing, .store = OpenBatchDialog, .reset = KeepValue},
        {.id = 2173, .name = "TwainBrightness", .type = TypeRational, .choice = Range(0, 255, 1, 128), .fallback = 128,
         .enabled = IsEnabledAs<"Brightness">, .saved = false, .fetch = FetchTwainBrightness,
         .store = StoreTwainBrightness, .viewOf = {"BrightnessManual"}},
        {.id = 5782, .name = "TwainMultistream", .choice = One(0), .saved = false},

        // Behind all others: what they restore takes the chosen name away, and this brings it back.
        {.name = "UserPreference", .type = TypeAscii, .choice = Preferences, .store = ApplyPreference},
    };
    // clang-format on
    static const std::vector<Setting> settings =
        Noticed(InOrder(order, {own, AreaOfEachPart()}), IsKept, Changed);
    return settings;
}
