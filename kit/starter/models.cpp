// What the models can do. Whatever is left out has the kit's default.
#include "kit/starter/driver.h"

using namespace Capability;

// The table is put together on the first call and kept until the program ends.
CapabilityTable StarterModels() {
    // A ModelSection row begins a model, and the rows up to the next one describe it. The two
    // differ in feeder::Duplex, which TS-20 has.
    static constexpr CapabilityRow models[] = {
        {ModelSection, 150}, {Product, "TS-10"}, {FeederWord, feeder::Feeder},
        {ModelSection, 151}, {Product, "TS-20"}, {FeederWord, feeder::Feeder | feeder::Duplex},
    };
    // Each page size has a capability of its own, counted up from PageSizeTexts, so a third would
    // stand at + 2.
    static constexpr CapabilityRow allModels[] = {
        {Vendor, "NORTHGAT"},
        {Bitonal, 1},
        {Grey, 1},
        {GreyDepths, Depth(8)},
        {Of(GreyImage, Photometric), 1},  // 255 is light
        {Colour, 1},
        {ColourDepths, Depth(8)},
        {XResolutions, "100 150 200 300 600"},
        {PageSizeTexts, "Letter - 8.5 x 11 in,8.5in,11in"},
        {PageSizeTexts + 1, "A4 - 210 x 297 mm,21cm,29.7cm"},
        {MaximumWidth, "8.5"},
        {MaximumLength, "14"},
    };
    static const std::vector<CapabilityRow> table = WithCommon(models, allModels);
    return table;
}
