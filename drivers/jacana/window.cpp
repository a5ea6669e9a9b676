// What is scanned of each side, and how.
#include <algorithm>

#include "drivers/jacana/driver.h"
#include "kit/settings/standard_settings.h"

using namespace jacana;

namespace {

// These numbers go into the window and its sections as they stand, so they mustn't be renumbered.
enum Composition { Lineart = 0, ImageHalftone = 1, Grey = 2, Colour = 5 };

// The scanner may be out by a few millimetres. `most` inches are the end of its way.
TagLong Moved(TagLong dots, TagLong extent, TagLong millimetres, SDKRatC dotsPerInch, SDKRatC most) {
    // Millimetres become dots by way of inches: 3 mm at 300 dots per inch are about 35 dots.
    const SDKRatC moved = SDKRatC(dots) + SDKRatC(millimetres) / millimetresPerInch * dotsPerInch;
    // The last place from which the whole extent still fits: 8.5 inches at 300 dots per inch are
    // 2550 dots, so 2400 dots may start at 150 at the latest. If the extent is longer than the
    // way, this would be negative, and std::clamp needs an upper limit that isn't below the lower
    // one.
    const TagLong last = std::max<TagLong>((most * dotsPerInch).Whole() - extent, 0);
    return std::clamp<TagLong>(moved.Whole(), 0, last);
}

}  // namespace

void JacanaDriverC::SendWindow() {
    // A scan of one side gives both descriptors that side's settings: back only makes -1 and -1.
    // Duplex makes 1 and -1 in either order, and max and min below put the front first again.
    const int first = Scan().IsFrontSide() ? 1 : -1, second = Scan().IsDuplex() ? -first : first;
    SetWindowData data;
    FillSide(data.Front, std::max(first, second));
    FillSide(data.Back, std::min(first, second));
    // Checked before anything is sent, so the scanner keeps its old window when this throws.
    // Lengths may differ.
    if (data.Front.WindowWidth != data.Back.WindowWidth) throw error::WidthsDiffer;
    device_.SetWindow(data);
}

// Scanners without a back side have only one set of values.
void JacanaDriverC::FillSide(WindowDescriptor& window, int side) {
    SDKTagBaseC& sides = GetTagByName("Window");
    // Held in a local until FillWindow is through, since everything read there is meant for this
    // side.
    const KeyValue chosen(sides, sides.GetChoice().GetCount() > 1 ? side : 0);
    FillWindow(window);
}

JacanaDriverC::ScannedArea JacanaDriverC::GetScannedArea() {
    ScannedPlace dots = GetScannedPlace(*this);
    // The width that was found holds for the side as a whole. While a part is chosen in
    // FillSections, its own left edge and width stay.
    if (batch_.detectedWidth && !IsOn("SubWindow")) dots.left = 0, dots.width = batch_.detectedWidth;
    ScannedArea area{dots.left,
                     dots.top,
                     dots.width,
                     dots.length,
                     GetTag(tag::XResolution).GetRat(),
                     GetTag(tag::YResolution).GetRat()};
    // Has to come before the offsets, because Moved counts with these resolutions. With 300 across
    // and 200 down, a quarter turn makes the left edge move at 200 dots per inch.
    if (IsQuarterTurned(*this)) std::swap(area.xResolution, area.yResolution);
    const Capabilities& can = GetCapabilities();
    const bool isFlatbed = Scan().IsFlatbed();
    // Glass and feeder have offsets of their own, but the same maxima limit both.
    area.left = Moved(area.left, area.width, GetTagLong(isFlatbed ? "XOffsetFlatbed" : "XOffsetFeeder"),
                      area.xResolution, can.width.maximum);
    area.top = Moved(area.top, area.length, GetTagLong(isFlatbed ? "YOffsetFlatbed" : "YOffsetFeeder"),
                     area.yResolution, can.length.maximum);
    return area;
}

void JacanaDriverC::FillWindow(WindowDescriptor& window) {
    const auto number = [&](const char* setting) { return static_cast<std::uint32_t>(GetTagLong(setting)); };
    const ScannedArea area = GetScannedArea();
    window.XAxisResolution = static_cast<std::uint32_t>(area.xResolution.Whole());
    window.YAxisResolution = static_cast<std::uint32_t>(area.yResolution.Whole());
    window.XAxisUpperLeft = static_cast<std::uint32_t>(area.left);
    window.YAxisUpperLeft = static_cast<std::uint32_t>(area.top);
    window.WindowWidth = static_cast<std::uint32_t>(area.width);
    window.WindowLength = static_cast<std::uint32_t>(area.length);
    window.PaddingType = 1;

    // Whatever is neither black and white nor grey goes as colour with 24 bits.
    window.BitsPerPixel = IsImageType(BitonalImage) ? 1 : IsImageType(GreyImage) ? 8 : 24;
    window.Auto = IsOn("BrightnessAuto");
    // GetThreshold gives the same 128 when brightness is automatic, so the two belong together.
    window.Brightness = window.Auto ? 128 : number("BrightnessManual");
    window.Threshold = GetThreshold();
    window.Contrast = number("ContrastManual");
    const Halftone halftone = GetHalftone();
    window.ImageComposition = halftone.composition;
    window.HalftoneCode = halftone.code;
    window.HalftoneID = halftone.number;
    // FillSections and FillChannels choose other keys while they run. The settings read further
    // down count on the side's own choice being back by then.
    if (IsImageType(BitonalImage)) FillSections(window);
    if (IsImageType(ColourImage)) FillChannels(window);

    enum { Group4Pages = 4, JpegPages = 6 };
    const TagLong compression = GetTagLong(tag::Compression);
    // The setting has TIFF's numbers, the scanner its own: 4 becomes 3, 6 becomes 0x81, and
    // anything else goes as 0.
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
    // There is no setting for the mode: a size of 0 switches it off, any other makes it 1.
    window.FrameDeleteMode = window.FrameDeleteSize != 0;
}

// The lighter, the less is black.
std::uint32_t JacanaDriverC::GetThreshold() {
    constexpr std::uint32_t usual = 128;
    if (IsOn("BrightnessAuto")) return usual;
    // Brightness 128 gives the usual 128, and 255 gives 1. Brightness 0 would give 256, which is
    // cut to 255.
    return static_cast<std::uint32_t>(std::min<TagLong>(256 - GetTagLong("BrightnessManual"), 255));
}

// As the list has them: none, the scanner's patterns, error diffusion, two that the user has loaded.
int JacanaDriverC::GetDither() {
    const SDKChoiceBaseC dithers = GetTag(tag::Dither).GetChoice();
    const SDKAsciiChoiceItemC* chosen = dithers.FindAsciiItem(GetTag(tag::Dither).GetAscii());
    // A name that isn't in the list counts as 1, which GetHalftone takes for no dither at all.
    return chosen ? chosen->value : 1;
}

JacanaDriverC::Halftone JacanaDriverC::GetHalftone() {
    enum { None = 1, ErrorDiffusion = 12, DownloadA = 13 };
    enum { ByPattern = 2, ByDiffusion = 3 };
    constexpr int firstDownload = 0x80;
    // Grey and colour need no pattern, so only the composition is set here.
    if (!IsImageType(BitonalImage)) return {.composition = IsImageType(GreyImage) ? Grey : Colour};
    const int dither = GetDither();
    if (dither <= None) return {.composition = Lineart};
    if (dither == ErrorDiffusion) return {ImageHalftone, ByDiffusion, 1};
    // The list counts patterns from 2, the scanner from 1: 2 becomes 1, and 11 becomes 10. Loaded
    // ones start at 0x80: 13 becomes 0x80, 14 becomes 0x81.
    return {ImageHalftone, ByPattern,
            dither < ErrorDiffusion ? dither - 1 : dither - DownloadA + firstDownload};
}

// Parts of the side whose black and white is made in another way.
void JacanaDriverC::FillSections(WindowDescriptor& window) {
    SDKTagBaseC& part = GetTagByName("SubWindow");
    // A larger count is cut to the room that the descriptor has.
    const TagLong count = std::min<TagLong>(GetTagLong("SubWindowCount"), std::ssize(window.Sections));
    for (TagLong i = 0; i < count; ++i) {
        // Parts count from 1 in the settings but from 0 in the array. From here on GetScannedArea,
        // GetHalftone and GetThreshold are asked about this part.
        const KeyValue chosen(part, i + 1);
        const ScannedArea area = GetScannedArea();
        const Halftone halftone = GetHalftone();
        Section& section = window.Sections[i];
        section.Enable = 1;
        section.ULX = static_cast<std::uint32_t>(area.left);
        section.ULY = static_cast<std::uint32_t>(area.top);
        section.Width = static_cast<std::uint32_t>(area.width);
        section.Length = static_cast<std::uint32_t>(area.length);
        section.Inversion = IsOn("ReverseImageFormat");
        section.Smoothing = IsOn("Smoothing");
        section.NoiseRemoval = IsOn("NoiseRemovalEnable");
        section.Threshold = GetThreshold();
        section.ImageComp = halftone.composition;
        section.HalftoneID = halftone.number;
        section.HalftoneCode = halftone.code;
    }
}

// Tones of single colours, in place of those that all have.
void JacanaDriverC::FillChannels(WindowDescriptor& window) {
    if (!IsOn("ChannelEnable")) return;
    // By "GammaIDChannel"; from 8 on the user's own.
    constexpr std::uint32_t curves[] = {0, 1, 2, 3, 4, 8, 8, 9, 10};
    SDKTagBaseC& channel = GetTagByName("Channel");
    for (int i = 0; i < std::ssize(window.Channels); ++i) {
        // Unlike parts, channels count from 0 in the settings too.
        const KeyValue chosen(channel, i);
        const auto number = [&](const char* setting) {
            return static_cast<std::uint32_t>(GetTagLong(setting));
        };
        ColourChannel& tone = window.Channels[i];
        tone.GammaEnable = 1;
        // The setting is an index and has to be 0 to 8: 4 stays 4, 7 becomes 9.
        tone.GammaID = curves[number("GammaIDChannel")];
        tone.Brightness = number("BrightnessChannel");
        tone.Threshold = number("ThresholdChannel");
        tone.Contrast = number("ContrastChannel");
    }
}
