#include "drivers/quail/driver.h"

using namespace Capability;

CapabilityTable QuailModels() {
    static constexpr CapabilityRow model[] = {
        {ModelSection, 150},
        {Vendor, "LUMBRISK"},
        {Product, "GLIMMERTON 755"},
        {BarcodeTypesLimited, 1},
        {BarcodeFlag, 1},

        {Bitonal, 1},
        {Photometric, 1},  // 1 is light, as in bitmap files
        {Grey, 1},
        {GreyDepths, Depth(8)},
        {Colour, 1},
        {ColourDepths, Depth(8)},
        {XResolutions, "100 200 300 400 600"},
        {BrightnessMaximum, 256},
        {BrightnessLight, 192},
        {BrightnessDark, 64},
        {ContrastMaximum, 256},

        {DefaultPageSizeText, "Letter - 8.5 x 11 in,8.5in, 11in"},
        {PageSizeTexts, "A4 - 210 x 297 mm,21.0cm,29.7cm"},
        {PageSizeTexts + 1, "A5 - 148 x 210 mm,14.8cm,21.0cm"},
        {PageSizeTexts + 2, "A6 - 105 x 148 mm,10.5cm,14.8cm"},
        {PageSizeTexts + 3, "B5 (ISO) - 176 x 250 mm,17.6cm,25.0cm"},
        {PageSizeTexts + 4, "B5 (JIS) - 182 x 257 mm,18.2cm,25.7cm"},
        {PageSizeTexts + 5, "B6 (ISO) - 125 x 176 mm,12.5cm,17.6cm"},
        {PageSizeTexts + 6, "B6 (JIS) - 128 x 182 mm,12.8cm,18.2cm"},
        {PageSizeTexts + 7, "Legal - 8.5 x 14 in,8.5in, 14in"},
        {PageSizeTexts + 8, "Letter - 8.5 x 11 in,8.5in, 11in"},
        {MinimumWidth + 1, 1},
        {MaximumWidth, "8 1/2"},
        {MinimumLength + 1, 1},
        {MaximumLength, "14"},
        {WidthStep, 16},
        {WidthLimitStep, 16},
        {LineAlignment, 4},

        {FeederWord, feeder::Feeder | feeder::TellsPaper | feeder::TriesFeederFirst | feeder::ManualFeed |
                         feeder::ManualOn | feeder::ManualKey | feeder::ManualAuto | feeder::ManualTimeout},
        {MaximumPages, 1},
        {ManualFeedMinimum, 1},
        {ManualFeedMaximum, 30},
        {ManualFeedDefault, 10},

        {PageOrientation, 0},
        {DeviceRotation, 0},
        {BarcodeEngine, 1},
    };
    return model;
}
