// What can be set for the images of a side: the lines of the image page, and of the windows beside its preview.
#pragma once

#include <optional>
#include <span>

#include "options/otter/image_options.h"

enum PreviewFunction : LONG {
    FilterColours,
    GammaOfColours,
    GreyOfColours,  // K-factors
    FilterGreys,
    GammaOfGreys,
    MakeBlackAndWhite,
    Deskew
};

struct ImageLine {
    enum Form {
        Side,
        Heading,
        Function,  // opens the preview
        Number,
        Slider,
        Percent,        // of a byte
        PercentSlider,  // the number itself
        Choice,
        Camera,  // a choice that the scanner gets at once
        Filter,
        ColourGamma,
        GreyGamma,
        Colour,
        Grey,
        Ratio,
        Images
    };
    enum Needs {
        Always,
        ColourCameras,
        GreyImages,
        ColourCameraForGrey,
        Preview,  // it's there alone
    };

    UINT label;  // its number in english.rc
    int depth;
    Form form = Number;
    std::optional<SideField> field = {};  // that it shows and changes
    std::vector<UINT> choices = {};
    Needs needs = Always;
    LONG SideOptions::*offered = nullptr;      // its largest value is above 0
    ParvexImages images = ParvexImages{};      // of the front; with Images
    PreviewFunction function = FilterColours;  // with Function
};

std::span<const ImageLine> AllLines();
std::span<const ImageLine> FunctionLines();
const ImageLine& LineOf(UINT label);
// What a line shows of a side; 0 for those that show no number.
LONG NumberIn(const ImageOptions& options, const ImageLine& line, std::size_t side);

// Bytes as the user sees them.
constexpr LONG PercentOf(LONG byte) {
    return (byte * 100 + 127) / 255;
}
constexpr LONG ByteOf(LONG percent) {
    return (percent * 255 + 50) / 100;
}

// What the pages know of the scanner, beside the options that they change.
struct ImageScanner {
    ImageOptions &smallest, &largest, &usual;
    std::string filterFolder;
    const Driver& driver;
    ebvLog& log;
};
