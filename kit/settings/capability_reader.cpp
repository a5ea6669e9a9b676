/*
 * Turns the numbers and texts of one model's table section into a filled Capabilities.
 * ReadCapabilities runs one reader after the other on the same object, and the order counts: the
 * palettes are built from the depths found before them, and feeding starts from the feeder word
 * that is stored first. An entry that the section lacks gets the default written where it is read.
 * ReadPageSizes can also run alone, on an object that has been filled before.
 */
#include "kit/settings/capability_reader.h"

#include <algorithm>
#include <climits>
#include <iterator>

#include "kit/settings/values.h"

namespace {

using namespace Capability;

constexpr ImageType imageTypes[] = {BitonalImage, GreyImage, ColourImage};

Rational Inches(const std::string& text) {
    return SDKRatC::Parse(text.c_str(), UnitInches, 0);
}

// Entries up to the first missing or empty one. `fallback` stands in for the very first.
std::vector<std::string> ReadTexts(const SDKKeyTableC& table, int first, const char* fallback = "") {
    std::vector<std::string> texts;
    for (int entry = first;; ++entry) {
        // A first entry that is there but empty ends the list at once, for the fallback replaces
        // only a missing one. After the fallback the search goes on with the next number.
        const char* text = table.GetString(entry, entry == first ? fallback : "");
        if (!*text) return texts;
        texts.emplace_back(text);
    }
}

// Depth n goes into the lists, its image type being `samples` of n bits.
void AddDepth(Capabilities& can, int samples, int depth) {
    const int mode = samples << 8 | depth;
    const bool colour = samples == 3;
    (colour ? can.colourDepths : can.greyDepths).push_back(depth);
    can.modes.push_back(mode);
    // Colour starts at bit 16: 8 bits of 3 samples are mode 0x308 and bit 23. The shift is done in
    // 64 bits because colour of 17 bits or more goes past bit 31; the cast drops such a bit.
    can.modeMask |= static_cast<std::uint32_t>(1ull << (depth - 1 + (colour ? 16 : 0)));
    if (!IsModeAllowed(mode)) return;
    (colour ? can.dialogColourDepths : can.dialogGreyDepths).push_back(depth);
    can.dialogModes.push_back(mode);
}

void ReadImageTypes(const SDKKeyTableC& table, Capabilities& can) {
    const bool grey = table.GetLong(Grey, 0) != 0;
    can.grey4FromGrey8 = table.GetLong(Grey4FromGrey8, 0) != 0;
    if (grey || table.GetLong(Bitonal, 0) != 0) {
        can.samples.push_back(1);
        AddDepth(can, 1, 1);
    }
    if (grey) {
        // Bit n-1 stands for n bits. Depth 4 is added for models that make it from 8 bits, whether
        // or not GreyDepths names it; depth 1 is left out of the loop as it was added above.
        const unsigned depths = table.GetLong(GreyDepths, 0) | (can.grey4FromGrey8 ? 1u << 3 : 0u);
        for (int depth = 2; depth <= 32; ++depth) {
            if (depths >> (depth - 1) & 1) AddDepth(can, 1, depth);
        }
    }
    if (table.GetLong(Colour, 0) == 0) return;
    can.samples.push_back(3);
    const unsigned depths = table.GetLong(ColourDepths, 0);
    for (int depth = 1; depth < 32; ++depth) {
        if (!(depths >> (depth - 1) & 1)) continue;
        if (depth == 1) can.palette16 = true;
        if (depth == 2 || depth == 4) can.palette256 = true;
        if (depth == 2) can.colour2Bits = true;  // only ever delivered as a palette
        if (depth == 8) can.colour8Bits = true;
        if (depth != 2) AddDepth(can, 3, depth);
    }
    if (can.palette256) can.modeMask |= 0xC0000000;
    if (can.palette16) can.modeMask |= 0x20000000;
}

// Palettes stand behind all other image types.
void ReadPalettes(const SDKKeyTableC& table, Capabilities& can) {
    const int reduction = table.GetLong(ColourReduction, 0);
    can.paletteOutput = reduction & 1;
    can.bothReductions = reduction & 2;
    if (!can.paletteOutput) return;
    std::vector<int> palettes;
    if (can.palette16) palettes.push_back(fixedPalette16);
    if (can.palette256) {
        if (can.colour2Bits) palettes.push_back(fixedPalette256From6);
        // Colour of 4 bits is in the modes at most once, so the count is 0 or 1 and puts in one
        // palette or none.
        palettes.insert(palettes.end(), std::ranges::count(can.modes, 3 << 8 | 4), fixedPalette256From12);
        if (can.bothReductions) palettes.push_back(optimisedPalette256);
    }
    can.paletteModes = palettes.size();
    can.modes.insert(can.modes.end(), palettes.begin(), palettes.end());
}

// The order of the rows is the order of the choices: a mask of Group4 | Group3 gives 3, then 4.
// Both kinds of Group 3 share a row so that 3 is listed once.
constexpr struct {
    int bits;  // any of these
    int compression;
} compressions[] = {
    {Uncompressed, 1}, {Group3 | Group3TwoDimensions, 3}, {Group4, 4}, {Lzw, 5}, {Jbig, 34661}, {Jpeg, 6}};

void ReadCompressions(const SDKKeyTableC& table, Capabilities& can) {
    for (const ImageType type : imageTypes) {
        const int mask = table.GetLong(Of(type, Compressions), 1);
        for (const auto& [bits, compression] : compressions)
            if (mask & bits) can.compressions[type].push_back(compression);
        // These add up over the types, so one type that has the compression is enough. JBIG is
        // kept apart for bitonal and grey.
        can.group3OneDimension |= (mask & Group3) != 0;
        can.group3TwoDimensions |= (mask & Group3TwoDimensions) != 0;
        can.group4 |= (mask & Group4) != 0;
        can.jpeg |= (mask & Jpeg) != 0;
        if (type == BitonalImage) can.bitonalJbig = mask & Jbig;
        if (type == GreyImage) can.greyJbig = mask & Jbig;
        if (type == GreyImage) can.greyJpeg = mask & Jpeg;
    }
}

void ReadImageFormat(const SDKKeyTableC& table, Capabilities& can) {
    for (const ImageType type : imageTypes)
        can.photometric[type] = table.GetLong(Of(type, Photometric), type != BitonalImage);
    const int planar = table.GetLong(PlanarConfigurations, 1);
    // Pixels and lines both count as 1, planes as 2. A value of 6 gives 1 and 2, while
    // pixelInterleaved stays false because bit 0 is missing.
    if (planar & 3) can.planarConfigurations.push_back(1);
    if (planar & 4) can.planarConfigurations.push_back(2);
    can.pixelInterleaved = planar & 1;
    can.fillOrder = table.GetLong(FillOrderOfDevice, 1);
    can.lineAlignment = table.GetLong(LineAlignment, 1);
    can.dithers = ReadTexts(table, DitherNames, "None");
}

void ReadTone(const SDKKeyTableC& table, Capabilities& can) {
    for (const ImageType type : imageTypes) {
        can.brightnessAdjustable[type] = table.GetLong(Of(type, BrightnessAdjustable), 1) != 0;
        can.contrastAdjustable[type] = table.GetLong(Of(type, ContrastAdjustable), type != BitonalImage) != 0;
    }
    can.brightnessMaximum = table.GetLong(BrightnessMaximum, 255);
    can.brightnessAutoLimit = table.GetLong(BrightnessAutoLimit, 0);
    can.brightnessDark = table.GetLong(BrightnessDark, 115);
    can.brightnessNormal = table.GetLong(BrightnessNormal, 128);
    can.brightnessLight = table.GetLong(BrightnessLight, 150);
    can.contrastMaximum = table.GetLong(ContrastMaximum, 255);
    can.contrastAutoLimit = table.GetLong(ContrastAutoLimit, 0);
}

Resolutions ReadResolutionList(std::string_view text) {
    constexpr int usual = 200;
    Resolutions resolutions;
    resolutions.kind = Resolutions::List;
    while (const auto item = TakeNumber(text)) resolutions.items.push_back(static_cast<int>(*item));
    // The kind has to be List by now, or Offers would not look at the items. "100 200 300" prefers
    // 200, "300 600" its first item 300, and an empty list 200.
    const bool hasUsual = resolutions.Offers(usual);
    resolutions.preferred = hasUsual || resolutions.items.empty() ? usual : resolutions.items.front();
    return resolutions;
}

Resolutions ReadResolutionGroup(const SDKKeyTableC& table, int group) {
    Resolutions resolutions;
    resolutions.kind = static_cast<Resolutions::Kind>(table.GetLong(group, Resolutions::Range));
    resolutions.minimum = table.GetLong(group + Lowest, 100);
    resolutions.maximum = table.GetLong(group + Highest, 1200);
    resolutions.step = table.GetLong(group + Step, 100);
    resolutions.preferred = table.GetLong(group + Preferred, 200);
    if (resolutions.kind != Resolutions::List) return resolutions;
    // Items lie at group + 10, + 11 and so on. The first missing or zero one ends the list, so a
    // gap hides what is behind it.
    for (int entry = group + Items; const int item = table.GetLong(entry, 0); ++entry)
        resolutions.items.push_back(item);
    return resolutions;
}

// One type's resolutions of one direction: a list of its own, its group, the list for all types.
Resolutions ReadResolutionsOf(const SDKKeyTableC& table, ImageType type, int direction) {
    const int group = Of(type, direction);
    if (const char* list = table.GetString(group, nullptr)) return ReadResolutionList(list);
    // One of these numbers is enough to make the group the type's own; a preferred value alone is
    // not. -1 stands for a missing row.
    for (const int entry : {group, group + Lowest, group + Highest, group + Step})
        if (table.GetLong(entry, -1) != -1) return ReadResolutionGroup(table, group);
    // Only a text is shared by the types. Numbers under XResolutions itself belong to bitonal
    // images, so grey without rows of its own gets the default range, 100 to 1200 in steps of 100.
    if (const char* list = table.GetString(direction, nullptr)) return ReadResolutionList(list);
    // Y takes after X only if there is a text list for X. Where X is described by numbers alone, Y
    // gets a range of its own.
    const bool followsList = direction == YResolutions && (table.GetString(Of(type, XResolutions), nullptr) ||
                                                           table.GetString(XResolutions, nullptr));
    if (followsList) return {.kind = Resolutions::SameAsX, .items = {}};
    return ReadResolutionGroup(table, group);
}

void ReadResolutions(const SDKKeyTableC& table, Capabilities& can) {
    for (const ImageType type : imageTypes) {
        can.xResolutions[type] = ReadResolutionsOf(table, type, XResolutions);
        can.yResolutions[type] = ReadResolutionsOf(table, type, YResolutions);
        can.previewResolutions[type] = table.GetLong(Of(type, FastPreviewResolution), 0);
        can.previewModes[type] = table.GetLong(Of(type, FastPreviewMode), 0);
    }
    const Resolutions& bitonal = can.xResolutions[BitonalImage];
    can.only200Dpi = bitonal.kind == Resolutions::List && bitonal.items.size() == 1 &&
                     bitonal.preferred == 200 && can.yResolutions[BitonalImage].kind == Resolutions::SameAsX;
    const Resolutions& colourY = can.yResolutions[ColourImage];
    // Offers is false for SameAsX, so that kind is tested first. The default range fails here: 150
    // is 50 above the minimum, not a whole step of 100.
    can.colour150Dpi = can.xResolutions[ColourImage].Offers(150) &&
                       (colourY.kind == Resolutions::SameAsX || colourY.Offers(150));
}

constexpr struct {
    unsigned word;  // any of these bits
    int code;
} feederCodes[] = {
    {feeder::Feeder, feeder::code::Feeder},
    {feeder::Flatbed, feeder::code::Flatbed},
    {feeder::ManualFeed, feeder::code::ManualFeed},
    {feeder::TellsPaper | feeder::TriesFeederFirst, feeder::code::TellsPaper},
    {feeder::TriesFeederFirst, feeder::code::TriesFeederFirst},
    {0x0010, 1 << 19},
    {feeder::StopsByItself, feeder::code::StopsByItself},
};

void ReadFeeding(const SDKKeyTableC& table, bool hasFeeder, Capabilities& can) {
    unsigned word = can.feederWord;
    // Clears bits 2 to 16 and so keeps Flatbed and OnePageType: the default 37 (0x25) becomes 1.
    if (!hasFeeder && word & feeder::Feeder) word &= ~0x1FFFCu;
    can.feederWord = word;

    const bool hasBoth = word & feeder::EitherSource;
    can.scanTypes = {scan_type::Automatic};
    if (word & feeder::OnePageType) can.scanTypes.push_back(scan_type::Transparency);
    // A model with both sources but without EitherSource gets neither of the next two types: 37
    // fails both tests. Flatbed alone (1) adds Flatbed, Feeder alone (4) adds Feeder.
    if (!(word & feeder::Feeder) || hasBoth) can.scanTypes.push_back(scan_type::Flatbed);
    if (!(word & feeder::Flatbed) || hasBoth) can.scanTypes.push_back(scan_type::Feeder);
    if (word & feeder::Duplex) can.scanTypes.push_back(scan_type::Duplex);
    if (word & feeder::DuplexBackFirst) can.scanTypes.push_back(scan_type::BackFirst);
    if (word & feeder::BackOnly) can.scanTypes.push_back(scan_type::BackOnly);

    // A mere feeder finds out by trying.
    constexpr unsigned sources = feeder::Feeder | feeder::Flatbed;
    // Only the local word changes, after feederWord has been stored and the scan types chosen, so
    // the additions show in feederCode alone: 4 becomes 0x64.
    if ((word & (sources | feeder::TellsPaper)) == feeder::Feeder)
        word |= feeder::TellsPaper | feeder::TriesFeederFirst;
    can.feederCode = 0;
    for (const auto& [bits, code] : feederCodes)
        if (word & bits) can.feederCode |= code;
    // For a model with a feeder, bit 21 stays out only if StopsByItself is set and 0x800 is not.
    if (word & feeder::Feeder && (word & 0xC00) != feeder::StopsByItself) can.feederCode |= 1 << 21;
    can.flatbedWithFeeder = (word & sources) == sources;

    can.maximumPages = table.GetLong(MaximumPages, 500);
    can.manualMinimum = table.GetLong(ManualFeedMinimum, 3);
    can.manualMaximum = table.GetLong(ManualFeedMaximum, 60);
    can.manualDefault = table.GetLong(ManualFeedDefault, 30);
    can.feederFlag = table.GetLong(FeederFlag, 0) == 1;

    can.readAheadWindows = table.GetLong(ReadAheadWindows, 5);
    const int kilobytes = table.GetLong(BufferKilobytes, 2048);
    // 0 means no limit and is stored as the largest int; the default 2048 becomes 2097152 bytes.
    can.bufferLimit = kilobytes ? kilobytes * 1024u : INT_MAX;
    can.bufferFlag = table.GetLong(BufferFlag, 0) != 0;
}

void ReadImageProcessing(const SDKKeyTableC& table, Capabilities& can) {
    can.orientation = table.GetLong(PageOrientation, 1) != 0;
    can.hostRotation = table.GetLong(HostRotation, 1);
    // The table is asked only where the kit doesn't turn pages itself: HostRotation 2 without a
    // DeviceRotation row gives 1.
    can.deviceRotation = can.hostRotation == 1 ? 0 : table.GetLong(DeviceRotation, 1);
    can.filters = table.GetLong(ImageFilters, 0);
    can.barcodes = table.GetLong(Barcodes, 0);
    can.barcodeEngine = table.GetLong(BarcodeEngine, 0);
    can.barcodeTypesLimited = table.GetLong(BarcodeTypesLimited, 1);
    can.barcodeFlag = table.GetLong(BarcodeFlag, 0);
    can.allSoftwareFeatures = table.GetLong(AllSoftwareFeatures, 0) != 0;
}

// "Letter - 8.5 x 11 in,8.5in, 11in"
PageSizeItem ParsePageSize(const std::string& text) {
    // Both positions are cut to the length of the text, so a missing comma does no harm: "A4" has
    // both at 2, fails the test below and keeps its empty measures. A name can't contain a comma,
    // as the first one ends it.
    const std::size_t first = std::min(text.find(','), text.size());
    const std::size_t second = std::min(text.find(',', first + 1), text.size());
    PageSizeItem item{.name = text.substr(0, first), .width = {}, .length = {}};
    if (second < text.size()) {
        item.width = Inches(text.substr(first + 1, second - first - 1));
        item.length = Inches(text.substr(second + 1));
    }
    return item;
}

// Relies on the numbering of the entries: a limit in dots follows its measure (3100, 3101), and
// the step of the limits follows the step (3200, 3201).
Capabilities::Axis ReadAxis(const SDKKeyTableC& table, int minimum, int maximum, int scan, int step) {
    return {.minimum = Inches(table.GetString(minimum, "0")),
            .maximum = Inches(table.GetString(maximum, "0")),
            .minimumDots = table.GetLong(minimum + 1, 0),
            .maximumDots = table.GetLong(maximum + 1, 0),
            .scanDots = table.GetLong(scan, 0),
            .step = table.GetLong(step, 1),
            .limitStep = table.GetLong(step + 1, 1)};
}

}  // namespace

// SameAsX offers nothing here; the caller has to ask the X direction. In a range from 100 in steps
// of 100, 300 fits and 250 doesn't. Step 0 accepts everything between the limits.
bool Resolutions::Offers(int dotsPerInch) const {
    if (kind == List) return std::ranges::find(items, dotsPerInch) != items.end();
    return kind == Range && minimum <= dotsPerInch && dotsPerInch <= maximum &&
           (step == 0 || (dotsPerInch - minimum) % step == 0);
}

// Grey passes with 4 or 8 bits (260, 264) but not with 2 or 16 (258, 272). The last test lets all
// colour through and the palettes too: 0x20108 >> 8 is 0x201.
bool IsModeAllowed(int code) {
    return code == blackAndWhite || code == (1 << 8 | 4) || code == (1 << 8 | 8) || code >> 8 >= 2;
}

void ReadPageSizes(const SDKKeyTableC& table, Capabilities& can) {
    // Both axes come first because their maxima make the last page size below.
    can.width = ReadAxis(table, MinimumWidth, MaximumWidth, MaximumWidthDots, WidthStep);
    can.length = ReadAxis(table, MinimumLength, MaximumLength, MaximumLengthDots, LengthStep);
    const char* preferred = table.GetString(DefaultPageSizeText, "Letter - 8.5 x 11 in,8 1/2 in,11 in");
    can.defaultPageSize = ParsePageSize(preferred);
    // Emptied so that another call on the same object doesn't add to the old list.
    can.pageSizes.clear();
    std::ranges::transform(ReadTexts(table, PageSizeTexts, preferred), std::back_inserter(can.pageSizes),
                           ParsePageSize);
    can.pageSizes.push_back({"Scanner's Maximum", can.width.maximum, can.length.maximum});
}

Capabilities ReadCapabilities(const SDKKeyTableC& table, const std::function<bool(unsigned)>& hasFeeder) {
    Capabilities can;
    can.feederWord = table.GetLong(FeederWord, 37);
    ReadImageTypes(table, can);
    ReadPalettes(table, can);
    ReadCompressions(table, can);
    ReadImageFormat(table, can);
    ReadTone(table, can);
    ReadResolutions(table, can);
    ReadPageSizes(table, can);
    // hasFeeder gets the word as the table has it, before ReadFeeding strips it. It must hold a
    // function, since calling an empty one throws.
    ReadFeeding(table, hasFeeder(can.feederWord), can);
    ReadImageProcessing(table, can);
    can.platenLength = Inches(table.GetString(PlatenLengthText, "0"));
    can.rewritesJpegHeaders = table.GetLong(JpegHeaders, 0) == 1;
    return can;
}
