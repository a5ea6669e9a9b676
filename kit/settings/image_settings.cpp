// Standard settings of the image: type, depth, compression, palette, brightness and contrast.
//
// Where the kit converts pages on the host (palettes, 4-bit grey, rotation), the scanner is given other
// values than the application gets: the device rules.
#include <bit>

#include "kit/module/text.h"
#include "kit/settings/palette.h"
#include "kit/settings/rules.h"
#include "kit/settings/standard_settings.h"

using namespace choice;

namespace {

// The number TIFF uses for JBIG compression.
constexpr int jbig = 34661;
constexpr int paletteColours = 3;  // the photometric interpretation of palettes

// What the application leaves of the image types, as bits of Capabilities::modeMask.
constexpr DWORD colourModes = 0x0FFF0000;
// The lower 16 bits stand for grey depths, bit 0 for a depth of 1. Colour depths are laid out the
// same way 16 bits higher, so 8-bit grey is 0x80 and 8-bit colour 0x800000. Palettes are counted
// with grey here because they too have one sample per pixel.
constexpr DWORD greyAndPalettes = 0xF000FFFF;
constexpr DWORD palettes = 0xF0000000;
constexpr DWORD paletteOptimised = 0x80000000;
constexpr DWORD paletteFixed256 = 0x40000000;
constexpr DWORD paletteFixed16 = 0x20000000;

TagLong Samples(SDKTagBaseC& tag, int element = 0) {
    return tag.GetDriver().GetTagLong(tag::SamplesPerPixel, element, 1);
}
TagLong Bits(SDKTagBaseC& tag, int element = 0) {
    return tag.GetDriver().GetTagLong(tag::BitsPerSample, element, 1);
}
bool IsPalette(SDKTagBaseC& tag) {
    return tag.GetDriver().GetTagLong(tag::PhotometricInterpretation) == paletteColours;
}

// What ModeLimit leaves of the scanner's image types, and whether it took away anything at all.
struct ModeLimits {
    DWORD allowed;
    bool restricts;
};

ModeLimits GetModeLimits(SDKTagBaseC& tag) {
    const DWORD offered = Can(tag).modeMask;
    const DWORD allowed = offered & ~static_cast<DWORD>(tag.GetDriver().GetTagLong(tag::ModeLimit));
    // A limit on something the scanner doesn't offer restricts nothing: with 0x80 offered and
    // 0x800000 limited, 0x80 is left and the full lists stay in use.
    return {allowed, allowed != offered};
}

// The flags of the driver's dialog that runs; 0 when none does.
int OpenDialogFlags(SDKTagBaseC& tag) {
    const DriverState& state = tag.GetDriver().State();
    // The state may still have the flags of a dialog that has closed, so they count only while one
    // runs.
    return state.dialogRunning ? state.dialogFlags : 0;
}

// Outside a dialog only ModeLimit can take modes away. A dialog must ask for the full list with
// its flag.
bool OffersAllModes(SDKTagBaseC& tag) {
    return !GetModeLimits(tag).restricts && (!InDialog(tag) || OpenDialogFlags(tag) & DialogFullModes);
}

// Bit 0 stands for a depth of 1, so 0x8A gives 2, 4 and 8 with 2 as the default. An empty mask
// gives 1, which keeps the choice from being without items.
SDKChoiceBaseC DepthsIn(DWORD mask) {
    SDKChoiceBaseC depths;
    for (int depth = 1; depth <= 32; ++depth)
        if (mask >> (depth - 1) & 1) depths.Add(depth);
    return depths.GetCount() ? depths : One(1);
}

// ---- Mode: the image type in one number

TagLong FetchMode(SDKTagBaseC& tag, int element) {
    // Samples go into the second byte and bits into the lowest: 3 samples of 8 bits are 0x308, or
    // 776.
    const TagLong mode = Samples(tag, element) << 8 | Bits(tag, element);
    if (!IsPalette(tag)) return mode;
    if (tag.GetDriver().GetTagLong(tag::ColorReduction) == 2) return mode | 0x20000;
    // The top byte holds the bits per pixel of the scan: an 8-bit palette made from a 12-bit scan
    // is 0xC030108.
    return mode | (tag.GetDriver().GetTagLong(tag::ScanBitsPerPixel) << 24) | 0x30000;
}

// Takes the number apart and sets its parts in the order in which they depend on each other:
// BitDepths looks at the samples, Photometrics at samples and bits, and ScanDepths at all three.
// Another order would set a part while its choice still follows the old mode.
void StoreMode(SDKTagBaseC& tag, int element, TagLong mode) {
    SettingOwner& driver = tag.GetDriver();
    const TagLong samples = mode >> 8 & 0xFF, paletteKind = mode >> 16 & 0xFF;
    driver.GetTag(tag::SamplesPerPixel).SetLong(element, samples);
    driver.GetTag(tag::BitsPerSample).SetLong(element, mode & 0xFF);

    SDKTagBaseC& photometric = driver.GetTag(tag::PhotometricInterpretation);
    // Three samples are RGB, which TIFF numbers 2, whatever the palette byte says.
    if (samples == 3) {
        photometric.SetLong(0, 2);
    } else if (paletteKind != 0) {
        photometric.SetLong(0, paletteColours);
        // Not each driver has to have this setting or the one for colour reduction, so both are
        // looked up and may be absent.
        if (SDKTagBaseC* scanBits = driver.FindTag(tag::ScanBitsPerPixel))
            scanBits->SetLong(0, mode >> 24 & 0xFF);
    } else {
        photometric.SetLong(0, 0);
    }
    if (SDKTagBaseC* reduction = driver.FindTag(tag::ColorReduction)) reduction->SetLong(0, paletteKind);
}

std::string ModeText(SDKTagBaseC&, TagLong mode) {
    const TagLong bits = mode & 0xFF, paletteKind = mode >> 16 & 0xFF;
    // The mask keeps the shift below 32, whatever bits a mode brings along.
    const TagLong levels = TagLong{1} << (bits & 31);
    // Palettes go first: their numbers are above 767 as well and would otherwise be named as plain
    // colour.
    if (paletteKind == 2) return Localised("%d-Color Optimized Palette", {levels});
    if (paletteKind > 2) return Localised("%d-Bit Color -> %d-Bit Palette", {mode >> 24 & 0xFF, bits});
    if (mode == blackAndWhite) return Localised("Black and White");
    // From 0x300, or 768, there are three samples: 776 reads "24-bit Color", 264 reads "256-level
    // Gray".
    return mode > 767 ? Localised("%d-bit Color", {3 * bits}) : Localised("%d-level Gray", {levels});
}

// Finds the mask bit that belongs to a mode: 0x108 is bit 7, 0x308 is bit 16 + 7 = 23. Palettes
// have one bit for each kind and don't look at the depth of the scan.
bool IsAllowed(int mode, DWORD allowed) {
    const int depthBit = (mode & 0xFF) - 1;
    // Colour with 2 bits per sample is left out of a limited list, whatever the mask says.
    if (mode == 0x302) return false;
    if (mode < 768) return allowed >> depthBit & 1;
    if (mode <= 0xFFFF) return allowed >> (16 + depthBit) & 1;
    if (mode == optimisedPalette256) return allowed & paletteOptimised;
    return allowed & ((mode & 0xFF) == 8 ? paletteFixed256 : paletteFixed16);
}

// The cases go from narrow to wide, and the first that fits decides: a dialog for bitonal pages,
// one with short lists, everything, everything but palettes, and last what ModeLimit leaves.
SDKChoiceBaseC Modes(SDKTagBaseC& tag) {
    const Capabilities& can = Can(tag);
    const int flags = OpenDialogFlags(tag);
    if (can.modes.empty() || flags & DialogBitonalOnly)
        return One(can.modes.empty() ? blackAndWhite : can.modes.front());
    if (flags & DialogShortLists) return ListOf(can.dialogModes);
    if (OffersAllModes(tag)) return ListOf(can.modes);

    const auto [allowed, restricts] = GetModeLimits(tag);
    // Reached in a dialog that didn't ask for full modes. The palettes stand at the end of the
    // list, so leaving out the last paletteModes entries removes just them: of five modes with
    // three palettes the first two remain.
    if (!restricts) return ListOf(std::span(can.modes).first(can.modes.size() - can.paletteModes));
    SDKChoiceBaseC left;
    for (int mode : can.modes)
        if (IsAllowed(mode, allowed)) left.Add(mode);
    // A limit that rules out all modes still leaves black and white, so the setting has a value.
    return left.GetCount() ? left : One(blackAndWhite);
}

// ---- Its parts

SDKChoiceBaseC SampleCounts(SDKTagBaseC& tag) {
    const Capabilities& can = Can(tag);
    const int flags = OpenDialogFlags(tag);
    if (flags & DialogBitonalOnly || (flags & DialogShortLists && can.dialogColourDepths.empty()))
        return One(1);
    const auto [allowed, restricts] = GetModeLimits(tag);
    if (!restricts) return can.samples.empty() ? One(1) : ListOf(can.samples);
    SDKChoiceBaseC samples;
    // A palette page has one sample, so a limit that leaves only palettes still offers 1.
    if (allowed & greyAndPalettes) samples.Add(1);
    if (allowed & colourModes) samples.Add(3);
    return samples.GetCount() ? samples : One(1);
}

// The host makes palettes of 4 and 8 bits out of a colour scan, so the scanner is told 3 samples
// where the application sees 1.
TagLong ScannedSamples(SDKTagBaseC& tag, int element) {
    const TagLong samples = tag.GetLong(element), bits = Bits(tag);
    return samples == 1 && IsPalette(tag) && (bits == 4 || bits == 8) ? 3 : samples;
}

// Follows SamplesPerPixel, which decides between the lists for colour and for grey.
SDKChoiceBaseC BitDepths(SDKTagBaseC& tag) {
    const Capabilities& can = Can(tag);
    const int flags = OpenDialogFlags(tag);
    const bool colour = Samples(tag) != 1;
    if (flags & DialogBitonalOnly) return One(1);
    if (flags & DialogShortLists) return ListOf(colour ? can.dialogColourDepths : can.dialogGreyDepths);

    const auto [allowed, restricts] = GetModeLimits(tag);
    if (!restricts) return ListOf(colour ? can.colourDepths : can.greyDepths);
    // Moves the colour bits down to where DepthsIn expects them: bit 23 becomes bit 7, a depth of
    // 8.
    if (colour) return DepthsIn((allowed & colourModes) >> 16);
    DWORD grey = allowed & 0xFFFF;
    // Palettes need their depth even if grey of that depth is ruled out: 256 colours take 8 bits,
    // bit 7, and 16 colours take 4 bits, bit 3.
    if (allowed & (paletteOptimised | paletteFixed256)) grey |= 1 << 7;
    if (allowed & paletteFixed16) grey |= 1 << 3;
    return DepthsIn(grey);
}

TagLong ScannedBits(SDKTagBaseC& tag, int element) {
    const TagLong bits = tag.GetLong(element);
    if (Samples(tag) != 1) return bits;
    // Some scanners get 4-bit grey only by way of 8 bits, which the host then reduces.
    if (!IsPalette(tag)) return bits == 4 && Can(tag).grey4FromGrey8 ? 8 : bits;
    if (SDKTagBaseC* scanBits = tag.GetDriver().FindTag(tag::ScanBitsPerPixel))
        return scanBits->GetLong() / 3;
    // Without that setting, a palette of 4 bits is scanned with 1 bit per colour.
    return bits == 4 ? 1 : bits;
}

// The order of the questions matters: samples and depth come before compression, and compression
// before palettes, so a page in JPEG or JBIG isn't offered as a palette. The numbers are those of
// TIFF: 0 and 1 for white or black as zero, 2 for RGB, 3 for a palette.
SDKChoiceBaseC Photometrics(SDKTagBaseC& tag) {
    const Capabilities& can = Can(tag);
    const TagLong samples = Samples(tag), bits = Bits(tag);
    const TagLong compression = tag.GetDriver().GetTagLong(tag::Compression, 0, 1);
    if (samples == 3) return One(2);
    // The condition is itself the number: 1 for bitonal pages in JBIG on a scanner that has it,
    // otherwise 0.
    if (bits == 1) return One(can.bitonalJbig && compression == jbig);
    if ((can.greyJpeg && compression == compression::Jpeg) || compression == jbig) return One(1);
    if (can.paletteOutput && OffersAllModes(tag) &&
        ((bits == 4 && can.palette16) || (bits == 8 && can.palette256)))
        return List({0, paletteColours});
    if (bits == 4 && can.greyJbig) return One(0);

    const auto [allowed, restricts] = GetModeLimits(tag);
    if (!restricts) return One(0);
    SDKChoiceBaseC left;
    if (allowed & 0xFFFF) left.Add(0);
    // Black as zero is on offer only for 8-bit grey on a scanner with grey JPEG, and only while
    // the limit leaves some grey.
    if (allowed & 0xFFFF && bits == 8 && can.greyJpeg) left.Add(1);
    if (allowed & palettes) left.Add(paletteColours);
    return left.GetCount() ? left : One(0);
}

// Taken from the scanner's table for the image type; the value the application set isn't used.
TagLong ScannedPhotometric(SDKTagBaseC& tag, int) {
    return Can(tag).photometric[tag.GetDriver().GetImageType()];
}

// Only palettes leave something to choose. For other pages it is the product of the parts: 3
// samples of 8 bits give 24.
SDKChoiceBaseC ScanDepths(SDKTagBaseC& tag) {
    const TagLong samples = Samples(tag), bits = Bits(tag);
    if (samples != 1 || !IsPalette(tag) || (bits != 4 && bits != 8)) return One(bits * samples);
    // A palette of 16 colours is made from 1 bit for each of three colours.
    if (bits == 4) return One(3);
    SDKChoiceBaseC depths;
    if (Can(tag).colour2Bits) depths.Add(6);
    for (int depth : Can(tag).colourDepths)
        if (depth == 4) depths.Add(12);
    // The depths were added in rising order, so the last item is the deepest and becomes the
    // default: 12 where both are there. With neither, the scan has the depth of the palette.
    return depths.GetCount() ? depths.Default(depths.GetRatItem(RangeMaximum)) : One(bits);
}

// With both methods to choose from the default is still 3, the one that is there in either case.
SDKChoiceBaseC ColourReductions(SDKTagBaseC& tag) {
    return Can(tag).bothReductions ? Range(2, 3, 1, 3) : One(3);
}

// One value for each of three colours in every palette entry, so the number of elements changes
// with the depth.
SDKChoiceBaseC ColourMapValues(SDKTagBaseC& tag) {
    return Range(0, 65535).Elements(3 * PaletteSize(static_cast<int>(Bits(tag))));
}

TagLong FetchColourMap(SDKTagBaseC& tag, int element) {
    const int bits = static_cast<int>(Bits(tag)), size = PaletteSize(bits);
    // Also guards the division below: with a size of 0 every element is refused here.
    if (element < 0 || element >= 3 * size) throw error::NothingThere;
    const int scanBits = static_cast<int>(tag.GetDriver().GetTagLong(tag::ScanBitsPerPixel));
    // The map holds all entries of one colour, then all of the next. With 256 entries, element 300
    // is entry 44 of the second colour.
    return PaletteValue(PaletteLevels(bits, scanBits), element % size, element / size);
}

// ---- Compression and layout

// The host turns the page, which it can't do with compressed ones.
bool IsTurnedByHost(SDKTagBaseC& tag) {
    // An orientation of 1 means the page stays as it was fed.
    return GetFeedOrientation(tag.GetDriver()) != 1 && Can(tag).hostRotation == 1;
}

// First come the conditions that rule out nearly everything, then what the scanner lists for the
// image type, less what doesn't go with the depth. 1 stands for uncompressed and is the answer
// wherever nothing else is left.
SDKChoiceBaseC Compressions(SDKTagBaseC& tag) {
    const Capabilities& can = Can(tag);
    SettingOwner& driver = tag.GetDriver();
    const TagLong samples = Samples(tag), bits = Bits(tag);
    // Filters, patch codes and barcodes are looked up by name. Any one of them being on leaves
    // only uncompressed pages.
    if (driver.FindTagLong("FilterEnabled") || driver.FindTagLong("PatchcodeEnabled") ||
        driver.FindTagLong("BarcodeEnabled"))
        return One(1);
    if (IsTurnedByHost(tag))
        return can.group4 && driver.IsImageType(BitonalImage) ? List({compression::None, compression::Group4}) : One(1);

    const ImageType type = samples == 3 ? ColourImage : bits == 1 ? BitonalImage : GreyImage;
    if (can.compressions[type].empty()) return One(1);
    const SDKChoiceBaseC all = ListOf(can.compressions[type]);
    // Taking one away may empty the list, so the result is checked before it is used.
    const auto without = [&](int compression) {
        const SDKChoiceBaseC left = all.Without(compression);
        return left.GetCount() ? left : One(1);
    };
    if (samples == 1 && bits == 8) return without(jbig);
    // Comes before the lines on JBIG, which therefore apply only to scanners without JPEG. 8-bit
    // grey has already been answered above.
    if (samples == 1 && can.jpeg) return without(compression::Jpeg);
    if (samples == 1 && can.greyJbig && bits > 4) return without(jbig);
    if (samples == 1 && can.greyJbig && (bits == 2 || bits == 3)) return One(jbig);
    // JPEG is kept for colour with 8 bits per sample and dropped for other depths.
    return can.jpeg && samples == 3 && bits != 8 ? without(compression::Jpeg) : all;
}

// The application's choice goes to the scanner only if the host does nothing to the page.
TagLong ScannedCompression(SDKTagBaseC& tag, int element) {
    SettingOwner& driver = tag.GetDriver();
    if (!driver.IsAnyFilterActive() && (GetFeedOrientation(driver) == 1 || Can(tag).hostRotation == 0))
        return tag.GetLong(element);
    // When the host works on the page, the scanner is asked for Group 4 if the page is bitonal and
    // the current choice has it, and for uncompressed data otherwise, whatever the application has
    // set.
    const bool isGroup4 = driver.IsImageType(BitonalImage) && tag.GetChoice().Offers(compression::Group4);
    return isGroup4 ? compression::Group4 : compression::None;
}

bool HasGroup3(SDKTagBaseC& tag) {
    return Can(tag).group3OneDimension || Can(tag).group3TwoDimensions;
}

SDKChoiceBaseC Group3Dimensions(SDKTagBaseC& tag) {
    const Capabilities& can = Can(tag);
    // With a single kind the condition is the number: 1 for two dimensions, 0 for one.
    return can.group3OneDimension && can.group3TwoDimensions ? List({0, 1}) : One(can.group3TwoDimensions);
}

SDKChoiceBaseC PlanarConfigurations(SDKTagBaseC& tag) {
    return Can(tag).planarConfigurations.empty() ? One(1) : ListOf(Can(tag).planarConfigurations);
}

TagLong ScannedPlanes(SDKTagBaseC& tag, int element) {
    constexpr int coloursLineByLine = 5000;
    const TagLong planes = tag.GetLong(element);
    // The application sees 1 for interleaved colours, while a scanner that can't interleave pixels
    // is given the number for colours line by line. Other values pass unchanged.
    return planes == 1 && !Can(tag).pixelInterleaved ? coloursLineByLine : planes;
}

// The application's choice is fixed at 1; the scanner gets the order from its capabilities.
TagLong ScannedFillOrder(SDKTagBaseC& tag, int) {
    return Can(tag).fillOrder;
}

// Each item's value is its position counted from 1, as the size is read before the item is added.
// A scanner without dithers offers "None", which is also the setting's fallback.
SDKChoiceBaseC Dithers(SDKTagBaseC& tag) {
    std::vector<SDKAsciiChoiceItemC> items;
    for (const std::string& name : Can(tag).dithers)
        items.push_back({name, static_cast<LONG>(items.size()) + 1, 0});
    return items.empty() ? OneText("None") : TextList(std::move(items));
}

// ---- Brightness and contrast: a value, or one number that stands for automatic

struct Tone {
    std::string_view automatic, manual;  // the settings behind it
    // Lies directly below the lowest manual value, so that a single range without gaps covers
    // both.
    TagLong automaticValue;
    TagLong lowest;  // value that isn't automatic
    // A pointer to the member, so the same templates can read either limit from the capabilities
    // of the current scanner.
    int Capabilities::*maximum;
};
// -2, -1 and 0 are the numbers for light, normal and dark that StoreManualBrightness translates.
// That is why automatic is -3 here, while contrast can use 0.
constexpr Tone brightness{"BrightnessAuto", "BrightnessManual", -3, -2, &Capabilities::brightnessMaximum};
constexpr Tone contrast{"ContrastAuto", "ContrastManual", 0, 1, &Capabilities::contrastMaximum};

// Only 1 in the automatic setting counts as automatic. With any other value the manual one is
// returned.
template <const Tone& tone>
TagLong FetchTone(SDKTagBaseC& tag, int element) {
    const bool isAutomatic = tag.Other(tone.automatic).GetLong(element) == 1;
    return isAutomatic ? tone.automaticValue : tag.Other(tone.manual).GetLong(element);
}

// Splits the number again. Choosing automatic leaves the manual value untouched, so it is there
// when automatic is switched off: -3 only sets BrightnessAuto to 1, while 100 sets it to 0 and
// BrightnessManual to 100.
template <const Tone& tone>
void StoreTone(SDKTagBaseC& tag, int element, TagLong value) {
    tag.Other(tone.automatic).SetLong(element, value == tone.automaticValue);
    if (value != tone.automaticValue) tag.Other(tone.manual).SetLong(element, value);
}

// Applications have numbers for dark, normal and light. Users choose a brightness.
template <const Tone& tone>
SDKChoiceBaseC Tones(SDKTagBaseC& tag) {
    const SDKChoiceBaseC automatics = tag.Other(tone.automatic).GetChoice();
    // If the automatic setting has no 0, it can't be switched off, and its number is the only
    // choice.
    if (automatics.GetLongItem(RangeMinimum) != 0) return One(tone.automaticValue);
    const bool canBeAutomatic = automatics.GetLongItem(RangeMaximum) == 1;
    const bool prefersAutomatic = automatics.GetDefaultLong() == 1;
    // A dialog starts at real brightness values and leaves out the application's numbers, unless
    // automatic extends the range.
    const TagLong lowest = InDialog(tag) ? 1 : tone.lowest;
    return Range(
        canBeAutomatic ? tone.automaticValue : lowest, Can(tag).*tone.maximum, 1,
        prefersAutomatic ? tone.automaticValue : tag.Other(tone.manual).GetChoice().GetDefaultLong());
}

// Asked for the current image type, so changing the mode can enable or disable the setting.
bool IsBrightnessAdjustable(SDKTagBaseC& tag) {
    return Can(tag).brightnessAdjustable[tag.GetDriver().GetImageType()];
}

SDKChoiceBaseC BrightnessAutomatics(SDKTagBaseC& tag) {
    return Range(0, Can(tag).brightnessAutoLimit);
}
SDKChoiceBaseC ContrastAutomatics(SDKTagBaseC& tag) {
    return Range(0, Can(tag).contrastAutoLimit);
}

SDKChoiceBaseC ManualBrightnesses(SDKTagBaseC& tag) {
    return Range(1, Can(tag).brightnessMaximum, 1, Can(tag).brightnessNormal);
}

// The default is the middle, rounded up for an even maximum: (255 + 1) / 2 = 128, while 8 gives 9
// / 2 = 4.
SDKChoiceBaseC ManualContrasts(SDKTagBaseC& tag) {
    return Range(1, Can(tag).contrastMaximum, 1, (Can(tag).contrastMaximum + 1) / 2);
}

// Replaces the application's 0, -1 and -2 by this scanner's values for dark, normal and light. The
// cell gets the translated value, so that is what a later fetch returns.
void StoreManualBrightness(SDKTagBaseC& tag, int element, TagLong value) {
    const Capabilities& can = Can(tag);
    if (value == 0)
        value = can.brightnessDark;
    else if (value == -1)
        value = can.brightnessNormal;
    else if (value == -2)
        value = can.brightnessLight;
    tag.SetCellLong(element, value);
}

}  // namespace

// A page may be another kind than the settings say, which is no order for the next ones: these don't take what it reports.
std::span<const Setting> standard::ImageSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.name = "Mode", .choice = Modes, .fetch = FetchMode, .store = StoreMode,
         .viewOf = {"SamplesPerPixel", "BitsPerSample", "PhotoMetric", "ColorReductMethod"}, .text = ModeText},
        {.id = tag::SamplesPerPixel, .name = "SamplesPerPixel", .choice = SampleCounts, .reported = false,
         .device = ScannedSamples},
        {.id = tag::BitsPerSample, .name = "BitsPerSample", .choice = BitDepths, .reported = false, .device = ScannedBits},
        {.id = tag::PhotometricInterpretation, .name = "PhotoMetric", .choice = Photometrics, .reported = false,
         .device = ScannedPhotometric},
        {.id = tag::ScanBitsPerPixel, .name = "ScanBitsPerPixel", .choice = ScanDepths},
        {.id = tag::ModeLimit, .name = "ModeLimit", .choice = Any(0), .saved = false},
        {.id = tag::ColorReduction, .name = "ColorReductMethod", .choice = ColourReductions, .reported = false},
        {.id = tag::ColorMap, .name = "ColorMap", .choice = ColourMapValues, .fetch = FetchColourMap, .reset = KeepValue},

        {.id = tag::Compression, .name = "Compression", .choice = Compressions, .reported = false,
         .device = ScannedCompression},
        {.id = tag::Group3Options, .name = "Group3Options", .choice = Group3Dimensions, .declared = HasGroup3,
         .saved = false, .reported = false},
        {.id = tag::KFactor, .name = "KFactor", .choice = Range(0, 255, 1, 4), .fallback = 4,
         .enabled = Is<"Compression", compression::Group3>, .saved = false},
        {.id = tag::PlanarConfiguration, .name = "PlanarConfiguration", .choice = PlanarConfigurations, .fallback = 1,
         .enabled = Is<"SamplesPerPixel", 3>, .saved = false, .reported = false, .device = ScannedPlanes},
        {.id = tag::FillOrder, .name = "FillOrder", .choice = One(1), .saved = false, .device = ScannedFillOrder},
        {.id = tag::Dither, .name = "Dither", .type = TypeAscii, .choice = Dithers, .fallback = "None",
         .enabled = IsBitonal},

        {.name = "BrightnessAuto", .choice = BrightnessAutomatics, .fallback = 1, .enabled = IsBrightnessAdjustable,
         .saved = true, .help = tag::Brightness},
        {.name = "BrightnessManual", .choice = ManualBrightnesses, .saved = true, .store = StoreManualBrightness,
         .help = tag::Brightness},
        {.id = tag::Brightness, .name = "Brightness", .choice = Tones<brightness>, .saved = false,
         .fetch = FetchTone<brightness>, .store = StoreTone<brightness>,
         .viewOf = {"BrightnessAuto", "BrightnessManual"}, .texts = {{brightness.automaticValue, "Auto"}}},
        {.name = "ContrastAuto", .choice = ContrastAutomatics, .saved = true, .help = tag::Contrast},
        {.name = "ContrastManual", .choice = ManualContrasts, .saved = true, .help = tag::Contrast},
        {.id = tag::Contrast, .name = "Contrast", .choice = Tones<contrast>, .saved = false,
         .fetch = FetchTone<contrast>, .store = StoreTone<contrast>, .viewOf = {"ContrastAuto", "ContrastManual"},
         .texts = {{contrast.automaticValue, "Auto"}}},
    };
    // clang-format on
    return settings;
}
