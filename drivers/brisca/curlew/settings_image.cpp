// Image type, tone and colours.
#include "drivers/brisca/curlew/settings.h"
#include "kit/module/module.h"
#include "kit/settings/table_files.h"

using namespace choice;
using namespace rules;

namespace {

// ---- Image type and halftone in one list

constexpr char plain[] = "None", diffusion[] = "Error Diffusion", text[] = "Text Enhanced";

struct ImageKind {
    TagLong samples, bits;
    const char* dither;
    const char* name;
    bool automaticBrightness;
};
constexpr ImageKind imageKinds[] = {
    {1, 1, plain, "Black and White", false},     {1, 1, text, "Text Enhanced", true},
    {1, 1, diffusion, "Error Diffusion", false}, {1, 8, nullptr, "%d-level Gray", false},
    {3, 8, nullptr, "%d-bit Color", false},
};

SDKChoiceBaseC ImageKinds(SDKTagBaseC& tag) {
    SDKChoiceBaseC kinds;
    for (TagLong kind = 0; const ImageKind& row : imageKinds) {
        if (OffersImageType(tag, row.samples, row.bits)) kinds.Add(kind);
        ++kind;
    }
    return kinds;
}

TagLong FetchImageKind(SDKTagBaseC& tag, int) {
    const TagLong samples = tag.Other("SamplesPerPixel").GetLong(),
                  bits = tag.Other("BitsPerSample").GetLong();
    const std::string dither = tag.Other("Dither").GetAscii();
    for (TagLong kind = 0; const ImageKind& row : imageKinds) {
        if (row.samples == samples && row.bits == bits && (!row.dither || dither == row.dither)) return kind;
        ++kind;
    }
    return 0;
}

void StoreImageKind(SDKTagBaseC& tag, int, TagLong value) {
    if (value < 0 || value >= std::ssize(imageKinds)) return;
    const ImageKind& kind = imageKinds[value];
    tag.Other("SamplesPerPixel").SetLong(0, kind.samples);
    tag.Other("BitsPerSample").SetLong(0, kind.bits);
    if (kind.dither) tag.Other("Dither").SetAscii(kind.dither);
}

std::string ImageKindText(SDKTagBaseC&, TagLong kind) {
    constexpr TagLong grey = 3, greyLevels = 256, colourBits = 24;
    if (kind < 0 || kind >= std::ssize(imageKinds)) return Localised("unknown");
    return Localised(imageKinds[kind].name, {kind == grey ? greyLevels : colourBits});
}

// ---- Tone. In black and white, the brightness is found with the text

// The halftone that comes back when the brightness is no longer found.
void NoteHalftone(SDKTagBaseC& tag) {
    const std::string halftone = tag.GetAscii();
    if (halftone != text) Driver(tag).NoteHalftone(halftone);
}

// A tone curve leaves nothing to be set beside it.
SDKChoiceBaseC BrightnessAutomatics(SDKTagBaseC& tag) {
    if (IsOn<"Gamma">(tag)) return One(1);
    return IsBitonal(tag) ? List({0, 1}) : One(0);
}
TagLong FetchBrightnessAuto(SDKTagBaseC& tag, int) {
    return IsOn<"Gamma">(tag) || (IsBitonal(tag) && tag.Other("Dither").GetAscii() == text);
}
void StoreBrightnessAuto(SDKTagBaseC& tag, int element, TagLong value) {
    if (IsBitonal(tag) && !IsOn<"Gamma">(tag) && value != FetchBrightnessAuto(tag, element))
        tag.Other("Dither").SetAscii(value ? text : Driver(tag).Halftone());
}

// In black and white there is none to be set. What counts for other pages stays as it is meanwhile.
bool HasNoContrast(SDKTagBaseC& tag) {
    return IsBitonal(tag) || IsOn<"Gamma">(tag);
}
SDKChoiceBaseC ContrastAutomatics(SDKTagBaseC& tag) {
    return HasNoContrast(tag) ? One(1) : List({0, 1});
}
TagLong FetchContrastAuto(SDKTagBaseC& tag, int element) {
    return HasNoContrast(tag) ? 1 : tag.GetCellLong(element);
}
void StoreContrastAuto(SDKTagBaseC& tag, int element, TagLong value) {
    if (!HasNoContrast(tag)) tag.SetCellLong(element, value);
}
void ResetContrastAuto(SDKTagBaseC& tag) {
    tag.SetCellLong(0, 0);
}

// ---- Colours that are dropped or made stronger, by the scanner's lamps

bool DropsColours(SDKTagBaseC& tag) {
    return Driver(tag).Features().dropsColours;
}

constexpr int strongerShift = 16;

TagLong FetchColourEffect(SDKTagBaseC& tag, int) {
    const TagLong dropped = tag.Other("DropOut").GetLong();
    return dropped ? dropped : tag.Other("ColorEmphasis").GetLong() << strongerShift;
}
void StoreColourEffect(SDKTagBaseC& tag, int, TagLong value) {
    tag.Other("DropOut").SetLong(0, value & 3);
    tag.Other("ColorEmphasis").SetLong(0, value >> strongerShift);
}

// ---- Tone curves

SDKChoiceBaseC ToneCurves(SDKTagBaseC& tag) {
    return Can(tag).colourDepths.empty() ? List({0, 1, 2, 6, 7, 8}) : Range(0, 8);
}

std::string ToneCurveText(SDKTagBaseC&, TagLong curve) {
    constexpr const char* kinds[] = {"Black and White", "Error Diffusion", "Gray", "Red", "Green", "Blue"};
    constexpr TagLong back = 6, last = 8;
    if (curve < 0 || curve > last) return Localised("unknown");
    return Localised(curve < back ? "Front" : "Back") + " - " + Localised(kinds[curve % back]);
}

SDKChoiceBaseC Smoothing(SDKTagBaseC&) {
    static const int usual = ReadDriverNumber("ColorSmoothing", 1) != 0;
    return List({0, 1}, usual);
}
bool CanSmooth(SDKTagBaseC& tag) {
    return IsColour(tag) && tag.Other("XResolution").GetRat() == 100;
}

}  // namespace

std::span<const Setting> ImageSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.name = "Dither", .afterStore = NoteHalftone},
        {.name = "BrightnessAuto", .choice = BrightnessAutomatics, .fallback = 0, .saved = false,
         .fetch = FetchBrightnessAuto, .store = StoreBrightnessAuto, .viewOf = {"Dither"}},
        {.name = "BrightnessManual", .fallback = 128, .enabled = Not<AnyOf<IsOn<"BrightnessAuto">, IsOn<"Gamma">>>},
        // The automatic one isn't shown. Whoever sets it by its word is understood.
        {.name = "Brightness", .reported = false, .texts = {{-3, ""}, {-3, "Auto"}}},
        {.name = "ContrastAuto", .choice = ContrastAutomatics, .fetch = FetchContrastAuto, .store = StoreContrastAuto,
         .afterChange = Changed, .reset = ResetContrastAuto},
        {.name = "ContrastManual", .fallback = 128, .enabled = Not<AnyOf<IsOn<"ContrastAuto">, IsOn<"Gamma">>>},
        {.name = "Contrast", .reported = false, .texts = {{0, ""}}},

        {.name = "FilterEnabled", .enabled = IsBitonal},
        {.name = "FilterConfigureDlg", .enabled = IsBitonal},

        {.name = "ModeEx", .choice = ImageKinds, .fetch = FetchImageKind, .store = StoreImageKind,
         .viewOf = {"SamplesPerPixel", "BitsPerSample", "Dither"}, .text = ImageKindText},

        {.id = 1410, .name = "DropOut", .choice = List({0, 1, 2, 3}), .enabled = DropsColours, .readOnly = IsColour,
         .texts = {{0, "None"}, {1, "Red"}, {2, "Green"}, {3, "Blue"}}},
        {.id = 1823, .name = "ColorEmphasis", .choice = List({0, 1, 2, 3}), .enabled = DropsColours, .readOnly = IsColour,
         .texts = {{0, "None"}, {1, "Red"}, {2, "Green"}, {3, "Blue"}}},
        {.name = "DropOutEx", .choice = List({0, 1, 2, 3, 0x10000, 0x20000, 0x30000}), .enabled = DropsColours, .readOnly = IsColour,
         .fetch = FetchColourEffect, .store = StoreColourEffect, .viewOf = {"DropOut", "ColorEmphasis"},
         .texts = {{0, "None"}, {1, "Red"}, {2, "Green"}, {3, "Blue"}, {0x10000, "Red Enhance"},
                   {0x20000, "Green Enhance"}, {0x30000, "Blue Enhance"}}},
        {.id = 4736, .name = "TransparencyType", .choice = List({0, 1}), .enabled = IsBitonal,
         .texts = {{0, "Disable"}, {1, "Enable"}}},
        {.id = 1828, .name = "ColorSmoothing", .choice = Smoothing, .enabled = CanSmooth},
        {.id = 5142, .name = "EdgeEmphasisIntensity", .choice = List({1, 2, 3, 4, 5}, 3), .fallback = 3,
         .texts = {{1, "Softest"}, {2, "Soft"}, {3, "Standard"}, {4, "Sharp"}, {5, "Sharpest"}, {anyOther, "unknown"}}},

        {.id = 1295, .name = "Gamma", .choice = List({0, 1}), .texts = {{0, "Standard"}, {1, "Custom"}}},
        {.name = "GammaColor", .choice = ToneCurves, .enabled = IsOn<"Gamma">, .text = ToneCurveText},
        {.id = 1384, .name = "GammaTableRed", .choice = Range(0, 255).Elements(256), .reset = ResetTones},
        {.id = 1385, .name = "GammaTableGreen", .choice = Range(0, 255).Elements(256), .reset = ResetTones},
        {.id = 1386, .name = "GammaTableBlue", .choice = Range(0, 255).Elements(256), .reset = ResetTones},
        {.id = 1387, .name = "GammaTableGrey", .choice = Range(0, 255).Elements(256), .reset = ResetTones},
        {.name = "GammaTableFrontBlack", .choice = Range(0, 255).Elements(256), .saved = true, .reset = ResetTones},
        {.name = "GammaTableFrontDiffused", .choice = Range(0, 255).Elements(256), .saved = true, .reset = ResetTones},
        {.name = "GammaTableBackBlack", .choice = Range(0, 255).Elements(256), .saved = true, .reset = ResetTones},
        {.name = "GammaTableBackDiffused", .choice = Range(0, 255).Elements(256), .saved = true, .reset = ResetTones},
        {.name = "GammaTableBackGrey", .choice = Range(0, 255).Elements(256), .saved = true, .reset = ResetTones},
        {.id = 1368, .name = "GammaLengthRed", .choice = One(256), .fallback = 256},
        {.id = 1369, .name = "GammaLengthGreen", .choice = One(256), .fallback = 256},
        {.id = 1370, .name = "GammaLengthBlue", .choice = One(256), .fallback = 256},
        {.id = 1371, .name = "GammaLengthGrey", .choice = One(256), .fallback = 256},
    };
    // clang-format on
    return settings;
}
