// What is scanned of each sheet, and how. The scanner measures in 1/1200 inch.
#include <algorithm>

#include "drivers/ruvudaz/driver.h"
#include "kit/settings/standard_settings.h"

using namespace ruvudaz;

namespace {

enum Composition { Lineart = 0, Halftone = 1, Grey = 2, Colour = 5 };

constexpr SDKRatC unitsPerInch = 1200;

// Works in fractions and rounds up, so that a part of a unit is not cut off: 2550 dots at 300 per
// inch are exactly 10200 units, while one dot at 700 per inch is 12/7 and becomes 2.
int ToScannerUnits(TagLong dots, SDKRatC dotsPerInch) {
    const SDKRatC units = SDKRatC(dots) * unitsPerInch / dotsPerInch;
    return (units.numerator + units.denominator - 1) / units.denominator;
}

Measures Grown(const Measures& area, const Measures& margins, const Measures& most) {
    return {std::min(area.width + margins.width, most.width),
            std::min(area.length + margins.length, most.length)};
}

}  // namespace

void RuvudazDriverC::SendWindow() {
    const bool endsWithPaper = IsOn("DetectPageLength") && !IsOn("Cropping") && !IsFlatbed();
    // Refused before anything is built or sent, so the scanner doesn't get half of a new window.
    if (endsWithPaper && GetTagLong(tag::YPosition) > 0) throw error::TopNotZero;

    SetWindowData data;
    FillWindow(data.front);
    std::size_t length = data.GetLength();
    if (Scan().IsDuplex()) {
        // The back starts as a copy, so the front must be complete by now. Only what differs is
        // set afterwards.
        data.CopyFrontToBack();
        data.back.WindowIdentifier = BackWindow;
        data.back.PaperSize = data.back.PaperWidth = data.back.PaperLength = 0;
        if (Model().hasBackTone) {
            // Until the end of this block settings are read for the back, which is how
            // GetThreshold finds the back's own value.
            const KeyValue back(GetTag(tag::Window), -1);
            data.back.LUT = 0x81;
            // The same condition as in FillImageKind. A bitonal image that the host makes is no
            // longer Lineart here but Grey or Colour, and keeps the copied threshold.
            if (data.back.ImageComposition == Lineart) data.back.Threshold = GetThreshold();
        }
    } else {
        // One side needs only one descriptor, so the shorter length leaves the back's out of the
        // transfer.
        length = SetWindowData::header + SetWindowData::descriptor;
        // A lone back side also travels in the front's descriptor; just the identifier tells them
        // apart.
        if (!Scan().IsFrontSide()) data.front.WindowIdentifier = BackWindow;
    }
    device_.SendCmdWriteBlock(SetWindowCDB(length), data, length);
}

// The order matters: the corner has to be set before FillSizes, which measures the room from
// there. While cropping, the corner keeps what the descriptor already held.
void RuvudazDriverC::FillWindow(WindowDescriptor& window) {
    const SDKRatC xResolution = GetTag(tag::XResolution).GetRat();
    const SDKRatC yResolution = GetTag(tag::YResolution).GetRat();
    window.XAxisResolution = static_cast<std::uint32_t>(xResolution.Whole());
    window.YAxisResolution = static_cast<std::uint32_t>(yResolution.Whole());
    if (!IsOn("Cropping")) {  // else the page is looked for everywhere
        window.XAxisUpperLeft = ToScannerUnits(GetTagLong(tag::XPosition), xResolution);
        window.YAxisUpperLeft = ToScannerUnits(GetTagLong(tag::YPosition), yResolution);
    }
    FillSizes(window, ToScannerUnits(GetTagLong(tag::ImageWidth), xResolution),
              ToScannerUnits(GetTagLong(tag::ImageLength), yResolution));
    FillImageKind(window);
    FillCompression(window);
}

void RuvudazDriverC::FillSizes(WindowDescriptor& window, int width, int length) {
    // These maxima are used in 1/1200 inch as they stand, without conversion.
    const Measures most{static_cast<int>(GetTagLong("MaxWidthDots")),
                        static_cast<int>(GetTagLong("MaxLengthDots"))};
    const Measures room{most.width - static_cast<int>(window.XAxisUpperLeft),  // from the area's corner on
                        most.length - static_cast<int>(window.YAxisUpperLeft)};
    // A corner at or below the end of the longest page leaves nothing to scan.
    if (room.length <= 0) throw error::BelowThePage;
    const bool findsLength = !IsFlatbed() && IsOn("DetectPageLength");
    const PageDimensions page = GetPageDimensions(*this, false);

    // Cropping takes the whole width from the corner on, and length detection the whole length,
    // because the real edges are known only after the scan. Otherwise the requested length is cut
    // to the room that is left.
    Measures area{IsOn("Cropping") ? room.width : width,
                  findsLength ? room.length : std::min(length, room.length)};
    Measures paper{static_cast<int>((page.width * unitsPerInch).Whole()),
                   static_cast<int>((page.length * unitsPerInch).Whole())};
    // The paper is held to what the model can take, but stays at least as wide as the area. Paper
    // of 14400 units with a limit of 10600 and an area of 10200 gives 10600.
    paper.width =
        std::max(std::min(paper.width, IsFlatbed() ? Model().flatbedWidth : Model().paperWidth), area.width);
    if (findsLength) paper.length = most.length;
    // Zero means no overscan. Otherwise the model's own margins win if it has any and features_
    // doesn't say that overscan is given; failing that, the setting serves for both directions.
    if (const auto overscan = static_cast<int>(GetTagLong("Overscan"))) {
        const Measures& own = Model().overscan;
        const Measures margins = own.width && !features_.isOverscanGiven ? own : Measures{overscan, overscan};
        // The area may grow only up to the room from its corner on, the paper up to the full
        // maximum.
        area = Grown(area, margins, room);
        paper = Grown(paper, margins, most);
    }
    window.WindowWidth = area.width;
    window.WindowLength = area.length;
    // Different limits above may have left the paper narrower than the area, so the width is
    // brought into line once more.
    window.PaperWidth = std::max(paper.width, area.width);
    window.PaperLength = std::min(paper.length, most.length);
}

// The threshold of the side that "Window" selects; 0 leaves it to the scanner.
int RuvudazDriverC::GetThreshold() {
    constexpr TagLong customGamma = 3, automatic = -3;
    if (IsOn("SimpleDTC")) return 0;
    // The same number as Custom in GetToneTable. The threshold then comes from tables_, and
    // brightness is not asked.
    if (GetTagLong("Gamma") == customGamma) return tables_.toneThreshold;
    const TagLong brightness = GetTagLong(tag::Brightness);
    // Brightness is negated and cut to eight bits, so -100 gives 100. Automatic has to be caught
    // first, or its -3 would become a threshold of 3.
    return brightness == automatic ? 128 : static_cast<std::uint8_t>(-brightness);
}

// First describes the image as the settings ask for it, then overrides that where the host does
// part of the work. The overrides have to come last, since they undo choices made above them.
void RuvudazDriverC::FillImageKind(WindowDescriptor& window) {
    constexpr int emphases[] = {0, 23, 63, 111, 143, 175, 207, 239};
    constexpr int simpleDtc[] = {0, 48, 128, 224};
    // An index outside the list takes the nearest end: with the emphases, 9 gives 239 and -1 gives
    // 0.
    const auto pick = [](const auto& codes, TagLong index) {
        return static_cast<std::uint32_t>(codes[std::clamp<TagLong>(index, 0, std::size(codes) - 1)]);
    };

    window.BitsPerPixel = static_cast<std::uint32_t>(GetTagLong(tag::BitsPerSample));
    window.ImageComposition = IsImageType(BitonalImage) ? Lineart : IsImageType(GreyImage) ? Grey : Colour;
    const bool isHostsWork = host_.processes || host_.binarisation || host_.dropout;
    // Has to run before the threshold is set: a chosen pattern turns Lineart into Halftone, which
    // gets no threshold here.
    if (!isHostsWork) FillHalftone(window);
    if (window.ImageComposition == Lineart) window.Threshold = GetThreshold();
    // For two bools != means that exactly one is set, so dropout in the host turns the setting
    // round.
    window.RIF = IsOn("ReverseImageFormat") != host_.dropout;
    window.OutlineEmphasis = pick(emphases, GetTagLong(tag::Emphasis));
    window.SimpleDTC = pick(simpleDtc, GetTagLong("SimpleDTC"));
    window.DTCMode = window.SimpleDTC ? 2 : 0;

    // The host makes its bitonal image from grey levels, so the threshold that was set for Lineart
    // above is taken back.
    if (host_.processes || host_.binarisation) {
        window.ImageComposition = Grey;
        window.Threshold = 0;
    }
    // Comes after the grey case because dropout needs the colours even when the host also does the
    // binarisation.
    if (host_.dropout) window.ImageComposition = Colour;
    if (isHostsWork) window.BitsPerPixel = 8;
    if (window.ImageComposition == Colour) {
        window.VendorID = 0xC1;
        window.ScanningOrder = 1;
        // Here the emphasis travels in the SimpleDTC field. It replaces the value picked from the
        // "SimpleDTC" setting, and DTCMode goes back to 0 with it.
        if (tables_.movesColourEmphasis) {
            window.SimpleDTC = pick(emphases, GetTagLong(tag::Emphasis));
            window.DTCMode = 0;
            window.OutlineEmphasis = host_.dropout ? 0 : 5;
        }
    }
}

// The choices are none, the scanner's patterns, error diffusion, and the user's own pattern.
void RuvudazDriverC::FillHalftone(WindowDescriptor& window) {
    // The place of the chosen text in the list decides. Of eight items, 0 is none, 1 to 5 are
    // patterns 0 to 4, 6 is error diffusion and 7 the user's own pattern. An index equal to the
    // count means that the text wasn't found, which is treated like none.
    SDKTagBaseC* dither = FindTag(tag::Dither);
    const TextItems items = dither ? dither->GetChoice().GetTextItems() : nullptr;
    if (!items) return;
    const auto chosen = std::ranges::find(*items, dither->GetAscii(), &SDKAsciiChoiceItemC::text);
    const auto index = chosen - items->begin();
    const auto count = std::ssize(*items);
    if (index == 0 || index == count) return;

    window.ImageComposition = Halftone;
    if (index == count - 1)
        window.HalftonePattern = 128;
    else if (index == count - 2)
        window.HalftoneType = 2;
    else
        window.HalftonePattern = static_cast<std::uint32_t>(index - 1);
}

// Who wants his own tables and has loaded none gets the usual quality: zeros would leave no picture.
int RuvudazDriverC::GetJpegQuality() {
    // A quality other than zero wins, and the tables are not looked at.
    if (const TagLong quality = GetTagLong("JpegQFactor")) return static_cast<int>(quality);
    SDKTagBaseC& tables = GetTagByName("JpegCustom");
    // A single zero among the entries is enough to fall back to the usual quality.
    for (int i = 0, count = static_cast<int>(GetTagLong("JpegCustomLength")); i < count; ++i)
        if (tables.GetLong(i) == 0) return MediumQuality;
    return OwnTables;
}

void RuvudazDriverC::FillCompression(WindowDescriptor& window) {
    switch (GetTagLong(tag::Compression)) {
        case compression::Group3: {
            const bool twoDimensions = GetTagLong(tag::Group3Options) == 1;
            window.CompressionType = twoDimensions ? 2 : 1;
            // The K factor belongs to two-dimensional coding only, so one-dimensional Group 3
            // leaves the argument alone.
            if (twoDimensions)
                window.CompressionArgument = static_cast<std::uint32_t>(GetTagLong(tag::KFactor));
            break;
        }
        case compression::Group4: window.CompressionType = 3; break;
        case compression::Jpeg:
            window.CompressionType = IsOn("JPEG422") ? 0x82 : 0x81;
            window.CompressionArgument = static_cast<std::uint32_t>(GetJpegQuality());
            break;
        // Other compressions leave both fields as the descriptor had them.
        default: break;
    }
}
