// What the scanners can be set to, in the order in which applications see it. What a row leaves out is as in the family
// (drivers/wendrel/settings*.cpp) or in the kit.
#include "drivers/wendrel/settings.h"

#include <algorithm>
#include <cstdlib>

#include "drivers/wendrel/bittern/bittern.h"
#include "kit/module/text.h"

using namespace choice;
using namespace wendrel::rules;

namespace {

constexpr auto blackRollers = Has<&Features::hasBlackRollers>;

bool HasOneTypeOfImage(SDKTagBaseC& tag) {  // that colours can drop out of
    return !IsColour(tag);
}

// ---- Sides and the areas on them in one list: 1 and -1 the sides, 2 to 4 and -2 to -4 their areas

SDKChoiceBaseC SidesAndAreas(SDKTagBaseC& tag) {
    SDKChoiceBaseC list = List({0, 1, -1});
    for (const int side : {1, -1}) {
        const KeyValue selected(tag.Other("Window"), side);
        const TagLong areas = tag.Other("SubWindowCount").GetLong();
        for (int area = 1; area <= areas; ++area) list.Add(side * (area + 1));
    }
    return list;
}
void SelectSideAndArea(SDKTagBaseC& tag) {
    const TagLong value = tag.GetCellLong();
    tag.Other("Window").SetLong(0, value < 0 ? -1 : value > 0);
    tag.Other("SubWindow").SetLong(0, value == 0 ? 0 : std::abs(value) - 1);
}

template <int window>
TagLong FetchAreaCount(SDKTagBaseC& tag, int) {
    const KeyValue side(tag.Other("Window"), window);
    return tag.Other("SubWindowCount").GetLong();
}
template <int window>
void StoreAreaCount(SDKTagBaseC& tag, int, TagLong count) {
    const KeyValue side(tag.Other("Window"), window);
    tag.Other("SubWindowCount").SetLong(0, count);
}

// ---- A threshold that follows the paper. "AdaptiveThreshold" counts 1 to 5, and from 6 on for scans with 16 levels

bool IsAutomaticallyBitonal(SDKTagBaseC& tag) {
    return IsBitonal(tag) && IsOn<"WhichThreshold">(tag) && IsOn<"BrightnessAuto">(tag);
}
bool KnowsGreyThreshold(SDKTagBaseC& tag) {
    return IsAutomaticallyBitonal(tag) && !Has<&Features::lacksGreyThreshold>(tag);
}
constexpr int coarse = 5;
TagLong FetchThreshold(SDKTagBaseC& tag, int) {
    return (tag.Other("AdaptiveThreshold").GetLong() + coarse - 1) % coarse + 1;
}
void StoreThreshold(SDKTagBaseC& tag, int, TagLong value) {
    tag.Other("AdaptiveThreshold").SetLong(0, value + (IsOn<"DynamicThreshGray4Bit">(tag) ? coarse : 0));
}
TagLong FetchCoarse(SDKTagBaseC& tag, int) {
    return tag.Other("AdaptiveThreshold").GetLong() > coarse;
}
void StoreCoarse(SDKTagBaseC& tag, int, TagLong isCoarse) {
    tag.Other("AdaptiveThreshold")
        .SetLong(0, tag.Other("DynamicThreshold").GetLong() + (isCoarse ? coarse : 0));
}

bool CanSeparate(SDKTagBaseC& tag) {
    return IsBitonal(tag) && !IsOn<"NoiseReduction">(tag) && !IsOn<"BrightnessAuto">(tag);
}
bool IsBitonalByHand(SDKTagBaseC& tag) {
    return IsBitonal(tag) && !IsOn<"BrightnessAuto">(tag);
}

// ---- Deskewing: 1 as it is, 3 with smooth edges

TagLong FetchSmooth(SDKTagBaseC& tag, int) {
    return tag.Other("Deskew").GetLong() == 3;
}
void StoreSmooth(SDKTagBaseC& tag, int, TagLong isSmooth) {
    SDKTagBaseC& deskew = tag.Other("Deskew");
    if (deskew.GetLong() != 0) deskew.SetLong(0, isSmooth ? 3 : 1);
}

bool UsesCurves(SDKTagBaseC& tag) {
    return !IsBitonal(tag) || tag.Other("Dither").GetAscii() == "None";
}

// ---- The imprinter's second counter

TagLong FetchSecondStart(SDKTagBaseC& tag, int) {
    const KeyValue second(tag.Other("ImprinterWhichCounter"), 1);
    return tag.Other("ImprinterStart").GetLong();
}
void StoreSecondStart(SDKTagBaseC& tag, int, TagLong value) {
    const KeyValue second(tag.Other("ImprinterWhichCounter"), 1);
    tag.Other("ImprinterStart").SetLong(0, value);
}

bool IsFedByMachine(SDKTagBaseC& tag) {
    return !Is<"ManualFeed", 1>(tag);
}

}  // namespace

std::span<const Setting> BitternSettings() {
    // clang-format off
    static const Setting rows[] = {
        // ---- Image
        {.id = 5718, .name = "Crop", .choice = List({0, 1}), .enabled = All<blackRollers, Not<IsOn<"LengthControl">>>, .readOnly = Never},
        {.id = 1796, .name = "BorderRemoval", .choice = List({0, 1}), .enabled = blackRollers, .readOnly = Never},
        {.id = 1110, .name = "Deskew", .choice = List({0, 1, 3}), .enabled = blackRollers, .readOnly = Never},
        {.name = "DeskewOption", .choice = List({0, 1}), .enabled = All<Not<IsOn<"LongPaper">>, IsOn<"Deskew">>, .readOnly = Never,
         .fetch = FetchSmooth, .store = StoreSmooth, .viewOf = {"Deskew"}},
        {.name = "ImageSubWindow", .choice = SidesAndAreas, .readOnly = Never, .saved = false, .afterStore = SelectSideAndArea,
         .texts = {{-4, "Back #3"}, {-3, "Back #2"}, {-2, "Back #1"}, {-1, "Back"}, {0, "Both"}, {1, "Front"}, {2, "Front #1"},
                   {3, "Front #2"}, {4, "Front #3"}}},
        {.name = "OnlySubWindow", .choice = List({2, 3, 4, -2, -3, -4}), .readOnly = Never, .saved = false,
         .afterStore = SelectSideAndArea,
         .texts = {{-4, "Back #3"}, {-3, "Back #2"}, {-2, "Back #1"}, {3, "Front #2"}, {4, "Front #3"}, {anyOther, "Front #1"}}},
        {.name = "SkewStop"},
        {.name = "IsTwainAreaGrey", .choice = One(0), .saved = false},
        {.name = "IsPatchcodeGrey", .choice = One(0), .enabled = Not<IsOn<"DetectPageSize">>, .saved = false},
        {.id = 1125, .name = "DeskewPitch", .choice = Any(0)},
        {.id = 1127, .name = "DeskewGradient", .choice = Any(0)},
        {.id = 1352, .name = "DitherPattern", .choice = Range(0, 255).Elements(256)},
        {.id = 1304, .name = "DitherLength", .choice = One(8)},
        {.name = "IsGammaDownloadGrey"},
        {.name = "GammaDataM"},
        {.name = "GammaDataR"},
        {.name = "GammaDataG"},
        {.name = "GammaDataB"},
        {.name = "GammaLengthM"},
        {.name = "GammaLengthR"},
        {.name = "GammaLengthG"},
        {.name = "GammaLengthB"},
        {.name = "GammaDownloadedM"},
        {.name = "GammaDownloadedR"},
        {.name = "GammaDownloadedG"},
        {.name = "GammaDownloadedB"},
        {.name = "IsGammaDownloadMono", .texts = {{1, "Selected"}, {anyOther, "Not Selected"}}},
        {.id = 4165, .name = "WhichThreshold", .choice = List({0, 1}, 1), .enabled = IsOn<"BrightnessAuto">, .readOnly = Never},
        {.id = 1760, .name = "AdaptiveThreshold", .choice = Range(1, 10, 1, 8), .enabled = IsAutomaticallyBitonal, .readOnly = Never},
        {.name = "DynamicThreshold", .choice = List({1, 2, 3, 4, 5}, 3), .enabled = IsAutomaticallyBitonal, .readOnly = Never,
         .fetch = FetchThreshold, .store = StoreThreshold, .viewOf = {"AdaptiveThreshold"},
         .texts = {{0, "None"}, {1, "1 Light"}, {2, "2"}, {3, "3 Normal"}, {4, "4"}, {5, "5 Dark"}}},
        {.name = "DynamicThreshGray4Bit", .choice = List({0, 1}, 1), .enabled = KnowsGreyThreshold, .readOnly = Never,
         .fetch = FetchCoarse, .store = StoreCoarse, .viewOf = {"AdaptiveThreshold"}},
        {.id = 1297, .name = "AutomaticSeparation", .choice = List({0, 1}), .enabled = CanSeparate, .readOnly = Never},
        {.id = 1444, .name = "AutomaticThreshold", .choice = List({1, 2, 3}),
         .enabled = All<IsOn<"BrightnessAuto">, Not<IsOn<"WhichThreshold">>>, .readOnly = Never,
         .texts = {{1, "Mode 1"}, {2, "Mode 2"}, {anyOther, "Mode 3"}}},
        {.name = "WhiteLevel", .enabled = HasOneTypeOfImage},
        {.name = "FitToPage"},
        {.name = "RemoveShadow"},
        {.id = 1405, .name = "ReverseImage", .choice = List({0, 1}), .readOnly = Never},
        {.id = 1401, .name = "MirrorImage", .choice = List({0, 1}), .readOnly = Never},
        {.name = "GammaFile"},
        {.name = "DitherFile"},
        {.name = "LightSource"},
        {.name = "LampSide"},
        {.name = "MyLightSource"},
        {.name = "MyLightSourceF"},
        {.name = "MyLightSourceB"},
        {.name = "Gamma", .enabled = UsesCurves},
        {.name = "GammaEnabled", .enabled = UsesCurves},
        {.name = "DownloadGammaEnabled"},
        {.id = 1417, .name = "NoiseReduction", .choice = List({0, 4, 5, 6, 7, 8, 9}), .enabled = IsBitonalByHand, .readOnly = Never,
         .texts = {{0, "None"}, {4, "1x1 Matrix"}, {5, "2x2 Matrix"}, {6, "3x3 Matrix"}, {7, "4x4 Matrix"}, {8, "5x5 Matrix"},
                   {anyOther, "6x6 Matrix"}}},
        {.name = "ImgEmphasis"},
        {.name = "ImgEmphasisCombo"},

        // ---- Paper, imprinter, rollers
        {.name = "MyScanType"},
        {.name = "SerialNo"},
        {.name = "FirmVersion"},
        {.name = "MsgString"},
        {.name = "ReplaceRoller"},
        {.name = "CleanRoller"},
        {.name = "OSKAImprinterString"},
        {.name = "ImprinterString"},
        {.name = "ImprinterEnabled"},
        {.name = "ImprinterWhichCounter", .choice = List({0, 1}), .readOnly = Never, .saved = true},
        {.name = "ImprinterType"},
        {.name = "ImprinterSide", .choice = One(0)},
        {.name = "ImprinterStep"},
        {.name = "ImprinterOffset"},
        {.name = "ImprinterOrient"},
        {.name = "ImprinterOrientNumber"},
        {.name = "ImprinterStart", .keys = {"ImprinterWhichCounter"}},
        {.name = "ImprinterBoldFontCheckbox"},
        {.name = "ImprinterBoldFont"},
        {.id = 5332, .name = "ImprinterStart2", .choice = Any(), .saved = false, .fetch = FetchSecondStart, .store = StoreSecondStart,
         .viewOf = {"ImprinterStart"}},
        {.id = 5330, .name = "ImprinterStep2", .choice = Any(), .saved = false, .fetch = FetchSecondStart, .store = StoreSecondStart,
         .viewOf = {"ImprinterStart"}},
        {.id = 5370, .name = "ImprinterAutoIncrement"},
        {.name = "LengthControl"},
        {.name = "FeedingSpeed"},
        {.name = "Sensitivity"},
        {.name = "DoubleFeedAction"},
        {.name = "DetectDoubleFeed"},
        {.id = 1403, .name = "DetectPageSize", .choice = List({0, 1}), .enabled = IsFedByMachine, .readOnly = Never},
        {.name = "LongPaper"},
        {.name = "Configurations"},

        // ---- The usual ones
        {.name = "Config_1"},
        {.name = "ScannerID"},
        {.name = "Rescan"},
        {.name = "DefaultPageSize"},
        {.name = "DetectControlSheet"},
        {.name = "DetectControlSheetCheckbox"},
        {.name = "SkipControlSheet"},
        {.name = "Feeder"},
        {.name = "ScanType"},
        {.name = "TwainScanMode"},
        {.name = "ManualFeed"},
        {.name = "ManualTimeout"},
        {.name = "NopageTimeout"},
        {.name = "MaxPages"},
        {.name = "ScanAhead"},
        {.name = "ScanAheadMaxPages"},
        {.name = "ScanAheadPages"},
        {.name = "Window"},
        {.name = "SubWindow", .choice = Range(0, 3), .readOnly = Never},
        {.name = "SubWindowCount", .keys = {"Window"}, .readOnly = Never},
        {.name = "SubWindowCountF", .choice = Range(0, 3), .readOnly = Never, .saved = false, .fetch = FetchAreaCount<1>,
         .store = StoreAreaCount<1>, .viewOf = {"SubWindowCount"}},
        {.name = "SubWindowCountB", .choice = Range(0, 3), .readOnly = Never, .saved = false, .fetch = FetchAreaCount<-1>,
         .store = StoreAreaCount<-1>, .viewOf = {"SubWindowCount"}},
        {.name = "WindowCountFront", .readOnly = Never},
        {.name = "WindowCountBack", .readOnly = Never},
        {.name = "PageSize"},
        {.name = "SubWindowEnabled", .choice = List({0, 1}), .enabled = IsBitonalByHand, .readOnly = Never, .saved = true},
        {.name = "XResolution"},
        {.name = "YResolution"},
        {.name = "ScanOrientation"},
        {.name = "DataOrientation"},
        {.name = "PageOrientation"},
        {.name = "FeedOrientation"},
        {.name = "TotalOrientation"},
        {.name = "SnapCoords"},
        {.name = "Units"},
        {.name = "XPositionInch"},
        {.name = "YPositionInch"},
        {.name = "ImageWidthInch"},
        {.name = "ImageLengthInch"},
        {.name = "XPositionDriver"},
        {.name = "YPositionDriver"},
        {.name = "ImageWidthDriver"},
        {.name = "ImageLengthDriver"},
        {.name = "XPosition", .keys = {"Window", "SubWindow"}},
        {.name = "YPosition", .keys = {"Window", "SubWindow"}},
        {.name = "ImageWidth", .keys = {"Window", "SubWindow"}},
        {.name = "ImageLength", .keys = {"Window", "SubWindow"}},
        {.name = "Mode"},
        {.name = "SamplesPerPixel"},
        {.name = "BitsPerSample"},
        {.name = "PhotoMetric"},
        {.name = "ScanBitsPerPixel"},
        {.name = "ModeLimit"},
        {.name = "Compression"},
        {.name = "Group3Options"},
        {.name = "KFactor", .enabled = Is<"Compression", 3>},
        {.name = "PlanarConfiguration", .enabled = IsColour},
        {.name = "FillOrder"},
        {.name = "Dither", .keys = {"Window", "SubWindow"}, .enabled = IsBitonalByHand},
        {.name = "DitherDownLoadEnabled", .choice = List({0, 1}), .enabled = IsBitonalByHand, .saved = true},
        {.name = "ColorReductMethod"},
        {.name = "ColorMap"},
        {.name = "BrightnessAuto", .fallback = 0, .enabled = IsBitonal, .readOnly = Never},
        {.name = "BrightnessManual", .keys = {"Window", "SubWindow"}, .fallback = 128, .enabled = Not<IsOn<"BrightnessAuto">>},
        {.name = "Brightness", .keys = {"Window", "SubWindow"}},
        {.name = "ContrastAuto"},
        {.name = "ContrastManual", .keys = {"Window"}, .fallback = 128, .enabled = Not<IsOn<"SubWindow">>},
        {.name = "Contrast", .keys = {"Window"}, .fallback = 128, .enabled = Not<IsOn<"SubWindow">>},
        {.name = "PreviewResolution"},
        {.name = "PreviewMode"},
        {.name = "PreviewSpeed"},
        {.name = "PreviewCallback"},
        {.name = "MoreSettings"},
        {.name = "ExtendedDialog"},
        {.name = "YieldProc"},
        {.name = "UseOldAffects"},
        {.name = "Bufsize"},
        {.name = "MaxTime"},
        {.name = "Bell"},
        {.name = "FilterEnabled", .enabled = HasImageFilters},
        {.name = "FilterParameters"},
        {.name = "FilterConfigureDlg", .enabled = HasImageFilters},
        {.name = "AnyFilterEnabled", .enabled = HasImageFilters},
        {.name = "AnyFilterConfigureDlg", .enabled = HasImageFilters},
        {.name = "BarcodeOSKA", .enabled = HasBarcodeEngine},
        {.name = "BarType", .enabled = HasBarcodeEngine},
        {.name = "Barcode25", .enabled = HasBarcodeEngine},
        {.name = "Barcode39", .enabled = HasBarcodeEngine},
        {.name = "Barcode128", .enabled = HasBarcodeEngine},
        {.name = "BarcodeCodabar", .enabled = HasBarcodeEngine},
        {.name = "BarcodeUpcA", .enabled = HasBarcodeEngine},
        {.name = "BarcodeEan8", .enabled = HasBarcodeEngine},
        {.name = "Barcode93", .enabled = HasBarcodeEngine},
        {.name = "BarcodeUpcE", .enabled = HasBarcodeEngine},
        {.name = "BarcodeEan13", .enabled = HasBarcodeEngine},
        {.name = "BarcodeAddon2", .enabled = HasBarcodeEngine},
        {.name = "BarcodeAddon5", .enabled = HasBarcodeEngine},
        {.name = "BarAutoReadFront", .enabled = HasBarcodeEngine},
        {.name = "BarAutoReadBack", .enabled = HasBarcodeEngine},
        {.name = "BarcodeEnabled", .enabled = HasBarcodeEngine},
        {.name = "BarcodeParameters", .enabled = HasBarcodeEngine},
        {.name = "BarcodeConfigureDlg", .enabled = HasBarcodeEngine},
        {.name = "PatchcodeEnabled", .enabled = HasBarcodeEngine},
        {.name = "PatchcodeParameters", .enabled = HasBarcodeEngine},
        {.name = "SoftwareFeatures"},
        {.name = "BarDataType"},
        {.name = "BarDataXPosition"},
        {.name = "BarDataYPosition"},
        {.name = "BarDataText"},
        {.name = "JobSepDetected"},
        {.name = "DetectJobSep"},
        {.name = "JobSepComboBox"},
        {.id = 1824, .name = "ContextLines", .choice = One(3)},
        {.id = 1826, .name = "EnhancedJBIG", .choice = One(0)},
        {.name = "StopMode"},
        {.name = "FeederOffset"},
        {.id = 5002, .name = "JpegQuality", .choice = Range(1, 100, 1, 75), .readOnly = Never, .reported = false},
        {.name = "DebugStr_1", .type = TypeAscii, .choice = Any(), .saved = false},
        {.name = "DebugStr_2", .type = TypeAscii, .choice = Any(), .saved = false},
        {.name = "DebugStr_3", .type = TypeAscii, .choice = Any(), .saved = false},
        {.name = "DebugStr_4", .type = TypeAscii, .choice = Any(), .saved = false},
        {.name = "DebugStr_5", .type = TypeAscii, .choice = Any(), .saved = false},
    };
    // clang-format on
    static const std::vector<Setting> settings = CompletedFrom(rows, WendrelSettings());
    return settings;
}
