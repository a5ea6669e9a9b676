// What the models can do. Whatever is left out has the kit's default.
#include "kit/test_driver/driver.h"

using namespace Capability;

// Each ModelSection row begins a model. TS-10 gives its resolutions as a range, from 50 to 600 in
// steps of 1. Colour stands with TS-20 alone, and so does the row for the vertical resolutions of
// colour images.
static constexpr CapabilityRow models[] = {
    {ModelSection, 150},
    {Product, "TS-10"},
    {FeederWord, feeder::Feeder},
    {XResolutions + Lowest, 50},
    {XResolutions + Highest, 600},
    {XResolutions + Step, 1},
    {PageSizeTexts + 1, "A5 - 148 x 210 mm,14.8cm,21cm"},
    {MinimumWidth, "1"},
    {MinimumLength, "1"},

    {ModelSection, 151},
    {Product, "TS-20"},
    {FeederWord, feeder::Feeder | feeder::Duplex},
    {Colour, 1},
    {ColourDepths, Depth(8)},
    {Of(ColourImage, YResolutions), Resolutions::SameAsX},

    {ModelSection, 152},
    {Product, "TS-30"},
    {FeederWord,
     feeder::Feeder | feeder::Flatbed | feeder::EitherSource | feeder::TriesFeederFirst | feeder::Duplex},
    {PlatenLengthText, "11.7"},
};

// Of(GreyImage, ...) addresses a capability for grey images, apart from the plain one, which is
// why SameAsX stands here twice.
static constexpr CapabilityRow allModels[] = {
    {Vendor, "NORTHGAT"},
    {Bitonal, 1},
    {Grey, 1},
    {GreyDepths, Depth(8)},
    {Of(GreyImage, Photometric), 1},
    {YResolutions, Resolutions::SameAsX},
    {Of(GreyImage, YResolutions), Resolutions::SameAsX},
    {PageSizeTexts, "Letter - 8.5 x 11 in,8.5in,11in"},
    {MaximumWidth, "8.5"},
    {MaximumLength, "14"},
    {ReadAheadWindows, 3},
    {ImageFilters, 3},
    {Barcodes, 1},
    {BarcodeEngine, 2},
    {HelpEnabled, 1},
};

// The rows are joined once, on the first call, and later calls use the same table.
CapabilityTable TestModels() {
    static const std::vector<CapabilityRow> table = WithCommon(models, allModels);
    return table;
}
