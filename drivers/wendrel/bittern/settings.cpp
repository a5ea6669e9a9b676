// What the scanners can be set to, in the order in which applications see it. What has no row, or what a row leaves out,
// is as in the family (drivers/wendrel/settings*.cpp) or in the kit.
#include "drivers/wendrel/settings.h"

#include <cstdlib>

#include "drivers/wendrel/bittern/driver.h"

using namespace choice;
using namespace wendrel::rules;

namespace {

// Describes the settings of these scanners as a table of rows, and holds the rules that the rows
// point to: which values can be chosen, when a setting is enabled and what happens after it is
// stored. Several rows are views without a value of their own. Their fetch functions work the
// value out from another setting, and their store functions write it back there, so two views of
// one setting must each keep the other's part. Settings with keys have several values, and the
// side, area or counter has to be selected before one is read or written. BitternSettings joins
// the rows with those of the family.
constexpr auto blackRollers = Has<&Features::hasBlackRollers>;

// ---- Sides and the areas on them in one list: 1 and -1 the sides, 2 to 4 and -2 to -4 their areas

SDKChoiceBaseC SidesAndAreas(SDKTagBaseC& tag) {
    // An area is numbered one above its place, with the sign of its side, because 1 and -1 are the
    // sides themselves. Two areas on the front and one on the back give 0, 1, -1, 2, 3, -2.
    SDKChoiceBaseC list = List({0, 1, -1});
    for (const int side : {1, -1}) {
        // SubWindowCount has a value for each window, so the side is selected before the count is
        // read.
        const KeyValue selected(tag.Other("Window"), side);
        const TagLong areas = tag.Other("SubWindowCount").GetLong();
        for (int area = 1; area <= areas; ++area) list.Add(side * (area + 1));
    }
    return list;
}
// Takes the numbers of SidesAndAreas apart again: -3 selects window -1 and area 2, 1 selects
// window 1 and area 0, and 0 sets both to 0. ImageSubWindow and OnlySubWindow share this.
void SelectSideAndArea(SDKTagBaseC& tag) {
    const TagLong value = tag.GetCellLong();
    tag.Other("Window").SetLong(0, value < 0 ? -1 : value > 0);
    tag.Other("SubWindow").SetLong(0, value == 0 ? 0 : std::abs(value) - 1);
}

// The side is a template argument, 1 or -1, so that the front and back rows can each name a plain
// function without passing a side.
template <int window>
TagLong FetchAreaCount(SDKTagBaseC& tag, int) {
    const KeyValue side(tag.Other("Window"), window);
    return tag.Other("SubWindowCount").GetLong();
}
// Must select the same window as FetchAreaCount with the same argument, or the row would read back
// another side's count.
template <int window>
void StoreAreaCount(SDKTagBaseC& tag, int, TagLong count) {
    const KeyValue side(tag.Other("Window"), window);
    tag.Other("SubWindowCount").SetLong(0, count);
}

// The one that is looked at isn't used: its tone changes nothing.
bool IsAreaIdle(SDKTagBaseC& tag) {
    // With two areas in use, area 3 is idle and area 2 is not. Area 0, the side itself, can't be
    // idle, as no count is below 0.
    return tag.Other("SubWindow").GetLong() > tag.Other("SubWindowCount").GetLong();
}

// ---- A threshold that follows the paper. "AdaptiveThreshold" counts 1 to 5, and from 6 on for scans with 16 levels

bool IsAutomaticallyBitonal(SDKTagBaseC& tag) {
    // Three things have to come together: a picture in black and white, automatic brightness, and
    // WhichThreshold. Without the last, AutomaticThreshold is enabled in place of the settings
    // that depend on this.
    return IsBitonal(tag) && IsOn<"WhichThreshold">(tag) && IsOn<"BrightnessAuto">(tag);
}
// Narrows the rule above to scanners that don't lack the 16 levels.
bool KnowsGreyThreshold(SDKTagBaseC& tag) {
    return IsAutomaticallyBitonal(tag) && !Has<&Features::lacksGreyThreshold>(tag);
}
// Splits the range of AdaptiveThreshold in two halves, 1 to 5 and 6 to 10. The four functions
// below rely on it, and so do the rows with their ranges.
constexpr int coarse = 5;
TagLong FetchThreshold(SDKTagBaseC& tag, int) {
    // Folds both halves onto 1 to 5: 3 and 8 give 3, 5 and 10 give 5. Adding 4 rather than taking
    // away 1 keeps the remainder from going negative at 0.
    return (tag.Other("AdaptiveThreshold").GetLong() + coarse - 1) % coarse + 1;
}
// Keeps the half that is set now and changes the place in it: storing 4 while the value is 8 gives
// 9, and while it is 3 gives 4.
void StoreThreshold(SDKTagBaseC& tag, int, TagLong value) {
    tag.Other("AdaptiveThreshold").SetLong(0, value + (IsOn<"DynamicThreshGray4Bit">(tag) ? coarse : 0));
}
// The half alone decides: 5 still gives 0, and 6 gives 1.
TagLong FetchCoarse(SDKTagBaseC& tag, int) {
    return tag.Other("AdaptiveThreshold").GetLong() > coarse;
}
// The counterpart of StoreThreshold: keeps the place and changes the half. Switching 9 off gives
// 4, switching 4 on gives 9. A value already in the wanted half stays as it is.
void StoreCoarse(SDKTagBaseC& tag, int, TagLong isCoarse) {
    tag.Other("AdaptiveThreshold")
        .SetLong(0, tag.Other("DynamicThreshold").GetLong() + (isCoarse ? coarse : 0));
}

// Separation waits until noise reduction is off, besides needing black and white without automatic
// brightness.
bool CanSeparate(SDKTagBaseC& tag) {
    return IsBitonal(tag) && !IsOn<"NoiseReduction">(tag) && !IsOn<"BrightnessAuto">(tag);
}
// The rule for halftones and noise reduction, and the first condition for areas in CanHaveAreas.
bool IsBitonalByHand(SDKTagBaseC& tag) {
    return IsBitonal(tag) && !IsOn<"BrightnessAuto">(tag);
}

// The scanner alone knows a pattern of the user's own, and the host makes the areas.
constexpr std::string_view ownPattern = "User Downloaded";
// A whole side gets the standard choice. Inside an area the scanner's halftones are listed anew
// without the user's own pattern.
SDKChoiceBaseC Halftones(SDKTagBaseC& tag) {
    if (!IsOn<"SubWindow">(tag)) return StandardChoice(tag);
    std::vector<SDKAsciiChoiceItemC> items;
    // The number is taken from the length of the list, not from the place in the scanner's list,
    // so the skipped pattern leaves no gap: if it is the second of three, the others get 1 and 2.
    for (const std::string& name : tag.GetDriver().GetCapabilities().dithers)
        if (name != ownPattern) items.push_back({name, static_cast<LONG>(items.size()) + 1, 0});
    return TextList(std::move(items));
}
// The other half of the rule in Halftones: areas don't offer the user's pattern, and with that
// pattern no areas are offered. Dither has keys, so the one looked at is that of the selected
// window and area.
bool CanHaveAreas(SDKTagBaseC& tag) {
    return IsBitonalByHand(tag) && !IsOn<"Crop">(tag) && !IsOn<"AutomaticSeparation">(tag) &&
           tag.Other("Dither").GetAscii() != ownPattern;
}

// ---- Deskewing: 1 as it is, 3 with smooth edges

TagLong FetchSmooth(SDKTagBaseC& tag, int) {
    // Both 0 and 1 give 0, so this view can't tell a page that isn't deskewed from one deskewed
    // without smoothing.
    return tag.Other("Deskew").GetLong() == 3;
}
void StoreSmooth(SDKTagBaseC& tag, int, TagLong isSmooth) {
    SDKTagBaseC& deskew = tag.Other("Deskew");
    // Deskewing that is off stays off. Writing 1 or 3 regardless would switch it on through an
    // option that is only about edges.
    if (deskew.GetLong() != 0) deskew.SetLong(0, isSmooth ? 3 : 1);
}

// Grey and colour can use a curve, black and white only without a halftone.
bool UsesCurves(SDKTagBaseC& tag) {
    return !IsBitonal(tag) || tag.Other("Dither").GetAscii() == "None";
}

// ---- The imprinter's second counter

TagLong FetchSecondStart(SDKTagBaseC& tag, int) {
    // ImprinterStart has one value for each counter, and key 1 is the second. Without the key, the
    // value of whichever counter is selected would come back.
    const KeyValue second(tag.Other("ImprinterWhichCounter"), 1);
    return tag.Other("ImprinterStart").GetLong();
}
// Writes under the same key as FetchSecondStart, so the first counter's start is left alone.
void StoreSecondStart(SDKTagBaseC& tag, int, TagLong value) {
    const KeyValue second(tag.Other("ImprinterWhichCounter"), 1);
    tag.Other("ImprinterStart").SetLong(0, value);
}

// clang-format off
constexpr const char* order[] = {
    "Crop", "BorderRemoval", "Deskew", "DeskewOption", "ImageSubWindow", "OnlySubWindow", "SkewStop",
    "IsTwainAreaGrey", "IsPatchcodeGrey", "DeskewPitch", "DeskewGradient", "DitherPattern", "DitherLength",
    "IsGammaDownloadGrey", "GammaDataM", "GammaDataR", "GammaDataG", "GammaDataB", "GammaLengthM", "GammaLengthR",
    "GammaLengthG", "GammaLengthB", "GammaDownloadedM", "GammaDownloadedR", "GammaDownloadedG", "GammaDownloadedB",
    "IsGammaDownloadMono", "WhichThreshold", "AdaptiveThreshold", "DynamicThreshold", "DynamicThreshGray4Bit",
    "AutomaticSeparation", "AutomaticThreshold", "WhiteLevel", "FitToPage", "RemoveShadow", "ReverseImage",
    "MirrorImage", "GammaFile", "DitherFile", "LightSource", "LampSide", "MyLightSource", "MyLightSourceF",
    "MyLightSourceB", "Gamma", "GammaEnabled", "DownloadGammaEnabled", "NoiseReduction", "ImgEmphasis",
    "ImgEmphasisCombo",

    "MyScanType", "SerialNo", "FirmVersion", "MsgString", "ReplaceRoller", "CleanRoller", "OSKAImprinterString",
    "ImprinterString", "ImprinterEnabled", "ImprinterWhichCounter", "ImprinterType", "ImprinterSide",
    "ImprinterStep", "ImprinterOffset", "ImprinterOrient", "ImprinterOrientNumber", "ImprinterStart",
    "ImprinterBoldFontCheckbox", "ImprinterBoldFont", "ImprinterStart2", "ImprinterStep2", "ImprinterAutoIncrement",
    "LengthControl", "FeedingSpeed", "Sensitivity", "DoubleFeedAction", "DetectDoubleFeed", "DetectPageSize",
    "LongPaper",

    "Configurations...DefaultPageSize", "DetectControlSheet", "DetectControlSheetCheckbox", "SkipControlSheet",
    "Feeder...SubWindowCount", "SubWindowCountF", "SubWindowCountB", "WindowCountFront...PageSize",
    "SubWindowEnabled", "XResolution...ImageLengthInch", "XPositionDriver", "YPositionDriver", "ImageWidthDriver",
    "ImageLengthDriver", "XPosition...Dither", "DitherDownLoadEnabled", "ColorReductMethod...DetectJobSep",
    "JobSepComboBox", "ContextLines", "EnhancedJBIG", "StopMode", "FeederOffset",
};
// clang-format on

}  // namespace

// Both tables are static, so they are built at the first call and later calls get the same rows. A
// view needs the setting it names in viewOf, and its choice has to fit that one: AdaptiveThreshold
// starts at 8, which its two views show as 3 and 1, their own defaults. In the texts, anyOther
// stands for values without an entry; in OnlySubWindow that is 2, shown as the first front area. A
// new setting needs its row here and its place in the order above.
std::span<const Setting> BitternSettings() {
    // clang-format off
    static const Setting own[] = {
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
        {.name = "IsTwainAreaGrey", .choice = One(0), .saved = false},
        {.name = "IsPatchcodeGrey", .choice = One(0), .enabled = Not<IsOn<"DetectPageSize">>, .saved = false},
        {.id = 1125, .name = "DeskewPitch", .choice = Any(0)},
        {.id = 1127, .name = "DeskewGradient", .choice = Any(0)},
        {.id = 1352, .name = "DitherPattern", .choice = Range(0, 255).Elements(256)},
        {.id = 1304, .name = "DitherLength", .choice = One(8)},
        {.name = "IsGammaDownloadMono", .texts = {{1, "Selected"}, {anyOther, "Not Selected"}}},
        {.id = 4165, .name = "WhichThreshold", .choice = One(1), .enabled = IsOn<"BrightnessAuto">, .readOnly = Never},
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
        {.name = "WhiteLevel", .enabled = Not<IsColour>},
        {.id = 1405, .name = "ReverseImage", .choice = List({0, 1}), .readOnly = Never},
        {.id = 1401, .name = "MirrorImage", .choice = List({0, 1}), .readOnly = Never},
        {.name = "Gamma", .enabled = UsesCurves},
        {.name = "GammaEnabled", .enabled = UsesCurves},
        {.id = 1417, .name = "NoiseReduction", .choice = List({0, 4, 5, 6, 7, 8, 9}), .enabled = IsBitonalByHand, .readOnly = Never,
         .texts = {{0, "None"}, {4, "1x1 Matrix"}, {5, "2x2 Matrix"}, {6, "3x3 Matrix"}, {7, "4x4 Matrix"}, {8, "5x5 Matrix"},
                   {anyOther, "6x6 Matrix"}}},

        // ---- Paper, imprinter, rollers
        {.name = "ImprinterWhichCounter", .choice = List({0, 1}), .readOnly = Never, .saved = true},
        {.name = "ImprinterSide", .choice = One(0)},
        {.name = "ImprinterStart", .keys = {"ImprinterWhichCounter"}},
        {.id = 5332, .name = "ImprinterStart2", .choice = Any(), .saved = false, .fetch = FetchSecondStart, .store = StoreSecondStart,
         .viewOf = {"ImprinterStart"}},
        {.id = 5330, .name = "ImprinterStep2", .choice = Any(), .saved = false, .fetch = FetchSecondStart, .store = StoreSecondStart,
         .viewOf = {"ImprinterStart"}},
        {.id = 5370, .name = "ImprinterAutoIncrement"},
        {.id = 1403, .name = "DetectPageSize", .choice = List({0, 1}), .enabled = Not<Is<"ManualFeed", 1>>, .readOnly = Never},

        // ---- The usual ones
        {.name = "SubWindow", .choice = Range(0, 3), .readOnly = Never},
        {.name = "SubWindowCount", .keys = {"Window"}, .readOnly = Never},
        {.name = "SubWindowCountF", .choice = Range(0, 3), .readOnly = Never, .saved = false, .fetch = FetchAreaCount<1>,
         .store = StoreAreaCount<1>, .viewOf = {"SubWindowCount"}},
        {.name = "SubWindowCountB", .choice = Range(0, 3), .readOnly = Never, .saved = false, .fetch = FetchAreaCount<-1>,
         .store = StoreAreaCount<-1>, .viewOf = {"SubWindowCount"}},
        {.name = "SubWindowEnabled", .choice = List({0, 1}), .enabled = CanHaveAreas, .readOnly = Never, .saved = true},
        {.name = "Dither", .keys = {"Window", "SubWindow"}, .choice = Halftones, .enabled = IsBitonalByHand, .readOnly = IsAreaIdle},
        {.name = "DitherDownLoadEnabled", .choice = List({0, 1}), .enabled = IsBitonalByHand, .saved = true},
        {.name = "BrightnessAuto", .fallback = 0, .enabled = IsBitonal, .readOnly = Never},
        {.name = "BrightnessManual", .keys = {"Window", "SubWindow"}, .fallback = 128, .enabled = Not<IsOn<"BrightnessAuto">>,
         .readOnly = IsAreaIdle},
        {.name = "Brightness", .keys = {"Window", "SubWindow"}},
        {.name = "ContrastManual", .keys = {"Window"}, .fallback = 128, .enabled = Not<IsOn<"SubWindow">>},
        {.name = "Contrast", .keys = {"Window"}, .fallback = 128, .enabled = Not<IsOn<"SubWindow">>},
        {.id = 1824, .name = "ContextLines", .choice = One(3)},
        {.id = 1826, .name = "EnhancedJBIG", .choice = One(0)},
        {.id = 5002, .name = "JpegQuality", .choice = Range(1, 100, 1, 75), .readOnly = Never, .reported = false},
        {.name = "DebugStr_1", .type = TypeAscii, .choice = Any(), .saved = false},
        {.name = "DebugStr_2", .type = TypeAscii, .choice = Any(), .saved = false},
        {.name = "DebugStr_3", .type = TypeAscii, .choice = Any(), .saved = false},
        {.name = "DebugStr_4", .type = TypeAscii, .choice = Any(), .saved = false},
        {.name = "DebugStr_5", .type = TypeAscii, .choice = Any(), .saved = false},

        // ---- The counter that the scanner itself keeps
        {.name = "CounterStart", .choice = Range(0, 9999999), .enabled = IsOn<"ImprinterEnabled">, .readOnly = Never, .saved = false},
        {.name = "CounterStep", .choice = List({1, 2, 3, 4, 5, 6, 7, 8, 9}), .enabled = IsOn<"ImprinterEnabled">, .readOnly = Never,
         .saved = false},
        {.name = "CounterShown", .choice = List({0, 1}), .enabled = IsOn<"ImprinterEnabled">, .readOnly = Never, .saved = false},
    };
    // clang-format on
    static const std::vector<Setting> settings = InOrder(order, {own, AreaOfEachPart()}, WendrelSettings());
    // The span points into the static vector, so callers may keep it after the call.
    return settings;
}
