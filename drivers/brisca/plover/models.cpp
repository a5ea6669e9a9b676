// What the VM-46 can do. Whatever is left out has the kit's default.
#include "drivers/brisca/plover/driver.h"

using namespace Capability;

CapabilityTable PloverModels() {
    // The rows are static, so they outlast the call. A key can be a sum: PageSizeTexts + 1 is the
    // second size of the list, so a further one takes the next number. A size is one text of name,
    // width and length with commas between them, and the name may itself contain measures. The
    // default repeats the first size word for word. Measures with "cm" stand beside bare numbers
    // such as "0.5".
    static constexpr CapabilityRow models[] = {
        {ModelSection, 150},
        {Vendor, "BRISCA"},
        {Product, "VM-46"},
        {IdentifyTimeout, 1000},
        {DeviceTimeout, 25000},
        {FeederWord, feeder::Feeder | feeder::Duplex | feeder::TellsPaper | feeder::StopsByItself |
                         feeder::ManualFeed | feeder::ManualOn | feeder::ManualKey | feeder::ManualAuto |
                         feeder::ManualTimeout},

        {Bitonal, 1},
        {Grey, 1},
        {GreyDepths, Depth(8)},
        {Colour, 1},
        {ColourDepths, Depth(8)},
        {Photometric, 1},  // 255 is light
        {Of(GreyImage, Photometric), 1},
        {Compressions, Uncompressed},
        {BrightnessAutoLimit, 1},
        {ContrastMaximum, 7},
        {XResolutions, "100 150 200 240 300 400 600"},
        {XResolutions + Preferred, 200},

        {DefaultPageSizeText, "American Check - 15.7 x 7.0 cm,15.7cm,7.0cm"},
        {PageSizeTexts, "American Check - 15.7 x 7.0 cm,15.7cm,7.0cm"},
        {PageSizeTexts + 1, "Bill - 21.6 x 9.3 cm,21.6cm,9.3cm"},
        {PageSizeTexts + 2, "Check1 - 16.9 x 8.4 cm,16.9cm,8.40cm"},
        {PageSizeTexts + 3, "Check2 - 16.9 x 7.6 cm,16.9cm,7.6cm"},
        {MinimumWidth, "0.5"},
        {MaximumWidth, "23.0cm"},
        {MinimumLength, "0.5"},
        {MaximumLength, "11.8cm"},
    };
    return models;
}
