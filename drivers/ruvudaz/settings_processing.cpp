// Rules of the settings for black and white images that the host makes of grey ones. "DTCSelection" says how:
// 4 to 9 are modes of the first library, 10 is the advanced threshold of the second one.
#include <algorithm>

#include "drivers/ruvudaz/settings.h"
#include "kit/module/text.h"

using namespace choice;

namespace {

constexpr TagLong advancedMode = 10;

}  // namespace

namespace rules {

bool HasProcessing(SDKTagBaseC& tag) {
    return Driver(tag).HasImageProcessing();
}
bool HasAdvanced(SDKTagBaseC& tag) {
    return Driver(tag).HasAdvancedThreshold();
}

// ---- The mode

bool CanChooseProcessing(SDKTagBaseC& tag) {
    return IsMoreDialogOpen(tag) && IsBitonal(tag);
}

SDKChoiceBaseC DtcModes(SDKTagBaseC& tag) {
    if (!HasProcessing(tag) && !HasAdvanced(tag)) return One(0);
    if (IsUnrestricted(tag)) {
        const bool mayHaveAdvanced = Driver(tag).Tables().libraries & AdvancedThreshold;
        return mayHaveAdvanced ? List({0, 4, 5, 6, 7, 8, 9, advancedMode}) : List({0, 4, 5, 6, 7, 8, 9});
    }
    const bool isPageFree = IsPageFree(tag);
    std::vector<TagLong> modes;
    if (isPageFree) modes.push_back(0);
    if (HasProcessing(tag) && (!InDialog(tag) || Is<"UIMode", processedMode>(tag)))
        modes.insert(modes.end(), {4, 5, 6, 7, 8, 9});
    if (HasAdvanced(tag) && (!InDialog(tag) || isPageFree)) modes.push_back(advancedMode);
    return ListOf(modes);
}

bool CanChooseDtcMode(SDKTagBaseC& tag) {
    return InDialog(tag) ? Is<"UIMode", processedMode, blackAndWhite>(tag) : IsBitonal(tag);
}

std::string DtcModeText(SDKTagBaseC&, TagLong mode) {
    constexpr const char* names[] = {"[Text] Fixed Threshold",
                                     "[Text] Dynamic Threshold for OCR",
                                     "[Text] Dynamic Threshold for FORM",
                                     "[Photo] Halftone by DITHER",
                                     "[Photo] Halftone by MINIMIZE AVERAGE ERROR",
                                     "[Photo] Halftone by RANDOM DITHER"};
    if (mode < 4 || mode > advancedMode) return Localised("Disable");
    return mode == advancedMode ? "ADTC" : Localised(names[mode - 4]);
}
std::string UsedDtcModeText(SDKTagBaseC& tag, TagLong mode) {
    return IsOn<"UseTarvick">(tag) ? DtcModeText(tag, mode) : Localised("Disable");
}

// The advanced threshold ends with its mode, or it would come back with the settings file.
void FollowDtcMode(SDKTagBaseC& tag) {
    if (IsUnrestricted(tag) && !InDialog(tag)) return;
    if (tag.GetCellLong() != advancedMode) tag.Other("UseAdvancedDTC").SetCellLong(0, 0);
    if (IsOn<"UseAdvancedDTC">(tag)) return;
    Driver(tag).ArrangeIpcControls();
    Changed<ModeChange>(tag);
}

void StoreAdvanced(SDKTagBaseC& tag, int element, TagLong value) {
    if (!IsUnrestricted(tag)) {
        SDKTagBaseC& mode = tag.Other("DTCSelection");
        if (value)
            mode.ForEachElementSetLong(advancedMode);
        else if (InDialog(tag) && !Is<"UIMode", processedMode>(tag))
            mode.ForEachElementSetLong(0);
    }
    tag.SetCellLong(element, value);
}

// ---- Its parameters

SDKChoiceBaseC Emphases(SDKTagBaseC& tag) {
    return IsOn<"UseAdvancedDTC">(tag) ? One(1) : List({0, 1, 2, 3});
}
SDKChoiceBaseC Sensitivities(SDKTagBaseC& tag) {
    return IsOn<"UseAdvancedDTC">(tag) ? One(26) : Range(0, 255, 1, 24);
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

TextItems DitherPatterns(int firstValue, bool withNone) {
    std::vector<SDKAsciiChoiceItemC> items;
    if (withNone) items.push_back({"None", 0});
    for (int pattern = 0; pattern < 4; ++pattern)
        items.push_back({"Dither Pattern " + std::to_string(pattern), firstValue + pattern});
    return std::make_shared<const std::vector<SDKAsciiChoiceItemC>>(std::move(items));
}

SDKChoiceBaseC Halftones(SDKTagBaseC& tag) {
    static const TextItems patterns = DitherPatterns(1, false), withNone = DitherPatterns(1, true);
    return TextList(IsDtcMode<7>(tag) ? patterns : withNone);
}
std::string FetchHalftone(SDKTagBaseC& tag) {
    return tag.Other("Dither").GetAscii();
}
void StoreHalftone(SDKTagBaseC& tag, const std::string& text) {
    tag.Other("Dither").SetAscii(text);
}

// Dialogs have one slider for brightness and one for contrast. Where a mode knows a threshold and a
// sensitivity, they show those. Settings files keep all four.
static bool ShowsThreshold(SDKTagBaseC& tag) {
    return !IsUnrestricted(tag) && (IsDtcMode<4, 6>(tag) || Is<"DTCSelection", advancedMode>(tag));
}
static bool ShowsSensitivity(SDKTagBaseC& tag) {
    return !IsUnrestricted(tag) && IsDtcMode<6>(tag);
}

TagLong FetchDtcBrightness(SDKTagBaseC& tag, int element) {
    return ShowsThreshold(tag) ? tag.Other("DTCThreshold").GetLong(element) : tag.GetCellLong(element);
}
void StoreDtcBrightness(SDKTagBaseC& tag, int element, TagLong value) {
    if (ShowsThreshold(tag)) return tag.Other("DTCThreshold").SetLong(element, value);
    tag.SetCellLong(element, value);
    Changed<BrightnessChange>(tag);
}

TagLong FetchDtcContrast(SDKTagBaseC& tag, int element) {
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

TagLong FetchPatch(SDKTagBaseC& tag, int) {
    const TagLong patch = tag.Other("OrrinPatch").GetLong();
    for (int size = 1; size <= 4; ++size)
        if (patch >> size & 1) return size;
    return 0;
}
void StorePatch(SDKTagBaseC& tag, int, TagLong size) {
    SDKTagBaseC& patch = tag.Other("OrrinPatch");
    const bool isSize = size >= 1 && size <= 4;
    patch.ForEachElementSetLong(isSize ? (patch.GetLong() & ~patchBits) | TagLong{1} << size : 0);
}

// ---- Ready-made sets of them

namespace {

struct PresetValue {
    const char* setting = nullptr;
    int number = 0;
    const char* text = nullptr;  // of a setting with texts

    bool Holds(SDKTagBaseC& tag) const { return text ? tag.GetAscii() == text : tag.GetLong() == number; }
    void Apply(SDKTagBaseC& tag) const { text ? tag.SetAscii(text) : tag.SetLong(0, number); }
};
struct Preset {
    unsigned changes;
    PresetValue values[6];  // in this order; the mode first
};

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

}  // namespace

bool CanChoosePreset(SDKTagBaseC& tag) {
    return HasProcessing(tag) && IsBitonal(tag) && (!InDialog(tag) || Is<"UIMode", processedMode>(tag));
}

// The one that the settings are now, whatever was chosen before.
TagLong FetchQuickSet(SDKTagBaseC& tag, int) {
    const auto isCurrent = [&](const Preset& preset) {
        return std::ranges::all_of(preset.values, [&](const PresetValue& value) {
            return !value.setting || value.Holds(tag.Other(value.setting));
        });
    };
    return std::ranges::find_if(presets, isCurrent) - std::begin(presets);
}

// Back to the defaults means none of them.
void StoreQuickSet(SDKTagBaseC& tag, int element, TagLong chosen) {
    if (InDialog(tag) && !IsUnrestricted(tag)) {
        tag.Other("SamplesPerPixel").ForEachElementSetLong(1);
        tag.Other("BitsPerSample").ForEachElementSetLong(1);
        if (chosen >= 0 && chosen < static_cast<TagLong>(std::size(presets))) {
            Driver(tag).SetPendingChange(presets[chosen].changes);
            for (const PresetValue& value : presets[chosen].values)
                if (value.setting) value.Apply(tag.Other(value.setting));
        }
    }
    tag.SetCellLong(element, chosen);
}

}  // namespace rules
