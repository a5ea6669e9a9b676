// Image type, compression and tone.
#include "drivers/ruvudaz/settings.h"
#include "platform/system/meanwhile.h"

using namespace choice;
using namespace rules;

namespace {

// Two texts of "Dither" that the rules below ask for. They are compared letter by letter, so they
// have to stay the same as the texts in the lists of "Dither"; DitherPatterns writes the same
// "None".
constexpr char noDither[] = "None", ownDither[] = "Download Pattern";

std::string DitherOf(SDKTagBaseC& tag) {
    return tag.Other("Dither").GetAscii();
}

// Asked by its number: the palettes of "PhotoMetric" depend on the compression, which depends on this.
bool HasOneSample(SDKTagBaseC& tag) {  // black and white or grey
    return !Is<"SamplesPerPixel", 3>(tag);
}

bool HasJpeg(SDKTagBaseC& tag) {
    return Driver(tag).Features().hasJpeg;
}

// ---- Image type

// Beside the smaller dialog the application has its own choice of the image type. What is left is who makes black and white.
bool IsModeGiven(SDKTagBaseC& tag) {
    // False for unrestricted use even with that dialog open, so FirstMode and InterfaceModes then
    // work with the whole list of "Mode" and not with its present value alone.
    return IsMoreDialogOpen(tag) && !IsUnrestricted(tag);
}

// The present value of "Mode" where that is given, else the first entry of its list. It serves
// InterfaceModes as the default and "UIMode" as the fallback, so the two agree.
SDKRatC FirstMode(SDKTagBaseC& tag) {
    SDKTagBaseC& mode = tag.Other("Mode");
    return IsModeGiven(tag) ? mode.GetLong() : mode.GetChoice().GetLongItem(0);
}

// The list of "Mode" with image processing as one more entry. A given mode shrinks the list to
// that one value: if it is grey, nothing is added and one entry is left; if it is black and white
// and the driver has processing, there are two.
SDKChoiceBaseC InterfaceModes(SDKTagBaseC& tag) {
    const SDKRatC first = FirstMode(tag);
    SDKChoiceBaseC modes = IsModeGiven(tag) ? One(first) : tag.Other("Mode").GetChoice().Default(first);
    // A given mode has to be black and white now. A free one only needs that type on offer, since
    // SelectMode switches "Mode" over when processing is chosen.
    const bool isBitonalLeft = IsModeGiven(tag) ? IsBitonal(tag) : OffersImageType(tag, 1, 1);
    const bool offersProcessing = HasProcessing(tag) && isBitonalLeft;
    // Unrestricted use gets the entry whatever the driver and the image type are at the moment.
    if (offersProcessing || IsUnrestricted(tag)) modes.Add(processedMode);
    return modes;
}

// With that dialog open the only choice is between black and white and processing, so another
// image type leaves nothing to change.
bool CanChangeMode(SDKTagBaseC& tag) {
    return !IsMoreDialogOpen(tag) || IsBitonal(tag);
}
bool ShowsMode(SDKTagBaseC& tag) {
    return !IsMoreDialogOpen(tag) || HasProcessing(tag);
}

void SelectMode(SDKTagBaseC& tag) {
    // Unrestricted use stores the value and leaves the settings below alone.
    if (IsUnrestricted(tag)) return;
    const TagLong mode = tag.GetCellLong();
    // "UseTarvick" carries what "Mode" can't tell apart. Choosing processedMode gives "UseTarvick"
    // 1 and "Mode" black and white; choosing 264 gives 0 and 264.
    tag.Other("UseTarvick").ForEachElementSetLong(mode == processedMode);
    tag.Other("Mode").ForEachElementSetLong(mode == processedMode ? blackAndWhite : mode);
    // "UIMode" already holds the new value here, which FollowModeOfDialog reads to move
    // "DTCSelection" along.
    if (InDialog(tag)) FollowModeOfDialog(tag.GetDriver());
}

// Takes JPEG out of the standard list when the scanner lacks it, the device is simulated, the page
// is cropped or the host drops a colour.
SDKChoiceBaseC Compressions(SDKTagBaseC& tag) {
    const SDKChoiceBaseC all = StandardChoice(tag);
    // The & binds before the &&, so the library bit is tested on its own. All three have to hold:
    // the library, one sample per pixel, and "ColorDropout" off.
    const bool hostDropsColour =
        Driver(tag).Tables().libraries & Dropout && HasOneSample(tag) && !IsOn<"ColorDropout">(tag);
    const bool isSimulated = Driver(tag).Device().IsNoDevice();  // its test pattern is no JPEG
    const bool takesJpeg = HasJpeg(tag) && !isSimulated && !IsOn<"Cropping">(tag) && !hostDropsColour;
    // A standard list without JPEG has nothing to lose and goes back unchanged as well.
    if (takesJpeg || !all.Offers(compression::Jpeg)) return all;
    const SDKChoiceBaseC left = all.Without(compression::Jpeg);
    // A list that held JPEG alone would be empty now; the single value 1 takes its place, so the
    // setting still has something to offer.
    return left.GetCount() ? left : One(1);
}

bool CanReduceColours(SDKTagBaseC& tag) {
    return tag.GetDriver().GetCapabilities().paletteOutput && Is<"PhotoMetric", 3>(tag);
}

// ---- Halftones

SDKChoiceBaseC Dithers(SDKTagBaseC& tag) {
    // In mode 7, halftone by dither, the choice is four patterns with the values 0 to 3 and no
    // "None". That list is built at the first call and shared afterwards.
    if (!IsDtcMode<7>(tag)) return StandardChoice(tag);
    static const TextItems patterns = DitherPatterns(0, false);
    return TextList(patterns);
}

// Once "DTCSelection" is on, only mode 7 uses a pattern, so the other modes close this setting.
// With 0 the standard rule decides.
bool CanDither(SDKTagBaseC& tag) {
    return IsOn<"DTCSelection">(tag) ? IsDtcMode<7>(tag) : StandardEnabled(tag);
}

bool TakesDither(SDKTagBaseC& tag) {
    return Driver(tag).Features().takesDither;
}
// A list of one entry, 1 or 0, made from the bool: the ability can be read but not chosen.
SDKChoiceBaseC DitherDownloads(SDKTagBaseC& tag) {
    return One(TakesDither(tag));
}
bool UsesOwnDither(SDKTagBaseC& tag) {
    return DitherOf(tag) == ownDither;
}

// ---- Brightness and contrast

SDKChoiceBaseC BrightnessAutomatics(SDKTagBaseC& tag) {
    const int limit = tag.GetDriver().GetCapabilities().brightnessAutoLimit;
    // The limit is the end of the range and its default too: a limit of 2 offers 0, 1 and 2 and
    // starts with 2.
    const SDKChoiceBaseC all = Range(0, limit, 1, limit);
    if (IsUnrestricted(tag)) return all;
    // The advanced threshold leaves only 0, even where the tests below would open the range.
    if (Is<"DTCSelection", advancedMode>(tag)) return One(0);
    // A plain threshold made without the host: black and white, no halftone. It has the full
    // range, as "Gamma" 3 (Custom) has; otherwise only 1 is left.
    const bool isThreshold = IsBitonal(tag) && IsHostIdle(tag) && DitherOf(tag) == noDither;
    return isThreshold || Is<"Gamma", 3>(tag) ? all : One(1);
}

// A single value: 0 for unrestricted use or with "Gamma" 3, else 1. OneToneSettings puts the
// standard list in its place.
SDKChoiceBaseC ContrastAutomatics(SDKTagBaseC& tag) {
    return One(!IsUnrestricted(tag) && !Is<"Gamma", 3>(tag));
}

// A scanner with one table has one tone for both sides.
void ShareTone(SDKTagBaseC& tag) {
    if (IsUnrestricted(tag) || Driver(tag).Model().hasBackTone) return;
    // Read before the loop. The settings with this afterStore are keyed by "Window", so once
    // another side is selected the cell is a different one and the new value would be missed.
    const TagLong value = tag.GetCellLong();
    // 1 is the front and -1 the back. The side just stored gets the same value again, which saves
    // asking which one it was.
    for (const int side : {1, -1}) {
        const KeyValue selected(tag.Other("Window"), side);
        tag.SetCellLong(0, value);
    }
}

// ---- JPEG and drop-out

bool CanLoadQuality(SDKTagBaseC& tag) {
    // "JpegQFactor" 0 is the entry for a custom table, so a ready-made level from 1 to 7 closes
    // the download.
    return HasJpeg(tag) && !IsOn<"JpegQFactor">(tag);
}
bool OffersJpeg(SDKTagBaseC& tag) {  // for pages as they are set now
    return tag.Other("Compression").GetChoice().Offers(compression::Jpeg);
}
// Goes by the scanner, while OffersJpeg, which enables the same setting, goes by the pages: when
// cropping takes JPEG away the value stays 1 but the setting is closed.
SDKChoiceBaseC ColourCompression(SDKTagBaseC& tag) {
    return One(HasJpeg(tag));
}

// ---- Tone

SDKChoiceBaseC Gammas(SDKTagBaseC& tag) {
    const std::string dither = DitherOf(tag);
    // The entries 0 to 2 (Normal, Soft, Sharp) need black and white with no halftone or a
    // downloaded one. With "Dither Pattern 2", or in grey and colour, only 3 (Custom) and 4
    // (Download) remain.
    const bool hasBuiltIn = Is<"Mode", blackAndWhite>(tag) && (dither == noDither || dither == ownDither);
    return hasBuiltIn ? List({0, 1, 2, 3, 4}) : List({3, 4});
}

// Only -1 reads the back. With a window that is neither side, the front speaks for both.
TagLong FetchGammaData(SDKTagBaseC& tag, int element) {
    return tag.Other(Is<"Window", -1>(tag) ? "GammaDataBack" : "GammaDataFront").GetLong(element);
}
void StoreGammaData(SDKTagBaseC& tag, int element, TagLong value) {
    // Two separate tests instead of an else: 1 writes the front only, -1 the back only, and a
    // window that is neither writes both tables.
    const TagLong window = tag.Other("Window").GetLong();
    if (window != -1) tag.Other("GammaDataFront").SetLong(element, value);
    if (window != 1) tag.Other("GammaDataBack").SetLong(element, value);
}

}  // namespace

namespace rules {

bool IsHostIdle(SDKTagBaseC& tag) {
    return !Driver(tag).IsHostMode();
}

// "DTCSelection" is what scans go by, and what other settings are grey by. While it is right for the front, an application may
// want another one for the back.
void FollowModeOfDialog(SettingOwner& driver) {
    // The mode that DtcModeText calls "Fixed Threshold". It is the start when processing is chosen
    // and "DTCSelection" has none of its modes yet.
    constexpr TagLong fixedThreshold = 4;
    SDKTagBaseC& selection = driver.GetTagByName("DTCSelection");
    const TagLong interfaceMode = driver.GetTagLong("UIMode");
    TagLong mode = selection.GetLong();
    // The order counts: the advanced threshold wins over the image type. Without it, processing
    // turns 0 or the advanced mode into 4 and keeps 5 to 9, and black and white gives 0. With grey
    // or colour the mode stays as it was.
    if (driver.GetTagLong("UseAdvancedDTC"))
        mode = advancedMode;
    else if (interfaceMode == processedMode && (mode == 0 || mode == advancedMode))
        mode = fixedThreshold;
    else if (interfaceMode == blackAndWhite)
        mode = 0;
    // Has to stand before the store: DtcModes and CanChooseDtcMode ask whether a dialog runs and
    // would otherwise judge the new mode by "UIMode". The old state comes back at the end of the
    // scope.
    const Meanwhile outsideDialogs(driver.State().dialogRunning, false);
    // An equal mode isn't stored again, which spares what hangs on a store, such as FollowDtcMode.
    if (selection.GetLong() != mode) selection.SetLong(0, mode);
}

// With StoreOwnGammaData, this gives "GammaData" cells of its own in OneToneSettings.
// FetchGammaData and StoreGammaData pass on to separate tables for front and back instead.
TagLong FetchOwnGammaData(SDKTagBaseC& tag, int element) {
    return tag.GetCellLong(element);
}
void StoreOwnGammaData(SDKTagBaseC& tag, int element, TagLong value) {
    tag.SetCellLong(element, value);
}

}  // namespace rules

// The table is built at the first call and lives as long as the program, so the span stays valid.
// "OrderedColorDropout", "GammaData" and "CustomGammaUI" are views: their viewOf lists have to
// name the settings that their methods read and write. The settings with ShareTone need "Window"
// among their keys, or it would write one cell twice. "Gamma" 3 opens the custom gamma, "Shadow"
// and "Highlight"; the last two also need an image that isn't black and white.
std::span<const Setting> ImageSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.name = "UIMode", .choice = InterfaceModes, .fallback = FirstMode, .enabled = CanChangeMode, .visible = ShowsMode,
         .saved = true, .afterStore = SelectMode,
         .texts = {{257, "Black & White"}, {260, "16-level Grayscale"}, {264, "256-level Grayscale"}, {776, "24-bit Color"},
                   {processedMode, "Image Processing"}},
         .companions = {1137}},
        {.name = "Compression", .choice = Compressions},
        {.name = "Dither", .keys = {"UIMode"}, .choice = Dithers, .enabled = CanDither, .companions = {1141}},
        {.name = "DitherDownloadSupported", .choice = DitherDownloads, .enabled = UsesOwnDither, .visible = TakesDither},
        {.name = "ColorReductMethod", .enabled = CanReduceColours},

        {.name = "BrightnessAuto", .keys = {"Window"}, .choice = BrightnessAutomatics, .enabled = Always,
         .afterStore = ShareTone, .companions = {1142}},
        {.name = "BrightnessManual", .keys = {"Window"}, .enabled = IsToneAdjustable, .afterStore = ShareTone},
        {.name = "Brightness", .keys = {"Window"}, .enabled = IsToneAdjustable, .companions = {1164}},
        {.name = "ContrastAuto", .keys = {"Window"}, .choice = ContrastAutomatics, .enabled = IsToneAdjustable,
         .afterStore = ShareTone, .companions = {1143}},
        {.name = "ContrastManual", .keys = {"Window"}, .enabled = IsToneAdjustable, .afterStore = ShareTone},
        {.name = "Contrast", .keys = {"Window"}, .enabled = IsToneAdjustable, .companions = {1165}},

        {.id = 5002, .name = "JpegQFactor", .choice = Range(0, 7, 1, 4), .enabled = HasJpeg,
         .texts = {{0, "Download Custom Quality Table"}, {1, "Extremely High Compression, Low Image Quality"},
                   {2, "Very High Compression, Low Image Quality"}, {3, "High Compression, Low Image Quality"},
                   {5, "Low Compression, High Image Quality"}, {6, "Very Low Compression, High Image Quality"},
                   {7, "Extremely Low Compression, High Image Quality"},
                   {anyOther, "Medium Compression, Medium Image Quality"}}},
        {.id = 519, .name = "JpegCustom", .choice = Range(0, 255).Elements(128), .enabled = HasJpeg},
        {.name = "JpegCustomLength", .choice = One(128), .enabled = HasJpeg, .saved = true},
        {.name = "JPEG422", .keys = {"JpegQFactor"}, .choice = One(0)},
        {.name = "EnableQualityDownload", .choice = Any(), .enabled = CanLoadQuality},
        {.name = "EnableColorComp", .choice = ColourCompression, .enabled = OffersJpeg},

        {.name = "OrderedColorDropout", .choice = List({0, 1, 2, 3}, 2), .enabled = HasOneSample, .fetch = FetchOther<"ColorDropout">,
         .store = StoreInAll<"ColorDropout">, .viewOf = {"ColorDropout"},
         .texts = {{0, "None~DropoutColor"}, {1, "Red"}, {2, "Green"}, {3, "Blue"}, {anyOther, "Invalid Value"}}},
        {.id = 1410, .name = "ColorDropout", .choice = List({0, 1, 2, 3}, 2), .enabled = HasOneSample,
         .texts = {{0, "None~DropoutColor"}, {1, "Red"}, {2, "Green"}, {3, "Blue"}, {anyOther, "Invalid Value"}},
         .companions = {1150}},
        {.name = "DropoutNote", .choice = List({0, 1, 2, 3, 4}), .enabled = HasOneSample, .fetch = FetchOther<"ColorDropout">,
         .viewOf = {"ColorDropout"}, .texts = {{0, ""}, {anyOther, "Anything in this color will be missing."}}},

        {.name = "GammaDataFront", .choice = Range(0, 255).Elements(256), .saved = true},
        {.name = "GammaDataBack", .choice = Range(0, 255).Elements(256), .saved = true},
        {.id = 1371, .name = "GammaDataLength", .choice = One(256)},
        {.id = 1387, .name = "GammaData", .choice = Range(0, 255).Elements(256), .saved = false, .fetch = FetchGammaData,
         .store = StoreGammaData, .viewOf = {"GammaDataFront", "GammaDataBack"}},
        {.id = 1295, .name = "Gamma", .keys = {"Window"}, .choice = Gammas, .enabled = Not<IsOn<"DTCSelection">>,
         .afterStore = ShareTone,
         .texts = {{0, "Normal"}, {1, "Soft"}, {2, "Sharp"}, {3, "Custom"}, {4, "Download"}, {anyOther, "Invalid choice"}},
         .companions = {1128}},
        {.name = "GammaDownloadSupported", .keys = {"Window"}, .choice = One(1), .enabled = Is<"Gamma", 4>},
        {.id = 1336, .name = "DitherDataWidth", .choice = One(8)},
        {.id = 1304, .name = "DitherDataLength", .choice = One(8)},
        {.id = 1352, .name = "DitherData", .choice = Range(0, 255).Elements(256)},

        {.id = 1491, .name = "RedBrightness", .keys = {"Window"}, .choice = Range(0, 100, 1, 50), .fallback = 50,
         .enabled = Is<"ColorDropout", 4>},
        {.id = 1492, .name = "GreenBrightness", .keys = {"Window"}, .choice = Range(0, 100, 1, 50), .fallback = 50,
         .enabled = Is<"ColorDropout", 4>},
        {.id = 1493, .name = "BlueBrightness", .keys = {"Window"}, .choice = Range(0, 100, 1, 50), .fallback = 50,
         .enabled = Is<"ColorDropout", 4>},
        {.id = 1405, .name = "ReverseImageFormat", .choice = List({0, 1})},

        {.name = "EnableCustomColor", .choice = List({0, 1}), .enabled = Is<"Gamma", 3>},
        {.id = 5506, .name = "CustomGamma", .keys = {"Window"}, .choice = Range(1, 100, 1, 16), .enabled = Is<"Gamma", 3>,
         .afterStore = ShareTone, .companions = {1163}},
        {.name = "CustomGammaUI", .type = TypeAscii, .keys = {"Window"}, .choice = Any(), .enabled = Is<"Gamma", 3>,
         .fetch = FetchGammaText, .store = StoreGammaText, .viewOf = {"CustomGamma"}},
        {.id = 5055, .name = "Shadow", .keys = {"Window"}, .choice = Range(0, 255, 1, 10),
         .enabled = All<Not<IsBitonal>, Is<"Gamma", 3>>, .afterStore = ShareTone, .companions = {1166}},
        {.id = 5053, .name = "Highlight", .keys = {"Window"}, .choice = Range(1, 255, 1, 230), .fallback = 255,
         .enabled = All<Not<IsBitonal>, Is<"Gamma", 3>>, .afterStore = ShareTone, .companions = {1167}},
    };
    // clang-format on
    return settings;
}
