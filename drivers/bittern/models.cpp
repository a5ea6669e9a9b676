/*
 * Describes the DT-L31 scanners as rows of a capability and its value. One array ties section
 * numbers to product names, the other holds what is said once for all four models: image kinds,
 * resolutions, page sizes, feeder and time limits. WithCommon makes one table of both, which is
 * built at the first call and reused by later ones.
 */
#include "drivers/bittern/bittern.h"

using namespace Capability;

CapabilityTable BitternModels() {
    // A model takes two rows, its section number and right behind it its name, such as 151 and
    // DT-L3147.
    static constexpr CapabilityRow models[] = {
        {ModelSection, 150}, {Product, "DT-L3146"}, {ModelSection, 151}, {Product, "DT-L3147"},
        {ModelSection, 152}, {Product, "DT-L3171"}, {ModelSection, 153}, {Product, "DT-L3178"},
    };
    // Grey and colour have resolution rows of their own, wrapped in Of(...), so a new highest
    // resolution has to be entered three times. WidthStep 16 is what makes a Letter page 1696 dots
    // wide instead of 1700 at 200 to the inch; filter_test.cpp counts on that.
    static constexpr CapabilityRow allModels[] = {
        {Vendor, "WENDREL"},

        {Bitonal, 1},
        {ContrastAdjustable, 1},
        {Grey, 1},
        {GreyDepths, Depth(4) | Depth(8)},
        {Colour, 1},
        {ColourDepths, Depth(8)},
        {PlanarConfigurations, 2},  // a line of each colour after the other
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

        {XResolutions + Lowest, 100},
        {XResolutions + Highest, 600},
        {XResolutions + Step, 1},
        {YResolutions, Resolutions::SameAsX},
        {Of(GreyImage, XResolutions + Highest), 600},
        {Of(GreyImage, XResolutions + Step), 1},
        {Of(GreyImage, YResolutions), Resolutions::SameAsX},
        {Of(ColourImage, XResolutions + Highest), 600},
        {Of(ColourImage, XResolutions + Step), 1},
        {Of(ColourImage, YResolutions), Resolutions::SameAsX},

        {DefaultPageSizeText, "Letter - 8.5 x 11 in,8.5in,11in"},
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
        {WidthStep, 16},
        {WidthLimitStep, 16},
        {LineAlignment, 2},

        {BrightnessLight, 205},
        {BrightnessDark, 51},
        {BrightnessAutoLimit, 1},

        {FeederWord, feeder::Feeder | feeder::TellsPaper | feeder::Duplex | feeder::StopsByItself |
                         feeder::ManualFeed | feeder::ManualOn | feeder::ManualKey | feeder::ManualTimeout},
        {MaximumPages, 1000},
        {ManualFeedMinimum, 1},
        {ManualFeedMaximum, 300},
        {ManualFeedDefault, 300},
        {BufferKilobytes, 0},  // the scanner goes on while the host filters
        {IdentifyTimeout, 25000},
        {DeviceTimeout, 25000},
        {ImageFilters, 1},
        {BarcodeEngine, 1},
    };
    // Static, so that the rows outlive the call and the joining is done once, even if several
    // threads ask first at the same moment.
    static const std::vector<CapabilityRow> table = WithCommon(models, allModels);
    return table;
}
