// What the scanners can do. Whatever is left out has the kit's default.
#include "drivers/ostrel/fulmar/driver.h"

using namespace Capability;

CapabilityTable FulmarModels() {
    constexpr unsigned feeds = feeder::Feeder | feeder::TellsPaper,
                       bothSides = feeder::Duplex | feeder::BackOnly,
                       glass = feeder::Flatbed | feeder::EitherSource;
    static constexpr CapabilityRow models[] = {
        {ModelSection, 150}, {Product, "s85 Scanner"}, {FeederWord, feeds},
        {ModelSection, 151}, {Product, "s95 Scanner"}, {FeederWord, feeds | bothSides},
        {ModelSection, 152}, {Product, "s00 Scanner"}, {FeederWord, feeds | glass},
        {ModelSection, 153}, {Product, "s10 Scanner"}, {FeederWord, feeds | glass | bothSides},
    };
    static constexpr CapabilityRow allModels[] = {
        {Vendor, "OSTREL"},

        {Colour, 1},
        {Compressions, Uncompressed | Group4},
        {XResolutions, "75 100 150 200 240 300 400 600"},
        {FastPreviewResolution, 100},
        {Of(GreyImage, FastPreviewResolution), 100},
        {Of(ColourImage, FastPreviewResolution), 100},

        {PageSizeTexts, "A4 - 210 x 297 mm,21cm,29.7cm"},
        {PageSizeTexts + 1, "A5 - 148 x 210 mm,14.8cm,21cm"},
        {PageSizeTexts + 2, "A6 - 105 x 148 mm,10.5cm,14.8cm"},
        {PageSizeTexts + 3, "A7 - 74 x 105 mm,7.4cm,10.5cm"},
        {PageSizeTexts + 4, "B5 (ISO) - 176 x 250 mm,17.6cm,25cm"},
        {PageSizeTexts + 5, "B5 (JIS) - 182 x 257 mm,18.2cm,25.7cm"},
        {PageSizeTexts + 6, "B6 (ISO) - 125 x 176 mm,12.5cm,17.6cm"},
        {PageSizeTexts + 7, "B6 (JIS) - 128 x 182 mm,12.8cm,18.2cm"},
        {PageSizeTexts + 8, "B7 (ISO) - 88 x 125 mm,8.8cm,12.5cm"},
        {PageSizeTexts + 9, "B7 (JIS) - 91 x 128 mm,9.1cm,12.8cm"},
        {PageSizeTexts + 10, "B8 (JIS) - 64 x 91 mm,6.4cm,9.1cm"},
        {PageSizeTexts + 11, "C5 - 162 x 229 mm,16.2cm,22.9cm"},
        {PageSizeTexts + 12, "C6 - 114 x 162 mm,11.4cm,16.2cm"},
        {PageSizeTexts + 13, "C7 - 81 x 114 mm,8.1cm,11.4cm"},
        {PageSizeTexts + 14, "Executive - 7.25 x 10.5 in,7.25in,10.5in"},
        {PageSizeTexts + 15, "Legal - 8.5 x 14 in,8.5in,14in"},
        {PageSizeTexts + 16, "Letter - 8.5 x 11 in,8.5in,11in"},
        {PageSizeTexts + 17, "Statement - 5.5 x 8.5 in,5.5in,8.5in"},
        {MaximumWidth, "8.76"},
        {MaximumLength, "14.27"},

        {PageOrientation, 1},
        {HostRotation, 1},
    };
    static const std::vector<CapabilityRow> table =
        WithCommon(WithCommon(models, allModels), OstrelAbilities());
    return table;
}
