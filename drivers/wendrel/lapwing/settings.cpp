// What the scanner can be set to, in the order in which applications see it. What a row leaves out is as in the family
// (drivers/wendrel/settings*.cpp) or in the kit.
#include "drivers/wendrel/settings.h"

#include <algorithm>

#include "drivers/wendrel/lapwing/lapwing.h"

using namespace choice;
using namespace wendrel::rules;

namespace {

// Small cards go through in one direction only.
bool IsCard(SDKTagBaseC& tag) {
    constexpr std::string_view cards[] = {"Business Card - 55 x 91 mm", "A8 - 52 x 74 mm",
                                          "B8 (ISO) - 62 x 88 mm", "B8 (JIS) - 64 x 91 mm"};
    return std::ranges::find(cards, tag.Other("PageSize").GetAscii()) != std::end(cards);
}
SDKChoiceBaseC ScanOrientations(SDKTagBaseC& tag) {
    return IsCard(tag) ? List({1, 3}) : StandardChoice(tag);
}
SDKChoiceBaseC TotalOrientations(SDKTagBaseC& tag) {
    return IsCard(tag) ? List({1, 3, 6, 8}) : StandardChoice(tag);
}

SDKChoiceBaseC FeedingSpeeds(SDKTagBaseC& tag) {
    return IsColour(tag) ? List({1, 2}) : One(1);
}
SDKChoiceBaseC Curves(SDKTagBaseC& tag) {
    return IsColour(tag) ? List({0, 7}, 7) : List({0, 1, 7}, 7);
}

SDKChoiceBaseC BrightnessAutomatics(SDKTagBaseC& tag) {
    const int limit = Can(tag).brightnessAutoLimit;
    return IsBitonal(tag) ? Range(0, limit, 1, limit) : One(0);
}

bool HasAreas(SDKTagBaseC& tag) {
    return IsBitonal(tag) && !IsOn<"BrightnessAuto">(tag);
}

}  // namespace

std::span<const Setting> LapwingSettings() {
    // clang-format off
    static const Setting rows[] = {
        {.name = "SkewStop"},
        {.name = "MyScanType", .choice = List({0, 1}, 1)},
        {.name = "SerialNo"},
        {.name = "FirmVersion"},
        {.name = "MsgString"},
        {.name = "ReplaceRoller"},
        {.name = "CleanRoller"},

        {.name = "IsGammaDownloadGrey"},
        {.name = "GammaDataM"},
        {.name = "GammaLengthM"},
        {.name = "GammaDownloadedM"},
        {.name = "IsGammaDownloadMono", .fallback = OwnValue},

        {.name = "OSKAImprinterString"},
        {.name = "ImprinterString"},
        {.name = "ImprinterEnabled"},
        {.name = "ImprinterType"},
        {.name = "ImprinterSide"},
        {.name = "ImprinterStep", .fallback = 1},
        {.name = "ImprinterOffset"},
        {.name = "ImprinterOrient", .fallback = 2},
        {.name = "ImprinterOrientNumber"},
        {.name = "ImprinterStart", .fallback = 1},
        {.name = "ImprinterBoldFontCheckbox"},
        {.name = "ImprinterBoldFont", .choice = TextList({{"Bold"}, {"Normal"}}).Default("Normal")},
        {.name = "ImprinterAutoIncrement", .choice = One(1)},

        {.name = "LengthControl"},
        {.id = privateId, .name = "WhiteLevel", .choice = One(0), .enabled = Never, .saved = true},
        {.id = privateId, .name = "FitToPage", .choice = One(0), .saved = true},
        {.name = "RemoveShadow"},
        {.name = "FeedingSpeed", .choice = FeedingSpeeds},
        {.name = "DetectDoubleFeed"},
        {.name = "GammaFile"},
        {.name = "DitherFile"},
        {.name = "LongPaper"},
        {.name = "LightSource"},
        {.name = "LampSide"},
        {.name = "MyLightSource"},
        {.name = "MyLightSourceF"},
        {.name = "MyLightSourceB"},
        {.name = "Gamma", .choice = Curves, .fallback = 7, .enabled = Not<IsBitonal>,
         .texts = {{1, "User Download"}, {7, "Gamma for CRT"}, {anyOther, "Normal"}}},
        {.name = "GammaEnabled", .enabled = Not<IsBitonal>},
        {.name = "DownloadGammaEnabled"},
        {.name = "ImgEmphasis", .fallback = 2},
        {.name = "ImgEmphasisCombo", .fallback = 3},

        {.name = "Configurations"},
        {.name = "Config_1"},
        {.name = "ScannerID"},
        {.name = "Rescan"},
        {.name = "DefaultPageSize"},

        {.name = "FilterEnabled", .enabled = HasImageFilters},
        {.name = "FilterParameters"},
        {.name = "FilterConfigureDlg", .enabled = HasImageFilters},
        {.name = "AnyFilterEnabled", .enabled = HasImageFilters},
        {.name = "AnyFilterConfigureDlg", .enabled = HasImageFilters},
        {.name = "BarcodeEnabled", .enabled = HasBarcodeEngine},
        {.name = "BarcodeParameters", .enabled = HasBarcodeEngine},
        {.name = "BarcodeConfigureDlg", .enabled = HasBarcodeEngine},
        {.name = "PatchcodeEnabled", .enabled = HasBarcodeEngine},
        {.name = "PatchcodeParameters", .enabled = HasBarcodeEngine},
        {.id = 4176, .name = "Deskew", .choice = List({0, 1}), .enabled = HasDeskew},
        {.id = 4208, .name = "DeskewFillColor", .choice = List({0, 1}), .enabled = All<HasDeskew, IsOn<"Deskew">>},
        {.id = 4212, .name = "DeskewDirection", .choice = List({0, 1, 2}, 1), .enabled = All<HasDeskew, IsOn<"Deskew">>},
        {.id = 1403, .name = "BlackBorderRemoval", .choice = List({0, 1}), .enabled = HasDeskew},
        {.name = "SoftwareFeatures"},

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
        {.name = "SubWindow"},
        {.name = "SubWindowCount", .keys = {"Window"}},
        {.name = "WindowCountFront", .readOnly = Never},
        {.name = "WindowCountBack", .readOnly = Never},
        {.name = "PageSize"},
        {.name = "SubWindowEnabled", .choice = List({0, 1}), .enabled = HasAreas, .readOnly = Never, .saved = true},
        {.name = "XResolution"},
        {.name = "YResolution"},
        {.name = "ScanOrientation", .choice = ScanOrientations},
        {.name = "DataOrientation"},
        {.name = "PageOrientation"},
        {.name = "FeedOrientation"},
        {.name = "TotalOrientation", .choice = TotalOrientations},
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
        {.name = "Dither"},
        {.name = "BrightnessAuto", .choice = BrightnessAutomatics},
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
        {.name = "JobSepDetected"},
        {.name = "DetectJobSep"},
        {.name = "JobSepComboBox"},
        {.id = 1824, .name = "ContextLines", .choice = One(3)},
        {.id = 1826, .name = "EnhancedJBIG", .choice = One(0)},
        {.name = "StopMode"},
        {.name = "FeederOffset"},
        {.id = 5002, .name = "JpegQuality", .choice = Range(1, 100, 1, 75), .readOnly = Never, .reported = false},
    };
    // clang-format on
    static const std::vector<Setting> settings = CompletedFrom(rows, WendrelSettings());
    return settings;
}
