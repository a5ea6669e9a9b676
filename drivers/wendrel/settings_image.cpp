// Tone and colour.
#include "drivers/wendrel/settings.h"

using namespace choice;
using namespace wendrel::rules;

namespace {

// ---- The colour that drops out: red, green and blue light make it invisible

bool CanDropColour(SDKTagBaseC& tag) {
    // Both conditions must hold for LightSource to be enabled: a colour scan disables it, and so
    // does SubWindow. The views of it further down ask only about colour.
    return !IsColour(tag) && !IsOn<"SubWindow">(tag);
}

// MyLightSource holds no value of its own; LampSide picks the side it shows. With LampSide 1 the
// read goes to MyLightSourceB, whose FetchSide reads LightSource with Window at -1; with LampSide
// 0 it goes through MyLightSourceF to Window 1. So changing LampSide changes what is shown, not
// what is stored.
TagLong FetchLight(SDKTagBaseC& tag, int element) {
    return tag.Other(IsOn<"LampSide">(tag) ? "MyLightSourceB" : "MyLightSourceF").GetLong(element);
}
// Must choose the side by the same test as FetchLight, or a value written for one side would be
// read back from the other. The write ends in LightSource for that side's Window.
void StoreLight(SDKTagBaseC& tag, int element, TagLong value) {
    tag.Other(IsOn<"LampSide">(tag) ? "MyLightSourceB" : "MyLightSourceF").SetLong(element, value);
}

// ---- Sharpness: in lists "smooth" stands first

TagLong FetchEmphasis(SDKTagBaseC& tag, int element) {
    const TagLong emphasis = tag.Other("ImgEmphasis").GetLong(element);
    // Moves the list by one so that smooth, which is 4 in ImgEmphasis, becomes item 0. The default
    // 2 (medium) turns into 3, which is why ImgEmphasisCombo has 3 as its default. A value outside
    // 0 to 3 also shows as smooth.
    return 0 <= emphasis && emphasis <= 3 ? emphasis + 1 : 0;
}
void StoreEmphasis(SDKTagBaseC& tag, int element, TagLong item) {
    // The reverse of FetchEmphasis: item 3 is stored as 2 and item 1 as 0. Item 0, like anything
    // outside 1 to 4, is stored as 4, so the values 0 to 4 survive a round trip. A change to the
    // order of the list has to be made in both functions and in the texts of ImgEmphasisCombo.
    tag.Other("ImgEmphasis").SetLong(element, 1 <= item && item <= 4 ? item - 1 : 4);
}

}  // namespace

// Several entries are views that fetch from and store into another setting. They name it in
// .viewOf and have .saved = false, so the value is kept once, under the setting itself:
// ImgEmphasisCombo for ImgEmphasis, the MyLightSource entries for LightSource. Each GammaData
// table has 256 elements from 0 to 255, matching its fixed GammaLength, and storing into one sets
// its GammaDownloaded flag to 1. Defaults and texts of a view must be kept in step with its
// source. The array is static because the span only points to it.
std::span<const Setting> ToneSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.id = 1295, .name = "Gamma", .choice = List({0, 1, 7}, 7), .readOnly = Never,
         .texts = {{0, "Normal"}, {1, "User Downloaded"}, {7, "Gamma for CRT"}}},
        {.name = "GammaEnabled", .choice = List({0, 1}), .readOnly = Never, .saved = true},
        {.name = "DownloadGammaEnabled", .choice = List({0, 1}), .enabled = Is<"Gamma", ownCurve>, .readOnly = Never, .saved = true},
        {.id = 1387, .name = "GammaDataM", .choice = Range(0, 255).Elements(256), .afterStore = SwitchOn<"GammaDownloadedM">},
        {.id = 1384, .name = "GammaDataR", .choice = Range(0, 255).Elements(256), .afterStore = SwitchOn<"GammaDownloadedR">},
        {.id = 1385, .name = "GammaDataG", .choice = Range(0, 255).Elements(256), .afterStore = SwitchOn<"GammaDownloadedG">},
        {.id = 1386, .name = "GammaDataB", .choice = Range(0, 255).Elements(256), .afterStore = SwitchOn<"GammaDownloadedB">},
        {.id = 1371, .name = "GammaLengthM", .choice = One(256)},
        {.id = 1368, .name = "GammaLengthR", .choice = One(256)},
        {.id = 1369, .name = "GammaLengthG", .choice = One(256)},
        {.id = 1370, .name = "GammaLengthB", .choice = One(256)},
        {.name = "GammaDownloadedM", .choice = List({0, 1}), .readOnly = Never, .saved = true,
         .texts = {{1, "Selected"}, {anyOther, "Not Selected"}}},
        {.name = "GammaDownloadedR", .choice = List({0, 1}), .readOnly = Never, .saved = true,
         .texts = {{1, "Selected"}, {anyOther, "Not Selected"}}},
        {.name = "GammaDownloadedG", .choice = List({0, 1}), .readOnly = Never, .saved = true,
         .texts = {{1, "Selected"}, {anyOther, "Not Selected"}}},
        {.name = "GammaDownloadedB", .choice = List({0, 1}), .readOnly = Never, .saved = true,
         .texts = {{1, "Selected"}, {anyOther, "Not Selected"}}},
        {.name = "IsGammaDownloadGrey", .choice = One(0), .enabled = Is<"Gamma", ownCurve>, .readOnly = Never, .saved = false},
        {.name = "IsGammaDownloadMono", .choice = List({0, 1}), .enabled = IsOn<"DownloadGammaEnabled">, .readOnly = Never,
         .saved = false, .texts = {{1, "Downloaded"}, {anyOther, "Not Downloaded"}}},
        {.name = "GammaFile", .type = TypeAscii, .choice = Any(), .saved = false},
        {.name = "DitherFile", .type = TypeAscii, .choice = Any(), .saved = false},

        {.name = "ContrastAuto", .keys = {"Window"}, .choice = One(0)},
        {.name = "Compression", .saved = false},  // applications choose it for their files

        {.id = 1296, .name = "ImgEmphasis", .choice = List({0, 1, 2, 3, 4}, 2), .enabled = Not<IsOn<"BrightnessAuto">>,
         .readOnly = Never,
         .texts = {{0, "None"}, {1, "Low~ImgEmphasis"}, {2, "Medium~ImgEmphasis"}, {3, "High~ImgEmphasis"},
                   {anyOther, "Smooth~ImgEmphasis"}}},
        {.name = "ImgEmphasisCombo", .choice = List({0, 1, 2, 3, 4}, 3), .enabled = Not<IsOn<"BrightnessAuto">>, .readOnly = Never,
         .saved = false, .fetch = FetchEmphasis, .store = StoreEmphasis, .viewOf = {"ImgEmphasis"},
         .texts = {{1, "None"}, {2, "Low~ImgEmphasis"}, {3, "Medium~ImgEmphasis"}, {4, "High~ImgEmphasis"},
                   {anyOther, "Smooth~ImgEmphasis"}}},
        {.id = 1445, .name = "WhiteLevel", .choice = List({0, 128, 129}), .readOnly = Never,
         .texts = {{0, "Off"}, {128, "On"}, {anyOther, "Automatic"}}},
        {.id = 5369, .name = "FitToPage", .choice = List({0, 1}), .enabled = Not<IsOn<"WhiteLevel">>, .readOnly = Never},
        {.id = 4188, .name = "RemoveShadow", .choice = List({0, 1}), .readOnly = Never},

        {.id = 1410, .name = "LightSource", .keys = {"Window"}, .choice = List({0, 1, 2, 3}), .enabled = CanDropColour,
         .readOnly = Never, .texts = {{1, "Red"}, {2, "Green"}, {3, "Blue"}, {anyOther, "None"}}},
        {.name = "LampSide", .choice = List({0, 1}), .enabled = Not<IsColour>, .readOnly = Never, .saved = false,
         .texts = {{0, "Front"}, {1, "Back"}}},
        {.name = "MyLightSource", .choice = List({0, 1, 2, 3}), .enabled = Not<IsColour>, .saved = false, .fetch = FetchLight,
         .store = StoreLight, .viewOf = {"LightSource"},
         .texts = {{1, "Red"}, {2, "Green"}, {3, "Blue"}, {anyOther, "None"}}},
        {.name = "MyLightSourceF", .choice = List({0, 1, 2, 3}), .enabled = Not<IsColour>, .readOnly = Never, .saved = false,
         .fetch = FetchSide<"LightSource", 1>, .store = StoreSide<"LightSource", 1>, .viewOf = {"LightSource"},
         .texts = {{1, "Red"}, {2, "Green"}, {3, "Blue"}, {anyOther, "None"}}},
        {.name = "MyLightSourceB", .choice = List({0, 1, 2, 3}), .enabled = Not<IsColour>, .readOnly = Never, .saved = false,
         .fetch = FetchSide<"LightSource", -1>, .store = StoreSide<"LightSource", -1>, .viewOf = {"LightSource"},
         .texts = {{1, "Red"}, {2, "Green"}, {3, "Blue"}, {anyOther, "None"}}},
    };
    // clang-format on
    return settings;
}
