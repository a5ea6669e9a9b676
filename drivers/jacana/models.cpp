// What the VK-38 can do. Whatever is left out has the kit's default. The scanner says itself what feeder it has.
#include "drivers/jacana/driver.h"

using namespace Capability;

// Builds the capability table in two steps: two rows made when it is called, then a fixed list
// behind them. Only the feeder word differs between calls, and each caller gets a vector of its
// own. A capability with several values has one row for each, at the base id plus an offset. Of()
// ties a value to one image type, so Jpeg stands beside the colour images and Group4 in the plain
// row.
std::vector<CapabilityRow> JacanaModels(unsigned feederWord) {
    // These are constants, so a value that is known only at run time belongs in the vector below.
    // Page sizes are text in three parts split by commas: name, width and length, each measure
    // with its unit. A name must therefore have no comma.
    static constexpr CapabilityRow rows[] = {
        {Vendor, "TESSIN"},
        {Product, "VK-38"},
        {HelpEnabled, 1},

        {Bitonal, 1},
        {Grey, 1},
        {GreyDepths, Depth(8)},
        {Of(GreyImage, Photometric), 0},  // 255 is dark
        {Grey4FromGrey8, 1},
        {Colour, 1},
        {ColourDepths, Depth(8)},
        {Compressions, Uncompressed | Group4},
        {Of(ColourImage, Compressions), Uncompressed | Jpeg},
        {JpegHeaders, 1},
        {XResolutions, "100 150 200 240 300 400 600"},
        {FastPreviewResolution, 100},
        {Of(GreyImage, FastPreviewResolution), 100},
        {Of(ColourImage, FastPreviewResolution), 100},

        {DitherNames, "None"},
        {DitherNames + 1, "8 x 8, Bayer"},
        {DitherNames + 2, "16 x 16, 90 degree"},
        {DitherNames + 3, "16 x 8, 45 degree"},
        {DitherNames + 4, "180 lines"},
        {DitherNames + 5, "95 lines"},
        {DitherNames + 6, "70 lines"},
        {DitherNames + 7, "8 x 8, 90 degree"},
        {DitherNames + 8, "4 x 4, Spiral"},
        {DitherNames + 9, "6 x 6, 90 degree"},
        {DitherNames + 10, "8 x 4, 45 degree"},
        {DitherNames + 11, "Error Diffusion"},
        {DitherNames + 12, "Download A"},
        {DitherNames + 13, "Download B"},
        {BrightnessAutoLimit, 1},

        {DefaultPageSizeText, "Letter - 8.5 x 11 in,8.5in,11in"},
        {PageSizeTexts, "Letter - 8.5 x 11 in,8.5in,11in"},
        {PageSizeTexts + 1, "Legal - 8.5 x 14 in,8.5in,14in"},
        {PageSizeTexts + 2, "Ledger - 11 x 17 in,11in,17in"},
        {PageSizeTexts + 3, "A3 - 297 x 420 mm,29.7cm,42cm"},
        {PageSizeTexts + 4, "A4 - 210 x 297 mm,21cm,29.7cm"},
        {PageSizeTexts + 5, "A5 - 148 x 210 mm,14.8cm,21cm"},
        {PageSizeTexts + 6, "B4 (JIS) - 257 x 364 mm,25.7cm,36.4cm"},
        {PageSizeTexts + 7, "B5 (JIS) - 182 x 257 mm,18.2cm,25.7cm"},
        {PageSizeTexts + 8, "Photo - 3 x 5 in,3in,5in"},
        {PageSizeTexts + 9, "Business Card - 3.5 x 2 in,3.5in,2in"},
        {MinimumWidth, "1"},
        {MaximumWidth, "12"},
        {MinimumLength, "1"},
        {MaximumLength, "17"},
        {PlatenLengthText, "17"},
        {ImageFilters, 3},
        {Barcodes, 1},
    };
    // The cast keeps the word's bits when the top one is set: 0x80000000 goes in as -2147483648.
    std::vector<CapabilityRow> table{{ModelSection, 150},
                                     {FeederWord, static_cast<std::int32_t>(feederWord)}};
    // The array gives its own length, so a new row needs no count changed here.
    table.insert(table.end(), std::begin(rows), std::end(rows));
    return table;
}
