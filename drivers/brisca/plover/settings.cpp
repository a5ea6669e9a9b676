// All settings of a VM-46, in the order in which applications see them and files have them. "UserPreference" comes behind
// them: see there.
#include "drivers/brisca/plover/settings.h"

#include <algorithm>

#include "drivers/brisca/preferences.h"
#include "kit/settings/variant.h"

using namespace brisca;
using namespace rules;

namespace {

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
    "Configurations...TwainScanMode", "ManualTimeout...SnapCoords", "XPositionInch...Bell", "DisableTimer",
    "JobSepDetected", "DetectJobSep",

    "DocumentPlace", "ScanningSide", "ScanAheadEx", "ManualFeedEx", "ManualFeedDlg", "FeedOption",
    "NotSeparateButton", "TagBlankSkip", "BlankSkipCompatible", "BlankSkipSlice", "BlankSkipSliceEx",
    "BlankSkipSliceCompatible", "ReverseScanType", "TagReadPage", "ScanSide", "TagScanWait", "TagScanWaitDlg",
    "TagBatchPartition", "TagBatchPartitionEx", "TwainScanModeEx", "FrontBack",

    "TagScannedPageCount", "TagFeedCount", "FeederAlignment", "DuplexOrientation", "QuorlScanOrientation",
    "DetectDoubleFeedThickness", "DetectDoubleFeedLength", "DetectDoubleFeedUltrasonic", "DetectStaple",
    "VerifyCount", "DocumentDetected", "AutoDeskew",

    "DeskewEx", "ScanMixture", "GammaColor", "GammaGrayFront", "GammaGrayBack", "GammaGrayLength", "GammaMode",
    "GammaModeGrayFront", "GammaModeGrayBack", "GammaFactor", "GammaFactorLong", "GammaFactorGrayFront",
    "GammaFactorGrayBack", "Gamma", "GammaOpenDialogEnabled",

    "PageWidthInch", "PageLengthInch", "PageWidth", "PageLength", "TagAutoSize", "TagAutoSizeMedthod",
    "TagAutoSizeMedthodEx", "TagAutoSizeOption", "PageSizeEx", "Margin", "Marginmm", "MarginLengthEx",
    "ImageWidthPlusMargin", "ImageLengthPlusMargin", "CustomPageSize", "CustomPageWidthInch",
    "CustomPageLengthInch", "AddPageSizeEnabled", "DeletePageSizeEnabled",

    "BorderModeMethod", "BorderMarginMM", "BorderMode", "TagSpreadSize", "TagRotationPage", "RecognizeDirection",
    "RecognizedAngle", "PageSizeLegal", "PageSizeRotated",

    "TagGomiErase", "TagNotchErase", "MedianFilter", "Deskew", "DeskewCompatible", "CropDetect", "CropMethod",
    "EdgeEmphasis", "EdgeEmphasisIntensity", "EdgeEmphasisEx", "AEAdjustment", "BrightnessEx", "FilterTextEnhanced",
    "FilterEnhancedColor", "FilterEnhancedColorInternal", "FilterIncreaseThinLine", "TextEnhanceBrightness",
    "FilterAsc", "FilterAscBrightness",

    "ColorEmphasis", "ColorEmphasisFront", "ColorEmphasisBack", "DropOut", "DropOutFront", "DropOutBack",
    "DropOutFront2", "DropOutBack2", "ColorEffectTitle", "ColorEffect", "ColorEffectFront", "ColorEffectBack",
    "ColorEffectFront2", "ColorEffectBack2", "EmbossEnhance", "TransparencyType",

    "Units", "OptionUnit", "UserPreferenceSelected", "AddUserPreferenceEnabled", "UserPreferenceEnabled", "ModeEx",
    "LastError", "PanelType", "PanelMode", "PrescanMode", "TagPreScan",

    "MICRReadErrorEnable", "MICRReadErrorPocket", "MICRDigitCheckEnable", "MICRDigitCheckNum",
    "MICRDigitCheckStartChar", "MICRDigitCheckEndChar", "MICRDigitCheckPocket",

    "FlapperControlEnable", "FlapperControl", "FlapperControlEx", "FlapperControlString1", "FlapperControlString2",
    "FlapperControlString3", "FlapperControlString4", "FlapperControlStartSel", "FlapperControlStartPosition",
    "FlapperControlStartPosChar", "FlapperControlLength", "FlapperControlEndSel", "FlapperControlEndPosChar",
    "FlapperControlStartPosDlg", "FlapperControlPolarity", "FlapperOutputPocket",

    "EndorserPrintType", "EndorserAddonEnable", "EndorserEnable", "EndorserAddonType", "EndorserSmallFont",
    "EndorserFont", "LastPageEndorser", "EndorserString", "EndorserStringEx", "EndorserTiming",
    "EndorserCharacterOrder", "EndorserXOffset", "EndorserYOffset", "EndorserOrientation", "EndorserIncStart",
    "EndorserIncStep", "EndorserIncRestart", "EndorserIncReason", "EndorserResetReason", "EndorserCounterLength",
    "EndorserBackSlashChar", "EndorserCounterIndex", "EndorserIncStartDlg", "EndorserIncStepDlg",
    "EndorserIncReasonDlg", "EndorserIncRestartDlg", "EndorserResetReasonDlg", "EndorserSide", "EndorserType",

    "ScannerProductInfo", "ScannerButton", "DriverIcon16", "DriverIcon32",

    "BarcodeEnable", "BarcodeParameters", "BarType", "BarTypeCount", "BarAutoReadFront", "BarAutoReadBack",
    "BarSearchCount", "BarSearchArea", "BarSearchX", "BarSearchY", "BarSearchXEnd", "BarSearchYEnd",
    "BarSpaceEnable", "BarDataType", "BarDataXPosition", "BarDataYPosition", "BarDataWidth", "BarDataLength",
    "BarDataText", "MicrDataText", "OCREnabledFront", "OCREnabledBack", "OCREnabled", "OCRSpaceEnable",
    "OcrSearchArea", "OCRStartOffsetX", "OCRStartOffsetY", "OCRWidth", "OCRLength", "OCRType", "OCRTypeEx",
    "OCRText",

    "StartButtonColor", "PanelStatusText", "BrightnessManualFront", "BrightnessAutoFront", "BrightnessFront",
    "BrightnessBackEnabled", "BrightnessManualBack", "BrightnessAutoBack", "BrightnessBack", "ContrastAutoUser",
    "ContrastManualUser", "ContrastUser", "ScannerPanelCounter", "ScannerTotalCounter", "TwainBatchsepDlg",
    "TwainBrightness", "TwainMultistream",
};
// clang-format on

}  // namespace

std::span<const Setting> PloverSettings() {
    static const std::vector<Setting> settings =
        Noticed(InOrder(order, {FeedingSettings(), PageSettings(), ImageSettings(), ChequeSettings(),
                                ImprinterSettings(), PanelSettings(), AreaOfEachPart()}),
                IsKept, Changed);
    return settings;
}
