// What the scanner can do. What depends on its form is added when it is known (device_open.cpp).
#include "drivers/ostrel/godwit/driver.h"

using namespace Capability;

CapabilityTable GodwitModels() {
    static constexpr CapabilityRow models[] = {
        {ModelSection, 150},
        {Vendor, "OSTREL"},
        {Product, "s755 Scanner"},
        {Colour, 1},
        {Compressions, Uncompressed | Group4},
        {XResolutions, "100 150 200 240 300"},
        {FastPreviewResolution, 100},
        {Of(GreyImage, FastPreviewResolution), 100},
        {Of(ColourImage, FastPreviewResolution), 100},
        {MaximumLength, "17"},
        {FeederWord, feeder::Feeder | feeder::Duplex | feeder::BackOnly | feeder::StopsByItself},
        {PageOrientation, 1},
        {HostRotation, 1},
    };
    static const std::vector<CapabilityRow> table = WithCommon(models, FeederAbilities());
    return table;
}
