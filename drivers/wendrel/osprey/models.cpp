#include "drivers/wendrel/osprey/driver.h"

using namespace Capability;

std::span<const ScannerModel> OspreyModels() {
    static const ScannerModel models[] = {
        {150, "DT-R4826*", SideOrder::OneAfterTheOther, {"DT-R4826M*"}},
        {151, "DT-R4627*", SideOrder::OneAfterTheOther, {"DT-R4627*"}},
    };
    return models;
}

CapabilityTable OspreyCapabilities() {
    static constexpr CapabilityRow allModels[] = {
        {Vendor, "WENDREL"},

        {GreyDepths, Depth(8)},
        {Compressions, Uncompressed | Group3 | Group3TwoDimensions | Group4},
        {Of(GreyImage, Compressions), Uncompressed | Jpeg},
        {Of(ColourImage, Compressions), Uncompressed | Jpeg},
        {FastPreviewResolution, 200},
        {Of(GreyImage, FastPreviewResolution), 200},
        {Of(ColourImage, FastPreviewResolution), 200},
        {DitherNames, "None"},
        {DitherNames + 1, "Bayer Dither 64"},
        {DitherNames + 2, "Bayer Dither 16"},
        {DitherNames + 3, "45 deg. Halftone"},
        {DitherNames + 4, "0 deg. Halftone"},
        {DitherNames + 5, "Error Diffusion"},
        {DitherNames + 6, "User Downloaded"},

        {XResolutions, Resolutions::Range},
        {XResolutions + Step, 1},
        {XResolutions + Preferred, 200},
        {Of(GreyImage, XResolutions) + Lowest, 100},
        {Of(GreyImage, XResolutions) + Step, 1},
        {Of(GreyImage, XResolutions) + Preferred, 200},
        {Of(ColourImage, XResolutions) + Lowest, 100},
        {Of(ColourImage, XResolutions) + Step, 1},
        {Of(ColourImage, XResolutions) + Preferred, 200},

        {PageSizeTexts + 0, "A3 - 297 x 420 mm,29.7cm,42.0cm"},
        {PageSizeTexts + 1, "A4 - 210 x 297 mm,21.0cm,29.7cm"},
        {PageSizeTexts + 2, "A5 - 148 x 210 mm,14.8cm,21.0cm"},
        {PageSizeTexts + 3, "A6 - 105 x 148 mm,10.5cm,14.8cm"},
        {PageSizeTexts + 4, "B4 (JIS) - 257 x 364 mm,25.7cm,36.4cm"},
        {PageSizeTexts + 5, "B5 (JIS) - 182 x 257 mm,18.2cm,25.7cm"},
        {PageSizeTexts + 6, "B6 (JIS) - 128 x 182 mm,12.8cm,18.2cm"},
        {PageSizeTexts + 7, "Business Card - 55 x 91 mm,5.5cm,9.1cm"},
        {PageSizeTexts + 8, "Legal - 8.5 x 14 in,8.5in,14in"},
        {PageSizeTexts + 9, "Letter - 8.5 x 11 in,8.5in,11in"},
        {MinimumWidth, "1.9"},
        {MaximumWidth, "30.2cm"},
        {MinimumLength, "2.75"},
        {MaximumLength, "100"},
        {LineAlignment, 1},

        {FeederWord, feeder::Feeder | feeder::TellsPaper | feeder::Duplex | feeder::StopsByItself |
                         feeder::ManualFeed | feeder::ManualOn | feeder::ManualKey | feeder::ManualAuto |
                         feeder::ManualTimeout},
        {ManualFeedDefault, 30},
        {JpegHeaders, 1},
    };
    static const std::vector<CapabilityRow> table = CapabilitiesOf(OspreyModels(), allModels);
    return table;
}
