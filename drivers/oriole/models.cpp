// What the scanner can do, with the units that it has.
#include "drivers/oriole/driver.h"

using namespace Capability;

namespace {

// Both variants come from this one list; hasDuplex changes nothing but the duplex bit in
// FeederWord.
std::vector<CapabilityRow> Model(bool hasDuplex) {
    constexpr unsigned both = feeder::Flatbed | feeder::Feeder | feeder::EitherSource | feeder::TellsPaper;
    return {
        {ModelSection, 150},
        {FeederWord, static_cast<int>(both | (hasDuplex ? feeder::Duplex : 0))},

        {Bitonal, 1},
        {BrightnessAdjustable, 1},
        {Grey, 1},
        {GreyDepths, Depth(8)},
        {Of(GreyImage, Photometric), 1},
        {Colour, 1},
        {ColourDepths, Depth(8)},
        {DitherNames, "None"},
        {DitherNames + 1, "Error diffusion"},
        {DitherNames + 2, "Fine dots"},
        {DitherNames + 3, "Pattern 4 x 4"},
        {DitherNames + 4, "Pattern 8 x 8"},
        {DitherNames + 5, "Own pattern A"},
        {DitherNames + 6, "Own pattern B"},
        {BrightnessMaximum, 7},
        {BrightnessLight, 6},
        {BrightnessNormal, 4},
        {BrightnessDark, 2},
        {XResolutions, "50 75 100 150 200 300 400 600"},

        {DefaultPageSizeText, "A4 - 210 x 297 mm,21cm,29.7cm"},
        {PageSizeTexts, "Letter - 8.5 x 11 in,8.5in,11in"},
        {PageSizeTexts + 1, "Legal - 8.5 x 14 in,8.5in,14in"},
        {PageSizeTexts + 2, "Ledger - 11 x 17 in,11in,17in"},
        {PageSizeTexts + 3, "A3 - 297 x 420 mm,29.7cm,42cm"},
        {PageSizeTexts + 4, "A4 - 210 x 297 mm,21cm,29.7cm"},
        {PageSizeTexts + 5, "A5 - 148 x 210 mm,14.8cm,21cm"},
        {PageSizeTexts + 6, "B4 (JIS) - 257 x 364 mm,25.7cm,36.4cm"},
        {PageSizeTexts + 7, "B5 (JIS) - 182 x 257 mm,18.2cm,25.7cm"},
        {MinimumWidth, "1"},
        {MaximumWidth, "11.7"},
        {MinimumLength, "1"},
        {MaximumLength, "17"},
        {WidthStep, 16},
        {WidthLimitStep, 16},
        {PlatenLengthText, "17"},
    };
}

}  // namespace

// Both lists are built at the first call and kept. The flags start out true, so until CheckModel
// has asked the scanner the answer is duplex.
CapabilityTable OrioleDriverC::GetCapabilityTable() const {
    static const std::vector<CapabilityRow> simplex = Model(false), duplex = Model(true);
    return hasFeeder_ && hasDuplex_ ? duplex : simplex;
}
