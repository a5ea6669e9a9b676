// What the KT-57 and the KT-52 can do. Whatever is left out has the kit's default.
#include "drivers/brisca/curlew/driver.h"

using namespace Capability;

CapabilityTable CurlewModels() {
    static constexpr CapabilityRow models[] = {
        {ModelSection, modelWithColours},
        {Product, "KT-57"},
        {Colour, 1},
        {ColourDepths, Depth(8)},
        {ModelSection, 151},
        {Product, "KT-52"},
        {Colour, 0},
    };
    static constexpr CapabilityRow allModels[] = {
        {Vendor, "BRISCA"},
        {IdentifyTimeout, 1000},
        {DeviceTimeout, 25000},
        {FeederWord, feeder::Feeder | feeder::Duplex | feeder::TellsPaper | feeder::StopsByItself |
                         feeder::ManualFeed | feeder::ManualOn | feeder::ManualAuto | feeder::ManualTimeout},

        {Bitonal, 1},
        {Grey, 1},
        {GreyDepths, Depth(8)},
        {Of(GreyImage, Photometric), 1},  // 255 is light
        {Compressions, Uncompressed},
        {DitherNames, "None"},
        {DitherNames + 1, "Error Diffusion"},
        {DitherNames + 2, "Text Enhanced"},
        {ImageFilters, 1},
        {BrightnessAutoLimit, 1},
        {ContrastAutoLimit, 1},
        {XResolutions, "100 200 240 300"},
        {XResolutions + Preferred, 200},

        {PageSizeTexts, "Letter - 8.5 x 11 in,8.5in,11in"},
        {PageSizeTexts + 1, "Legal - 8.5 x 14 in,8.5in,14in"},
        {PageSizeTexts + 2, "A4 - 210 x 297 mm,21cm,29.7cm"},
        {PageSizeTexts + 3, "A5 - 148 x 210 mm,14.8cm,21cm"},
        {PageSizeTexts + 4, "A5 (Rotated) - 210 x 148 mm,21cm,14.8cm"},
        {PageSizeTexts + 5, "A6 - 105 x 148 mm,10.5cm,14.8cm"},
        {PageSizeTexts + 6, "B5 - 182 x 257 mm,18.2cm,25.7cm"},
        {PageSizeTexts + 7, "Auto-detection,10.08in,17.87in"},
        {MinimumWidth, "2"},
        {MinimumLength, "2"},
        {MaximumWidth, "10.08"},
        {MaximumLength, "17.87"},
    };
    static const std::vector<CapabilityRow> table = WithCommon(models, allModels);
    return table;
}
