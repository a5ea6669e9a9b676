// What the models can do. Whatever a section leaves out has the kit's default.
#include "kit/test_driver/driver.h"

using namespace Capability;

static constexpr CapabilityRow models[] = {
    {ModelSection, 150},  // TS-10
    {InquiryPattern, "060002021F0000004E4F52544847415454532D3130"},
    {InquiryMask, "100000001111111111111"},
    {FeederWord, feeder::Feeder},
    {Bitonal, 1},
    {Grey, 1},
    {GreyDepths, 1 << 7},
    {Photometric + 100, 1},
    {XResolutions + 1, 50},
    {XResolutions + 2, 600},
    {XResolutions + 3, 1},
    {YResolutions, Resolutions::SameAsX},
    {YResolutions + 1000, Resolutions::SameAsX},
    {PageSizeTexts, "Letter - 8.5 x 11 in,8.5in,11in"},
    {PageSizeTexts + 1, "A5 - 148 x 210 mm,14.8cm,21cm"},
    {MinimumWidth, "1"},
    {MaximumWidth, "8.5"},
    {MinimumLength, "1"},
    {MaximumLength, "14"},
    {ReadAheadWindows, 3},
    {ImageFilters, 3},
    {Barcodes, 1},
    {BarcodeEngine, 2},
    {HelpEnabled, 1},

    {ModelSection, 151},  // TS-20
    {InquiryPattern, "060002021F0000004E4F52544847415454532D3230"},
    {InquiryMask, "100000001111111111111"},
    {FeederWord, feeder::Feeder | feeder::Duplex},
    {Bitonal, 1},
    {Grey, 1},
    {GreyDepths, 1 << 7},
    {Photometric + 100, 1},
    {Colour, 1},
    {ColourDepths, 1 << 7},
    {YResolutions, Resolutions::SameAsX},
    {YResolutions + 1000, Resolutions::SameAsX},
    {YResolutions + 2000, Resolutions::SameAsX},
    {PageSizeTexts, "Letter - 8.5 x 11 in,8.5in,11in"},
    {MaximumWidth, "8.5"},
    {MaximumLength, "14"},
    {ReadAheadWindows, 3},
    {ImageFilters, 3},
    {Barcodes, 1},
    {BarcodeEngine, 2},
    {HelpEnabled, 1},
};
const CapabilityTable testModels = models;
