// What is scanned of each side, and how.
#include <algorithm>

#include "drivers/jacana/driver.h"

using namespace jacana;

namespace {

enum Composition { Lineart = 0, Halftone = 1, Grey = 2, Colour = 5 };

// A few millimetres by which the scanner is out.
std::uint32_t Moved(TagLong dots, TagLong millimetres, SDKRatC dotsPerInch) {
    const SDKRatC moved = SDKRatC(dots) + SDKRatC(millimetres * 10, 254) * dotsPerInch;
    return static_cast<std::uint32_t>(std::max<std::int64_t>(moved.Whole(), 0));
}

}  // namespace

void JacanaDriverC::SendWindow() {
    SetWindowData data;
    FillWindow(data.Front);
    const KeyValue back(GetTag(tag::Window), -1);
    FillWindow(data.Back);
    device_.SendCmdWriteBlock(SetWindowCDB(static_cast<int>(data.GetLength())), data);
}

void JacanaDriverC::FillWindow(WindowDescriptor& window) {
    const auto number = [&](const char* setting) { return static_cast<std::uint32_t>(GetTagLong(setting)); };
    const SDKRatC x = GetTag(tag::XResolution).GetRat(), y = GetTag(tag::YResolution).GetRat();
    const bool isFlatbed = Scan().IsFlatbed();
    window.XAxisResolution = static_cast<std::uint32_t>(x.Whole());
    window.YAxisResolution = static_cast<std::uint32_t>(y.Whole());
    window.XAxisUpperLeft =
        Moved(GetTagLong(tag::XPosition), GetTagLong(isFlatbed ? "XOffsetFlatbed" : "XOffsetFeeder"), x);
    window.YAxisUpperLeft =
        Moved(GetTagLong(tag::YPosition), GetTagLong(isFlatbed ? "YOffsetFlatbed" : "YOffsetFeeder"), y);
    window.WindowWidth = detectedWidth_ ? static_cast<std::uint32_t>(detectedWidth_) : number("ImageWidth");
    window.WindowLength = number("ImageLength");
    window.PaddingType = 1;

    constexpr Composition compositions[] = {Lineart, Grey, Colour};
    window.ImageComposition = compositions[GetImageType()];
    window.BitsPerPixel = IsImageType(BitonalImage) ? 1 : IsImageType(GreyImage) ? 8 : 24;
    window.Auto = IsOn("BrightnessAuto");
    const std::uint32_t brightness = window.Auto ? 128 : number("BrightnessManual");
    window.Brightness = brightness;
    window.Threshold = std::min(256 - brightness, 255u);  // the lighter, the less is black
    window.Contrast = number("ContrastManual");
    window.HalftoneCode = window.HalftoneID = 0;
    if (IsImageType(BitonalImage)) FillHalftone(window);
    if (IsImageType(ColourImage)) FillChannels(window);

    enum { Group4Pages = 4, JpegPages = 6 };
    const TagLong compression = GetTagLong(tag::Compression);
    window.CompressionType = compression == Group4Pages ? 3 : compression == JpegPages ? 0x81 : 0;

    window.RIF = number("ReverseImageFormat");
    window.Mirror = number("Mirror");
    window.GammaID = number("GammaID");
    window.Filtering = number("Filter");
    window.NoiseRemovalMatrix = number("NoiseRemovalMatrix");
    window.NoiseRemoval = number("NoiseRemovalEnable");
    window.Smoothing = number("Smoothing");
    window.AutomaticSeparation = number("AutoPhotoLetter");
    window.AutomaticBinarization = number("DynamicThresholding");
    window.sRGB = number("sRGB");
    window.FrameDeleteSize = number("FrameDeletion");
    window.FrameDeleteMode = window.FrameDeleteSize != 0;
}

// As the list has them: none, the scanner's patterns, error diffusion, two that the user has loaded.
int JacanaDriverC::GetDither() {
    const SDKChoiceBaseC dithers = GetTag(tag::Dither).GetChoice();
    const SDKAsciiChoiceItemC* chosen = dithers.FindAsciiItem(GetTag(tag::Dither).GetAscii());
    return chosen ? chosen->value : 1;
}

void JacanaDriverC::FillHalftone(WindowDescriptor& window) {
    enum { None = 1, ErrorDiffusion = 12, DownloadA = 13, DownloadB = 14 };
    enum { ByPattern = 2, ByDiffusion = 3 };
    const int dither = GetDither();
    if (dither <= None) return;
    window.ImageComposition = Halftone;
    window.HalftoneCode = dither == ErrorDiffusion ? ByDiffusion : ByPattern;
    window.HalftoneID = dither == ErrorDiffusion ? 1
                        : dither == DownloadA    ? 0x80
                        : dither == DownloadB    ? 0x81
                                                 : dither - 1;
}

// Tones of single colours, in place of those that all have.
void JacanaDriverC::FillChannels(WindowDescriptor& window) {
    if (!IsOn("ChannelEnable")) return;
    SDKTagBaseC& channel = GetTagByName("Channel");
    for (int i = 0; i < std::ssize(window.Channels); ++i) {
        const KeyValue chosen(channel, i);
        const auto number = [&](const char* setting) {
            return static_cast<std::uint32_t>(GetTagLong(setting));
        };
        ColourChannel& tone = window.Channels[i];
        tone.GammaEnable = 1;
        tone.GammaID = number("GammaIDChannel");
        tone.Brightness = number("BrightnessChannel");
        tone.Threshold = number("ThresholdChannel");
        tone.Contrast = number("ContrastChannel");
    }
}
