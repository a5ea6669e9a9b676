// What the production scanners can do. Whatever is left out has the kit's default. They all call themselves "s155 Scanner": what
// tells them apart is how many pages a minute they say to manage.
#include <string>

#include "drivers/ostrel/dunlin/driver.h"

using namespace Capability;

namespace {

constexpr std::size_t pagesPerMinute = 99, identityLength = 101;  // in the INQUIRY answer

// Two digits a byte: the vendor's name, and the speed.
std::string Pattern(int pages) {
    constexpr char digits[] = "0123456789ABCDEF";
    constexpr std::string_view vendor = "OSTREL";
    std::string pattern(2 * identityLength, '0');
    const auto put = [&](std::size_t at, int byte) {
        pattern[2 * at] = digits[byte >> 4 & 15];
        pattern[2 * at + 1] = digits[byte & 15];
    };
    for (std::size_t i = 0; i < vendor.size(); ++i) put(8 + i, vendor[i]);
    put(pagesPerMinute, pages >> 8);
    put(pagesPerMinute + 1, pages);
    return pattern;
}

std::string Mask() {
    std::string mask(identityLength, '0');
    mask.replace(8, 6, "111111");
    mask.replace(pagesPerMinute, 2, "11");
    return mask;
}

}  // namespace

CapabilityTable DunlinModels() {
    static const std::string s195 = Pattern(100), s175 = Pattern(80), s115 = Pattern(120), s943 = Pattern(79);
    static const std::string mask = Mask();
    static constexpr char colourResolutions[] = "100 150 200 240 300",
                          bitonalResolutions[] = "200 240 300 400";
    const CapabilityRow models[] = {
        {ModelSection, 150}, {InquiryPattern, s195.c_str()}, {Colour, 1},
        {ModelSection, 151}, {InquiryPattern, s175.c_str()}, {Colour, 1},
        {ModelSection, 152}, {InquiryPattern, s115.c_str()}, {Colour, 1},
        {ModelSection, 153}, {InquiryPattern, s943.c_str()}, {Colour, 0},
    };
    const CapabilityRow allModels[] = {
        {InquiryLength, static_cast<int>(identityLength)},
        {InquiryMask, mask.c_str()},
        {Compressions, Uncompressed | Group3 | Group4},
        {XResolutions, bitonalResolutions},
        {Of(GreyImage, XResolutions), colourResolutions},
        {Of(ColourImage, XResolutions), colourResolutions},
        {FastPreviewResolution, 200},
        {Of(GreyImage, FastPreviewResolution), 100},
        {Of(ColourImage, FastPreviewResolution), 100},
        {MaximumLength, "26"},
        {FeederWord, feeder::Feeder | feeder::Duplex | feeder::BackOnly | feeder::StopsByItself},
        {HostRotation, 0},
        {DeviceRotation, 1},
        {Barcodes, 1},
    };
    static const std::vector<CapabilityRow> table =
        WithCommon(WithCommon(models, allModels), FeederAbilities());
    return table;
}
