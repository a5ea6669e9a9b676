/*
 * Holds the settings of a side's images as tables of data: what a line is called, how deep it
 * stands, how its value is shown, which option it changes and when it applies. A new setting thus
 * needs a line here rather than code of its own. AllLines and FunctionLines hand out the two
 * tables, LineOf finds a line by its label, and NumberIn reads what a line shows from the options.
 */
#include "options/otter/image_lines.h"

#include <algorithm>

#include "options/otter/resource.h"

namespace {

using L = ImageLine;

// The position is the number shown: 0 is no, 1 is yes. These lists have to stand above the tables,
// which copy them when the program starts; objects of one source file are initialised in the order
// of their definition, so further down they would still be empty.
const std::vector<UINT> yesNo = {TEXT_NO, TEXT_YES};
// The texts of such a list need consecutive numbers in the resources, beginning with the one
// named.
const std::vector<UINT> specks = {TEXT_SPECKS, TEXT_SPECKS + 1, TEXT_SPECKS + 2, TEXT_SPECKS + 3};
const std::vector<UINT> borders = {TEXT_BORDERS, TEXT_BORDERS + 1, TEXT_BORDERS + 2};
const std::vector<UINT> deskewModes = {TEXT_DESKEW_MODES, TEXT_DESKEW_MODES + 1, TEXT_DESKEW_MODES + 2};

// A line without a field: its value comes from the kind of images, which NumberIn looks up. The
// images are those of the front, and the side is added there.
ImageLine Images(UINT label, ParvexImages images, L::Needs needs = L::Always) {
    return {label, 1, L::Images, {}, yesNo, needs, nullptr, images};
}
// Also without a field, so NumberIn gives 0 for it. `offered` ties the function to the option that
// switches it, so that it depends on the same condition as that option's own line.
ImageLine Function(UINT label, PreviewFunction function, L::Needs needs = L::Always,
                   LONG SideOptions::*offered = nullptr) {
    return {label, 1, L::Function, {}, {}, needs, offered, {}, function};
}

// clang-format off
// A line that is switched on and off has those that belong to it below.
const ImageLine allLines[] = {
    {5401, 0, L::Side},
    {5400, 1, L::Camera, &SideOptions::cameraMode, {TEXT_COLOUR_CAMERA, TEXT_GREY_CAMERA}},
    {5670, 1, L::Choice, &SideOptions::usesColourFilter, yesNo, L::ColourCameras, &SideOptions::usesColourFilter},
    {5671, 2, L::Filter, &SideOptions::colourFilterFile, {}, L::ColourCameras, &SideOptions::usesColourFilter},
    {5660, 2, L::Choice, &SideOptions::correctsColourFilter, yesNo, L::ColourCameras, &SideOptions::usesColourFilter},
    {5650, 1, L::Choice, &SideOptions::usesColourGamma, yesNo, L::ColourCameras, &SideOptions::usesColourGamma},
    {5651, 2, L::ColourGamma, {}, {}, L::ColourCameras, &SideOptions::usesColourGamma},
    {5610, 1, L::Choice, &SideOptions::usesKFactors, yesNo, L::ColourCameraForGrey, &SideOptions::usesKFactors},
    {5611, 2, L::Percent, &KFactors::red, {}, L::ColourCameraForGrey, &SideOptions::usesKFactors},
    {5612, 2, L::Percent, &KFactors::green, {}, L::ColourCameraForGrey, &SideOptions::usesKFactors},
    {5613, 2, L::Percent, &KFactors::blue, {}, L::ColourCameraForGrey, &SideOptions::usesKFactors},
    {5680, 1, L::Choice, &SideOptions::usesGreyFilter, yesNo, L::ColourCameraForGrey, &SideOptions::usesGreyFilter},
    {5681, 2, L::Filter, &SideOptions::greyFilterFile, {}, L::ColourCameraForGrey, &SideOptions::usesGreyFilter},
    {5640, 1, L::Choice, &SideOptions::usesGreyGamma, yesNo, L::GreyImages, &SideOptions::usesGreyGamma},
    {5641, 2, L::GreyGamma, {}, {}, L::GreyImages, &SideOptions::usesGreyGamma},
    {5708, 1, L::Heading},
    {5700, 2, L::Slider, &ThresholdOptions::staticThreshold},
    {5701, 2, L::Choice, &ThresholdOptions::useBackTracker, yesNo},
    {5702, 2, L::Slider, &ThresholdOptions::dynamicThreshold},
    {5703, 2, L::Number, &ThresholdOptions::windowSize},
    {5704, 2, L::Choice, &ThresholdOptions::darkAreaDetection, yesNo},
    {5705, 2, L::Choice, &ThresholdOptions::noiseRemoval, specks},
    {5706, 2, L::Slider, &ThresholdOptions::noiseThreshold},
    {5620, 1, L::Choice, &DeskewOptions::doDeskew, yesNo},
    {5619, 2, L::Choice, &DeskewOptions::cropOnly, yesNo, L::Preview},
    {5622, 2, L::Percent, &DeskewOptions::red},
    {5623, 2, L::Percent, &DeskewOptions::green},
    {5624, 2, L::Percent, &DeskewOptions::blue},
    {5621, 2, L::Slider, &DeskewOptions::threshold},
    {5627, 2, L::Number, &DeskewOptions::minBorderSize},
    {5629, 2, L::Number, &DeskewOptions::minDocColorPoints},
    {5625, 2, L::Slider, &DeskewOptions::maxError},
    {5626, 2, L::Number, &DeskewOptions::defectFactor},
    {5631, 2, L::Number, &DeskewOptions::gradError},
    {5628, 2, L::Number, &DeskewOptions::minimumBorders},
    {5635, 2, L::Choice, &DeskewOptions::borderDetection, borders},
    {5634, 2, L::Choice, &DeskewOptions::mode, deskewModes},
    {5636, 2, L::PercentSlider, &DeskewOptions::maxShrink},
    {5638, 2, L::Ratio, &DeskewOptions::maxRatio},
    {5637, 2, L::Ratio, &DeskewOptions::minRatio},
    {5632, 2, L::Colour, &DeskewOptions::fillColor},
    {5633, 2, L::Grey, &DeskewOptions::fillColorGray},
    Images(5405, FrontColour, L::ColourCameras),
    Images(5406, FrontGrey, L::GreyImages),
    Images(5407, FrontBlackAndWhite),
};

// Some labels stand in allLines, too, with another form: 5620 is a choice there and a function
// here. A label is therefore unique within one table only, and a line of this one has to be taken
// from FunctionLines, not looked up with LineOf.
const ImageLine functionLines[] = {
    {5710, 0, L::Heading},
    Function(5671, FilterColours, L::ColourCameras, &SideOptions::usesColourFilter),
    Function(5651, GammaOfColours, L::ColourCameras, &SideOptions::usesColourGamma),
    Function(5614, GreyOfColours, L::ColourCameraForGrey, &SideOptions::usesKFactors),
    Function(5681, FilterGreys, L::ColourCameraForGrey, &SideOptions::usesGreyFilter),
    Function(5641, GammaOfGreys, L::GreyImages, &SideOptions::usesGreyGamma),
    Function(5708, MakeBlackAndWhite),
    Function(5620, Deskew),
};
// clang-format on

}  // namespace

// The span refers to a constant array that lives as long as the program, so callers may keep it,
// and pointers to its lines.
std::span<const ImageLine> AllLines() {
    return allLines;
}

std::span<const ImageLine> FunctionLines() {
    return functionLines;
}

// The label has to be one of allLines, since the result of the search is used without a check.
// 5614 and 5710, for example, are in functionLines alone.
const ImageLine& LineOf(UINT label) {
    return *std::ranges::find(allLines, label, &ImageLine::label);
}

// Nothing is turned into percent here; that is left to PercentOf and ByteOf. Both round, so that
// 50 percent becomes byte 128 and 128 becomes 50 again.
LONG NumberIn(const ImageOptions& options, const ImageLine& line, std::size_t side) {
    // Has to come first, as these lines have no field and would otherwise give 0. The answer
    // becomes 0 or 1, which fits the positions in yesNo.
    if (line.form == ImageLine::Images) return options.Has(line.images, side);
    // Headings, functions and the lines for gamma tables have no field and end up with 0.
    return line.field ? GetNumber(options.sides[side], *line.field) : 0;
}
