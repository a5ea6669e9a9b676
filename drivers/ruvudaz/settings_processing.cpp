// Black and white images that the host makes of grey ones. "DTCSelection" says how: 4 to 9 are modes of
// the first library, 10 is the advanced threshold of the second one.
#include <algorithm>

#include "drivers/ruvudaz/settings.h"
#include "kit/module/text.h"

using namespace choice;
using namespace rules;

namespace {

// What has changed since the preview was last drawn: bits of OpenDialogs::pendingChanges.
enum Change : unsigned {
    // Each value is a bit of its own, so that several changes fit into one number. The presets
    // below use such sums: 519 is 512 + 4 + 2 + 1, that is emphasis, contrast, brightness and
    // mode.
    ModeChange = 1,
    BrightnessChange = 2,
    ContrastChange = 4,
    HalftoneChange = 8,
    PenFilterChange = 16,
    PatchChange = 32,
    ImageTypeChange = 64,
    GradationChange = 128,
    OutlineChange = 256,
    EmphasisChange = 512,
    TableChange = 1024,
    SmoothingChange = 2048,
};
template <Change change>
void Changed(SDKTagBaseC& tag) {
    Driver(tag).SetPendingChange(change);
}
template <Change change>
void ChangedUnlessAdvanced(SDKTagBaseC& tag) {
    // For settings that the advanced threshold uses as well: while it is on, a new value leaves no
    // pending change.
    if (!IsOn<"UseAdvancedDTC">(tag)) Changed<change>(tag);
}

bool HasAdvanced(SDKTagBaseC& tag) {
    return Driver(tag).HasAdvancedThreshold();
}

// ---- The mode

bool CanChooseProcessing(SDKTagBaseC& tag) {
    return IsMoreDialogOpen(tag) && IsBitonal(tag);
}

SDKChoiceBaseC DtcModes(SDKTagBaseC& tag) {
    // With neither library at work, 0 is the only mode. Past this line at least one of them is
    // there.
    if (!HasProcessing(tag) && !HasAdvanced(tag)) return One(0);
    if (IsUnrestricted(tag)) {
        // Asks which library is listed in the tables and not HasAdvanced, so the list for
        // unrestricted use doesn't hang on the state of the moment.
        const bool mayHaveAdvanced = Driver(tag).Tables().libraries & AdvancedThreshold;
        return mayHaveAdvanced ? List({0, 4, 5, 6, 7, 8, 9, advancedMode}) : List({0, 4, 5, 6, 7, 8, 9});
    }
    const bool isPageFree = IsPageFree(tag);
    std::vector<TagLong> modes;
    // 0, no processing, is only on offer for a free page.
    if (isPageFree) modes.push_back(0);
    // In a dialog the modes 4 to 9 belong to the entry for image processing; outside dialogs
    // "UIMode" isn't asked.
    if (HasProcessing(tag) && (!InDialog(tag) || Is<"UIMode", processedMode>(tag)))
        modes.insert(modes.end(), {4, 5, 6, 7, 8, 9});
    // In a dialog the advanced mode needs a free page, but no particular "UIMode". A dialog with
    // processing chosen, a free page and both libraries thus gets 0, 4 to 9 and the advanced mode.
    if (HasAdvanced(tag) && (!InDialog(tag) || isPageFree)) modes.push_back(advancedMode);
    return ListOf(modes);
}

bool CanChooseDtcMode(SDKTagBaseC& tag) {
    // In a dialog "UIMode" is what the user sees, so it decides; elsewhere the image type itself
    // does.
    return InDialog(tag) ? Is<"UIMode", processedMode, blackAndWhite>(tag) : IsBitonal(tag);
}

std::string UsedDtcModeText(SDKTagBaseC& tag, TagLong mode) {  // while the host isn't to do it: "Disable"
    return IsOn<"UseTarvick">(tag) ? DtcModeText(tag, mode) : Localised("Disable");
}

// The advanced threshold ends with its mode, or it would come back with the settings file.
void FollowDtcMode(SDKTagBaseC& tag) {
    // Unrestricted use outside dialogs sets the mode alone; "UseAdvancedDTC" is then stored as its
    // own setting.
    if (IsUnrestricted(tag) && !InDialog(tag)) return;
    // Written straight into the cell. A normal store would go through StoreAdvanced, which may set
    // "DTCSelection" again, and that is the setting being stored here.
    if (tag.GetCellLong() != advancedMode) tag.Other("UseAdvancedDTC").SetCellLong(0, 0);
    // While the advanced threshold stays on, the controls are not arranged and no change is
    // recorded.
    if (IsOn<"UseAdvancedDTC">(tag)) return;
    Driver(tag).ArrangeIpcControls();
    Changed<ModeChange>(tag);
}

void StoreAdvanced(SDKTagBaseC& tag, int element, TagLong value) {
    if (!IsUnrestricted(tag)) {
        // Switching on sets the advanced mode. Switching off sets 0 only in a dialog where
        // processing isn't chosen; otherwise the mode stays, since "UIMode" or the application
        // decides about it.
        SDKTagBaseC& mode = tag.Other("DTCSelection");
        if (value)
            mode.ForEachElementSetLong(advancedMode);
        else if (InDialog(tag) && !Is<"UIMode", processedMode>(tag))
            mode.ForEachElementSetLong(0);
    }
    // The own cell comes last. While the mode is stored above, FollowDtcMode still finds the old
    // value here: if that is 0 it goes on to arrange the controls and to record the change of
    // mode, which a 1 written earlier would stop.
    tag.SetCellLong(element, value);
}

// ---- Its parameters

SDKChoiceBaseC Emphases(SDKTagBaseC& tag) {
    // The advanced mode has one fixed value here, and 26 as the only value in Sensitivities. A
    // preset therefore has to set the mode before these.
    return Is<"DTCSelection", advancedMode>(tag) ? One(1) : List({0, 1, 2, 3});
}
SDKChoiceBaseC Sensitivities(SDKTagBaseC& tag) {
    return Is<"DTCSelection", advancedMode>(tag) ? One(26) : Range(0, 255, 1, 24);
}
std::string TableText(SDKTagBaseC&, TagLong table) {
    return Localised("Threshold Table %d", {table});
}
SDKChoiceBaseC MixedScans(SDKTagBaseC& tag) {
    return IsOn<"Outline">(tag) ? One(0) : List({0, 1});
}
SDKChoiceBaseC MixedScanTypes(SDKTagBaseC& tag) {
    return HasProcessing(tag) ? List({0, 1}) : One(0);
}

SDKChoiceBaseC Halftones(SDKTagBaseC& tag) {
    // Both lists number the patterns from 1, so "Dither Pattern 0" is 1 with or without "None".
    // Mode 7 needs a pattern, so "None" is missing there.
    static const TextItems patterns = DitherPatterns(1, false), withNone = DitherPatterns(1, true);
    return TextList(IsDtcMode<7>(tag) ? patterns : withNone);
}
std::string FetchHalftone(SDKTagBaseC& tag) {
    return tag.Other("Dither").GetAscii();
}
// No copy is kept: the text goes into "Dither", where FetchHalftone reads it back, and so Dithers
// decides which texts are on offer there.
void StoreHalftone(SDKTagBaseC& tag, const std::string& text) {
    tag.Other("Dither").SetAscii(text);
}

// Dialogs have one slider for brightness and one for contrast. Where a mode knows a threshold and a
// sensitivity, they show those. Settings files keep all four.
bool ShowsThreshold(SDKTagBaseC& tag) {
    // Modes 4 and 6 and the advanced mode know a threshold. Unrestricted use is left out, so that
    // brightness and threshold are read and stored each on its own.
    return !IsUnrestricted(tag) && (IsDtcMode<4, 6>(tag) || Is<"DTCSelection", advancedMode>(tag));
}
bool ShowsSensitivity(SDKTagBaseC& tag) {
    return !IsUnrestricted(tag) && IsDtcMode<6>(tag);
}

// In mode 6 the slider shows "DTCThreshold", in mode 8 its own cell. A change of mode can
// therefore change the value shown, while neither of the two stored numbers is touched.
TagLong FetchDtcBrightness(SDKTagBaseC& tag, int element) {
    return ShowsThreshold(tag) ? tag.Other("DTCThreshold").GetLong(element) : tag.GetCellLong(element);
}
void StoreDtcBrightness(SDKTagBaseC& tag, int element, TagLong value) {
    // Leaves without recording a change, because "DTCThreshold" does that itself in its
    // afterStore, and only while the advanced threshold is off. Falling through would record it in
    // that case too and overwrite the cell for brightness.
    if (ShowsThreshold(tag)) return tag.Other("DTCThreshold").SetLong(element, value);
    tag.SetCellLong(element, value);
    Changed<BrightnessChange>(tag);
}

TagLong FetchDtcContrast(SDKTagBaseC& tag, int element) {
    // Of the modes only 6 knows a sensitivity; the others use the contrast of the cell.
    return ShowsSensitivity(tag) ? tag.Other("Sensitivity").GetLong(element) : tag.GetCellLong(element);
}
void StoreDtcContrast(SDKTagBaseC& tag, int element, TagLong value) {
    if (ShowsSensitivity(tag))
        tag.Other("Sensitivity").SetLong(element, value);
    else
        tag.SetCellLong(element, value);
    Changed<ContrastChange>(tag);
}

// Noise up to a size: one of the bits 1 to 4 of "OrrinPatch".
constexpr TagLong patchBits = 0x1E;

// The lowest of the bits wins if several are set: 30 has the bits 1 to 4 and gives 1. The bits 0
// and 5 don't count, so a value of 33 gives 0, "Off".
TagLong FetchPatch(SDKTagBaseC& tag, int) {
    const TagLong patch = tag.Other("OrrinPatch").GetLong();
    for (int size = 1; size <= 4; ++size)
        if (patch >> size & 1) return size;
    return 0;
}
void StorePatch(SDKTagBaseC& tag, int, TagLong size) {
    SDKTagBaseC& patch = tag.Other("OrrinPatch");
    const bool isSize = size >= 1 && size <= 4;
    // A size replaces the bits 1 to 4 and keeps the others: 33 with size 3 becomes 33 | 8 = 41.
    // Any other size, 0 among them, clears the whole value and with it the bits 0 and 5.
    patch.ForEachElementSetLong(isSize ? (patch.GetLong() & ~patchBits) | TagLong{1} << size : 0);
}

// ---- Ready-made sets of them

struct PresetValue {
    // A null name marks an unused place at the end of a preset. Loops over the values have to test
    // it before they ask for the setting.
    const char* setting = nullptr;
    int number = 0;
    const char* text = nullptr;  // of a setting with texts

    // The text, where there is one, takes the place of the number, both here and in Apply. Both
    // have to choose alike, or a preset just applied would not be recognised by FetchQuickSet.
    bool Holds(SDKTagBaseC& tag) const { return text ? tag.GetAscii() == text : tag.GetLong() == number; }
    void Apply(SDKTagBaseC& tag) const { text ? tag.SetAscii(text) : tag.SetLong(0, number); }
};
struct Preset {
    unsigned changes;
    // Mode first, because it steers the stores after it: in mode 6 "DTCBrightness" lands in
    // "DTCThreshold", and the choices of emphasis and sensitivity hang on the mode too. Places
    // that a preset doesn't fill keep a null name.
    PresetValue values[6];  // in this order; the mode first
};

// The position is the value of "QuickSet", so the order has to match its texts: the first is
// "General Form", the eighth "Magazine Photo". The first number is a sum of Change bits; 839, for
// example, is 775 with 64 for the image type added.
constexpr Preset presets[] = {
    {519, {{"DTCSelection", 6}, {"DTCEmphasis", 1}, {"Sensitivity", 24}, {"DTCBrightness", 128}}},
    {519, {{"DTCSelection", 6}, {"DTCEmphasis", 2}, {"Sensitivity", 20}, {"DTCBrightness", 128}}},
    {3249,
     {{"DTCSelection", 5},
      {"DTCFilter", 1},
      {"DTCGradation", 1},
      {"ThresholdTracking", 0},
      {"OrrinPatch", 0},
      {"DTCSmoothing", 2}}},
    {519, {{"DTCSelection", 6}, {"DTCEmphasis", 0}, {"Sensitivity", 60}, {"DTCBrightness", 128}}},
    {3249,
     {{"DTCSelection", 5},
      {"DTCFilter", 0},
      {"DTCGradation", 1},
      {"ThresholdTracking", 0},
      {"OrrinPatch", 30},
      {"DTCSmoothing", 0}}},
    {775,
     {{"DTCSelection", 8},
      {"DTCEmphasis", 3},
      {"Outline", 64},
      {"DTCBrightness", 128},
      {"DTCContrast", 144}}},
    {839,
     {{"DTCSelection", 9},
      {"DTCEmphasis", 3},
      {"DTCImageType", 0},
      {"Outline", 63},
      {"DTCBrightness", 128},
      {"DTCContrast", 128}}},
    {513,
     {{"DTCSelection", 7},
      {"DTCEmphasis", 3},
      {"DTCHalftone", 0, "Dither Pattern 0"},
      {"Outline", 64},
      {"DTCBrightness", 144},
      {"DTCContrast", 128}}},
};

bool CanChoosePreset(SDKTagBaseC& tag) {
    return HasProcessing(tag) && IsBitonal(tag) && (!InDialog(tag) || Is<"UIMode", processedMode>(tag));
}

// The one that the settings are now, whatever was chosen before.
TagLong FetchQuickSet(SDKTagBaseC& tag, int) {
    const auto isCurrent = [&](const Preset& preset) {
        // An unused place counts as fitting, so a preset with four values is judged by those four.
        // A single value that differs rules the preset out.
        return std::ranges::all_of(preset.values, [&](const PresetValue& value) {
            return !value.setting || value.Holds(tag.Other(value.setting));
        });
    };
    // If none fits, find_if returns the end, and the difference is 8, "Current Setting". If
    // several fit, the first one is taken. The stored cell isn't read.
    return std::ranges::find_if(presets, isCurrent) - std::begin(presets);
}

// Back to the defaults means none of them.
void StoreQuickSet(SDKTagBaseC& tag, int element, TagLong chosen) {
    // Outside dialogs and with unrestricted use only the number is stored, and no other setting
    // moves.
    if (InDialog(tag) && !IsUnrestricted(tag)) {
        // One sample of one bit, that is black and white, comes before the values, since the modes
        // of the presets are made for it.
        tag.Other("SamplesPerPixel").ForEachElementSetLong(1);
        tag.Other("BitsPerSample").ForEachElementSetLong(1);
        // 8, "Current Setting", is past the end of the array and so applies nothing. The test also
        // keeps other numbers from reading outside the array.
        if (chosen >= 0 && chosen < static_cast<TagLong>(std::size(presets))) {
            Driver(tag).SetPendingChange(presets[chosen].changes);
            for (const PresetValue& value : presets[chosen].values)
                if (value.setting) value.Apply(tag.Other(value.setting));
        }
    }
    tag.SetCellLong(element, chosen);
}

}  // namespace

namespace rules {

bool HasProcessing(SDKTagBaseC& tag) {
    return Driver(tag).HasImageProcessing();
}

std::string DtcModeText(SDKTagBaseC&, TagLong mode) {
    constexpr const char* names[] = {"[Text] Fixed Threshold",
                                     "[Text] Dynamic Threshold for OCR",
                                     "[Text] Dynamic Threshold for FORM",
                                     "[Photo] Halftone by DITHER",
                                     "[Photo] Halftone by MINIMIZE AVERAGE ERROR",
                                     "[Photo] Halftone by RANDOM DITHER"};
    // Lets 4 to 9 and the advanced mode through. That one has no entry in names and is caught in
    // the next line, so the index runs from 0 to 5: mode 7 gives names[3], the dither.
    if (mode < 4 || mode > advancedMode) return Localised("Disable");
    return mode == advancedMode ? "ADTC" : Localised(names[mode - 4]);
}

TextItems DitherPatterns(int firstValue, bool withNone) {
    std::vector<SDKAsciiChoiceItemC> items;
    // "None" has the value 0, so a caller that asks for it has to start the patterns at 1 or
    // higher to keep the values apart. With 1 the patterns get 1 to 4.
    if (withNone) items.push_back({"None", 0});
    for (int pattern = 0; pattern < 4; ++pattern)
        items.push_back({"Dither Pattern " + std::to_string(pattern), firstValue + pattern});
    return std::make_shared<const std::vector<SDKAsciiChoiceItemC>>(std::move(items));
}

}  // namespace rules

// For most parameters of a mode, enabled and visible carry the same list of modes, so a dialog
// shows just what the chosen mode uses; a new mode has to be added to both. "DTCThreshold" and
// "Sensitivity" have no such list, as dialogs reach them through the sliders for brightness and
// contrast. "UseAdvancedDTC" is closed while "UseTarvick" is on. "DTCHalftone" and
// "PixelPatchList" are views and keep their values in "Dither" and "OrrinPatch".
std::span<const Setting> ProcessingSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.name = "DTCSelectionEnable", .choice = List({0, 1}), .enabled = CanChooseProcessing, .visible = HasProcessing},
        {.id = 1440, .name = "DTCSelection", .keys = {"Window"}, .choice = DtcModes, .declared = HasProcessing,
         .enabled = CanChooseDtcMode, .visible = HasProcessing, .afterStore = FollowDtcMode, .text = UsedDtcModeText},

        {.name = "UseTarvick", .choice = List({0, 1}), .enabled = HasProcessing},
        {.name = "UISetupIPC", .choice = Any(), .enabled = Is<"UIMode", processedMode>},
        {.name = "UseAdvancedDTC", .choice = List({0, 1}), .enabled = All<HasAdvanced, IsBitonal, Not<IsOn<"UseTarvick">>>,
         .visible = HasAdvanced, .saved = true, .store = StoreAdvanced},
        {.id = 1441, .name = "SimpleDTC", .choice = List({0, 1, 2, 3}), .enabled = All<IsBitonal, IsHostIdle>,
         .texts = {{1, "Low"}, {2, "Medium"}, {3, "High"}, {anyOther, "Automatic"}}, .companions = {1148}},
        {.id = 1445, .name = "WhiteFollow", .choice = List({0, 1, 2}), .enabled = Never,
         .texts = {{0, "Auto"}, {1, "On"}, {anyOther, "Off"}}},
        {.id = 5721, .name = "DTCEmphasis", .choice = Emphases, .enabled = IsDtcMode<4, 6, 7, 8, 9, 10>,
         .visible = IsDtcMode<4, 6, 7, 8, 9, 10>, .afterStore = ChangedUnlessAdvanced<EmphasisChange>,
         .texts = {{0, "No filter"}, {1, "Average 3x3"}, {2, "Average 3x5"}, {3, "Emphasis 3x3"}, {anyOther, "Invalid value"}},
         .companions = {1081, 1149}},
        {.id = 1296, .name = "Emphasis", .choice = List({0, 1, 2, 3, 4, 5, 6, 7}), .enabled = IsHostIdle,
         .texts = {{0, "None"}, {1, "Low"}, {2, "Medium"}, {3, "High"}, {4, "Smoothing Level 1"}, {5, "Smoothing Level 2"},
                   {6, "Smoothing Level 3"}, {7, "Smoothing Level 4"}, {anyOther, "Invalid value"}},
         .companions = {1149}},
        {.id = 1446, .name = "Outline", .keys = {"Window"}, .choice = Range(0, 127, 1, 64), .declared = HasProcessing,
         .enabled = IsDtcMode<7, 8, 9>, .visible = IsDtcMode<7, 8, 9>, .afterStore = Changed<OutlineChange>,
         .companions = {1106, 1107, 1108, 1109, 1110, 1111}},
        {.id = 1792, .name = "SCSIOutline", .choice = List({0, 1}), .enabled = Never},
        {.id = 1414, .name = "ThresholdTracking", .keys = {"Window"}, .choice = Range(0, 7), .declared = HasProcessing,
         .enabled = IsDtcMode<5>, .visible = IsDtcMode<5>, .afterStore = Changed<TableChange>, .text = TableText,
         .companions = {1120}},
        {.id = 1297, .name = "MixedScan", .keys = {"Window"}, .choice = MixedScans, .declared = HasProcessing, .enabled = Never,
         .saved = true},
        {.id = 5473, .name = "MixedScanType", .keys = {"Window"}, .choice = MixedScanTypes, .enabled = IsOn<"MixedScan">},
        {.id = 5091, .name = "DTCImageType", .choice = List({0, 1}), .declared = HasProcessing, .enabled = IsDtcMode<9>,
         .visible = IsDtcMode<9>, .saved = true, .afterStore = Changed<ImageTypeChange>,
         .texts = {{0, "Text fine (2x2 solid)"}, {1, "Photo fine (8x8 bright)"}, {anyOther, "Invalid value"}},
         .companions = {1126}},
        {.id = 1442, .name = "DTCGradation", .keys = {"Window"}, .choice = Range(0, 3), .declared = HasProcessing,
         .enabled = IsDtcMode<5>, .visible = IsDtcMode<5>, .afterStore = Changed<GradationChange>,
         .texts = {{0, "Gradation 0"}, {1, "Gradation 1"}, {2, "Gradation 2"}, {3, "Gradation 3"}}, .companions = {1083}},
        {.id = 1443, .name = "DTCSmoothing", .keys = {"Window"}, .choice = List({0, 1, 2}, 2), .declared = HasProcessing,
         .enabled = IsDtcMode<5>, .visible = IsDtcMode<5>, .saved = true, .afterStore = Changed<SmoothingChange>,
         .texts = {{0, "OCR"}, {1, "Image"}, {2, "Off"}, {anyOther, "Invalid value"}}, .companions = {1122}},
        {.id = 1444, .name = "DTCFilter", .keys = {"Window"}, .choice = List({0, 1}, 1), .declared = HasProcessing,
         .enabled = IsDtcMode<5>, .visible = IsDtcMode<5>, .afterStore = Changed<PenFilterChange>,
         .texts = {{0, "Ball point pen filter: ON"}, {1, "Ball point pen filter: OFF"}, {anyOther, "Invalid value"}},
         .companions = {1079}},
        {.name = "DTCHalftone", .type = TypeAscii, .choice = Halftones, .fallback = "None", .enabled = IsDtcMode<7>,
         .visible = IsDtcMode<7>, .fetch = FetchHalftone, .store = StoreHalftone, .afterStore = Changed<HalftoneChange>,
         .viewOf = {"Dither"}, .companions = {1124}},
        {.id = 5719, .name = "DTCBrightness", .choice = Range(1, 255, 1, 128), .enabled = IsDtcMode<4, 6, 7, 8, 9, 10>,
         .visible = IsDtcMode<4, 6, 7, 8, 9, 10>, .fetch = FetchDtcBrightness, .store = StoreDtcBrightness,
         .companions = {1088, 1089, 1090, 1091, 1092, 1093}},
        {.name = "DTCThreshold", .choice = Range(1, 255, 1, 128), .saved = true,
         .afterStore = ChangedUnlessAdvanced<BrightnessChange>},
        {.id = 5720, .name = "DTCContrast", .choice = Range(1, 255, 1, 128), .enabled = IsDtcMode<6, 7, 8, 9, 10>,
         .visible = IsDtcMode<6, 7, 8, 9, 10>, .fetch = FetchDtcContrast, .store = StoreDtcContrast,
         .companions = {1094, 1095, 1096, 1097, 1098, 1099}},
        {.name = "Sensitivity", .choice = Sensitivities, .saved = true, .afterStore = ChangedUnlessAdvanced<ContrastChange>},
        {.id = 1417, .name = "OrrinPatch", .keys = {"Window"}, .choice = Range(0, 63), .declared = HasProcessing,
         .enabled = IsDtcMode<5>, .visible = IsDtcMode<5>, .afterStore = Changed<PatchChange>},
        {.name = "PixelPatchList", .keys = {"Window"}, .choice = Range(0, 4), .enabled = IsDtcMode<5>, .visible = IsDtcMode<5>,
         .fetch = FetchPatch, .store = StorePatch, .viewOf = {"OrrinPatch"},
         .texts = {{0, "Off"}, {1, "2x2"}, {2, "3x3"}, {3, "4x4"}, {4, "5x5"}, {anyOther, "None"}}, .companions = {1085, 1152}},

        {.name = "QuickSet", .keys = {"Window"}, .choice = Range(0, 8), .enabled = CanChoosePreset, .saved = true,
         .fetch = FetchQuickSet, .store = StoreQuickSet,
         .texts = {{0, "General Form"}, {1, "Heavy Form"}, {2, "General Text 1"}, {3, "General Text 2"}, {4, "OCR (Text to Bold)"},
                   {5, "Photo and Text"}, {6, "Magazine"}, {7, "Magazine Photo"}, {8, "Current Setting"}}},
    };
    // clang-format on
    return settings;
}
