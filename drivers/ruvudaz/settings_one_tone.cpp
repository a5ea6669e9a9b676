// The settings of scanners with one tone table for both sides. Black and white without a halftone keeps a tone of its own.
#include "drivers/ruvudaz/settings.h"
#include "kit/settings/variant.h"

using namespace choice;
using namespace rules;

namespace {

enum ToneIndex { PlainBlackAndWhite = 0, AllOthers = 1 };  // values of "GammaMetaIndex"

TagLong FetchToneIndex(SDKTagBaseC& tag, int element) {
    // Unrestricted use reads the stored index and so can reach either tone. Otherwise the index
    // follows from image type and halftone, and the stored one doesn't count.
    if (IsUnrestricted(tag)) return tag.GetCellLong(element);
    return IsBitonal(tag) && tag.Other("Dither").GetAscii() == "None" ? PlainBlackAndWhite : AllOthers;
}

// All five entries are offered with both tones; only the default differs: 3 (Custom) for index 1,
// and 0 (Normal) for index 0.
SDKChoiceBaseC GammasByIndex(SDKTagBaseC& tag) {
    constexpr int custom = 3;
    return List({0, 1, 2, 3, 4}, IsOn<"GammaMetaIndex">(tag) ? custom : 0);
}

SDKRatC NormalBrightness(SDKTagBaseC& tag) {
    return Can(tag).brightnessNormal;
}

}  // namespace

// Starts from the settings of the family and varies them by name. "Gamma" is keyed by
// "GammaMetaIndex" here and not by "Window", so it has one value per tone and none per side.
// "GammaData" has 1024 cells of its own.
std::span<const Setting> OneToneSettings() {
    // clang-format off
    static const Setting changes[] = {
        {.name = "BrightnessManual", .fallback = NormalBrightness, .enabled = Not<IsOn<"BrightnessAuto">>},
        {.name = "ContrastAuto", .choice = StandardChoice},
        {.name = "GammaDataLength", .choice = List({256, 1024}, 256), .saved = true},
        {.name = "GammaData", .choice = Range(0, 255).Elements(1024), .saved = true, .fetch = FetchOwnGammaData,
         .store = StoreOwnGammaData, .viewOf = {""}},
        {.name = "GammaMetaIndex", .choice = List({0, 1}), .saved = false, .fetch = FetchToneIndex},
        {.name = "Gamma", .keys = {"GammaMetaIndex"}, .choice = GammasByIndex,
         .texts = {{0, "Normal"}, {1, "Soft"}, {2, "Sharp"}, {3, "Custom"}, {4, "Download"}, {-1, "Default"},
                   {anyOther, "Invalid choice"}}},
    };
    // clang-format on
    static const std::vector<Setting> settings =
        Vary(FamilySettings(), changes,
             {"UseAdvancedDTC", "UsePrePick", "GammaDataFront", "GammaDataBack", "EndorserLastPage"});
    // The vector is static because the span only points into it.
    return settings;
}
