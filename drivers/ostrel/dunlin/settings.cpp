/*
 * Builds the complete table of settings for these scanners from a list of names and three groups
 * of rows. The names give the order, while the rows, for feeding, for pictures and for the area of
 * each part, say how single settings behave. WithOstrel brings the two together, so a row's place
 * within its own group need not follow the order here. Some entries join two names with three
 * dots, such as "Compression...FillOrder"; they are handed on as they stand, and nothing here
 * takes them apart. The result is built once, at the first call, and shared by later ones.
 */
#include "drivers/ostrel/dunlin/settings.h"

// clang-format off
static constexpr const char* order[] = {
    "Configurations...Window", "WindowCountFront", "WindowCountBack", "SubWindow", "SubWindowCount", "PageSize",
    "EnableArea", "CurrentColorRes", "CurrentBinaryRes", "XResolution...TotalOrientation", "UIRotation",
    "SnapCoords...ImageLength", "PageOnDemand", "Mode...ScanBitsPerPixel", "Compression...FillOrder", "UIDither",
    "Dither...ColorMap", "Binarization", "ControlSheet", "TogglePatchEffect", "TogglePatch", "TogglePatchTone",
    "BrightnessAuto...FilterConfigureDlg", "PatchCode", "PatchCodeType", "PatchCodeBell",
    "SoftwareFeatures...DetectJobSep",

    "ATP", "Threshold", "ColorToGray", "UIScanType", "CopyButtonEnabled", "SideIndex", "AggressiveCropping",
    "DetectPageSize", "CroppingType", "Cropping", "DFAlarmEnable", "DFActionLabel", "DFThicknessEnable",
    "UltrasonicSensitivity", "UltrasonicSensor", "UltrasonicSensorLeft", "UltrasonicSensorMiddle",
    "UltrasonicSensorRight", "OSKADFThickness", "UIDFLength", "DFMaxLenMM", "DFMaxLenInch", "DFLengthAutoSet",
    "DFLength", "DFDetectStatus", "DFAlarm", "DFAction", "ShowCustomJpeg", "JpegQuantization", "JpegCustom",
    "JpegCustomLength", "HalftoneRemoval", "OVSEnableXY", "OVSEnableY", "OVSEnableX", "YOverScanPixel",
    "YOverscanInch", "XOverScanPixel", "XOverscanInch", "Polarity", "NoiseFilterType", "OSKAADFTimeout",
    "TransportTimeout", "TransportTimeoutEnable", "TransportTimeoutResponse", "TransportStartStop",
    "LampTimeoutEnable", "LampTimeout", "OSKALampTimeout", "EnergySaverEnable", "EnergySaver", "AutoDeskew",
    "ImprinterEnable", "ImprinterStringTag", "ImprinterType", "ImprinterPresent", "ImprinterLeadingZeroes",
    "ImprinterYOffset", "ImprinterYOffsetPixel", "ImprinterYOffsetInch", "ImprinterFormat", "ImprinterDateDelim",
    "ImprinterCounterDigits", "ImprinterCounterDigitsDialog", "ImprinterInitialValue", "ImprinterInitialValueStr",
    "ImprinterFontOrien", "ImprinterFont", "ImprinterOrientation", "UIImprinterOrientation", "UIImprinterDirection",
    "ImprinterDateFormat", "EndorserString1", "ColorDropoutEnable", "ColorDropout", "ColorDropoutBackground",
    "ColorDropoutThreshold", "ColorDropoutEnhanced", "CameraSelect", "CameraEnableFC", "CameraEnableFB",
    "CameraEnableBC", "CameraEnableBB", "ImageOrderFront", "ImageOrderBack", "SkewDetected", "DetectedSkewAngle",
    "LastPageEndorser", "LastPageSide", "LastPageSize", "LastPageID", "SupportsCounterTags", "ColorTable",
    "ColorCalibrate", "UDDSCalibrate", "EasyStacking", "FoldedCornerDetect", "FoldedCornerDetectAction",
    "FoldedCornerSensitivity", "CalMode", "CalModeMsg", "DetectPageType", "ACDAmount", "ACDThreshold",
    "UIACDCustomEnabled", "ACDLearnModeEnabled",
};
// clang-format on

std::span<const Setting> DunlinSettings() {
    // The vector has to outlive the call because the span returned below points into it. Being
    // static, it is also built from the three groups only once, so these can't depend on which
    // scanner is connected; what differs between scanners is decided by the functions that the
    // rows name.
    static const std::vector<Setting> settings =
        WithOstrel(order, {DunlinFeedingSettings(), DunlinPictureSettings(), AreaOfEachPart()});
    return settings;
}
