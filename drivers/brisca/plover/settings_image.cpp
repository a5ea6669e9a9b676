// Image type, tone and colours.
#include "drivers/brisca/plover/imaging/page_work.h"
#include "drivers/brisca/plover/settings.h"
#include "kit/settings/table_files.h"

using namespace brisca;
using namespace choice;
using namespace rules;

namespace {

// ---- Image type and enhancement in one list

struct ImageKind {
    // Samples per pixel and bits per sample as in the settings of those names: 1 and 1 is black
    // and white, 1 and 8 is gray, 3 and 8 is colour.
    TagLong samples, bits;
    // At most one of these is true in a row of the list. The first two go with one bit per sample
    // and the third with eight, which is how FetchImageKind decides which filters to ask about.
    bool enhancesText = false, slicesText = false, smooths = false;
    // FetchImageKind looks rows up with this, so a field added here takes part in the search and
    // must be filled in there too, or no row will match.
    bool operator==(const ImageKind&) const = default;
};
// The position of a row is the value of "ModeEx", and the texts of that setting are numbered the
// same way: row 4 is {3, 8} and reads "24-bit Color". Moving or inserting a row changes what
// existing values mean, so a new one belongs at the end, with a text of its own.
constexpr ImageKind imageKinds[] = {
    {1, 1},
    {1, 1, true},
    {1, 1, false, true},
    {1, 8},
    {3, 8},
    {1, 8, false, false, true},
    {3, 8, false, false, true},
};

// The scanner smooths only what it scans coarsely.
bool CanSmooth(SDKTagBaseC& tag) {
    // The limit itself is excluded: 299 dots per inch can be smoothed, 300 can't. The same rule
    // enables "FilterEnhancedColor", so list and switch agree.
    return tag.Other("XResolution").GetRat() < 300;
}

// Builds the choice from those rows whose image type is offered, and leaves out the smoothing ones
// where CanSmooth says no. At 300 dots per inch, with all types offered, the choice is 0 to 4.
SDKChoiceBaseC ImageKinds(SDKTagBaseC& tag) {  // "ModeEx": image type and enhancement in one list
    SDKChoiceBaseC kinds;
    for (TagLong kind = 0; const ImageKind& row : imageKinds) {
        const bool isOffered = OffersImageType(tag, row.samples, row.bits);
        if (isOffered && (!row.smooths || CanSmooth(tag))) kinds.Add(kind);
        // Counted for skipped rows as well, because the value must stay the position in
        // imageKinds. If black and white isn't offered, the first value in the choice is 3 and not
        // 0.
        ++kind;
    }
    return kinds;
}

// Puts together a row from the present settings and searches for it. Filters that don't belong to
// the present bit depth are left false, so one that is still on from another image type can't
// spoil the match.
TagLong FetchImageKind(SDKTagBaseC& tag, int) {
    ImageKind now{tag.Other("SamplesPerPixel").GetLong(), tag.Other("BitsPerSample").GetLong()};
    if (now.bits == 1) {
        now.enhancesText = IsOn<"FilterTextEnhanced">(tag);
        // Text enhancement wins if both filters are on. No row has both, so without this the
        // search would fail and the answer would be 0 instead of 1.
        now.slicesText = !now.enhancesText && IsOn<"FilterAsc">(tag);
    } else {
        now.smooths = IsOn<"FilterEnhancedColor">(tag);
    }
    const auto* kind = std::ranges::find(imageKinds, now);
    // A combination that has no row, such as 3 samples of 1 bit, is shown as 0, plain black and
    // white.
    return kind == std::end(imageKinds) ? 0 : kind - imageKinds;
}

// Writes all five settings from the row, also those that are false there, so that nothing remains
// of the kind chosen before. Value 5, for example, sets 1 sample, 8 bits and smoothing, and turns
// both text filters off.
void StoreImageKind(SDKTagBaseC& tag, int, TagLong value) {
    // The value is used as an index below, so anything outside the list is dropped and the
    // settings stay as they are.
    if (value < 0 || value >= std::ssize(imageKinds)) return;
    const ImageKind& kind = imageKinds[value];
    tag.Other("SamplesPerPixel").SetLong(0, kind.samples);
    tag.Other("BitsPerSample").SetLong(0, kind.bits);
    tag.Other("FilterTextEnhanced").SetLong(0, kind.enhancesText);
    tag.Other("FilterAsc").SetLong(0, kind.slicesText);
    tag.Other("FilterEnhancedColor").SetLong(0, kind.smooths);
}

// ---- Brightness

// A side of its own begins like the other one.
template <SettingName front>
SDKRatC FrontValue(SDKTagBaseC& tag) {
    // Read at the time of the call, so the fallback of a back setting follows what the front has
    // then and isn't a fixed number.
    return tag.Other(front).GetLong();
}

// Lies just below -2 to 0, which StoreBackBrightness takes as light, normal and dark, so the four
// special values don't collide with each other or with real brightness from 1 up.
constexpr TagLong automatic = -3;

std::string BrightnessText(SDKTagBaseC&, TagLong value) {
    return value == automatic ? Localised("Auto") : std::to_string(value);
}

// Runs after "BrightnessBackEnabled" has changed. The new value of that switch isn't looked at:
// the back gets the manual and the automatic setting of the front either way, and what it had
// before is overwritten.
void BeginBackBrightness(SDKTagBaseC& isOwn) {  // with that of the front
    Changed(isOwn);
    for (const auto& [back, front] :
         {std::pair("BrightnessManualBack", "BrightnessManual"), {"BrightnessAutoBack", "BrightnessAuto"}})
        isOwn.Other(back).SetLong(0, isOwn.Other(front).GetLong());
}

// Folds two settings into one number: -3 while the back is automatic, otherwise the manual value.
// The manual value is hidden then, not lost.
TagLong FetchBackBrightness(SDKTagBaseC& tag, int) {
    return IsOn<"BrightnessAutoBack">(tag) ? automatic : tag.Other("BrightnessManualBack").GetLong();
}

// The reverse of FetchBackBrightness, which also understands the words for light, normal and dark.
// The automatic switch is written first, so that any other value turns it off.
void StoreBackBrightness(SDKTagBaseC& tag, int, TagLong value) {
    tag.Other("BrightnessAutoBack").SetLong(0, value == automatic);
    // The manual value is left alone, so it is there again when automatic is turned off.
    if (value == automatic) return;
    const TagLong words[] = {Can(tag).brightnessLight, Can(tag).brightnessNormal, Can(tag).brightnessDark};
    // -2, -1 and 0 pick the entries 0, 1 and 2 of the words, which come from the abilities of the
    // device. Other values are stored as they are: 100 stays 100. Reading back gives the number
    // that was stored, not the word.
    tag.Other("BrightnessManualBack").SetLong(0, value >= -2 && value <= 0 ? words[value + 2] : value);
}

SDKRatC FetchTwainBrightness(SDKTagBaseC& tag, int) {
    return tag.Other("BrightnessManual").GetLong();
}

void StoreTwainBrightness(SDKTagBaseC& tag, int, SDKRatC value) {
    // "TwainBrightness" offers 0 to 255, but 0 is stored as 1, and so are negative values. Reading
    // back after a 0 therefore gives 1.
    tag.Other("BrightnessManual").SetLong(0, std::max<TagLong>(value.Whole(), 1));
}

// Where text is made black and white by its surroundings, there is no best brightness for a whole page.
bool CanFindBrightness(SDKTagBaseC& tag) {
    // The two filters count only for black and white pages. With gray or colour they may be on and
    // brightness can still be found. This also enables "BrightnessAuto".
    const bool isBitonal = tag.GetDriver().IsImageType(BitonalImage);
    return !isBitonal || !(IsOn<"FilterTextEnhanced">(tag) || IsOn<"FilterAsc">(tag));
}

// What brightness means depends on how black and white is made.
SDKTagBaseC& BrightnessThatCounts(SDKTagBaseC& tag) {
    // The filters are asked before "BrightnessAuto", which may still be on although it can't be
    // used with them. Text enhancement goes before the other filter when both are on, the same
    // order as in FetchImageKind.
    if (!CanFindBrightness(tag)) {
        if (!IsOn<"FilterTextEnhanced">(tag)) return tag.Other("FilterAscBrightness");
        // Without a text brightness of its own, text enhancement is steered by the manual one.
        return tag.Other(HasTextBrightness(Driver(tag)) ? "TextEnhanceBrightness" : "BrightnessManual");
    }
    // While brightness is automatic the number to change is its adjustment, not the manual value.
    if (IsOn<"BrightnessAuto">(tag)) return tag.Other("AEAdjustment");
    return tag.Other("BrightnessManual");
}

// Choice, enabled state, value and storing of "BrightnessEx" all go through BrightnessThatCounts,
// so they speak of the same setting. It is looked up anew at each call: after a filter or
// "BrightnessAuto" changes, the next value read can come from another setting with its own range.
SDKChoiceBaseC RoutedBrightness(SDKTagBaseC& tag) {  // "BrightnessEx" is the one that counts now
    return BrightnessThatCounts(tag).GetChoice();
}
bool IsRoutedBrightnessEnabled(SDKTagBaseC& tag) {
    return BrightnessThatCounts(tag).IsEnabled();
}
TagLong FetchRoutedBrightness(SDKTagBaseC& tag, int) {
    return BrightnessThatCounts(tag).GetLong();
}
void StoreRoutedBrightness(SDKTagBaseC& tag, int, TagLong value) {
    BrightnessThatCounts(tag).SetLong(0, value);
}

// Level 0 stands for switched off, and 1 to 5 are the intensity. A stored intensity isn't shown
// while "EdgeEmphasis" is off.
TagLong FetchEdgeLevel(SDKTagBaseC& tag, int) {
    return IsOn<"EdgeEmphasis">(tag) ? tag.Other("EdgeEmphasisIntensity").GetLong() : 0;
}
void StoreEdgeLevel(SDKTagBaseC& tag, int, TagLong value) {
    tag.Other("EdgeEmphasis").SetLong(0, value != 0);
    // Level 0 leaves the intensity alone, as that setting begins at 1 and keeps its last value for
    // the next time. Level 4 switches the emphasis on and stores 4.
    if (value) tag.Other("EdgeEmphasisIntensity").SetLong(0, value);
}

// ---- Colours

// One list for colours that are dropped and those that are made stronger. A value has the number of the setting in its
// lower half and that one's value in the upper.
constexpr int dropOutEffect = 1410, emphasisEffect = 1823;
template <SettingName dropOut, SettingName emphasis>
TagLong FetchColourEffect(SDKTagBaseC& tag, int) {
    // A dropped colour goes first. If one is dropped and another made stronger, only the dropped
    // one is told, since one value has room for one effect.
    if (const TagLong colour = tag.Other(dropOut).GetLong()) return colour << 16 | dropOutEffect;
    const TagLong colour = tag.Other(emphasis).GetLong();
    // No colour gives a plain 0 without the lower half, to match the "None" entry that
    // ColourEffects offers.
    return colour ? colour << 16 | emphasisEffect : 0;
}
template <SettingName dropOut, SettingName emphasis>
void StoreColourEffect(SDKTagBaseC& tag, int, TagLong effect) {
    // Takes apart what FetchColourEffect puts together: 66946 gives colour 1 and kind 1410.
    const TagLong colour = effect >> 16, kind = effect & 0xFFFF;
    // Both settings are written each time, so choosing one effect ends the other. An effect of 0,
    // or one whose lower half is neither number, clears both.
    tag.Other(dropOut).SetLong(0, kind == dropOutEffect ? colour : 0);
    tag.Other(emphasis).SetLong(0, kind == emphasisEffect ? colour : 0);
}

SDKChoiceBaseC ColourEffects(SDKTagBaseC&) {
    // Seven entries: 0 for none, then red, green and blue to drop, then the same three to make
    // stronger.
    SDKChoiceBaseC effects = One(0);
    for (const int kind : {dropOutEffect, emphasisEffect})
        for (const int colour : {1, 2, 3}) effects.Add(colour << 16 | kind);
    return effects;
}

std::string ColourEffectText(SDKTagBaseC&, TagLong effect) {
    constexpr const char* dropped[] = {"Drop-out color Red", "Drop-out color Green", "Drop-out color Blue"};
    constexpr const char* stronger[] = {"Red Enhance", "Green Enhance", "Blue Enhance"};
    const TagLong colour = effect >> 16, kind = effect & 0xFFFF;
    // Only the upper half is asked here, so a value without a colour reads "None" whatever its
    // lower half holds.
    if (colour == 0) return Localised("None");
    if (colour < 1 || colour > 3 || (kind != dropOutEffect && kind != emphasisEffect))
        return Localised("unknown");
    // The checks above keep colour within 1 to 3, so the index is 0 to 2. 198431 gives kind 1823
    // and colour 3, which reads "Blue Enhance".
    return Localised((kind == dropOutEffect ? dropped : stronger)[colour - 1]);
}

// ---- Gamma: a curve for each side, by a factor or as a table

template <SettingName mode>
void UseToneTable(SDKTagBaseC& tag) {  // who sends one wants to see it, now or as soon as tones are his own
    // Mode 0 is "Table" and 1 is "Factor". Runs after a table has been stored for a side, which
    // would otherwise go on using its factor. Only the mode of that side is changed.
    tag.Other(mode).SetCellLong(0, 0);
}

// The value of "GammaColor" that stands for the back. Any other value counts as the front, both in
// the text and in OfSide.
constexpr TagLong backCurve = 129;

// "GammaMode" is itself a view of the side chosen by "GammaColor", so the factor can be enabled
// for one side and not for the other.
bool UsesGammaFactor(SDKTagBaseC& tag) {
    return IsOn<"Gamma">(tag) && IsOn<"GammaMode">(tag);
}

std::string GammaSideText(SDKTagBaseC&, TagLong side) {
    return Localised(side == backCurve ? "Back" : "Front");
}

// Picks the setting of the side that "GammaColor" names at the moment. Mode and factor are fetched
// and stored through this, so whoever wants to set both sides has to change "GammaColor" in
// between.
SDKTagBaseC& OfSide(SDKTagBaseC& tag, const char* front, const char* back) {
    return tag.Other(tag.Other("GammaColor").GetLong() == backCurve ? back : front);
}

TagLong FetchGammaMode(SDKTagBaseC& tag, int) {
    return OfSide(tag, "GammaModeGrayFront", "GammaModeGrayBack").GetLong();
}
void StoreGammaMode(SDKTagBaseC& tag, int, TagLong value) {
    OfSide(tag, "GammaModeGrayFront", "GammaModeGrayBack").SetLong(0, value);
}
SDKRatC FetchGammaFactor(SDKTagBaseC& tag, int) {
    return OfSide(tag, "GammaFactorGrayFront", "GammaFactorGrayBack").GetRat();
}
void StoreGammaFactor(SDKTagBaseC& tag, int, SDKRatC value) {
    OfSide(tag, "GammaFactorGrayFront", "GammaFactorGrayBack").SetRat(0, value);
}

std::string FactorText(SDKTagBaseC&, SDKRatC factor) {
    return Localised("%3.1f", {factor.ToDouble()});
}
std::string TenthsText(SDKTagBaseC& tag, TagLong tenths) {
    // Goes by way of a fraction, so that 22 becomes 22/10 and reads the same as the factor 2.2
    // does.
    return FactorText(tag, {tenths, 10});
}

}  // namespace

// The table is built at the first call and lives until the program ends, so the span stays valid.
// Functions above find other settings by the names in these rows, so a name that changes here must
// change there as well.
std::span<const Setting> ImageSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.name = "BrightnessAuto", .fallback = 0, .enabled = CanFindBrightness},

        {.name = "GammaColor", .choice = List({1, 129}), .fallback = 1, .enabled = IsOn<"Gamma">, .text = GammaSideText},
        {.id = 1387, .name = "GammaGrayFront", .choice = Range(0, 255).Elements(256),
         .afterStore = UseToneTable<"GammaModeGrayFront">, .reset = ResetTones},
        {.id = 1801, .name = "GammaGrayBack", .choice = Range(0, 255).Elements(256),
         .afterStore = UseToneTable<"GammaModeGrayBack">, .reset = ResetTones},
        {.id = 1371, .name = "GammaGrayLength", .choice = One(256), .fallback = 256},
        {.name = "GammaMode", .choice = List({0, 1}, 1), .fallback = 1, .enabled = IsOn<"Gamma">, .fetch = FetchGammaMode,
         .store = StoreGammaMode, .viewOf = {"GammaModeGrayFront", "GammaModeGrayBack"},
         .texts = {{0, "Table"}, {1, "Factor"}}},
        {.name = "GammaModeGrayFront", .choice = List({0, 1}, 1), .fallback = 1, .enabled = IsOn<"Gamma">, .saved = true},
        {.name = "GammaModeGrayBack", .choice = List({0, 1}, 1), .fallback = 1, .enabled = IsOn<"Gamma">, .saved = true},
        {.name = "GammaFactor", .type = TypeRational, .choice = Range({1, 5}, 5, 0, 1), .fallback = 1,
         .enabled = UsesGammaFactor, .fetch = FetchGammaFactor, .store = StoreGammaFactor,
         .viewOf = {"GammaFactorGrayFront", "GammaFactorGrayBack"}, .text = FactorText},
        {.name = "GammaFactorLong", .choice = Range(2, 50, 1, 10), .fallback = 10, .enabled = UsesGammaFactor,
         .fetch = FetchParts<"GammaFactor", 10>, .store = StoreParts<"GammaFactor", 10>, .viewOf = {"GammaFactor"},
         .text = TenthsText},
        {.name = "GammaFactorGrayFront", .type = TypeRational, .choice = Range({1, 5}, 5, 0, 1), .saved = true},
        {.name = "GammaFactorGrayBack", .type = TypeRational, .choice = Range({1, 5}, 5, 0, 1), .saved = true},
        {.id = 1295, .name = "Gamma", .choice = List({0, 1}),
         .texts = {{0, "Standard"}, {1, "Custom"}, {anyOther, "unknown"}}},
        {.name = "GammaOpenDialogEnabled", .choice = List({0, 1}), .enabled = All<IsOn<"Gamma">, Not<IsOn<"GammaMode">>>},

        {.id = 5144, .name = "TagGomiErase", .choice = List({0, 1}), .readOnly = RestsUnless<IsBitonal>},
        {.id = 5145, .name = "TagNotchErase", .choice = List({0, 1}), .readOnly = RestsUnless<IsBitonal>},
        {.id = 1819, .name = "MedianFilter", .choice = List({0, 1})},
        {.id = 5141, .name = "EdgeEmphasis", .choice = List({0, 1})},
        {.id = 5142, .name = "EdgeEmphasisIntensity", .choice = Range(1, 5, 1, 3), .fallback = 3,
         .enabled = IsOn<"EdgeEmphasis">},
        {.name = "EdgeEmphasisEx", .choice = Range(0, 5), .fetch = FetchEdgeLevel, .store = StoreEdgeLevel,
         .viewOf = {"EdgeEmphasis", "EdgeEmphasisIntensity"}},
        {.id = 5143, .name = "AEAdjustment", .choice = Range(1, 255, 1, 128), .fallback = 128,
         .enabled = IsOn<"BrightnessAuto">},
        {.name = "BrightnessEx", .choice = RoutedBrightness, .enabled = IsRoutedBrightnessEnabled,
         .fetch = FetchRoutedBrightness, .store = StoreRoutedBrightness,
         .viewOf = {"AEAdjustment", "TextEnhanceBrightness", "FilterAscBrightness", "BrightnessManual"}},
        {.id = 4880, .name = "FilterTextEnhanced", .choice = List({0, 1})},
        {.id = 1828, .name = "FilterEnhancedColor", .keys = {"Window"}, .choice = List({0, 1}), .enabled = CanSmooth},
        SameAs<"FilterEnhancedColor">({.name = "FilterEnhancedColorInternal", .choice = List({0, 1}), .enabled = CanSmooth}),
        {.id = 5146, .name = "FilterIncreaseThinLine", .choice = List({0, 1}), .readOnly = RestsUnless<IsBitonal>},
        {.id = 1850, .name = "TextEnhanceBrightness", .choice = Range(1, 255, 1, 128), .fallback = 128,
         .enabled = IsOn<"FilterTextEnhanced">},
        {.id = 5149, .name = "FilterAsc", .choice = List({0, 1})},
        {.id = 1851, .name = "FilterAscBrightness", .choice = Range(1, 255, 1, 128), .fallback = 128,
         .enabled = IsOn<"FilterAsc">},

        {.id = 1823, .name = "ColorEmphasis", .choice = List({0, 1, 2, 3}), .saved = false,
         .fetch = FetchOther<"ColorEmphasisFront">, .store = StoreBoth<"ColorEmphasisFront", "ColorEmphasisBack">,
         .viewOf = {"ColorEmphasisFront", "ColorEmphasisBack"},
         .texts = {{0, "None"}, {1, "Red"}, {2, "Green"}, {3, "Blue"}, {anyOther, "unknown"}}},
        {.name = "ColorEmphasisFront", .choice = List({0, 1, 2, 3}), .saved = true, .text = TextOf<"ColorEmphasis">},
        {.name = "ColorEmphasisBack", .choice = List({0, 1, 2, 3}), .saved = true, .text = TextOf<"ColorEmphasis">},
        {.id = 1410, .name = "DropOut", .choice = List({0, 1, 2, 3}), .saved = false, .fetch = FetchOther<"DropOutFront">,
         .store = StoreBoth<"DropOutFront", "DropOutBack">, .viewOf = {"DropOutFront", "DropOutBack"},
         .texts = {{0, "None"}, {1, "Red"}, {2, "Green"}, {3, "Blue"}, {anyOther, "unknown"}}},
        {.name = "DropOutFront", .choice = List({0, 1, 2, 3}), .saved = true, .text = TextOf<"DropOut">},
        {.name = "DropOutBack", .choice = List({0, 1, 2, 3}), .saved = true, .text = TextOf<"DropOut">},
        SameAs<"DropOutFront">({.name = "DropOutFront2", .enabled = Not<IsColour>}),
        SameAs<"DropOutBack">({.name = "DropOutBack2", .enabled = Not<IsColour>}),
        {.name = "ColorEffectTitle", .choice = One(0), .texts = {{0, "Drop-out color"}}},
        {.id = 2147, .name = "ColorEffect", .choice = ColourEffects, .saved = false,
         .fetch = FetchColourEffect<"DropOut", "ColorEmphasis">, .store = StoreColourEffect<"DropOut", "ColorEmphasis">,
         .viewOf = {"DropOut", "ColorEmphasis"}, .text = ColourEffectText},
        {.name = "ColorEffectFront", .choice = ColourEffects,
         .fetch = FetchColourEffect<"DropOutFront", "ColorEmphasisFront">,
         .store = StoreColourEffect<"DropOutFront", "ColorEmphasisFront">,
         .viewOf = {"DropOutFront", "ColorEmphasisFront"}, .text = ColourEffectText},
        {.name = "ColorEffectBack", .choice = ColourEffects, .fetch = FetchColourEffect<"DropOutBack", "ColorEmphasisBack">,
         .store = StoreColourEffect<"DropOutBack", "ColorEmphasisBack">,
         .viewOf = {"DropOutBack", "ColorEmphasisBack"}, .text = ColourEffectText},
        SameAs<"ColorEffectFront">({.name = "ColorEffectFront2", .enabled = Not<IsColour>}),
        SameAs<"ColorEffectBack">({.name = "ColorEffectBack2", .enabled = Not<IsColour>, .readOnly = RestsUnless<ScansBack>}),
        {.id = 1886, .name = "EmbossEnhance", .choice = List({0, 1}), .enabled = Never},
        {.id = 4736, .name = "TransparencyType", .choice = List({0, 1}), .enabled = Never},

        {.name = "ModeEx", .choice = ImageKinds, .fetch = FetchImageKind, .store = StoreImageKind,
         .viewOf = {"SamplesPerPixel", "BitsPerSample", "FilterTextEnhanced", "FilterAsc"},
         .texts = {{0, "Black and White"}, {1, "Text Enhanced"}, {2, "Advanced Text Enhancement"},
                   {3, "256-level Gray"}, {4, "24-bit Color"}, {5, "256-level Smoothing Gray"},
                   {6, "24-bit Smoothing Color"}}},

        SameAs<"BrightnessManual">({.name = "BrightnessManualFront", .enabled = IsEnabledAs<"BrightnessManual">}),
        SameAs<"BrightnessAuto">({.name = "BrightnessAutoFront", .enabled = IsEnabledAs<"BrightnessAuto">}),
        SameAs<"Brightness">({.name = "BrightnessFront", .enabled = IsEnabledAs<"Brightness">}),
        {.name = "BrightnessBackEnabled", .choice = List({0, 1}), .readOnly = RestsUnless<ScansBack>, .saved = true,
         .afterChange = BeginBackBrightness},
        {.name = "BrightnessManualBack", .choice = ChoiceOf<"BrightnessManual">, .fallback = FrontValue<"BrightnessManual">,
         .enabled = IsOn<"BrightnessBackEnabled">, .readOnly = RestsUnless<ScansBack>, .saved = true},
        {.name = "BrightnessAutoBack", .choice = ChoiceOf<"BrightnessAuto">, .fallback = FrontValue<"BrightnessAuto">,
         .enabled = IsOn<"BrightnessBackEnabled">, .readOnly = RestsUnless<ScansBack>, .saved = true},
        {.name = "BrightnessBack", .choice = ChoiceOf<"Brightness">, .fallback = FrontValue<"Brightness">,
         .enabled = IsOn<"BrightnessBackEnabled">, .fetch = FetchBackBrightness, .store = StoreBackBrightness,
         .viewOf = {"BrightnessManualBack", "BrightnessAutoBack"}, .text = BrightnessText},
        SameAs<"ContrastAuto">({.name = "ContrastAutoUser", .enabled = IsEnabledAs<"ContrastAuto">}),
        SameAs<"ContrastManual">({.name = "ContrastManualUser", .enabled = IsEnabledAs<"ContrastManual">}),
        SameAs<"Contrast">({.name = "ContrastUser", .enabled = IsEnabledAs<"Contrast">}),
        {.id = 2173, .name = "TwainBrightness", .type = TypeRational, .choice = Range(0, 255, 1, 128), .fallback = 128,
         .enabled = IsEnabledAs<"Brightness">, .saved = false, .fetch = FetchTwainBrightness,
         .store = StoreTwainBrightness, .viewOf = {"BrightnessManual"}},
    };
    // clang-format on
    return settings;
}
