// Image type, tone and colours.
#include <cstdio>

#include "drivers/brisca/plover/imaging/page_work.h"
#include "drivers/brisca/plover/settings.h"

using namespace choice;

namespace rules {

// ---- Image type and enhancement in one list

namespace {

struct ImageKind {
    TagLong samples, bits;
    bool enhancesText = false, slicesText = false, smooths = false;
    bool operator==(const ImageKind&) const = default;
};
constexpr ImageKind imageKinds[] = {
    {1, 1},
    {1, 1, true},
    {1, 1, false, true},
    {1, 8},
    {3, 8},
    {1, 8, false, false, true},
    {3, 8, false, false, true},
};

}  // namespace

SDKChoiceBaseC ImageKinds(SDKTagBaseC& tag) {
    SDKChoiceBaseC kinds;
    for (TagLong kind = 0; const ImageKind& row : imageKinds) {
        const bool isOffered = OffersImageType(tag, row.samples, row.bits);
        if (isOffered && (!row.smooths || CanSmooth(tag))) kinds.Add(kind);
        ++kind;
    }
    return kinds;
}

TagLong FetchImageKind(SDKTagBaseC& tag, int) {
    ImageKind now{tag.Other("SamplesPerPixel").GetLong(), tag.Other("BitsPerSample").GetLong()};
    if (now.bits == 1) {
        now.enhancesText = IsOn<"FilterTextEnhanced">(tag);
        now.slicesText = !now.enhancesText && IsOn<"FilterAsc">(tag);
    } else {
        now.smooths = IsOn<"FilterEnhancedColor">(tag);
    }
    const auto* kind = std::ranges::find(imageKinds, now);
    return kind == std::end(imageKinds) ? 0 : kind - imageKinds;
}

void StoreImageKind(SDKTagBaseC& tag, int, TagLong value) {
    if (value < 0 || value >= std::ssize(imageKinds)) return;
    const ImageKind& kind = imageKinds[value];
    tag.Other("SamplesPerPixel").SetLong(0, kind.samples);
    tag.Other("BitsPerSample").SetLong(0, kind.bits);
    tag.Other("FilterTextEnhanced").SetLong(0, kind.enhancesText);
    tag.Other("FilterAsc").SetLong(0, kind.slicesText);
    tag.Other("FilterEnhancedColor").SetLong(0, kind.smooths);
}

// The scanner smooths only what it scans coarsely.
bool CanSmooth(SDKTagBaseC& tag) {
    return tag.Other("XResolution").GetRat() < 300;
}

// ---- Brightness

constexpr TagLong automatic = -3;

std::string BrightnessText(SDKTagBaseC&, TagLong value) {
    return value == automatic ? Localised("Auto") : std::to_string(value);
}

void BeginBackBrightness(SDKTagBaseC& isOwn) {
    Changed(isOwn);
    for (const auto& [back, front] :
         {std::pair("BrightnessManualBack", "BrightnessManual"), {"BrightnessAutoBack", "BrightnessAuto"}})
        isOwn.Other(back).SetLong(0, isOwn.Other(front).GetLong());
}

TagLong FetchBackBrightness(SDKTagBaseC& tag, int) {
    return IsOn<"BrightnessAutoBack">(tag) ? automatic : tag.Other("BrightnessManualBack").GetLong();
}

void StoreBackBrightness(SDKTagBaseC& tag, int, TagLong value) {
    tag.Other("BrightnessAutoBack").SetLong(0, value == automatic);
    if (value == automatic) return;
    const TagLong words[] = {Can(tag).brightnessLight, Can(tag).brightnessNormal, Can(tag).brightnessDark};
    tag.Other("BrightnessManualBack").SetLong(0, value >= -2 && value <= 0 ? words[value + 2] : value);
}

SDKRatC FetchTwainBrightness(SDKTagBaseC& tag, int) {
    return tag.Other("BrightnessManual").GetLong();
}

void StoreTwainBrightness(SDKTagBaseC& tag, int, SDKRatC value) {
    tag.Other("BrightnessManual").SetLong(0, std::max<TagLong>(value.Whole(), 1));
}

// Where text is made black and white by its surroundings, there is no best brightness for a whole page.
bool CanFindBrightness(SDKTagBaseC& tag) {
    const bool isBitonal = tag.GetDriver().IsImageType(BitonalImage);
    return !isBitonal || !(IsOn<"FilterTextEnhanced">(tag) || IsOn<"FilterAsc">(tag));
}

// What brightness means depends on how black and white is made.
static SDKTagBaseC& BrightnessThatCounts(SDKTagBaseC& tag) {
    if (!CanFindBrightness(tag)) {
        if (!IsOn<"FilterTextEnhanced">(tag)) return tag.Other("FilterAscBrightness");
        return tag.Other(HasTextBrightness(Driver(tag)) ? "TextEnhanceBrightness" : "BrightnessManual");
    }
    if (IsOn<"BrightnessAuto">(tag)) return tag.Other("AEAdjustment");
    return tag.Other("BrightnessManual");
}

SDKChoiceBaseC RoutedBrightness(SDKTagBaseC& tag) {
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

TagLong FetchEdgeLevel(SDKTagBaseC& tag, int) {
    return IsOn<"EdgeEmphasis">(tag) ? tag.Other("EdgeEmphasisIntensity").GetLong() : 0;
}
void StoreEdgeLevel(SDKTagBaseC& tag, int, TagLong value) {
    tag.Other("EdgeEmphasis").SetLong(0, value != 0);
    if (value) tag.Other("EdgeEmphasisIntensity").SetLong(0, value);
}

// ---- Colours

bool HasDropOut(SDKTagBaseC& tag) {
    return !IsColour(tag);
}

SDKChoiceBaseC ColourEffects(SDKTagBaseC&) {
    SDKChoiceBaseC effects = One(0);
    for (const int kind : {dropOutEffect, emphasisEffect})
        for (const int colour : {1, 2, 3}) effects.Add(colour << 16 | kind);
    return effects;
}

std::string ColourEffectText(SDKTagBaseC&, TagLong effect) {
    constexpr const char* dropped[] = {"Drop-out color Red", "Drop-out color Green", "Drop-out color Blue"};
    constexpr const char* stronger[] = {"Red Enhance", "Green Enhance", "Blue Enhance"};
    const TagLong colour = effect >> 16, kind = effect & 0xFFFF;
    if (colour == 0) return Localised("None");
    if (colour < 1 || colour > 3 || (kind != dropOutEffect && kind != emphasisEffect))
        return Localised("unknown");
    return Localised((kind == dropOutEffect ? dropped : stronger)[colour - 1]);
}

// ---- Gamma: a curve for each side, by a factor or as a table

constexpr TagLong backCurve = 129;

bool IsCustomGamma(SDKTagBaseC& tag) {
    return IsOn<"Gamma">(tag);
}
bool UsesGammaFactor(SDKTagBaseC& tag) {
    return IsOn<"Gamma">(tag) && IsOn<"GammaMode">(tag);
}
bool UsesGammaTable(SDKTagBaseC& tag) {
    return IsOn<"Gamma">(tag) && !IsOn<"GammaMode">(tag);
}

std::string GammaSideText(SDKTagBaseC&, TagLong side) {
    return Localised(side == backCurve ? "Back" : "Front");
}

static SDKTagBaseC& OfSide(SDKTagBaseC& tag, const char* front, const char* back) {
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
    char text[16];
    std::snprintf(text, sizeof(text), "%3.1f", factor.ToDouble());
    return text;
}
std::string TenthsText(SDKTagBaseC& tag, TagLong tenths) {
    return FactorText(tag, {tenths, 10});
}

}  // namespace rules
