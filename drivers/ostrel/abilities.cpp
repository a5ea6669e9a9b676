// What the scanners can do, whichever they are.
#include "drivers/ostrel/feeder.h"
#include "drivers/ostrel/settings.h"

using namespace Capability;
using namespace ostrel::rules;

// A row pairs a capability with a number, a mask or a text. Where capabilities form a list, as
// DitherNames does, key + n is entry n, so the offset tells entries apart and not their place
// here.
CapabilityTable OstrelAbilities() {
    // Static, so the rows outlive the call, whatever the returned table keeps of them.
    static constexpr CapabilityRow rows[] = {
        {HelpEnabled, 1},

        {Bitonal, 1},
        {Grey, 1},
        {GreyDepths, Depth(8)},
        {Of(GreyImage, Photometric), 1},  // 255 is light
        {ColourDepths, Depth(8)},
        {Of(GreyImage, Compressions), Uncompressed | Jpeg},
        {Of(ColourImage, Compressions), Uncompressed | Jpeg},

        {DitherNames, "None"},
        {DitherNames + 1, clusteredScreen},
        {DitherNames + 2, dispersedScreen},
        {DitherNames + 3, bayerScreen},
        {DitherNames + 4, errorDiffusion},
        {BrightnessAutoLimit, 1},
        {ContrastMaximum, 100},

        {DefaultPageSizeText, "Letter - 8.5 x 11 in,8.5in,11in"},
        {MinimumWidth, "1"},
        {MinimumLength, "1"},

        {MaximumPages, 500},
        {ReadAheadWindows, 8},
        {ImageFilters, 3},
    };
    return rows;
}

CapabilityTable FeederAbilities() {
    // Offsets 0 to 22 occur once each and without a gap; a size put in between means renumbering
    // those that follow. A text holds what the user reads, then width and length with their units:
    // A4 is 21cm by 29.7cm, though its label speaks of millimetres.
    static constexpr CapabilityRow larger[] = {
        {PageSizeTexts, "A3 - 297 x 420 mm,29.7cm,42cm"},
        {PageSizeTexts + 1, "A4 - 210 x 297 mm,21cm,29.7cm"},
        {PageSizeTexts + 2, "A5 - 148 x 210 mm,14.8cm,21cm"},
        {PageSizeTexts + 3, "A6 - 105 x 148 mm,10.5cm,14.8cm"},
        {PageSizeTexts + 4, "A7 - 74 x 105 mm,7.4cm,10.5cm"},
        {PageSizeTexts + 5, "B4 (ISO) - 250 x 353 mm,25cm,35.3cm"},
        {PageSizeTexts + 6, "B4 (JIS) - 257 x 364 mm,25.7cm,36.4cm"},
        {PageSizeTexts + 7, "B5 (ISO) - 176 x 250 mm,17.6cm,25cm"},
        {PageSizeTexts + 8, "B5 (JIS) - 182 x 257 mm,18.2cm,25.7cm"},
        {PageSizeTexts + 9, "B6 (ISO) - 125 x 176 mm,12.5cm,17.6cm"},
        {PageSizeTexts + 10, "B6 (JIS) - 128 x 182 mm,12.8cm,18.2cm"},
        {PageSizeTexts + 11, "B7 (ISO) - 88 x 125 mm,8.8cm,12.5cm"},
        {PageSizeTexts + 12, "B7 (JIS) - 91 x 128 mm,9.1cm,12.8cm"},
        {PageSizeTexts + 13, "B8 (JIS) - 64 x 91 mm,6.4cm,9.1cm"},
        {PageSizeTexts + 14, "C4 - 229 x 324 mm,22.9cm,32.4cm"},
        {PageSizeTexts + 15, "C5 - 162 x 229 mm,16.2cm,22.9cm"},
        {PageSizeTexts + 16, "C6 - 114 x 162 mm,11.4cm,16.2cm"},
        {PageSizeTexts + 17, "C7 - 81 x 114 mm,8.1cm,11.4cm"},
        {PageSizeTexts + 18, "Double Letter - 11 x 17 in,11in,17in"},
        {PageSizeTexts + 19, "Executive - 7.25 x 10.5 in,7.25in,10.5in"},
        {PageSizeTexts + 20, "Legal - 8.5 x 14 in,8.5in,14in"},
        {PageSizeTexts + 21, "Letter - 8.5 x 11 in,8.5in,11in"},
        {PageSizeTexts + 22, "Statement - 5.5 x 8.5 in,5.5in,8.5in"},
        {MaximumWidth, "12"},
    };
    // Built on the first call from the rows above and those of OstrelAbilities, then kept for the
    // life of the program, so what is returned can't outlive its rows.
    static const std::vector<CapabilityRow> table = WithCommon(larger, OstrelAbilities());
    return table;
}
