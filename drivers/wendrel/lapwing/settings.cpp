// What the scanner can be set to, in the order in which applications see it. What has no row, or what a row leaves out, is
// as in the family (drivers/wendrel/settings*.cpp) or in the kit.
#include "drivers/wendrel/settings.h"

#include <algorithm>

#include "drivers/wendrel/lapwing/driver.h"

using namespace choice;
using namespace wendrel::rules;

namespace {

// Small cards go through in one direction only.
bool IsCard(SDKTagBaseC& tag) {
    // Spelled as in LapwingCapabilities, up to the first comma. A name that differs in a single
    // character is no card here, and the page would be offered the standard orientations.
    constexpr std::string_view cards[] = {"Business Card - 55 x 91 mm", "A8 - 52 x 74 mm",
                                          "B8 (ISO) - 62 x 88 mm", "B8 (JIS) - 64 x 91 mm"};
    // The size comes from another setting, so what the orientations allow depends on the page size
    // chosen.
    return std::ranges::find(cards, tag.Other("PageSize").GetAscii()) != std::end(cards);
}
SDKChoiceBaseC ScanOrientations(SDKTagBaseC& tag) {
    // Values 1 and 3 are left for a card. Larger pages keep the standard choice.
    return IsCard(tag) ? List({1, 3}) : StandardChoice(tag);
}
SDKChoiceBaseC TotalOrientations(SDKTagBaseC& tag) {
    // A card has 6 and 8 here besides the two of ScanOrientations. Both lists depend on the same
    // test, so a new card needs only its name in IsCard.
    return IsCard(tag) ? List({1, 3, 6, 8}) : StandardChoice(tag);
}

SDKChoiceBaseC Curves(SDKTagBaseC& tag) {
    // Colour lacks 1, the "User Download". 7 is in both lists, so the fallback of Gamma fits
    // either way.
    return IsColour(tag) ? List({0, 7}, 7) : List({0, 1, 7}, 7);
}

SDKChoiceBaseC BrightnessAutomatics(SDKTagBaseC& tag) {
    const int limit = Can(tag).brightnessAutoLimit;
    // With a limit of 1 the choices are 0 and 1, beginning at 1; with a limit of 0 only 0 is left.
    // Pages that aren't black and white have 0 alone, which leaves BrightnessManual enabled for
    // them.
    return IsBitonal(tag) ? Range(0, limit, 1, limit) : One(0);
}

bool HasAreas(SDKTagBaseC& tag) {
    // BrightnessManual has a value for each "SubWindow", but is disabled while the brightness is
    // automatic. Areas are therefore offered only without it.
    return IsBitonal(tag) && !IsOn<"BrightnessAuto">(tag);
}

// clang-format off
constexpr const char* order[] = {
    "SkewStop", "MyScanType", "SerialNo", "FirmVersion", "MsgString", "ReplaceRoller", "CleanRoller",

    "IsGammaDownloadGrey", "GammaDataM", "GammaLengthM", "GammaDownloadedM", "IsGammaDownloadMono",

    "OSKAImprinterString", "ImprinterString", "ImprinterEnabled", "ImprinterType", "ImprinterSide", "ImprinterStep",
    "ImprinterOffset", "ImprinterOrient", "ImprinterOrientNumber", "ImprinterStart", "ImprinterBoldFontCheckbox",
    "ImprinterBoldFont", "ImprinterAutoIncrement",

    "LengthControl", "WhiteLevel", "FitToPage", "RemoveShadow", "FeedingSpeed", "DetectDoubleFeed", "GammaFile",
    "DitherFile", "LongPaper", "LightSource", "LampSide", "MyLightSource", "MyLightSourceF", "MyLightSourceB",
    "Gamma", "GammaEnabled", "DownloadGammaEnabled", "ImgEmphasis", "ImgEmphasisCombo",

    "Configurations...DefaultPageSize",

    "FilterEnabled...AnyFilterConfigureDlg", "BarcodeEnabled...PatchcodeParameters", "Deskew", "DeskewFillColor",
    "DeskewDirection", "BlackBorderRemoval", "SoftwareFeatures",

    "DetectControlSheet", "DetectControlSheetCheckbox", "SkipControlSheet", "Feeder...PageSize", "SubWindowEnabled",
    "XResolution...ImageLengthInch", "XPositionDriver", "YPositionDriver", "ImageWidthDriver", "ImageLengthDriver",
    "XPosition...Dither", "BrightnessAuto...Bell", "JobSepDetected", "DetectJobSep", "JobSepComboBox",
    "ContextLines", "EnhancedJBIG", "StopMode", "FeederOffset",
};
// clang-format on

}  // namespace

// The scanner's own rows, many of which depend on each other. DeskewFillColor and DeskewDirection
// need Deskew to be on, and all three need the image filters. BrightnessManual is enabled just
// when BrightnessAuto is off, and the contrast settings when "SubWindow" is off.
// ImprinterAutoIncrement has 1 as its one choice, and with that CountsOnBehindStack in
// imprinter.cpp is false. The fallback 2 of ImprinterOrient is an index into the orientations of
// SendImprint, so it has to stay within 1 to 4.
std::span<const Setting> LapwingSettings() {
    // clang-format off
    static const Setting own[] = {
        {.name = "MyScanType", .choice = List({0, 1}, 1)},

        {.name = "IsGammaDownloadMono", .fallback = OwnValue},

        {.name = "ImprinterStep", .fallback = 1},
        {.name = "ImprinterOrient", .fallback = 2},
        {.name = "ImprinterStart", .fallback = 1},
        {.name = "ImprinterAutoIncrement", .choice = One(1), .fallback = 1, .enabled = Never, .visible = Never},

        {.id = privateId, .name = "WhiteLevel", .choice = One(0), .enabled = Never, .saved = true},
        {.id = privateId, .name = "FitToPage", .choice = One(0), .saved = true},
        {.name = "Gamma", .choice = Curves, .fallback = 7, .enabled = Not<IsBitonal>,
         .texts = {{1, "User Download"}, {7, "Gamma for CRT"}, {anyOther, "Normal"}}},
        {.name = "GammaEnabled", .enabled = Not<IsBitonal>},
        {.name = "ImgEmphasis", .fallback = 2},
        {.name = "ImgEmphasisCombo", .fallback = 3},

        {.name = "PatchcodeEnabled", .saved = true},
        {.id = 4176, .name = "Deskew", .choice = List({0, 1}), .enabled = HasImageFilters},
        {.id = 4208, .name = "DeskewFillColor", .choice = List({0, 1}), .enabled = All<HasImageFilters, IsOn<"Deskew">>},
        {.id = 4212, .name = "DeskewDirection", .choice = List({0, 1, 2}, 1), .enabled = All<HasImageFilters, IsOn<"Deskew">>},
        {.id = 1403, .name = "BlackBorderRemoval", .choice = List({0, 1}), .enabled = HasImageFilters},

        {.name = "SubWindowCount", .keys = {"Window"}},
        {.name = "SubWindowEnabled", .choice = List({0, 1}), .enabled = HasAreas, .readOnly = Never, .saved = true},
        {.name = "ScanOrientation", .choice = ScanOrientations},
        {.name = "TotalOrientation", .choice = TotalOrientations},

        {.name = "BrightnessAuto", .choice = BrightnessAutomatics},
        {.name = "BrightnessManual", .keys = {"Window", "SubWindow"}, .fallback = 128, .enabled = Not<IsOn<"BrightnessAuto">>},
        {.name = "Brightness", .keys = {"Window", "SubWindow"}},
        {.name = "ContrastManual", .keys = {"Window"}, .fallback = 128, .enabled = Not<IsOn<"SubWindow">>},
        {.name = "Contrast", .keys = {"Window"}, .fallback = 128, .enabled = Not<IsOn<"SubWindow">>},

        {.id = 1824, .name = "ContextLines", .choice = One(3)},
        {.id = 1826, .name = "EnhancedJBIG", .choice = One(0)},
        {.id = 5002, .name = "JpegQuality", .choice = Range(1, 100, 1, 75), .readOnly = Never, .reported = false},
    };
    // clang-format on
    static const std::vector<Setting> settings = InOrder(order, {own, AreaOfEachPart()}, WendrelSettings());
    // The caller gets a span of this vector, which is static for that reason. The rows are merged
    // and sorted once, at the first call.
    return settings;
}
