// All settings of the family's scanners, in the order in which applications see them and files have them.
#include "drivers/ruvudaz/settings.h"

#include "kit/settings/variant.h"

// clang-format off
static constexpr const char* order[] = {
    "Configurations...Feeder", "PlatenLength", "ScanType", "UIScanType", "TwainScanMode...ScanAheadPages",

    "UIWindow", "Window...ImageLengthInch", "MaxLengthDots", "MaxWidthDots", "XPosition...Mode", "UIMode",
    "SamplesPerPixel...Compression", "DTCSelectionEnable", "DTCSelection", "Group3Options...Dither",
    "DitherDownloadSupported", "ColorReductMethod...PreviewCallback", "PreviewZoom",
    "MoreSettings...AnyFilterConfigureDlg", "BlackBorderRemoval", "FilterDeskew", "DeskewFillColor",
    "DeskewDirection", "SoftwareFeatures", "BarcodeOSKA...BarcodeAddon5", "BarcodeCode25Normal",
    "BarcodeCode25Airline", "BarcodeCode25Datalogic", "BarcodeCode25Invert", "BarcodeBCDMatrix",
    "BarcodeCode25Matrix", "BarcodeCode32", "BarcodeUCC128", "BarcodePDF417",
    "BarAutoReadFront...PatchcodeParameters", "JobSepDetected", "DetectJobSep",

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
    // Put together at the first call and then kept. The rows come from the parts, their places
    // from the names in "order", where "A...B" stands for a run by its first and last name. One
    // part may therefore end up in several places: of DeviceSettings(), "ScannerFirmware" and
    // "SerialNumber" come before the custom colours, "LastPageSide" and the profiles after them. A
    // new setting needs a row in its part and, unless it falls within a run, a name in "order".
    // The parts must not call FamilySettings() themselves, as this list would still be under
    // construction.
    static const std::vector<Setting> settings =
        InOrder(order, {ScanSettings(), ImageSettings(), PageSettings(), ProcessingSettings(),
                        ImprinterSettings(), DeviceSettings(), AreaOfEachPart()});
    // The span points into the static list, which is not changed after it has been built. Callers
    // can keep the span, and pointers to its rows, for as long as the program runs, but they
    // cannot alter a row through it: a driver that differs has to make a list of its own.
    return settings;
}
