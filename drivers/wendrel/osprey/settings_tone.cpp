// Kind of image, brightness and contrast, curves, halftones, colours that drop out.
#include <cmath>

#include "drivers/wendrel/osprey/settings.h"
#include "platform/system/numbers.h"

using namespace choice;
using namespace osprey::rules;

namespace {

// ---- Kind of image. A picture beside another one is in black and white

// Another kind of image is none of the preset's, whoever chooses it.
void LeavePreset(SDKTagBaseC& tag) {
    if (!Osprey(tag).isUsingPreset) tag.Other("UiSetting").SetCellLong(0, 0);
}

template <Condition isSecond = IsSecondPicture>
SDKChoiceBaseC KindOfImage(SDKTagBaseC& tag) {
    return !IsUnrestricted(tag) && isSecond(tag) ? One(1) : StandardChoice(tag);
}

// The kinds of image by one number, pictures beside it included.
enum Mode : int { Binary = 0, Grey = 4, Colour = 5, BinaryAndColour = 6, BinaryAndGrey = 7, AutoColour = 8 };

SDKChoiceBaseC Modes(SDKTagBaseC& tag) {
    const OspreyDriverC& driver = Osprey(tag);
    const bool hasBinary = OffersImageType(tag, 1, 1), hasGrey = OffersImageType(tag, 1, 8);
    const bool hasColour = !driver.isMonochrome && OffersImageType(tag, 3, 8);
    SDKChoiceBaseC modes;
    if (hasBinary) modes.Add(Binary);
    if (hasGrey) modes.Add(Grey);
    if (hasColour) modes.Add(Colour);
    if (hasBinary && hasGrey) modes.Add(BinaryAndGrey);
    if (hasBinary && hasColour) modes.Add(BinaryAndColour);
    if (hasColour && driver.hasAutoColour) modes.Add(AutoColour);
    return modes.GetCount() ? modes : One(Binary);
}

TagLong FetchMode(SDKTagBaseC& tag, int) {
    if (IsAutoColour(tag)) return AutoColour;
    const KeyValue first(tag.Other("Window"), 1);
    const bool hasTwo = HasTwoPictures(tag);
    if (tag.Other("SamplesPerPixel").GetLong() == 3) return hasTwo ? BinaryAndColour : Colour;
    if (tag.Other("BitsPerSample").GetLong() == 1) return Binary;
    return hasTwo ? BinaryAndGrey : Grey;
}

void StoreMode(SDKTagBaseC& tag, int, TagLong mode) {
    const bool hasTwo = mode >= BinaryAndColour;
    const bool isColour = mode == Colour || mode == BinaryAndColour || mode == AutoColour;
    SDKTagBaseC& autoColour = tag.Other("AutoColor");
    if (mode != AutoColour) autoColour.SetLong(0, 0);
    for (const char* count : {"WindowCountFront", "WindowCountBack"}) tag.Other(count).SetLong(0, 1 + hasTwo);
    for (const TagLong window : {1, -1}) {
        const KeyValue side(tag.Other("Window"), window);
        tag.Other("SamplesPerPixel").SetLong(0, isColour ? 3 : 1);
        tag.Other("BitsPerSample").SetLong(0, mode == Binary ? 1 : 8);
        tag.Other("PhotoMetric").SetLong(0, isColour ? 2 : 0);
    }
    if (mode == AutoColour) autoColour.SetLong(0, 1);
    tag.Other("MySide2").SetLong(0, 1);
}

// ---- Auto colour

bool CanTellColours(SDKTagBaseC& tag) {
    return Osprey(tag).hasAutoColour && !Osprey(tag).isMonochrome;
}
bool CanBeAutoColour(SDKTagBaseC& tag) {
    if (!CanTellColours(tag) || !HasTwoPictures(tag)) return false;
    return !Is<"ScanType", scan_type::Duplex>(tag) || Is<"WindowCountBack", 2>(tag);
}

// Whoever doesn't want it any more gets back what he had.
void StoreAutoColour(SDKTagBaseC& tag, int, TagLong isWanted) {
    SDKTagBaseC& mode = tag.Other("MyMode");
    if (mode.GetLong() != AutoColour) Osprey(tag).modeBeforeAutoColour = static_cast<int>(mode.GetLong());
    mode.SetLong(0, isWanted ? AutoColour : Osprey(tag).modeBeforeAutoColour);
}

constexpr int ratioUnit = 10000;

TagLong FetchColourRatio(SDKTagBaseC& tag, int) {
    return (tag.Other("ColorPixelRatio").GetRat() * ratioUnit).Whole();
}
void StoreColourRatio(SDKTagBaseC& tag, int, TagLong value) {
    tag.Other("ColorPixelRatio").SetRat(0, SDKRatC(value, ratioUnit));
}
std::string FetchColourPercent(SDKTagBaseC& tag) {
    return Localised("%.2f", {static_cast<double>(tag.Other("ColorPixelRatioHScroll").GetLong()) / 100});
}
void StoreColourPercent(SDKTagBaseC& tag, const std::string& text) {
    std::string plain = text;
    std::ranges::replace(plain, ',', '.');
    const double hundredths = ReadNumber(plain) * 100;
    const double inLimits = std::isnan(hundredths) ? 1 : std::clamp(hundredths, 1.0, 5000.0);
    constexpr double lost = 1e-6;  // by counting in binary; further digits don't matter
    tag.Other("ColorPixelRatioHScroll").SetLong(0, static_cast<TagLong>(inLimits + lost));
}

// ---- How pages come. What the computer changes, it delivers raw

// In one of the pictures.
bool DropsColours(SDKTagBaseC& tag) {
    return std::ranges::any_of(std::array{1, 2}, [&](int window) {
        const KeyValue picture(tag.Other("Window"), window);
        return IsOn<"MCDCheckBox">(tag);
    });
}
bool CanBeCompressed(SDKTagBaseC& tag) {
    const bool turnsBacks = IsOn<"DuplexType">(tag) && ScansBothSides(tag);
    return !turnsBacks && !IsAutoColour(tag) && !DropsColours(tag) && !Is<"Deskew2", 1, 3>(tag) &&
           !AnyOf<IsOn<"Crop2">, IsOn<"BorderRemoval">, IsOn<"RemoveBlankPage">, IsOn<"DoubleExposure">>(tag);
}
bool IsJpegIdle(SDKTagBaseC& tag) {
    const KeyValue first(tag.Other("Window"), 1);
    return IsBitonal(tag) || IsAutoColour(tag) || IsOn<"MCDCheckBox">(tag);
}

// ---- Brightness and contrast

// A part of the page that isn't used has none to change.
bool IsPartIdle(SDKTagBaseC& tag) {
    return IsOn<"SubWindow">(tag) && !IsOn<"SubWindowEnabled2">(tag);
}

// A colour page that goes beside one in black and white is delivered as it is.
bool IsPlainPicture(SDKTagBaseC& tag) {
    return HasTwoPictures(tag) && !IsSecondPicture(tag);
}
bool IsBrightnessFree(SDKTagBaseC& tag) {
    return !IsOn<"BrightnessAuto">(tag) && !IsPlainPicture(tag);
}
bool IsContrastFree(SDKTagBaseC& tag) {
    const bool isAutomatic = IsOn<"BrightnessAuto">(tag) && !IsOn<"WhichThreshold">(tag);
    return !isAutomatic && !IsPlainPicture(tag);
}
SDKChoiceBaseC BrightnessAutomatics(SDKTagBaseC& tag) {
    return IsUnrestricted(tag) || IsBitonal(tag) ? List({0, 1}) : One(0);
}
SDKChoiceBaseC Brightnesses(SDKTagBaseC& tag) {
    constexpr int automatic = -3;
    return IsOn<"BrightnessAuto">(tag) ? One(automatic) : Range(-3, 255, 1, 128);
}

// ---- Automatic thresholds

bool IsThresholdAutomatic(SDKTagBaseC& tag) {
    return IsOn<"BrightnessAuto">(tag) && IsBitonal(tag);
}
TagLong FetchDynamic(SDKTagBaseC& tag, int) {
    const TagLong adaptive = tag.Other("AdaptiveThreshold").GetLong();
    return adaptive < 6 ? adaptive : adaptive - 5;
}
void StoreDynamic(SDKTagBaseC& tag, int, TagLong value) {
    tag.Other("AdaptiveThreshold").SetLong(0, value);
}

// ---- Halftones

bool CanHaveHalftone(SDKTagBaseC& tag) {
    if (IsOn<"BrightnessAuto">(tag) || IsOn<"Crop2">(tag) || !Is<"Deskew2", 0, 1124>(tag)) return false;
    return IsBitonal(tag);
}

bool CanSeparate(SDKTagBaseC& tag) {
    return IsBitonal(tag) && !IsOn<"BrightnessAuto">(tag) && !IsOn<"NoiseReduction">(tag) &&
           !HasTwoPictures(tag);
}
bool CanLevelWhite(SDKTagBaseC& tag) {
    return !IsColour(tag) && !HasTwoPictures(tag);
}
bool HasNoise(SDKTagBaseC& tag) {
    return IsBitonal(tag) && !IsOn<"BrightnessAuto">(tag);
}

// ---- Curves: those of the scanner, tables from files, and the curves that the user has drawn

SDKChoiceBaseC Curves(SDKTagBaseC& tag) {
    constexpr int linear = 16, forScreens = 7;
    SDKChoiceBaseC curves = List({0, forScreens, linear, ownCurve});
    const auto count =
        IsUnrestricted(tag) ? OspreyDriverC::mostOwnCurves : Osprey(tag).GetOwnCurves(IsColour(tag)).count;
    for (int i = 0; i < count; ++i) curves.Add(firstOwnCurve + i);
    return curves;
}
std::string CurveText(SDKTagBaseC& tag, TagLong value) {
    switch (value) {
        case 0: return Localised("Normal");
        case ownCurve: return Localised("User Downloaded");
        case 7: return Localised("Gamma for CRT");
        case 16: return Localised("Linear");
        default: return Osprey(tag).GetOwnCurveName(IsColour(tag), value);
    }
}
// The user's own curves are known by their names: their numbers change when one of them is deleted.
void KeepCurveName(SDKTagBaseC& tag) {
    ShareSecondPicture(tag);
    SDKTagBaseC& name = tag.Other("CustomGammaName");
    name.SetAscii(Osprey(tag).GetOwnCurveName(IsColour(tag), tag.GetLong()));
    ShareSecondPicture(name);
}
bool CanHaveCurve(SDKTagBaseC& tag) {
    return !IsBitonal(tag) || tag.Other("Dither").GetAscii() != "None";
}

// ---- Colour

bool CanMatchColours(SDKTagBaseC& tag) {
    return IsColour(tag) && !Osprey(tag).isMonochrome;
}
bool CanChangeHue(SDKTagBaseC& tag) {
    return IsColour(tag) && !IsOn<"ColorMatching">(tag);
}
TagLong FetchHue(SDKTagBaseC& tag, int element) {
    return tag.Other("RedHue").GetLong(element);
}
void StoreHue(SDKTagBaseC& tag, int element, TagLong value) {
    tag.Other("RedHue").SetLong(element, value);
    tag.Other("BlueHue").SetLong(element, value);
}

// ---- Several colours that drop out at once. Their picture comes in colour, so the computer makes the halftone, too

bool CanDropSeveral(SDKTagBaseC& tag) {
    if (IsColour(tag) || IsAutoColour(tag) || tag.Other("Dither").GetAscii() == "User Downloaded")
        return false;
    const KeyValue first(tag.Other("Window"), 1);
    return HasColours(tag) && (!HasTwoPictures(tag) || IsColour(tag));
}
bool HasDropOuts(SDKTagBaseC& tag) {
    return Osprey(tag).GetDropOuts().count > 0;
}
SDKChoiceBaseC DropOuts(SDKTagBaseC& tag) {
    SDKChoiceBaseC conditions;
    for (int i = 0; i < Osprey(tag).GetDropOuts().count; ++i) conditions.Add(i);
    return HasDropOuts(tag) ? conditions : One(-1);
}
std::string DropOutText(SDKTagBaseC& tag, TagLong value) {
    const MCDConditions& conditions = Osprey(tag).GetDropOuts();
    return 0 <= value && value < conditions.count ? conditions.items[value].name : "";
}
// They are known by their names, as own curves are.
TagLong FetchDropOut(SDKTagBaseC& tag, int) {
    const std::string name = tag.Other("MCDCondName").GetAscii();
    TagLong place = Osprey(tag).GetDropOuts().count - 1;
    while (place >= 0 && DropOutText(tag, place) != name) --place;
    return place;
}
void StoreDropOut(SDKTagBaseC& tag, int, TagLong value) {
    tag.Other("MCDCondName").SetAscii(DropOutText(tag, value));
}

bool CanRemoveMoire(SDKTagBaseC& tag) {
    return !HasTwoPictures(tag) || IsAutoColour(tag);
}

}  // namespace

std::span<const Setting> ModeSettings() {
    // clang-format off
    static const Setting settings[] = {
        // A page may become another kind than the settings say, which is no order for the next ones.
        {.name = "SamplesPerPixel", .keys = {"Window"}, .choice = KindOfImage<>, .reported = false,
         .afterChange = LeavePreset},
        {.name = "BitsPerSample", .keys = {"Window"}, .choice = KindOfImage<>, .afterChange = LeavePreset},
        {.name = "MyMode", .choice = Modes, .saved = false, .fetch = FetchMode, .store = StoreMode,
         .texts = {{Binary, "Black and White"}, {Grey, "Gray"}, {Colour, "Color"}, {BinaryAndColour, "Black and White + Color"},
                   {BinaryAndGrey, "Black and White + Gray"}, {AutoColour, "Auto Color"}}},
        {.name = "PhotoMetric", .reported = false},
        {.name = "Compression", .keys = {"Window"}, .fallback = 1, .enabled = CanBeCompressed, .reported = false,
         .afterStore = ShareWithOtherSide, .afterChange = ForgetPreset},
        {.id = 5002, .name = "JpegQuality", .choice = Range(1, 100, 1, 75),
         .readOnly = AnyOf<IsSideLocked, IsJpegIdle>, .reported = false},
        {.id = 530, .name = "JPEGSampling", .choice = List({1, 2, 4}), .texts = {{1, "4:4:4"}, {2, "4:2:2"}, {4, "4:1:1"}}},
        {.id = 1813, .name = "JpegTransfer", .choice = List({0, 1}), .readOnly = AnyOf<IsSideLocked, IsJpegIdle>},

        {.id = 5792, .name = "AutoColor", .choice = List({0, 1}), .declared = CanTellColours, .enabled = CanBeAutoColour},
        {.name = "AutoColorCheckbox", .choice = List({0, 1}), .visible = CanTellColours, .saved = false,
         .fetch = FetchOther<"AutoColor">, .store = StoreAutoColour},
        {.name = "AutoColorEnable", .choice = List({0, 1}), .enabled = IsAutoColour, .visible = CanTellColours, .saved = false},
        {.name = "ColorEnable", .choice = List({0, 1}), .saved = false},
        {.id = 5793, .name = "ColorPixelRatio", .type = TypeRational,
         .choice = Range(SDKRatC(1, ratioUnit), SDKRatC(5000, ratioUnit), SDKRatC(1, ratioUnit), SDKRatC(10, ratioUnit))},
        {.name = "ColorPixelRatioHScroll", .choice = Range(1, 5000, 1, 10), .saved = false, .fetch = FetchColourRatio,
         .store = StoreColourRatio, .viewOf = {"ColorPixelRatio"}},
        {.name = "ColorPixelRatioEdit", .type = TypeAscii, .choice = Any(), .saved = false, .fetch = FetchColourPercent,
         .store = StoreColourPercent, .viewOf = {"ColorPixelRatio"}},
        {.id = 1804, .name = "IgnoreBackColor", .choice = List({0, 1})},

        {.id = 32512, .name = "BrightnessAuto", .keys = {"Window"}, .choice = BrightnessAutomatics, .readOnly = IsSideLocked,
         .afterStore = ShareWithOtherSide},
        {.name = "BrightnessManual", .keys = {"Window", "SubWindow"}, .fallback = 128, .enabled = IsBrightnessFree,
         .readOnly = IsPartIdle},
        {.name = "Brightness", .keys = {"Window", "SubWindow"}, .choice = Brightnesses, .fallback = 128},
        {.name = "ContrastManual", .keys = {"Window"}, .fallback = 128, .enabled = IsContrastFree},
        {.name = "Contrast", .keys = {"Window"}, .fallback = 128, .enabled = IsContrastFree},

        {.id = 4165, .name = "WhichThreshold", .keys = {"Window"}, .choice = List({0, 1}, 1), .enabled = IsOn<"BrightnessAuto">,
         .texts = {{0, "Automatic Threshold"}, {1, "Dynamic Threshold"}}},
        {.id = 1444, .name = "AutomaticThreshold", .keys = {"Window"}, .choice = List({1, 2, 3}),
         .enabled = All<IsThresholdAutomatic, Not<IsOn<"WhichThreshold">>>,
         .texts = {{1, "Mode 1"}, {2, "Mode 2"}, {anyOther, "Mode 3"}}},
        {.id = 1760, .name = "AdaptiveThreshold", .keys = {"Window"}, .choice = List({1, 2, 3, 4, 5, 6, 7, 8, 9, 10}, 8),
         .enabled = All<IsThresholdAutomatic, IsOn<"WhichThreshold">>},
        {.name = "DynamicThreshold", .choice = List({1, 2, 3, 4, 5}, 3), .enabled = All<IsThresholdAutomatic, IsOn<"WhichThreshold">>,
         .saved = false, .fetch = FetchDynamic, .store = StoreDynamic, .viewOf = {"AdaptiveThreshold"},
         .texts = {{0, "None"}, {1, "1 Light"}, {2, "2"}, {3, "3 Normal"}, {4, "4"}, {5, "5 Dark"}}},
        {.id = 1297, .name = "AutomaticSeparation", .keys = {"Window"}, .choice = List({0, 1}), .enabled = CanSeparate},

        {.name = "Dither", .keys = {"Window", "SubWindow"}, .enabled = CanHaveHalftone, .readOnly = IsPartIdle},
        {.id = 1352, .name = "DitherPattern", .choice = Range(0, 255).Elements(64), .afterStore = SwitchOn<"DitherDownloaded">},
        {.id = 1304, .name = "DitherLength", .choice = One(8)},
        {.name = "DitherDownLoadEnabled", .choice = List({0, 1}), .enabled = All<IsBitonal, Not<IsOn<"BrightnessAuto">>>,
         .saved = false},
        {.name = "DitherDownloaded", .choice = List({0, 1}), .saved = true},

        {.name = "Gamma", .keys = {"Window"}, .choice = Curves, .enabled = CanHaveCurve, .afterStore = KeepCurveName,
         .text = CurveText},
        {.name = "CustomGammaName", .type = TypeAscii, .keys = {"Window"}, .choice = AnyText(""), .saved = true},

        {.name = "ImgEmphasis", .keys = {"Window"}},
        {.name = "LightSource", .enabled = All<Not<IsColour>, Not<IsOn<"SubWindow">>, Not<IsOn<"MCDCheckBox">>>,
         .texts = {{1, "Red"}, {2, "Green"}, {3, "Blue"}, {anyOther, "None"}}},
        {.name = "WhiteLevel", .keys = {"Window"}, .enabled = CanLevelWhite},
        {.id = 1405, .name = "ReverseImage", .keys = {"Window"}, .choice = List({0, 1})},
        {.id = 1417, .name = "NoiseReduction", .keys = {"Window"}, .choice = List({0, 4, 5, 6, 7, 8, 9}), .enabled = HasNoise,
         .texts = {{0, "None"}, {4, "1x1 Matrix"}, {5, "2x2 Matrix"}, {6, "3x3 Matrix"}, {7, "4x4 Matrix"}, {8, "5x5 Matrix"},
                   {anyOther, "6x6 Matrix"}}},
        {.name = "NoiseKind", .keys = {"Window"}, .choice = List({1, 2}), .fallback = 1,
         .enabled = All<HasNoise, IsOn<"NoiseReduction">>, .saved = true, .texts = {{1, "White"}, {2, "Black and White"}}},

        {.id = 5510, .name = "ColorMatching", .choice = List({0, 1}), .declared = HasColours, .enabled = CanMatchColours,
         .visible = HasColours, .readOnly = IsSideLocked, .texts = {{1, "sRGB"}, {anyOther, "None"}}},
        {.name = "Hue", .choice = Range(1, 255, 1, 128), .fallback = 128, .enabled = CanChangeHue, .visible = HasColours,
         .saved = false, .fetch = FetchHue, .store = StoreHue, .viewOf = {"RedHue", "BlueHue"}},
        {.name = "RedHue", .choice = Range(1, 255, 1, 128), .fallback = 128, .enabled = CanChangeHue, .saved = true},
        {.name = "BlueHue", .choice = Range(1, 255, 1, 128), .fallback = 128, .enabled = CanChangeHue, .saved = true},
        {.id = 1799, .name = "MoireRemoval", .choice = List({0, 1}), .enabled = CanRemoveMoire, .readOnly = IsSideLocked},

        {.name = "MCDCheckBox", .keys = {"Window"}, .choice = List({0, 1}), .enabled = All<CanDropSeveral, HasDropOuts>,
         .visible = HasColours, .saved = true, .afterStore = ShareWithOtherSide},
        {.name = "MCDList", .choice = DropOuts, .fallback = -1, .enabled = IsOn<"MCDCheckBox">, .visible = HasColours,
         .saved = false, .fetch = FetchDropOut, .store = StoreDropOut, .viewOf = {"MCDCondName"}, .text = DropOutText},
        {.name = "MCDCondName", .type = TypeAscii, .choice = AnyText(""), .saved = true},
        {.name = "GrayModeDropOutEnable", .choice = One(1), .enabled = CanDropSeveral, .visible = HasColours, .saved = false},
    };
    // clang-format on
    return settings;
}
