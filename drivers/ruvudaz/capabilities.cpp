// What the family's models can do. Whatever is left out has the kit's default.
#include "drivers/ruvudaz/family.h"

using namespace Capability;

// Builds the table in two parts: rows that belong to one model, gathered in the loop, and rows
// that hold for the whole family, which are constant. Values that are sets of bits are written as
// shifts: 1 | 1 << 6 is 0x41, bits 0 and 6. Rows wrapped in Of() give the value for grey or colour
// pictures separately, so a change of the plain row, say of the highest resolution, has to be
// repeated in those two.
std::vector<CapabilityRow> CapabilitiesOf(std::span<const ScannerModel> models) {
    static constexpr CapabilityRow allModels[] = {
        {Vendor, "RUVUDAZ"},
        {IdentifyTimeout, 1000},
        {DeviceTimeout, 25000},
        {HelpEnabled, 1},

        {Bitonal, 1},
        {Grey, 1},
        {Colour, 1},
        {GreyDepths, 1 << 7},
        {ColourDepths, 1 << 7},
        {Grey4FromGrey8, 1},
        {Compressions, 1},
        {Of(GreyImage, Compressions), 1 | 1 << 6},
        {Of(ColourImage, Compressions), 1 | 1 << 6},
        {Photometric, 0},
        {Of(GreyImage, Photometric), 0},
        {Of(ColourImage, Photometric), 0},
        {PlanarConfigurations, 1},
        {FillOrderOfDevice, 1},
        {FastPreviewResolution, 200},
        {Of(GreyImage, FastPreviewResolution), 200},
        {Of(ColourImage, FastPreviewResolution), 150},
        {ColourReduction, 0},
        {LineAlignment, 1},
        {DitherNames, "None"},
        {DitherNames + 1, "Dither Pattern 0"},
        {DitherNames + 2, "Dither Pattern 1"},
        {DitherNames + 3, "Dither Pattern 2"},
        {DitherNames + 4, "Dither Pattern 3"},
        {DitherNames + 5, "Error Diffusion"},
        {DitherNames + 6, "Download Pattern"},

        {XResolutions + Lowest, 50},
        {XResolutions + Highest, 600},
        {XResolutions + Step, 1},
        {XResolutions + Preferred, 300},
        {Of(GreyImage, XResolutions) + Lowest, 50},
        {Of(GreyImage, XResolutions) + Highest, 600},
        {Of(GreyImage, XResolutions) + Step, 1},
        {Of(GreyImage, XResolutions) + Preferred, 300},
        {Of(ColourImage, XResolutions) + Lowest, 50},
        {Of(ColourImage, XResolutions) + Highest, 600},
        {Of(ColourImage, XResolutions) + Step, 1},
        {Of(ColourImage, XResolutions) + Preferred, 300},
        {YResolutions, Resolutions::SameAsX},
        {Of(GreyImage, YResolutions), Resolutions::SameAsX},
        {Of(ColourImage, YResolutions), Resolutions::SameAsX},

        {BrightnessMaximum, 255},
        {BrightnessLight, 156},
        {BrightnessNormal, 128},
        {BrightnessDark, 100},
        {BrightnessAutoLimit, 0},
        {ContrastMaximum, 100},

        {MaximumPages, 20},
        {ManualFeedMinimum, 1},
        {ManualFeedMaximum, 30},
        {ManualFeedDefault, 10},
        {ReadAheadWindows, 6},
        {BufferKilobytes, 4096},

        {DefaultPageSizeText, "Letter - 8.5 x 11 in,8.5in, 11in"},
        {PageSizeTexts, "A4 - 210 x 297 mm,21.0cm,29.7cm"},
        {PageSizeTexts + 1, "A5 - 148 x 210 mm,14.8cm,21.0cm"},
        {PageSizeTexts + 2, "A6 - 105 x 148 mm,10.5cm,14.8cm"},
        {PageSizeTexts + 3, "B5 (ISO) - 176 x 250 mm,17.6cm,25.0cm"},
        {PageSizeTexts + 4, "B5 (JIS) - 182 x 257 mm,18.2cm,25.7cm"},
        {PageSizeTexts + 5, "B6 (ISO) - 125 x 176 mm,12.5cm,17.6cm"},
        {PageSizeTexts + 6, "B6 (JIS) - 128 x 182 mm,12.8cm,18.2cm"},
        {PageSizeTexts + 7, "Business Card - 2 x 3.5 in,2in,3.5in"},
        {PageSizeTexts + 8, "Legal - 8.5 x 14 in,8.5in, 14in"},
        {PageSizeTexts + 9, "Letter - 8.5 x 11 in,8.5in, 11in"},
        {MinimumWidth, "1"},
        {MaximumWidth, "8.85"},
        {MinimumLength, "1"},
        {MaximumLength, "34"},
        {WidthStep, -2},
        {WidthLimitStep, 8},
        {LengthStep, 1},
        {LengthLimitStep, 1},
        {PlatenLengthText, "11.69"},
        {PageOrientation, 0},
        {HostRotation, 1},
        {DeviceRotation, 0},

        {ImageFilters, 1},
        {Barcodes, 0},
        {BarcodeEngine, 2},
        {BarcodeTypesLimited, 2},
    };
    // Takes sheets, reads both sides or the back alone, and tells when it is empty.
    constexpr unsigned sheetFeeder = feeder::Feeder | 0x10 | feeder::TellsPaper | feeder::Duplex |
                                     feeder::BackOnly | feeder::StopsByItself;
    // Stays empty when no models are handed in; the family's rows are then all that WithCommon
    // gets.
    std::vector<CapabilityRow> rows;
    for (const ScannerModel& model : models) {
        // The feeder's bits are there in both cases. A flatbed adds two more: the source itself,
        // and the one for having either source.
        const unsigned sources =
            model.hasFlatbed ? sheetFeeder | feeder::Flatbed | feeder::EitherSource : sheetFeeder;
        // The ModelSection row has to come first, since it carries the number that tells which
        // model the following rows are for. The cast is written out because braces don't allow an
        // unsigned variable to narrow silently to a signed value.
        rows.insert(rows.end(), {{ModelSection, model.number},
                                 {Product, model.product},
                                 {FeederWord, static_cast<std::int32_t>(sources)}});
        // The model's own extra rows join its section, after the general ones and before the next
        // model's ModelSection. A model without extras adds nothing here.
        rows.insert(rows.end(), model.more.begin(), model.more.end());
    }
    // The family's rows are passed separately and not copied into each section, so a value that
    // suits all models is kept in one place.
    return WithCommon(rows, allModels);
}
