// What pictures look like: their type, how black and white is made, tone, colours.
#include <algorithm>

#include "drivers/ostrel/settings.h"

using namespace choice;
using namespace ostrel::rules;

namespace {

// ---- Type. A side's second picture is of another kind than its first: black and white beside colour or grey

bool IsSecondPicture(SDKTagBaseC& tag) {
    // Windows 1 and 2 are the two pictures of one side, -1 and -2 those of the other, so the
    // absolute value tells the second picture. With unrestricted access this is false, and the
    // choices below then keep to StandardChoice.
    return !IsUnrestricted(tag) && std::abs(tag.Other("Window").GetLong()) == 2;
}

template <SettingName name>
TagLong OfFirstOnSide(SDKTagBaseC& tag) {
    // The sign of "Window" picks the side: window 2 reads the value of window 1, window -2 that of
    // window -1.
    return GetOfWindow(tag.GetDriver(), tag.Other("Window").GetLong() > 0 ? 1 : -1, name);
}

constexpr int colour = 776, grey = 264;  // of "Mode"

SDKChoiceBaseC Modes(SDKTagBaseC& tag) {
    // Modes, SampleCounts and BitDepths test the same condition and must agree. Beside a first
    // picture of 8 bits the second is black and white, with 1 sample of 1 bit. Beside one of 1 bit
    // it is colour or grey, with 8 bits.
    if (!IsSecondPicture(tag)) return StandardChoice(tag);
    return OfFirstOnSide<"BitsPerSample">(tag) == 8 ? One(blackAndWhite) : List({colour, grey});
}

SDKChoiceBaseC SampleCounts(SDKTagBaseC& tag) {
    // This is not the same as IsSecondPicture: it also holds with unrestricted access, so a second
    // picture prefers 3 samples there too, even if the scanner has beginsBitonal.
    const bool isSecond = std::abs(tag.Other("Window").GetLong()) == 2;
    if (IsSecondPicture(tag) && OfFirstOnSide<"BitsPerSample">(tag) == 8) return One(1);
    const SDKChoiceBaseC counts = StandardChoice(tag);
    const bool prefersColour = isSecond || !Has<&OstrelFeatures::beginsBitonal>(tag);
    // Three samples become the default where the standard choice offers them. A first picture on a
    // scanner with beginsBitonal keeps the standard default.
    return counts.Offers(3) && prefersColour ? counts.Default(3) : counts;
}

SDKChoiceBaseC BitDepths(SDKTagBaseC& tag) {
    if (!IsSecondPicture(tag)) return StandardChoice(tag);
    // The depth is the opposite of the first picture's: 8 gives 1, and 1 gives 8.
    return One(OfFirstOnSide<"BitsPerSample">(tag) == 8 ? 1 : 8);
}

// ---- Black and white

constexpr char noDither[] = "None";
// A marker rather than a level. FetchBinarization and FetchScannersOwn compare "Brightness" with
// it to tell the scanner's own way from a fixed threshold.
constexpr TagLong automatic = -3;       // of "Brightness"
constexpr TagLong manualAtFirst = 166;  // ... when it is no longer

// These are the values of "Binarization". That setting is derived from "ATP", "Dither" and
// "Brightness": FetchBinarization reads the way out of them and StoreBinarization writes it into
// them, so a new way needs a case in both.
enum Way { ScannersOwn = -1, Fixed = 0, Adaptive = 1, Screen = 2, Diffusion = 3 };

SDKChoiceBaseC Binarizations(SDKTagBaseC& tag) {
    // Adaptive is carried out by switching "ATP" on, so it is offered only while that setting is
    // enabled.
    return tag.Other("ATP").IsEnabled() ? List({ScannersOwn, Fixed, Adaptive, Screen})
                                        : List({ScannersOwn, Fixed, Screen});
}

SDKChoiceBaseC AdaptiveSwitch(SDKTagBaseC& tag) {
    // "ATP" can be switched on only while "Dither" is "None". Whoever wants it on has to clear the
    // dither first, as StoreBinarization does.
    return HasNoDither(tag) ? List({0, 1}) : One(0);
}
// A user who has had a threshold of his own finds it again.
void EndAutomaticBrightness(SDKTagBaseC& tag) {
    // A brightness that is already manual stays as it is, so calling this twice does no harm.
    if (!Is<"Brightness", automatic>(tag)) return;
    // The stored cell is read because "BrightnessManual" is disabled while "BrightnessAuto" is 1
    // and has brightnessNormal as its fallback, which would hide a value of the user's own.
    const bool hasOwn =
        FollowsUser(tag) && tag.Other("BrightnessManual").GetCellLong() != Can(tag).brightnessNormal;
    // With a value of his own, switching the automatic off is enough to bring it back. Otherwise
    // "Brightness" starts from 166.
    hasOwn ? Set<"BrightnessAuto">(tag, 0) : Set<"Brightness">(tag, manualAtFirst);
}
void LiftBrightness(SDKTagBaseC& tag) {
    // Runs after a store to "ATP". Switching it on ends automatic brightness, switching it off
    // leaves the brightness alone.
    if (IsOn<"ATP">(tag)) EndAutomaticBrightness(tag);
}

SDKChoiceBaseC Screens(SDKTagBaseC&) {
    // The list is built at the first call and shared by later ones, so it must not depend on the
    // tag.
    static const TextItems screens = std::make_shared<const std::vector<SDKAsciiChoiceItemC>>(
        std::vector<SDKAsciiChoiceItemC>{{clusteredScreen, 2}, {dispersedScreen, 3}, {bayerScreen, 4}});
    return TextList(screens);
}
bool ChoosesScreen(SDKTagBaseC& tag) {
    // Elsewhere "UIDither" is disabled and falls back to "None"; the dither really in use is kept
    // in "Dither".
    return InDialog(tag) && IsBitonal(tag) && Is<"Binarization", Screen>(tag);
}

TagLong FetchErrorDiffusion(SDKTagBaseC& tag, int) {
    // This switch is a reading of "Dither": 1 while that holds the error diffusion text, else 0.
    return tag.Other("Dither").GetAscii() == errorDiffusion;
}

bool HasThreshold(SDKTagBaseC& tag) {
    // The other ways leave no threshold to choose: ScannersOwn means automatic brightness, and
    // Screen and Diffusion work with a dither.
    return IsBitonal(tag) && Is<"Binarization", Fixed, Adaptive>(tag);
}
// A higher threshold makes a darker page.
void StoreThreshold(SDKTagBaseC& tag, int element, TagLong value) {
    // Threshold and brightness mirror each other around 128: threshold 90 is stored as brightness
    // 166, and 128 stays 128. With unrestricted access nothing is passed on.
    if (!IsUnrestricted(tag)) tag.Other("BrightnessManual").SetLong(element, 256 - value);
}
TagLong FetchThreshold(SDKTagBaseC& tag, int element) {
    // The inverse of StoreThreshold, so brightness 166 reads as threshold 90. Change both
    // together.
    return 256 - tag.Other("BrightnessManual").GetLong(element);
}

void StoreScannersOwn(SDKTagBaseC& tag, int element, TagLong value) {
    if (!IsUnrestricted(tag)) {
        // The dither goes first, because "Brightness" is enabled only without one and could not
        // take the automatic value before.
        tag.Other("Dither").SetAscii(noDither);
        Set<"ATP">(tag, 0);
        Set<"Brightness">(tag, automatic);
    }
    tag.SetCellLong(element, value);
}
TagLong FetchScannersOwn(SDKTagBaseC& tag, int) {
    // True in the state that StoreScannersOwn sets up: no dither, "ATP" off, brightness automatic.
    // It is read from those settings and not from the cell, so it follows when one of them is
    // changed elsewhere.
    return IsBitonal(tag) && Is<"Brightness", automatic>(tag) && HasNoDither(tag) && !IsOn<"ATP">(tag);
}

// ---- Tone

SDKChoiceBaseC BrightnessAutomatics(SDKTagBaseC& tag) {
    const int limit = Can(tag).brightnessAutoLimit;
    // The limit is also the default: a limit of 1 offers 0 and 1 and starts with 1, a limit of 0
    // leaves just 0.
    return Range(0, limit, 1, limit);
}
SDKRatC UsualBrightness(SDKTagBaseC& tag) {
    return Can(tag).brightnessNormal;
}

bool HasContrast(SDKTagBaseC& tag) {
    // Contrast belongs to the two ways that judge the picture themselves; for Fixed, Screen and
    // Diffusion the three contrast settings are disabled.
    return IsBitonal(tag) && Is<"Binarization", ScannersOwn, Adaptive>(tag);
}

// ---- Skew. Pages that are cut out closely are always straight

bool IsCroppedPlainly(SDKTagBaseC& tag) {
    // Only with this cropping can the user choose "AutoDeskew". For the others OnIfCropped
    // supplies the value.
    return tag.Other("Cropping").GetLong() == Driver(tag).GetTables().cropping.automatic;
}
SDKRatC OnIfCropped(SDKTagBaseC& tag) {
    const CroppingNumbers& numbers = Driver(tag).GetTables().cropping;
    const TagLong cropping = tag.Other("Cropping").GetLong();
    // The fallback of "AutoDeskew": 1 for aggressive and relative cropping, 0 for a fixed area.
    return cropping == numbers.aggressive || cropping == numbers.relative;
}

// ---- Colours

SDKChoiceBaseC JpegQualities(SDKTagBaseC& tag) {
    // When the settings follow the user, 2 ("Custom") is left out. The default is -1 ("Good") in
    // both lists.
    return FollowsUser(tag) ? List({-2, -1, 0, 1, 3}, -1) : List({-2, -1, 0, 1, 2, 3}, -1);
}

void StoreGrey(SDKTagBaseC& tag, int, TagLong value) {
    // Grey is one sample per pixel and colour three. Nothing is kept here, as "ColorToGray" is a
    // view of "SamplesPerPixel".
    if (!IsUnrestricted(tag)) Set<"SamplesPerPixel">(tag, value ? 1 : 3);
}

// Both pictures of a side that leave out a colour leave out the same one.
void ShareDropout(SDKTagBaseC& tag) {
    const TagLong dropped = tag.GetLong();
    // Zero is not shared: a picture may stop dropping a colour while the other goes on.
    if (dropped == 0 || IsUnrestricted(tag)) return;
    const int other = OtherPicture(static_cast<int>(tag.Other("Window").GetLong()));
    // A picture that drops nothing is left so. If window 1 gets 1 (red) while window 2 has 3
    // (blue), window 2 becomes 1 too; if window 2 has 0, it stays 0.
    if (GetOfWindow(tag.GetDriver(), other, "ColorDropout") != 0)
        SetOfWindow(tag.GetDriver(), other, "ColorDropout", dropped);
}

SDKChoiceBaseC UsualTableNames(SDKTagBaseC& tag) {
    return TableNames(tag, "Text with Pictures");
}
bool TakesTable(SDKTagBaseC& tag) {
    // Bitonal pictures take no colour table, and without tables there is nothing to choose.
    return !IsBitonal(tag) && !Driver(tag).GetColourTables().All().empty();
}

}  // namespace

namespace ostrel::rules {

bool HasNoDither(SDKTagBaseC& tag) {
    // "Brightness", "ATP" and "NoiseFilterType" all depend on this test, so the text stored for no
    // dither must be exactly this one.
    return tag.Other("Dither").GetAscii() == noDither;
}

TagLong FetchBinarization(SDKTagBaseC& tag, int) {
    // The order of the tests matters: "ATP" wins over whatever dither and brightness say. With
    // "ATP" off and no dither, automatic brightness gives ScannersOwn, and a brightness of 166
    // gives Fixed.
    if (IsOn<"ATP">(tag)) return Adaptive;
    const std::string dither = tag.Other("Dither").GetAscii();
    if (dither == noDither) return Is<"Brightness", automatic>(tag) ? ScannersOwn : Fixed;
    // Error diffusion is reported as such only if the setting's choice offers it. The list from
    // Binarizations does not, so there it reads as Screen, like the other dithers.
    return dither == errorDiffusion && tag.GetChoice().Offers(Diffusion) ? Diffusion : Screen;
}

// As it is stored: a picture that has been in black and white says nothing of what the camera for colour gives.
TagLong FetchGrey(SDKTagBaseC& tag, int) {
    return tag.Other("BitsPerSample").GetCellLong() == 8 && tag.Other("SamplesPerPixel").GetCellLong() == 1;
}

bool HasImageFilters(SDKTagBaseC& tag) {
    return Can(tag).filters != 0;
}

SDKChoiceBaseC TableNames(SDKTagBaseC& tag, const char* usual) {
    const std::vector<ColourTable>& tables = Driver(tag).GetColourTables().All();
    // Without tables the one name left is "Default", the same text that "ColorTable" falls back
    // to.
    if (tables.empty()) return OneText("Default");
    std::vector<SDKAsciiChoiceItemC> names;
    for (const ColourTable& table : tables) names.push_back({table.name, table.id});
    const SDKChoiceBaseC choice = TextList(std::move(names));
    // The usual name becomes the default only if there is a table of that name; otherwise the list
    // keeps the default it was made with.
    return choice.FindAsciiItem(usual) ? choice.Default(usual) : choice;
}

// Brightness and threshold take values only while there is no dither.
void StoreBinarization(SDKTagBaseC& tag, int element, TagLong value) {
    SDKTagBaseC& dither = tag.Other("Dither");
    dither.SetAscii(noDither);
    // This must follow the clearing of the dither, since AdaptiveSwitch offers 1 only without one.
    // Switching "ATP" on also runs LiftBrightness, which ends automatic brightness.
    Set<"ATP">(tag, value == Adaptive);
    switch (value) {
        case ScannersOwn: Set<"Brightness">(tag, automatic); break;
        case Screen:
            // Brightness comes before the screen: once "Dither" is set, "Brightness" is disabled.
            Set<"Brightness">(tag, automatic);
            dither.SetAscii(clusteredScreen);
            break;
        case Diffusion:
            Set<"BrightnessAuto">(tag, 0);
            dither.SetAscii(errorDiffusion);
            break;
        // Fixed and Adaptive both end here, as does a value that is none of the ways: it is
        // treated as a fixed threshold.
        default: EndAutomaticBrightness(tag);
    }
    tag.SetCellLong(element, value);
}

}  // namespace ostrel::rules

// The table is static, so the returned span stays valid after the call. Settings find one another
// by name, as in tag.Other("Dither"), so renaming an entry means changing those texts as well.
// Entries with .fetch and .store, such as "Threshold", are mostly other ways to see a setting that
// holds the real value.
std::span<const Setting> PictureSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.name = "Mode", .keys = {"Window"}, .choice = Modes},
        {.name = "SamplesPerPixel", .keys = {"Window"}, .choice = SampleCounts, .reported = false},
        {.name = "BitsPerSample", .keys = {"Window"}, .choice = BitDepths},
        {.name = "PhotoMetric", .keys = {"Window"}, .reported = false},
        {.name = "Compression", .keys = {"Window"}, .reported = false},
        {.name = "Group3Options", .keys = {"Window"}, .saved = true},
        {.name = "KFactor", .keys = {"Window"}},
        {.name = "PlanarConfiguration", .keys = {"Window"}},
        {.id = 4992, .name = "JpegQuantization", .keys = {"Window"}, .choice = JpegQualities, .enabled = Not<IsBitonal>,
         .texts = {{-2, "Draft"}, {-1, "Good"}, {0, "Better"}, {1, "Best"}, {2, "Custom"}, {3, "Superior"},
                   {anyOther, "Invalid value"}}},
        {.name = "ShowCustomJpeg", .choice = Any(0), .enabled = Is<"JpegQuantization", 2>},
        {.id = 519, .name = "JpegCustom", .choice = Range(0, 255).Elements(128)},
        {.name = "JpegCustomLength", .choice = One(128)},

        {.name = "FilterEnabled", .enabled = HasImageFilters},
        {.name = "FilterConfigureDlg", .enabled = All<HasImageFilters, StandardEnabled>},

        {.name = "Binarization", .keys = {"Window"}, .choice = Binarizations, .enabled = IsBitonal,
         .fetch = FetchBinarization, .store = StoreBinarization,
         .texts = {{ScannersOwn, "iThresholding"}, {Adaptive, "Adaptive Thresholding (ATP)"}, {Screen, "Dithering"},
                   {Diffusion, errorDiffusion}, {anyOther, "Fixed Processing (FP)"}}},
        {.id = 1760, .name = "ATP", .keys = {"Window"}, .choice = AdaptiveSwitch, .enabled = IsBitonal,
         .afterStore = LiftBrightness},
        {.name = "Threshold", .keys = {"Window"}, .choice = Range(0, 255, 1, 128), .enabled = HasThreshold,
         .fetch = FetchThreshold, .store = StoreThreshold},
        {.name = "iThresholding", .keys = {"Window"}, .choice = List({0, 1}, 1), .fetch = FetchScannersOwn,
         .store = StoreScannersOwn},
        {.name = "UIDither", .type = TypeAscii, .keys = {"Window"}, .choice = Screens, .fallback = noDither,
         .enabled = ChoosesScreen, .fetch = FetchOtherText<"Dither">, .store = StoreOtherText<"Dither">},
        {.name = "Dither", .keys = {"Window"}},
        {.name = "ErrorDiffusion", .choice = List({0, 1}), .enabled = IsBitonal, .saved = true,
         .fetch = FetchErrorDiffusion},

        {.name = "BrightnessAuto", .keys = {"Window"}, .choice = BrightnessAutomatics},
        {.name = "BrightnessManual", .keys = {"Window"}, .fallback = UsualBrightness,
         .enabled = Not<Is<"BrightnessAuto", 1>>},
        {.name = "Brightness", .keys = {"Window"}, .fallback = automatic, .enabled = All<IsBitonal, HasNoDither>},
        {.name = "ContrastAuto", .keys = {"Window"}, .choice = One(0), .enabled = HasContrast},
        {.name = "ContrastManual", .keys = {"Window"}, .enabled = HasContrast},
        {.name = "Contrast", .keys = {"Window"}, .enabled = HasContrast},

        {.id = 4188, .name = "HalftoneRemoval", .keys = {"Window"}, .choice = List({0, 1}),
         .enabled = All<IsBitonal, Not<Is<"Binarization", Screen>>>},
        {.id = 1405, .name = "Polarity", .keys = {"Window"}, .choice = List({0, 1}), .enabled = IsBitonal,
         .texts = {{0, "Black on White"}, {1, "White on Black"}, {anyOther, "Invalid Value"}}},
        {.id = 1762, .name = "NoiseFilterType", .keys = {"Window"}, .choice = List({0, 1, 2}),
         .enabled = All<IsBitonal, HasNoDither>,
         .texts = {{0, "None"}, {1, "Lone Pixel"}, {2, "Majority Rule"}, {anyOther, "Invalid Value"}}},
        {.id = 1110, .name = "AutoDeskew", .keys = {"Window"}, .choice = List({0, 1}, 1), .fallback = OnIfCropped,
         .enabled = IsCroppedPlainly},

        {.name = "ColorDropoutEnable", .keys = {"Window"}, .choice = One(1), .enabled = Not<IsColour>, .saved = true},
        {.id = 1410, .name = "ColorDropout", .keys = {"Window"}, .choice = List({0, 1, 2, 3}),
         .enabled = IsOn<"ColorDropoutEnable">, .afterStore = ShareDropout,
         .texts = {{0, "None"}, {1, "Red"}, {2, "Green"}, {3, "Blue"}, {anyOther, "Invalid value"}}},
        {.id = 5640, .name = "ColorDropoutBackground", .keys = {"SideIndex"}, .choice = Range(0, 255, 1, 245),
         .enabled = IsOn<"ColorDropout">},
        {.id = 5639, .name = "ColorDropoutThreshold", .keys = {"SideIndex"}, .choice = Range(0, 255, 1, 175),
         .enabled = IsOn<"ColorDropout">},
        {.id = 5707, .name = "ColorTable", .type = TypeAscii, .keys = {"SideIndex"}, .choice = UsualTableNames,
         .fallback = "Default", .enabled = TakesTable},
        {.name = "ColorToGray", .keys = {"Window"}, .choice = List({0, 1}), .fallback = OwnValue,
         .enabled = Not<IsBitonal>, .saved = true, .fetch = FetchGrey, .store = StoreGrey, .viewOf = {"SamplesPerPixel"}},
    };
    // clang-format on
    return settings;
}
