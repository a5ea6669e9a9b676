/*
 * Joins this scanner's own rows with the service rows and the family's settings into one ordered
 * list. The functions before the table are hooked into its rows: they work out which values may be
 * chosen, whether a setting can be used, and what is read or written in its place. Most of them
 * ask the scanner's features and other settings of the window or side that is selected at the
 * time, so their answer changes with that selection. Cropping ties several rows together, as long
 * paper is kept in "CroppingType" and "DetectPageSize" and shown through "Cropping".
 */
#include "drivers/ostrel/godwit/settings.h"

#include <algorithm>

using namespace choice;
using namespace ostrel::rules;

namespace {

// ---- Long paper: one endless page. All pictures of a sheet are cropped so, or none

constexpr int longPaper = 4;  // of "Cropping"
// Long paper is recognised by this value while "DetectPageSize" is off; "Cropping" 4 is worked out
// from the two.
constexpr int endless = 2;    // ... and of "CroppingType"

// Both are needed: a scanner that can do it still loses the choice as soon as paper comes from
// elsewhere than the feeder.
bool CanCropLongPaper(SDKTagBaseC& tag) {
    return Has<&OstrelFeatures::cropsLongPaper>(tag) && ScansFromFeeder(tag);
}

// Asks the same condition as Croppings, so that endless pages and long paper are offered together
// or not at all.
SDKChoiceBaseC CroppingTypes(SDKTagBaseC& tag) {
    return CanCropLongPaper(tag) ? List({0, 1, endless}) : List({0, 1});
}
// The first three ways are there for every scanner. One that crops long paper but not to the
// document offers 0, 1, 2 and 4 at the feeder.
SDKChoiceBaseC Croppings(SDKTagBaseC& tag) {
    SDKChoiceBaseC ways = List({0, 1, 2});
    if (Has<&OstrelFeatures::cropsToDocument>(tag)) ways.Add(3);
    if (CanCropLongPaper(tag)) ways.Add(longPaper);
    return ways;
}

// Edges that are looked for come first, whatever the type says that waits meanwhile.
TagLong FetchAnyCropping(SDKTagBaseC& tag, int element) {
    // With "DetectPageSize" on, a "CroppingType" of 2 stays hidden and the family's answer counts;
    // once it is off, the same 2 shows as long paper again.
    const bool isEndless = !IsOn<"DetectPageSize">(tag) && Is<"CroppingType", endless>(tag);
    return isEndless ? longPaper : FetchCropping(tag, element);
}

// Writes to the window that is selected. "DetectPageSize" has to go off, or FetchAnyCropping would
// not report the long paper just set. When long paper ends, all three settings are left at 0.
void CropEndlessly(SDKTagBaseC& tag, bool isEndless) {
    Set<"DetectPageSize">(tag, 0);
    Set<"AggressiveCropping">(tag, 0);
    Set<"CroppingType">(tag, isEndless ? endless : 0);
}

// Stores the value for the selected window, then brings the side's other image and the other side
// into line if long paper began or ended.
void StoreAnyCropping(SDKTagBaseC& tag, int element, TagLong value) {
    // Has to be read before anything is stored, since the stores below change the settings it is
    // worked out from.
    const TagLong before = FetchAnyCropping(tag, element);
    // A store of the value already shown must not touch the settings behind it. If edges are
    // looked for while "CroppingType" is 2, storing the shown value again keeps that 2.
    if (value == before) return tag.SetCellLong(element, value);  // what waits behind it waits on
    const bool wasEndless = before == longPaper, isEndless = value == longPaper;
    // The family's store is not given long paper; that value is this file's own and is spread over
    // the three settings instead.
    if (isEndless)
        CropEndlessly(tag, true);
    else
        StoreCropping(tag, element, value);
    // A change from 1 to 2 concerns this window alone. From 1 to 4, or from 4 to 1, the others
    // must follow. An unrestricted caller sets each window by itself.
    if (wasEndless == isEndless || IsUnrestricted(tag)) return;
    SDKTagBaseC& window = tag.Other("Window");
    const TagLong current = window.GetLong();
    // If window 1 goes to long paper, 2, -1 and -2 become endless too; if it goes from 4 to 1,
    // those three get zeros and not the 1. The parts are written directly, as a store to
    // "Cropping" would come back into this function.
    for (const int other : {1, 2, -1, -2}) {
        if (other == current) continue;
        const KeyValue selected(window, other);
        CropEndlessly(tag, isEndless);
    }
}

// Long paper leaves 1 as the only choice; with any other cropping the standard choice holds.
SDKChoiceBaseC ScansAhead(SDKTagBaseC& tag) {
    return Is<"Cropping", longPaper>(tag) ? One(1) : StandardChoice(tag);
}

// ---- Sides and patch sheets

bool ReadsPatches(SDKTagBaseC& tag) {
    // "SideIndex" is 0 for the front and on for the back, so a setting may be usable on one side
    // and greyed on the other.
    return IsOn<"SideIndex">(tag) ? Has<&OstrelFeatures::readsPatchesBehind>(tag)
                                  : Has<&OstrelFeatures::readsPatchesInFront>(tag);
}
// One side that reads patches is enough to show the settings; ReadsPatches then decides for the
// selected side whether they can be used.
constexpr Condition readsAnyPatches =
    AnyOf<Has<&OstrelFeatures::readsPatchesInFront>, Has<&OstrelFeatures::readsPatchesBehind>>;

// Behind patch sheets both sides change between their pictures together.
bool HasOwnResolution(SDKTagBaseC& tag) {
    // If only the back is scanned, there is no front to follow, and the back counts as a side of
    // its own. In duplex, windows -1 and -2 can be set apart only while "TogglePatch" is off and
    // the scanner allows a resolution for each side.
    const bool isBack = tag.Other("Window").GetLong() < 0 && !Is<"ScanType", scan_type::BackOnly>(tag);
    return !isBack || (!IsOn<"TogglePatch">(tag) && HasSideResolution(tag));
}

// Small scanners get the same list and differ in the default alone.
SDKChoiceBaseC DotsPerInch(SDKTagBaseC& tag) {
    const SDKChoiceBaseC choice = StandardChoice(tag);
    return Has<&OstrelFeatures::isSmall>(tag) ? choice.Default(100) : choice;
}

// Compared by its text, so the name here must stay the same as that of the page size, letter for
// letter.
bool IsNamedPage(SDKTagBaseC& tag) {
    return tag.Other("PageSize").GetAscii() != "Scanner's Maximum";
}

// ---- Resolution and depth that the scanner itself works with

TagLong FetchScanResolution(SDKTagBaseC& tag, int) {
    // Stays 0 if no window is scanned, which ends up as 150 below.
    TagLong finest = 0;
    for (const int window : GetScannedWindows(tag.GetDriver())) {
        const KeyValue selected(tag.Other("Window"), window);
        finest = std::max<TagLong>(finest, tag.Other("XResolution").GetRat().Whole());
    }
    // One raw picture serves all windows, so the finest one decides. Windows at 100 and 150 give
    // 150, and 200 gives 200. Anything else above 150 gives 300: 240 does, and so does 600, as 300
    // is the most there is.
    return finest <= 150 ? 150 : finest == 200 ? 200 : 300;
}

// Tells the depth of the raw picture, whatever the application wants made of it. A side that sees
// no colour gives one byte a dot; a colour side gives six, or seven where grey comes with it.
TagLong FetchScannerBits(SDKTagBaseC& tag, int) {
    const OstrelFeatures& features = Driver(tag).GetFeatures();
    const bool seesColour = IsOn<"SideIndex">(tag) ? features.seesBackInColour : features.seesFrontInColour;
    return !seesColour ? 8 : features.givesGreyToo ? 56 : 48;
}

// ---- Tone, units, energy

SDKChoiceBaseC ColourTableNames(SDKTagBaseC& tag) {
    return TableNames(tag, Has<&OstrelFeatures::isSmall>(tag) ? "Text with Pictures" : "Mixed 1");
}

SDKChoiceBaseC LengthUnits(SDKTagBaseC& tag) {
    // The stored setting is text, and "0" stands for inches; any other text means centimetres.
    const bool usesInches = ReadDriverSetting("DefaultUnits", UsualUnits(Driver(tag))) == "0";
    return List({0, 1, 2}, usesInches ? UnitInches : UnitCentimetres);
}

// Small scanners may be set down to 5 minutes, others to 15. The default of 15 lies within both
// ranges.
SDKChoiceBaseC EnergySaverMinutes(SDKTagBaseC& tag) {
    return Range(Has<&OstrelFeatures::isSmall>(tag) ? 5 : 15, 60, 1, 15);
}

}  // namespace

// clang-format off
static constexpr const char* order[] = {
    "Configurations...ScanType", "UIScanMode", "UIPaperSource", "PlatenLength", "TwainScanMode...Window",
    "WindowCountFront", "WindowCountBack", "SubWindow", "SubWindowCount", "PageSize", "EnableArea", "FrontColorRes",
    "FrontBinaryRes", "HipXResolution", "XResolution...ImageLength", "PageOnDemand", "Mode...ScanBitsPerPixel",
    "Compression...FillOrder", "UIDither", "Dither", "ErrorDiffusion", "ColorReductMethod", "ColorMap",
    "CameraSelect", "CameraEnableFC", "CameraEnableFB", "CameraEnableBC", "CameraEnableBB", "Binarization",
    "BrightnessAuto...Contrast", "PatchCode", "PatchCodeType", "ControlSheet", "TogglePatchEffect", "TogglePatch",
    "PreviewResolution...FilterConfigureDlg",

    "SoftwareFeatures", "ATP", "Threshold", "iThresholding", "CopyButtonEnabled", "SideIndex", "DetectPageSize",
    "AggressiveCropping", "CroppingType", "Cropping", "DFActionLabel", "ImageID", "ImageCropping",
    "DFThicknessEnable", "UltrasonicSensitivity", "OSKADFThickness", "DFMinLength", "UIDFLength",
    "UIDFLengthAutoSet", "DFLength", "DFMaxLenMM", "DFMaxLenInch", "DFAlarm", "DFAction", "DFDetectStatus",
    "ShowCustomJpeg", "JpegQuantization", "JpegCustom", "JpegCustomLength", "HalftoneRemoval", "BorderFraming",
    "BorderRemoval", "SharpenImage", "OVSEnableXY", "OVSEnableY", "OVSEnableX", "YOverScanPixel", "YOverscanInch",
    "XOverScanPixel", "XOverscanInch", "Polarity", "NoiseFilterType", "TransportTimeout", "EnergySaverEnable",
    "EnergySaver", "AutoDeskew", "ColorDropoutEnable", "ColorDropout", "ColorDropoutBackground",
    "ColorDropoutThreshold", "ImprinterEnable", "ImprinterStringTag", "ImprinterText", "ImprinterText2",
    "ImprinterText3", "ImprinterText4", "ImprinterText5", "ImprinterText6", "ImprinterType", "ImprinterPresent",
    "ImprinterSide", "ImprinterLeadingZeroes", "ImprinterYOffset", "ImprinterYOffsetPixel", "ImprinterYOffsetInch",
    "ImprinterFormat", "ImprinterDateDelim", "ImprinterCounterDigits", "ImprinterCounterDigitsDialog",
    "ImprinterInitialValue", "ImprinterInitialValueStr", "ImprinterFontOrien", "ImprinterFont",
    "ImprinterOrientation", "ImprinterDateFormat", "EndorserString1", "EndorserString2", "EndorserString3",
    "ColorTable", "ColorToGray", "ColorCalibrate", "ImageOrderFront", "ImageOrderBack", "SkewDetected",
    "DetectedSkewAngle", "LastpageEndorser", "LastPageSide", "LastPageSize", "LastPageLevel", "LastPageID",
    "SoundFile", "ScannerBitsPerPixel", "SpecialDocumentMode", "ContinuousDocumentMode", "CalMode", "CalSource",
    "CalModeMsg", "HasPCard", "PCardEnable",
};
// clang-format on

std::span<const Setting> GodwitSettings() {
    // clang-format off
    static const Setting own[] = {
        {.name = "ScanType",
         .texts = {{scan_type::Automatic, "Automatic"}, {scan_type::Flatbed, "Flatbed"}, {scan_type::Duplex, "Duplex"},
                   {scan_type::BackOnly, "Simplex - Rear"}, {anyOther, "Simplex"}}},
        {.name = "UIPaperSource", .enabled = All<HasFlatbed, Not<Is<"UIScanMode", 2>>>, .visible = HasFlatbed},
        {.name = "ScanAhead", .choice = ScansAhead},
        {.name = "HipXResolution", .choice = List({150, 200, 300}, 300), .fetch = FetchScanResolution},
        {.name = "XResolution", .choice = DotsPerInch, .enabled = HasOwnResolution},
        {.name = "Units", .choice = LengthUnits},
        {.name = "ControlSheet", .enabled = ReadsPatches, .visible = readsAnyPatches},
        {.name = "TogglePatchEffect", .enabled = All<ReadsPatches, IsOn<"ControlSheet">>, .visible = readsAnyPatches},
        {.name = "TogglePatch", .enabled = All<ReadsPatches, Not<Is<"Cropping", longPaper>>>,
         .visible = readsAnyPatches},

        {.name = "CroppingType", .choice = CroppingTypes},
        {.name = "Cropping", .choice = Croppings, .saved = true, .fetch = FetchAnyCropping, .store = StoreAnyCropping,
         .texts = {{0, "Fixed To Transport"}, {1, "Automatic"}, {2, "Aggressive"}, {3, "Relative To Document"},
                   {longPaper, "Long Paper"}, {anyOther, "Invalid Value"}}},
        {.name = "UIDFLengthAutoSet", .enabled = All<IsOn<"DFLength">, IsNamedPage>},
        {.name = "ImageID", .choice = List({3, 4, 5})},
        {.name = "ImageCropping", .keys = {"Window"}, .choice = List({0, 1, 2, 3, 4, 16, 24})},
        {.id = 5712, .name = "BorderFraming", .keys = {"Window"}, .choice = List({0, 1}), .enabled = IsBitonal},
        {.name = "BorderRemoval", .keys = {"Window"}, .choice = One(1), .enabled = IsBitonal, .saved = true},
        {.id = 1525, .name = "SharpenImage", .keys = {"Window"}, .choice = List({0, 1}), .enabled = Not<IsBitonal>},
        {.name = "TransportTimeout", .choice = Range(3, 30, 1, 8)},
        {.name = "EnergySaver", .choice = EnergySaverMinutes},
        {.name = "ColorTable", .choice = ColourTableNames},
        {.id = 5086, .name = "LastpageEndorser", .type = TypeAscii, .choice = AnyText("")},
        {.id = 1766, .name = "LastPageLevel", .choice = Any(0)},
        {.name = "ScannerBitsPerPixel", .keys = {"Window"}, .choice = List({8, 48, 56}, 48), .fetch = FetchScannerBits},
        {.name = "SpecialDocumentMode", .choice = List({0, 1}), .enabled = Has<&OstrelFeatures::scansSpecialDocuments>,
         .saved = true},
        {.name = "ContinuousDocumentMode", .choice = List({0, 1}),
         .enabled = All<ScansFromFeeder, Is<"CroppingType", endless>>},
    };
    // clang-format on
    static const std::vector<Setting> settings = WithOstrel(order, {own, GodwitServiceSettings()});
    // Static like the rows it is made from, because callers keep only a span.
    return settings;
}
