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
    "Configurations...Bufsize", "SoftwareFeatures", "FilterEnabled...FilterConfigureDlg", "MaxTime", "Bell",
    "DisableTimer",

    "TwainScanModeEx", "ResolutionEx", "ModeEx", "DetectPageSize", "DetectPageSizeEx",

    "ScanSide", "BlankSkip", "BlankSkipSlice", "BlankSkipSliceEx", "KT4XBlankSkip", "KT4XBlankSkipSlice",
    "AutoNewFile", "KT4XAutoNewFile", "AutoStartDelay", "ScanningSpeed", "JobSepDetected",

    "WiaHandle", "RestorePageSize", "PatchcodeEnable", "DetectJobSep", "TwainJobSepDetected", "ScannedPageCount",
    "FeedCount",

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
