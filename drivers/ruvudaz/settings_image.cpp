// Rules of the settings for image type, compression and tone.
#include "drivers/ruvudaz/settings.h"
#include "platform/system/meanwhile.h"

using namespace choice;

namespace {

constexpr int jpeg = 6;
constexpr char noDither[] = "None", ownDither[] = "Download Pattern";

std::string DitherOf(SDKTagBaseC& tag) {
    return tag.Other("Dither").GetAscii();
}

}  // namespace

namespace rules {

bool IsHostIdle(SDKTagBaseC& tag) {
    return !Driver(tag).IsHostMode();
}

// Asked by its number: the palettes of "PhotoMetric" depend on the compression, which depends on this.
bool HasOneSample(SDKTagBaseC& tag) {
    return !Is<"SamplesPerPixel", 3>(tag);
}

// ---- Image type

// Beside the smaller dialog the application has its own choice of the image type. What is left is who makes black and white.
static bool IsModeGiven(SDKTagBaseC& tag) {
    return IsMoreDialogOpen(tag) && !IsUnrestricted(tag);
}

SDKRatC FirstMode(SDKTagBaseC& tag) {
    SDKTagBaseC& mode = tag.Other("Mode");
    return IsModeGiven(tag) ? mode.GetLong() : mode.GetChoice().GetLongItem(0);
}

SDKChoiceBaseC InterfaceModes(SDKTagBaseC& tag) {
    const SDKRatC first = FirstMode(tag);
    SDKChoiceBaseC modes = IsModeGiven(tag) ? One(first) : tag.Other("Mode").GetChoice().Default(first);
    const bool offersProcessing = HasProcessing(tag) && (!IsModeGiven(tag) || IsBitonal(tag));
    if (offersProcessing || IsUnrestricted(tag)) modes.Add(processedMode);
    return modes;
}

bool CanChangeMode(SDKTagBaseC& tag) {
    return !IsMoreDialogOpen(tag) || IsBitonal(tag);
}
bool ShowsMode(SDKTagBaseC& tag) {
    return !IsMoreDialogOpen(tag) || HasProcessing(tag);
}

// "DTCSelection" is what scans go by, and what other settings are grey by.
void FollowModeOfDialog(SettingOwner& driver) {
    constexpr TagLong fixedThreshold = 4, advanced = 10;
    SDKTagBaseC& selection = driver.GetTagByName("DTCSelection");
    const TagLong interfaceMode = driver.GetTagLong("UIMode");
    TagLong mode = selection.GetLong();
    if (driver.GetTagLong("UseAdvancedDTC"))
        mode = advanced;
    else if (interfaceMode == processedMode && (mode == 0 || mode == advanced))
        mode = fixedThreshold;
    else if (interfaceMode == blackAndWhite)
        mode = 0;
    const Meanwhile outsideDialogs(driver.State().dialogRunning, false);
    selection.SetLong(0, mode);
}

void SelectMode(SDKTagBaseC& tag) {
    if (IsUnrestricted(tag)) return;
    const TagLong mode = tag.GetCellLong();
    tag.Other("UseTarvick").ForEachElementSetLong(mode == processedMode);
    tag.Other("Mode").ForEachElementSetLong(mode == processedMode ? blackAndWhite : mode);
    if (InDialog(tag)) FollowModeOfDialog(tag.GetDriver());
}

SDKChoiceBaseC Compressions(SDKTagBaseC& tag) {
    const SDKChoiceBaseC all = StandardChoice(tag);
    const bool hostDropsColour =
        Driver(tag).Tables().libraries & Dropout && HasOneSample(tag) && !IsOn<"ColorDropout">(tag);
    const bool isSimulated = Driver(tag).Device().IsNoDevice();  // its test pattern is no JPEG
    const bool takesJpeg = HasJpeg(tag) && !isSimulated && !IsOn<"Cropping">(tag) && !hostDropsColour;
    if (takesJpeg || !all.Offers(jpeg)) return all;
    const SDKChoiceBaseC left = all.Without(jpeg);
    return left.GetCount() ? left : One(1);
}

bool CanReduceColours(SDKTagBaseC& tag) {
    return tag.GetDriver().GetCapabilities().paletteOutput && Is<"PhotoMetric", 3>(tag);
}

// ---- Halftones

SDKChoiceBaseC Dithers(SDKTagBaseC& tag) {
    if (!IsDtcMode<7>(tag)) return StandardChoice(tag);
    static const TextItems patterns = DitherPatterns(0, false);
    return TextList(patterns);
}

bool CanDither(SDKTagBaseC& tag) {
    return IsOn<"DTCSelection">(tag) ? IsDtcMode<7>(tag) : StandardEnabled(tag);
}

bool TakesDither(SDKTagBaseC& tag) {
    return Driver(tag).Features().takesDither;
}
SDKChoiceBaseC DitherDownloads(SDKTagBaseC& tag) {
    return One(TakesDither(tag));
}
bool UsesOwnDither(SDKTagBaseC& tag) {
    return DitherOf(tag) == ownDither;
}

// ---- Brightness and contrast

SDKChoiceBaseC BrightnessAutomatics(SDKTagBaseC& tag) {
    const int limit = tag.GetDriver().GetCapabilities().brightnessAutoLimit;
    const SDKChoiceBaseC all = Range(0, limit, 1, limit);
    if (IsUnrestricted(tag)) return all;
    if (IsOn<"UseAdvancedDTC">(tag)) return One(0);
    const bool isThreshold = IsBitonal(tag) && IsHostIdle(tag) && DitherOf(tag) == noDither;
    return isThreshold || Is<"Gamma", 3>(tag) ? all : One(1);
}

SDKChoiceBaseC ContrastAutomatics(SDKTagBaseC& tag) {
    return One(!IsUnrestricted(tag) && !Is<"Gamma", 3>(tag));
}

// ---- JPEG and drop-out

bool HasJpeg(SDKTagBaseC& tag) {
    return Driver(tag).Features().hasJpeg;
}
bool CanLoadQuality(SDKTagBaseC& tag) {
    return HasJpeg(tag) && !IsOn<"JpegQFactor">(tag);
}
bool OffersJpeg(SDKTagBaseC& tag) {
    return tag.Other("Compression").GetChoice().Offers(jpeg);
}
SDKChoiceBaseC ColourCompression(SDKTagBaseC& tag) {
    return One(HasJpeg(tag));
}

// ---- Tone

SDKChoiceBaseC Gammas(SDKTagBaseC& tag) {
    const std::string dither = DitherOf(tag);
    const bool hasBuiltIn = Is<"Mode", blackAndWhite>(tag) && (dither == noDither || dither == ownDither);
    return hasBuiltIn ? List({0, 1, 2, 3, 4}) : List({3, 4});
}

TagLong FetchGammaData(SDKTagBaseC& tag, int element) {
    return tag.Other(Is<"Window", -1>(tag) ? "GammaDataBack" : "GammaDataFront").GetLong(element);
}
void StoreGammaData(SDKTagBaseC& tag, int element, TagLong value) {
    const TagLong window = tag.Other("Window").GetLong();
    if (window != -1) tag.Other("GammaDataFront").SetLong(element, value);
    if (window != 1) tag.Other("GammaDataBack").SetLong(element, value);
}

TagLong FetchOwnGammaData(SDKTagBaseC& tag, int element) {
    return tag.GetCellLong(element);
}
void StoreOwnGammaData(SDKTagBaseC& tag, int element, TagLong value) {
    tag.SetCellLong(element, value);
}

}  // namespace rules
