/*
 * Describes the four scanners and what they can do, as data for the tables that CreateDriver fills
 * in driver.cpp. The models are one list, the capabilities common to them another, and
 * CapabilitiesOf joins the two. Both functions build their data at the first call and keep it as
 * long as the program runs.
 */
#include "drivers/wendrel/bittern/driver.h"

using namespace Capability;

// Returns a view, so the array has to be static to outlive the call.
std::span<const ScannerModel> BitternModels() {
    static const ScannerModel models[] = {
        {150, "DT-L3146*", SideOrder::LinesInTurn, {"DT-L3146M"}},
        {151, "DT-L3147*", SideOrder::LinesInTurn, {"DT-L3147M USB", "DT-L3147M SCSI"}},
        {152, "DT-L3171*", SideOrder::BlocksInTurn, {"DT-L3171M"}},
        {153, "DT-L3178*", SideOrder::BlocksInTurn, {"DT-L3178M USB", "DT-L3178M SCSI"}},
    };
    return models;
}

CapabilityTable BitternCapabilities() {
    // Applications choose by these texts: filter_test.cpp sets tag::Dither to "User Downloaded",
    // and a page size by the part before the first comma, as in "A5 - 148 x 210 mm".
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
    // The models come from the list above, so one added there gets these rows too.
    static const std::vector<CapabilityRow> table = CapabilitiesOf(BitternModels(), allModels);
    return table;
}
