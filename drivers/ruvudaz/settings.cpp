// All settings of the family's scanners, in the order in which applications see them and files have them.
#include "drivers/ruvudaz/settings.h"

#include "kit/settings/variant.h"

// clang-format off
static constexpr const char* order[] = {
    "Configurations", "Config_1", "ScannerID", "Rescan", "DefaultPageSize", "Feeder", "PlatenLength", "ScanType",
    "UIScanType", "TwainScanMode", "ManualFeed", "ManualTimeout", "NopageTimeout", "MaxPages", "ScanAhead",
    "ScanAheadMaxPages", "ScanAheadPages",

    "UIWindow", "Window", "SubWindow", "SubWindowCount", "WindowCountFront", "WindowCountBack", "PageSize",
    "XResolution", "YResolution", "ScanOrientation", "DataOrientation", "PageOrientation", "FeedOrientation",
    "TotalOrientation", "SnapCoords", "Units", "XPositionInch", "YPositionInch", "ImageWidthInch",
    "ImageLengthInch", "MaxLengthDots", "MaxWidthDots", "XPosition", "YPosition", "ImageWidth", "ImageLength",

    "Mode", "UIMode", "SamplesPerPixel", "BitsPerSample", "PhotoMetric", "ScanBitsPerPixel", "ModeLimit",
    "Compression", "DTCSelectionEnable", "DTCSelection", "Group3Options", "KFactor", "PlanarConfiguration",
    "FillOrder", "Dither", "DitherDownloadSupported", "ColorReductMethod", "ColorMap",

    "BrightnessAuto", "BrightnessManual", "Brightness", "ContrastAuto", "ContrastManual", "Contrast",

    "PreviewResolution", "PreviewMode", "PreviewSpeed", "PreviewCallback", "PreviewZoom", "MoreSettings",
    "ExtendedDialog", "YieldProc", "UseOldAffects", "Bufsize", "MaxTime", "Bell",

    "FilterEnabled", "FilterParameters", "FilterConfigureDlg", "AnyFilterEnabled", "AnyFilterConfigureDlg",
    "BlackBorderRemoval", "FilterDeskew", "DeskewFillColor", "DeskewDirection", "SoftwareFeatures", "BarcodeOSKA",
    "BarType", "Barcode25", "Barcode39", "Barcode128", "BarcodeCodabar", "BarcodeUpcA", "BarcodeEan8", "Barcode93",
    "BarcodeUpcE", "BarcodeEan13", "BarcodeAddon2", "BarcodeAddon5", "BarcodeCode25Normal", "BarcodeCode25Airline",
    "BarcodeCode25Datalogic", "BarcodeCode25Invert", "BarcodeBCDMatrix", "BarcodeCode25Matrix", "BarcodeCode32",
    "BarcodeUCC128", "BarcodePDF417", "BarAutoReadFront", "BarAutoReadBack", "BarcodeEnabled", "BarcodeParameters",
    "BarcodeConfigureDlg", "PatchcodeEnabled", "PatchcodeParameters", "JobSepDetected", "DetectJobSep",

    "EnableArea", "JpegQFactor", "JpegCustom", "JpegCustomLength", "JPEG422", "EnableQualityDownload",
    "EnableColorComp",

    "Cropping", "CroppingArgument", "EnableSleepTimer", "UISleepTimer", "SleepTimer", "OrderedColorDropout",
    "ColorDropout", "DropoutNote", "DFDetectPaperLength", "DFDetectThicknessEnable", "DFDetectLengthEnable",
    "DFDetectAction", "DFDetectEnable", "DFDetectStatus",

    "GammaDataFront", "GammaDataBack", "GammaDataLength", "GammaData", "Gamma", "GammaDownloadSupported",
    "DitherDataWidth", "DitherDataLength", "DitherData",

    "Backing", "RedBrightness", "GreenBrightness", "BlueBrightness", "OverscanEnable", "Overscan",
    "DetectPageLength", "DetectPageSize", "ReverseImageFormat",

    "UseTarvick", "UISetupIPC", "UseAdvancedDTC", "SimpleDTC", "WhiteFollow", "DTCEmphasis", "Emphasis", "Outline",
    "SCSIOutline", "ThresholdTracking", "MixedScan", "MixedScanType", "DTCImageType", "DTCGradation",
    "DTCSmoothing", "DTCFilter", "DTCHalftone", "DTCBrightness", "DTCThreshold", "DTCContrast", "Sensitivity",
    "OrrinPatch", "PixelPatchList",

    "Endorser", "EndorserStringTag", "EndorserStringEnable", "EndorserString", "EndorserYOffset",
    "EndorserMaxValue", "EndorserType", "EndorserIncStart", "EndorserIncStep", "EndorserOrientation",
    "EndorserSelection", "UIEndorserDirection", "UIEndorserOrientation", "EndorserFont",
    "EndorserFontNarrowVisible", "EndorserLastPage",

    "ScannerFirmware", "SerialNumber", "ScanningSpeed",

    "EnableCustomColor", "CustomGamma", "CustomGammaUI", "Shadow", "Highlight",

    "LastPageSide", "LastPageSize", "FirstReadDate", "RollerText", "NotAgain", "ShowAgainLater", "Profiles",
    "ProfileDescription", "NewProfileName", "NewProfileDescription", "QuickSet", "EnableDefault", "UsePrePick",
};
// clang-format on

std::span<const Setting> FamilySettings() {
    static const std::vector<Setting> settings =
        InOrder(order, {ScanSettings(), ImageSettings(), PageSettings(), ProcessingSettings(),
                        ImprinterSettings(), DeviceSettings(), AreaOfEachPart()});
    return settings;
}
