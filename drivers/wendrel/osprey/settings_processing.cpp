// What becomes of the pages: straightened, cropped, left out, both sides on one; and how paper comes.
#include "drivers/wendrel/osprey/settings.h"

using namespace choice;
using namespace osprey::rules;

namespace {

// Being one more value of "Deskew2", it excludes 1 and 3, the values that straighten.
constexpr TagLong readsSkewOnly = 1124;  // of "Deskew2": the scanner straightens, the computer doesn't

// ---- Straightening and cropping. The paper's edge must be seen, or print that tells how it lies

bool CanFindPaper(SDKTagBaseC& tag) {
    // Either is enough: a detection level, or black rollers. Cropping depends on this alone.
    return Osprey(tag).hasDetectionLevel || Has<&Features::hasBlackRollers>(tag);
}

// Wider than CanFindPaper: a scanner that straightens on white can be offered "Deskew2" while
// "Crop2" stays disabled.
bool CanStraighten(SDKTagBaseC& tag) {
    return Osprey(tag).straightensOnWhite || CanFindPaper(tag);
}

// The checkbox is ticked for 1 and 3. With readsSkewOnly it is clear, as that value belongs to the
// other checkbox.
TagLong FetchDeskew(SDKTagBaseC& tag, int) {
    return Is<"Deskew2", 1, 3>(tag);
}
// Clearing this box must not clear the one for reading skew: from readsSkewOnly the value stays
// readsSkewOnly, from 1 or 3 it becomes 0. Ticking gives plain 1, so an option chosen before (3)
// is gone.
void StoreDeskew(SDKTagBaseC& tag, int, TagLong isWanted) {
    const bool readsSkew = IsOn<"ReadSkewDataCheckbox">(tag);
    tag.Other("Deskew2").SetLong(0, isWanted ? 1 : readsSkew ? readsSkewOnly : 0);
}
TagLong FetchDeskewOption(SDKTagBaseC& tag, int) {
    return Is<"Deskew2", 3>(tag);
}
// Clearing the option goes back to 1 and not to 0, so straightening itself stays on.
void StoreDeskewOption(SDKTagBaseC& tag, int, TagLong isWanted) {
    tag.Other("Deskew2").SetLong(0, isWanted ? 3 : 1);
}
// The option refines straightening and needs it to be on. Two pictures of a side rule it out,
// except when they come from automatic colour.
bool CanHaveDeskewOption(SDKTagBaseC& tag) {
    return Is<"Deskew2", 1, 3>(tag) && (!HasTwoPictures(tag) || IsAutoColour(tag));
}
TagLong FetchReadSkew(SDKTagBaseC& tag, int) {
    return Is<"Deskew2", readsSkewOnly>(tag);
}
// Ticking replaces 1 or 3 as well. In the table the box is enabled only at readsSkewOnly or 0, so
// it doesn't compete with straightening that is on.
void StoreReadSkew(SDKTagBaseC& tag, int, TagLong isWanted) {
    tag.Other("Deskew2").SetLong(0, isWanted ? readsSkewOnly : 0);
}

bool HasDetectionLevel(SDKTagBaseC& tag) {
    return Osprey(tag).hasDetectionLevel;
}
// The detection level has an effect only when something looks for the paper, so the table enables
// it under this condition and shows it whenever the scanner has one.
bool FindsPaper(SDKTagBaseC& tag) {
    return IsOn<"Crop2">(tag) || IsOn<"Deskew2">(tag);
}

// ---- A margin around the page

bool CanHaveMargin(SDKTagBaseC& tag) {
    // A margin is for pages left as they lie. Values 1 and 3 of "Deskew2" and cropping exclude it;
    // reading the skew alone doesn't.
    return Is<"Deskew2", 0, readsSkewOnly>(tag) && !IsOn<"Crop2">(tag);
}
// Worked out from "Margin", with no store beside it. Both results have to be in the row's choice,
// which is 0 and 18.
TagLong FetchMarginWidth(SDKTagBaseC& tag, int) {
    constexpr TagLong millimetres = 18;
    return IsOn<"Margin">(tag) ? millimetres : 0;
}

// ---- Blank pages

bool CanRemoveBlankPages(SDKTagBaseC& tag) {
    // Blank pages can't be left out while both sides make one page or while sheets reset the
    // counter.
    return !IsOn<"DoubleExposure">(tag) && !IsOn<"CounterReset">(tag);
}
// Scroll bars need whole numbers, so the ratio is counted in ten-thousandths: the range 20 to 500
// is 0.2 % to 5 %. The same bounds stand in the rows of "RemoveBlankPageRatio" and its scroll bar
// and must be changed together.
constexpr int ratioUnit = 10000;
TagLong FetchBlankRatio(SDKTagBaseC& tag, int) {
    return (tag.Other("RemoveBlankPageRatio").GetRat() * ratioUnit).Whole();
}
// The fraction is stored as value over ratioUnit without a detour through floating point, so 125
// is kept as 125/10000 and read back as 125.
void StoreBlankRatio(SDKTagBaseC& tag, int, TagLong value) {
    tag.Other("RemoveBlankPageRatio").SetRat(0, SDKRatC(value, ratioUnit));
}
// 100.0 makes this a floating-point division; in whole numbers 20 would give 0. One decimal is
// shown, so 21 and 22 both read as 0.2 %, like 20.
std::string BlankRatioText(SDKTagBaseC&, TagLong value) {
    return Localised("%.1f %%", {100.0 * static_cast<double>(value) / ratioUnit});
}

// ---- Paper

bool CanObeyControlSheets(SDKTagBaseC& tag) {
    // Excluding blank page removal here leaves one of the two features disabled when the other is
    // on.
    return !HasTwoPictures(tag) && !IsOn<"RemoveBlankPage">(tag) && CanDetectControlSheets(tag);
}
// Filters work on a single picture with one bit for each sample.
bool CanHaveFilters(SDKTagBaseC& tag) {
    return HasImageFilters(tag) && !HasTwoPictures(tag) && Is<"BitsPerSample", 1>(tag);
}

// ---- Counter of the imprinter

void PrepareCounterReset(SDKTagBaseC& tag) {
    // The row has its own afterChange, so the general one isn't put in and the preset must be
    // forgotten here.
    ForgetPreset(tag);
    const TagLong reset = tag.GetLong();
    // The comparison relies on the numbers: patch codes must be below Separator and
    // DroppedSeparator not below it. For separation sheets neither patch codes nor job separation
    // are touched.
    if (reset >= Separator) return;
    // A counter that waits for a patch code needs patch codes to be read. Going back to 0 doesn't
    // turn them off again, since they may be wanted for something else.
    if (reset != 0) tag.Other("PatchcodeEnabled").SetLong(0, 1);
    // Reached for 0 and for the patch codes alike.
    tag.Other("DetectJobSep").SetLong(0, 0);
}
// There must be a counter in use, and one picture of each side.
bool CanResetCounter(SDKTagBaseC& tag) {
    return IsOn<"ImprinterEnabled">(tag) && !HasTwoPictures(tag);
}

}  // namespace

// The three checkboxes for straightening are views of "Deskew2" and aren't saved, so one value is
// the truth and they can't contradict it. Rows without an id, such as "ShowResult" or
// "DetectionLevel", have to say .saved = true to become part of presets. Most choices about the
// sheet as a whole are read-only while a single side is looked at.
std::span<const Setting> ProcessingChoices() {
    // clang-format off
    static const Setting settings[] = {
        {.id = 5718, .name = "Crop2", .choice = List({0, 1}), .enabled = CanFindPaper, .readOnly = IsSideLocked},
        {.id = 1812, .name = "CropOption", .choice = List({0, 1}), .enabled = IsOn<"Crop2">, .readOnly = IsSideLocked},
        {.id = 1796, .name = "BorderRemoval", .choice = List({0, 1}), .enabled = Has<&Features::hasBlackRollers>,
         .readOnly = IsSideLocked},
        {.id = 1110, .name = "Deskew2", .choice = List({0, 1, 3, readsSkewOnly}), .enabled = CanStraighten, .readOnly = IsSideLocked},
        {.name = "DeskewCheckbox", .choice = List({0, 1}), .enabled = CanStraighten, .readOnly = IsSideLocked, .saved = false,
         .fetch = FetchDeskew, .store = StoreDeskew, .viewOf = {"Deskew2"}},
        {.name = "DeskewOption", .choice = List({0, 1}), .enabled = CanHaveDeskewOption, .readOnly = IsSideLocked, .saved = false,
         .fetch = FetchDeskewOption, .store = StoreDeskewOption, .viewOf = {"Deskew2"}},
        {.name = "ReadSkewDataCheckbox", .choice = List({0, 1}), .enabled = All<Not<IsOn<"LongPaper">>, Is<"Deskew2", readsSkewOnly, 0>>,
         .readOnly = IsSideLocked, .saved = false, .fetch = FetchReadSkew, .store = StoreReadSkew, .viewOf = {"Deskew2"}},
        {.id = 1125, .name = "DeskewPitch", .choice = Any(), .saved = false},
        {.id = 1127, .name = "DeskewGradient", .choice = Any(), .saved = false},
        {.name = "DetectionLevel", .choice = List({0, 1}), .enabled = All<HasDetectionLevel, FindsPaper>, .visible = HasDetectionLevel,
         .readOnly = IsSideLocked, .saved = true},
        {.id = 5316, .name = "Margin", .choice = List({0, 1}), .enabled = CanHaveMargin, .readOnly = IsSideLocked},
        {.id = 5317, .name = "Margin_mm", .choice = List({0, 18}), .saved = false, .fetch = FetchMarginWidth},

        {.id = 5440, .name = "RemoveBlankPage", .choice = List({0, 1}), .enabled = CanRemoveBlankPages, .readOnly = IsSideLocked},
        {.id = 5441, .name = "RemoveBlankPageRatio", .type = TypeRational,
         .choice = Range(SDKRatC(20, ratioUnit), SDKRatC(500, ratioUnit), SDKRatC(1, ratioUnit), SDKRatC(20, ratioUnit))},
        {.name = "RemoveBlankPageRatioHScroll", .choice = Range(20, 500), .enabled = IsOn<"RemoveBlankPage">, .readOnly = IsSideLocked,
         .saved = false, .fetch = FetchBlankRatio, .store = StoreBlankRatio, .viewOf = {"RemoveBlankPageRatio"}, .text = BlankRatioText},
        {.name = "ShowResult", .choice = List({0, 1}), .enabled = IsOn<"RemoveBlankPage">, .readOnly = IsSideLocked, .saved = true},

        {.name = "SmoothBackground", .choice = List({0, 1}), .enabled = IsColour, .visible = HasColours,
         .readOnly = IsSideLocked, .saved = true},
        {.name = "RemoveShadow", .enabled = Not<HasTwoPictures>},
        {.name = "AnyFilterEnabled", .enabled = CanHaveFilters, .readOnly = IsSideLocked},
        {.name = "AnyFilterConfigureDlg", .enabled = All<CanHaveFilters, StandardEnabled>, .readOnly = IsSideLocked},
        {.id = 1401, .name = "MirrorImage", .choice = List({0, 1})},

        {.name = "SkewStop", .readOnly = IsSideLocked},
        {.id = 1403, .name = "DetectPageSize", .choice = List({0, 1})},
        {.name = "FeedingSpeed", .choice = List({0, 1}, 1), .texts = {{0, "Slow"}, {1, "Normal"}}},
        {.name = "ManualTimeoutMax", .choice = List({0, 1}), .enabled = IsOn<"ManualFeed">, .saved = true},
        {.name = "DetectControlSheet", .enabled = CanObeyControlSheets},
        {.name = "DetectControlSheetCheckbox", .enabled = CanObeyControlSheets},
        {.name = "DetectJobSep", .choice = List({0, 1, 2, 3, 4})},
        {.id = 1816, .name = "CounterReset", .choice = List({0, AnyPatch, Patch2, Patch3, PatchT, Separator, DroppedSeparator}),
         .declared = HasImprinter, .enabled = CanResetCounter, .readOnly = IsSideLocked, .afterChange = PrepareCounterReset,
         .texts = {{0, "None"}, {AnyPatch, "Any Patch Code"}, {Patch2, "Patch 2"}, {Patch3, "Patch 3"}, {PatchT, "Patch T"},
                   {Separator, "Separation Sheet"}, {DroppedSeparator, "Separation Sheet (not delivered)"}}},
    };
    // clang-format on
    return settings;
}
