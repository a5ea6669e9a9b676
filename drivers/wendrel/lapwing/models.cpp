/*
 * Describes the scanner to the family's code: which names it goes by, and what it can do. The
 * model row takes ownScanner and ownSides from the one source that differs between the two
 * drivers, and the capabilities are put together from that row and the scanner's own rows.
 */
#include "drivers/wendrel/lapwing/driver.h"

using namespace Capability;

// Two drivers share these names. Each has the scanner that calls itself as its model does.
std::span<const ScannerModel> LapwingModels() {
    // The span that is returned points here, so the array has to outlive the call.
    static const ScannerModel models[] = {
        {150,
         ownScanner,
         ownSides,
         {"MWF 3577", "MWF 3599", "MWF 3577 USB", "MWF 3577 SCSI", "MWF 3599 USB", "MWF 3599 SCSI"}},
    };
    return models;
}

CapabilityTable LapwingCapabilities() {
    // A page size is its name, width and length, with commas between them. IsCard in settings.cpp
    // compares the name, such as "A8 - 52 x 74 mm", so whoever rewords a card here must do it
    // there as well. The sizes are numbered from 0 to 15 without a gap. Some values stand three
    // times, plain and for grey and colour images, and have to be changed together.
    static constexpr CapabilityRow own[] = {
        {Vendor, "MARROWFN"},

        {GreyDepths, Depth(4) | Depth(8)},
        {FastPreviewResolution, 200},
        {Of(GreyImage, FastPreviewResolution), 200},
        {Of(ColourImage, FastPreviewResolution), 200},

        {XResolutions, Resolutions::Range},
        {XResolutions + Step, 10},
        {Of(GreyImage, XResolutions + Step), 10},
        {Of(ColourImage, XResolutions + Step), 10},

        {PageSizeTexts + 0, "A4 - 210 x 297 mm,21.0cm,29.7cm"},
        {PageSizeTexts + 1, "A5 - 148 x 210 mm,14.8cm,21.0cm"},
        {PageSizeTexts + 2, "A6 - 105 x 148 mm,10.5cm,14.8cm"},
        {PageSizeTexts + 3, "A7 - 74 x 105 mm,7.4cm,10.5cm"},
        {PageSizeTexts + 4, "A8 - 52 x 74 mm,5.2cm,7.4cm"},
        {PageSizeTexts + 5, "B5 (ISO) - 176 x 250 mm,17.6cm,25.0cm"},
        {PageSizeTexts + 6, "B5 (JIS) - 182 x 257 mm,18.2cm,25.7cm"},
        {PageSizeTexts + 7, "B6 (ISO) - 125 x 176 mm,12.5cm,17.6cm"},
        {PageSizeTexts + 8, "B6 (JIS) - 128 x 182 mm,12.8cm,18.2cm"},
        {PageSizeTexts + 9, "B7 (ISO) - 88 x 125 mm,8.8cm,12.5cm"},
        {PageSizeTexts + 10, "B7 (JIS) - 91 x 128 mm,9.1cm,12.8cm"},
        {PageSizeTexts + 11, "B8 (ISO) - 62 x 88 mm,6.2cm,8.8cm"},
        {PageSizeTexts + 12, "B8 (JIS) - 64 x 91 mm,6.4cm,9.1cm"},
        {PageSizeTexts + 13, "Business Card - 55 x 91 mm,5.5cm,9.1cm"},
        {PageSizeTexts + 14, "Legal - 8.5 x 14 in,8.5in,14in"},
        {PageSizeTexts + 15, "Letter - 8.5 x 11 in,8.5in,11in"},
        {MinimumWidth + 1, 32},  // dots
        {MaximumWidth, "8.5"},
        {MinimumLength + 1, 32},
        {MaximumLength, "25"},
        {LineAlignment, 2},

        {FeederWord, feeder::Feeder | 0x10 | feeder::TellsPaper | feeder::Duplex | feeder::StopsByItself |
                         0x800 | feeder::ManualFeed | feeder::ManualOn | feeder::ManualKey |
                         feeder::ManualTimeout},
        {ManualFeedDefault, 300},
    };
    // Put together at the first call and kept for later ones.
    static const std::vector<CapabilityRow> table = CapabilitiesOf(LapwingModels(), own);
    return table;
}
