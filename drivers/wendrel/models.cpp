/*
 * Gathers the capability rows for a group of scanners into one list. Each model contributes its
 * own pair of rows, and WithCommon then joins these with the rows passed in and with a fixed table
 * that is the same for every call.
 */
#include "drivers/wendrel/driver.h"

using namespace Capability;

std::vector<CapabilityRow> CapabilitiesOf(std::span<const ScannerModel> models, CapabilityTable own) {
    static constexpr CapabilityRow allModels[] = {
        {Bitonal, 1},
        {ContrastAdjustable, 1},
        {Grey, 1},
        {Colour, 1},
        {ColourDepths, Depth(8)},
        {PlanarConfigurations, 2},  // a line of each colour after the other

        {XResolutions + Lowest, 100},
        {XResolutions + Highest, 600},
        {YResolutions, Resolutions::SameAsX},
        {Of(GreyImage, XResolutions + Highest), 600},
        {Of(GreyImage, YResolutions), Resolutions::SameAsX},
        {Of(ColourImage, XResolutions + Highest), 600},
        {Of(ColourImage, YResolutions), Resolutions::SameAsX},

        {DefaultPageSizeText, "Letter - 8.5 x 11 in,8.5in,11in"},
        {WidthStep, 16},
        {WidthLimitStep, 16},

        {BrightnessLight, 205},
        {BrightnessDark, 51},
        {BrightnessAutoLimit, 1},

        {MaximumPages, 1000},
        {ManualFeedMinimum, 1},
        {ManualFeedMaximum, 300},
        {IdentifyTimeout, 25000},
        {DeviceTimeout, 25000},
        {ImageFilters, 1},
        {BarcodeEngine, 1},
    };
    std::vector<CapabilityRow> rows;
    // The section row goes directly before the product row of the same model, so two models give
    // four rows and an empty span gives none.
    for (const ScannerModel& model : models)
        rows.insert(rows.end(), {{ModelSection, model.number}, {Product, model.product}});
    // The inner call takes the rows passed in, and the fixed table joins only afterwards.
    return WithCommon(WithCommon(rows, own), allModels);
}
