#include "drivers/wendrel/bittern/driver.h"

using namespace Capability;

CapabilityTable BitternModels() {
    static constexpr CapabilityRow models[] = {
        {ModelSection, 150}, {Product, "DT-L3146"}, {ModelSection, 151}, {Product, "DT-L3147"},
        {ModelSection, 152}, {Product, "DT-L3171"}, {ModelSection, 153}, {Product, "DT-L3178"},
    };
    static constexpr CapabilityRow allModels[] = {
        {Vendor, "WENDREL"},

        {GreyDepths, Depth(4) | Depth(8)},
        {FastPreviewResolution, 100},
        {Of(GreyImage, FastPreviewResolution), 100},
        {Of(ColourImage, FastPreviewResolution), 100},
        {DitherNames + 0, "None"},
        {DitherNames + 1, "Bayer Dither 64"},
        {DitherNames + 2, "Bayer Dither 16"},
        {DitherNames + 3, "45 deg. Halftone"},
        {DitherNames + 4, "0 deg. Halftone"},
        {DitherNames + 5, "Error Diffusion"},
        {DitherNames + 6, "User Downloaded"},

        {XResolutions + Step, 1},
        {Of(GreyImage, XResolutions + Step), 1},
        {Of(ColourImage, XResolutions + Step), 1},

        {PageSizeTexts + 0, "A4 - 210 x 297 mm,21.0cm,29.7cm"},
        {PageSizeTexts + 1, "A5 - 148 x 210 mm,14.8cm,21.0cm"},
        {PageSizeTexts + 2, "A6 - 105 x 148 mm,10.5cm,14.8cm"},
        {PageSizeTexts + 3, "B5 (JIS) - 182 x 257 mm,18.2cm,25.7cm"},
        {PageSizeTexts + 4, "Legal - 8.5 x 14 in,8.5in,14in"},
        {PageSizeTexts + 5, "Letter - 8.5 x 11 in,8.5in,11in"},
        {MinimumWidth + 1, 32},  // dots
        {MaximumWidth, "8.5"},
        {MinimumLength + 1, 32},
        {MaximumLength, "17"},
        {LineAlignment, 2},

        {FeederWord, feeder::Feeder | feeder::TellsPaper | feeder::Duplex | feeder::StopsByItself |
                         feeder::ManualFeed | feeder::ManualOn | feeder::ManualKey | feeder::ManualTimeout},
        {ManualFeedDefault, 300},
        {BufferKilobytes, 0},  // the scanner goes on while the host filters
    };
    static const std::vector<CapabilityRow> table = WithFamily(WithCommon(models, allModels));
    return table;
}
