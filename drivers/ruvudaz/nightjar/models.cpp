// What the TK-28 can do. Whatever is left out has the kit's default.
#include "drivers/ruvudaz/nightjar/driver.h"

using namespace Capability;

// The limits here are those of the feeder. For the glass, GetAreaMaximum cuts them down to the
// platen's length and 8.5 inches: at 200 dots per inch that leaves 2338 lines of 11.69 inches,
// where the feeder takes all 2800 of a legal page. Both sides and the back are listed for every
// scanner, and OnStart strikes them out if the connected one has no duplex.
CapabilityTable NightjarModels() {
    // Grey and colour have resolution lists of their own, without 100. Static, so that the rows
    // outlive the call whether or not the table copies them.
    static constexpr CapabilityRow model[] = {
        {ModelSection, 150},
        {Vendor, "RUVUDAZ"},
        {Product, "TK-28"},
        {FeederWord, feeder::Feeder | feeder::Flatbed | feeder::EitherSource | feeder::TellsPaper |
                         feeder::Duplex | feeder::BackOnly},
        {HelpEnabled, 1},

        {Bitonal, 1},
        {Grey, 1},
        {GreyDepths, Depth(8)},
        {Of(GreyImage, Photometric), 1},  // 255 is light
        {Grey4FromGrey8, 1},
        {Colour, 1},
        {ColourDepths, Depth(8)},
        {XResolutions, "100 150 200 300 400 500 600"},
        {Of(GreyImage, XResolutions), "150 200 300 400 500 600"},
        {Of(ColourImage, XResolutions), "150 200 300 400 500 600"},
        {FastPreviewResolution, 150},
        {Of(GreyImage, FastPreviewResolution), 150},
        {Of(ColourImage, FastPreviewResolution), 150},

        {BrightnessLight, 156},
        {BrightnessNormal, 128},
        {BrightnessDark, 100},
        {ContrastMaximum, 100},

        {DefaultPageSizeText, "Letter - 8.5 x 11 in,8.5in, 11in"},
        {PageSizeTexts, "A4 - 210 x 297 mm,21.0cm,29.7cm"},
        {PageSizeTexts + 1, "A5 - 148 x 210 mm,14.8cm,21.0cm"},
        {PageSizeTexts + 2, "A6 - 105 x 148 mm,10.5cm,14.8cm"},
        {PageSizeTexts + 3, "B5 (ISO) - 176 x 250 mm,17.6cm,25.0cm"},
        {PageSizeTexts + 4, "B5 (JIS) - 182 x 257 mm,18.2cm,25.7cm"},
        {PageSizeTexts + 5, "Business Card - 2 x 3.5 in,2in,3.5in"},
        {PageSizeTexts + 6, "Legal - 8.5 x 14 in,8.5in, 14in"},
        {PageSizeTexts + 7, "Letter - 8.5 x 11 in,8.5in, 11in"},
        {MinimumWidth, "1"},
        {MaximumWidth, "8.76"},
        {MinimumLength, "1"},
        {MaximumLength, "14.27"},
        {PlatenLengthText, "11.69"},
        {PageOrientation, 0},
        {ImageFilters, 1},
    };
    return model;
}
