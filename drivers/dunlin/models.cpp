// What the production scanners can do. Whatever is left out has the kit's default. They all call themselves "s155 Scanner": what
// tells them apart is how many pages a minute they say to manage.
#include <string>

#include "drivers/dunlin/driver.h"

using namespace Capability;

namespace {

// The speed is a two-byte number at bytes 99 and 100, the last two of the answer. identityLength
// is therefore 99 + 2, and moving the speed further back means raising it too.
constexpr std::size_t pagesPerMinute = 99, identityLength = 101;  // in the INQUIRY answer

// Two digits a byte: the vendor's name, and the speed.
std::string Pattern(int pages) {
    constexpr char digits[] = "0123456789ABCDEF";
    constexpr std::string_view vendor = "OSTREL";
    // This makes 202 characters for 101 bytes. Bytes that nobody puts stay "00", and Mask marks
    // none of them.
    std::string pattern(2 * identityLength, '0');
    // Writes one byte as two digits, the high one first. Only the lowest eight bits count, so
    // callers can hand over a larger number without cutting it. The place must be below
    // identityLength.
    const auto put = [&](std::size_t at, int byte) {
        pattern[2 * at] = digits[byte >> 4 & 15];
        pattern[2 * at + 1] = digits[byte & 15];
    };
    // Byte 8 is where a standard INQUIRY answer has the vendor's name. Six letters fill bytes 8 to
    // 13: the O, 0x4F, becomes "4F" at characters 16 and 17.
    for (std::size_t i = 0; i < vendor.size(); ++i) put(8 + i, vendor[i]);
    // The high byte goes first: 100 pages give "0064", 80 give "0050", at characters 198 to 201.
    put(pagesPerMinute, pages >> 8);
    put(pagesPerMinute + 1, pages);
    return pattern;
}

// One digit a byte here, not two as in Pattern, so the places are byte numbers as they stand.
std::string Mask() {
    std::string mask(identityLength, '0');
    // Six ones for the six letters of the vendor. A longer or shorter name in Pattern needs
    // another count here, and the replacement must be as long as what it replaces, or the speed's
    // ones move.
    mask.replace(8, 6, "111111");
    mask.replace(pagesPerMinute, 2, "11");
    return mask;
}

}  // namespace

CapabilityTable DunlinModels() {
    // These live as long as the table that is kept below, so the pointers from c_str() stay good
    // for as long as the rows do.
    static const std::string s195 = Pattern(100), s175 = Pattern(80), s115 = Pattern(120), s943 = Pattern(79);
    static const std::string mask = Mask();
    static constexpr char colourResolutions[] = "100 150 200 240 300",
                          bitonalResolutions[] = "200 240 300 400";
    // A ModelSection row opens a model, and the rows behind it belong to that model. One page a
    // minute is all that tells 151, "0050", from 153, "004F", which is the one without colour.
    const CapabilityRow models[] = {
        {ModelSection, 150}, {InquiryPattern, s195.c_str()}, {Colour, 1},
        {ModelSection, 151}, {InquiryPattern, s175.c_str()}, {Colour, 1},
        {ModelSection, 152}, {InquiryPattern, s115.c_str()}, {Colour, 1},
        {ModelSection, 153}, {InquiryPattern, s943.c_str()}, {Colour, 0},
    };
    // The same for each model. A row with Of() holds for that kind of image alone: 400 dots are
    // there for bitonal images only, 100 and 150 for grey and colour only. Each preview resolution
    // is in the list of its own kind, which is why bitonal previews take 200.
    const CapabilityRow allModels[] = {
        {InquiryLength, static_cast<int>(identityLength)},
        {InquiryMask, mask.c_str()},
        {HelpEnabled, 1},

        {Bitonal, 1},
        {Grey, 1},
        {GreyDepths, Depth(8)},
        {Of(GreyImage, Photometric), 1},  // 255 is light
        {ColourDepths, Depth(8)},
        {Compressions, Uncompressed | Group3 | Group4},
        {Of(GreyImage, Compressions), Uncompressed | Jpeg},
        {Of(ColourImage, Compressions), Uncompressed | Jpeg},
        {XResolutions, bitonalResolutions},
        {Of(GreyImage, XResolutions), colourResolutions},
        {Of(ColourImage, XResolutions), colourResolutions},
        {FastPreviewResolution, 200},
        {Of(GreyImage, FastPreviewResolution), 100},
        {Of(ColourImage, FastPreviewResolution), 100},

        {DitherNames, "None"},
        {DitherNames + 1, "64-level 45 degree clustered dot screen"},
        {DitherNames + 2, "64-level dispersed dot screen"},
        {DitherNames + 3, "64-level Bayer dither"},
        {DitherNames + 4, "Error Diffusion"},
        {BrightnessAutoLimit, 1},
        {ContrastMaximum, 100},

        {DefaultPageSizeText, "Letter - 8.5 x 11 in,8.5in,11in"},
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
        {MinimumWidth, "1"},
        {MaximumWidth, "12"},
        {MinimumLength, "1"},
        {MaximumLength, "26"},
        {WidthStep, 32},
        {WidthLimitStep, 32},

        {FeederWord, feeder::Feeder | feeder::Duplex | feeder::BackOnly | feeder::StopsByItself},
        {MaximumPages, 500},
        {ReadAheadWindows, 8},
        {HostRotation, 0},
        {DeviceRotation, 1},
        {ImageFilters, 3},
        {Barcodes, 1},
    };
    // Put together at the first call and kept from then on. The two arrays are gone after that
    // call; the vector stays.
    static const std::vector<CapabilityRow> table = WithCommon(models, allModels);
    return table;
}
