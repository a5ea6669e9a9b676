// All settings of a KT-57, in the order in which applications see them and files have them. Those of preferences come behind
// them (preferences.cpp).
#include "drivers/brisca/curlew/settings.h"

#include "drivers/brisca/preferences.h"
#include "kit/settings/variant.h"

using namespace brisca;
using namespace rules;

namespace {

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

    "WiaHandle", "RestorePageSize", "PatchcodeEnable", "DetectJobSep", "TwainJobSepDetected", "ScannedPageCount", "FeedCount",

    "Deskew", "Margin", "MarginLength", "DropOut", "ColorEmphasis", "DropOutEx", "CropDetect", "CropMethod",
    "TransparencyType", "PatchOrientation", "DetectPatchType", "KeepsPatchSheets", "ColorSmoothing",
    "EdgeEmphasisIntensity",

    "Gamma", "GammaColor", "GammaTableRed", "GammaTableGreen", "GammaTableBlue", "GammaTableGrey",
    "GammaTableFrontBlack", "GammaTableFrontDiffused", "GammaTableBackBlack", "GammaTableBackDiffused",
    "GammaTableBackGrey", "GammaLengthRed", "GammaLengthGreen", "GammaLengthBlue", "GammaLengthGrey",
};
// clang-format on

}  // namespace

std::span<const Setting> CurlewSettings() {
    static const std::vector<Setting> settings =
        Noticed(InOrder(order, {ScanSettings(), PageSettings(), ImageSettings(), PreferenceSettings()}),
                IsKept, Changed);
    return settings;
}
