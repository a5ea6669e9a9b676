// What the models can do. Whatever is left out has the kit's default.
#include <vector>

#include "drivers/kestrel/kestrel.h"

using namespace Capability;

namespace {

// KestrelCapabilities repeats these rows for each model, so a change here reaches all of them;
// what differs belongs in `models`. A key with a number added is an entry of a list, such as
// DitherNames + 5 for the sixth name. Values are numbers or text, and sets are given as bits: 1 |
// 1 << 6 has bits 0 and 6.
constexpr CapabilityRow allModels[] = {
    {InquiryLength, 36},
    {InquiryMask, "100000001111111011111111100000000000"},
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
    {Compressions + 100, 1 | 1 << 6},
    {Compressions + 200, 1 | 1 << 6},
    {Photometric, 0},
    {Photometric + 100, 0},
    {Photometric + 200, 0},
    {PlanarConfigurations, 1},
    {FillOrderOfDevice, 1},
    {FastPreviewResolution, 200},
    {FastPreviewResolution + 100, 200},
    {FastPreviewResolution + 200, 150},
    {ColourReduction, 0},
    {LineAlignment, 1},
    {DitherNames, "None"},
    {DitherNames + 1, "Dither Pattern 0"},
    {DitherNames + 2, "Dither Pattern 1"},
    {DitherNames + 3, "Dither Pattern 2"},
    {DitherNames + 4, "Dither Pattern 3"},
    {DitherNames + 5, "Error Diffusion"},
    {DitherNames + 6, "Download Pattern"},

    {XResolutions + 1, 50},
    {XResolutions + 2, 600},
    {XResolutions + 3, 1},
    {XResolutions + 4, 300},
    {XResolutions + 1001, 50},
    {XResolutions + 1002, 600},
    {XResolutions + 1003, 1},
    {XResolutions + 1004, 300},
    {XResolutions + 2001, 50},
    {XResolutions + 2002, 600},
    {XResolutions + 2003, 1},
    {XResolutions + 2004, 300},
    {YResolutions, Resolutions::SameAsX},
    {YResolutions + 1000, Resolutions::SameAsX},
    {YResolutions + 2000, Resolutions::SameAsX},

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

// One entry makes one section of the table, in this order. A new model needs only an entry here as
// long as the shared rows hold for it.
constexpr struct {
    int number;  // of its name in the string table
    int feederWord;
    // Two hex digits for each byte: 72 digits for the 36 bytes of InquiryLength. InquiryMask has
    // one character for each of them, so the three lengths have to change together.
    const char* inquiry;
} models[] = {
    {150, 0x6B4, "060002025B0000105255565544415A20544B2D3337646A20202020202020202030333130"},  // TK-37
    {151, 0x6BD,
     "060002025B0000105255565544415A20544B2D3338646A20202020202020202030313031"},  // TK-38, with a flatbed
};

}  // namespace

CapabilityTable KestrelCapabilities() {
    // Built at the first call and kept until the program ends. Later calls use the same rows, and
    // a result that only points to them stays valid.
    static const std::vector<CapabilityRow> table = [] {
        std::vector<CapabilityRow> rows;
        for (const auto& model : models) {
            // Has to come before the model's other rows. The same keys turn up again for each
            // model, so only this row tells whose they are.
            rows.push_back({ModelSection, model.number});
            rows.push_back({FeederWord, model.feederWord});
            rows.push_back({InquiryPattern, model.inquiry});
            // The shared rows are copied behind the model's own. With two models they are in the
            // table twice.
            rows.insert(rows.end(), std::begin(allModels), std::end(allModels));
        }
        return rows;
    }();
    return table;
}
