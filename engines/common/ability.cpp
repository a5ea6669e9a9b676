/*
 * Turns a scanner's inquiry answer into the two records that callers read. The answer comes in
 * first, then what a short one leaves out gets usual values in the same block, and only then is it
 * ready for the functions that fill the records, since they copy sizes, steps and counts
 * unchecked. Both records get their paths and modes from the same helpers; the word of ability
 * bits is for the extended one alone.
 */
#include "engines/common/ability.h"

#include <algorithm>

namespace {

// The bits of ScannerType stay in beside the others. ADF counts only without FB: with ScannerType
// 0, ADF alone gives 0x80 | 0x20 = 0xA0, and both together give 0x40.
int PathsOf(const engine::InquiryData& scanner) {
    constexpr int glass = 0x80, sheetsOnly = 0x40, feeder = 0x20;
    return scanner.ScannerType | (scanner.FB ? sheetsOnly : glass | (scanner.ADF ? feeder : 0));
}

// Line art is there whatever ColorMode says: 1 gives 0xC0, 2 and 5 give 0xE0, anything else 0x80.
int ModesOf(const engine::InquiryData& scanner) {
    constexpr int line = 0x80, grey = 0x40, colour = 0x20;
    switch (scanner.ColorMode) {
        case 1: return line | grey;
        case 2:
        case 5: return line | grey | colour;
        default: return line;
    }
}

// Bits that stand for one of the scanner's own, in the first word of "abilities".
DWORD AbilitiesOf(const engine::InquiryData& scanner) {
    // A row may set several bits at once. The first holds for any scanner, so the word is never 0.
    // Trans counts the other way round: 0 sets its bits.
    const std::pair<bool, DWORD> bits[] = {
        {true, 0x10000},
        {scanner.Trans == 0, 0x5},
        {scanner.QScan != 0, 0x200000},
        {scanner.Ex1_LightControl != 0, 0x10000000},
        {scanner.Ex1_ButtonControl != 0, 0x800000},
        {scanner.NewP && scanner.Ex1_DownloadGamma == 0, 0x4C0000},
        {scanner.Ex1_KeepGamma != 0, 0x1000000},
        {scanner.Ex1_KeepWindow != 0, 0x2000000},
        {scanner.Ex1_MultiResSupport != 0, 0x4000000},
        {scanner.Ex2_ExposureControl != 0, 0x2},
        {scanner.Ex2_CalSWTrigger != 0, 0x200},
        {scanner.Ex2_CalWhitePaper != 0, 0x100},
        {scanner.Ex2_CalQualitySpeed != 0, 0x20000000},
        {scanner.Ex3_GrayWhite != 0, 0x10},
        {scanner.Ex3_GainControl != 0, 0x80},
        {scanner.ADFMaxLength == 0xFFFF, 0x400},
        {scanner.Ex3_PowerSaver != 0, savesPower},
    };
    DWORD word = 0;
    for (const auto& [has, bit] : bits) word |= has ? bit : 0;
    return word;
}

}  // namespace

void Inquire(CommandLink& link, engine::InquiryData& scanner) {
    link.Read(scsi::InquiryCDB(scanner.GetLength()), scanner.Span());
    AddWhatIsMissing(scanner);
}

void AddWhatIsMissing(engine::InquiryData& scanner) {
    constexpr int unit = 100;  // dots per inch
    // This comes before the test of NewP, as it is needed with and without it. A
    // MaxDigitalResolution of 12 becomes 1200 for grey and colour, in both directions.
    if (!scanner.ExtRes) {
        const int highest = scanner.MaxDigitalResolution * unit;
        scanner.MaxXResGray = scanner.MaxYResGray = highest;
        scanner.MaxXResColor = scanner.MaxYResColor = highest;
    }
    // With NewP the answer has the rest itself, and the values below would overwrite it.
    if (scanner.NewP) return;
    scanner.OpticalResEx = scanner.MaxOpticalResolution * unit;
    scanner.FlatbedMaxWidth = scanner.ADFMaxWidth = 2550;
    scanner.FlatbedMaxLength = 3510;
    scanner.ADFMaxLength = 4200;
    scanner.PixelBoundaryLineArt = 8;
    scanner.PixelBoundaryGray = 1;
    scanner.PixelBoundaryColor = 4;
    scanner.PixelBoundaryHalftone = scanner.PixelBoundaryErrorDiffusion = 32;
    scanner.ChannelPerPixel = 0xC0;
    scanner.BitsPerChannel = 0x90;
    scanner.ScannerType = 0;
    scanner.HalftonePatternNumber = 5;
    scanner.ErrorDiffusionPatternNumber = 1;
    // Bytes 65 to 74 become 1 to 5 and five zeros, to agree with HalftonePatternNumber.
    // FillAbilityEx reads them from the same offset, so the two change together.
    constexpr std::size_t patterns = 65, mostPatterns = 10;
    for (std::size_t i = 0; i < mostPatterns; ++i)
        scanner.Span()[patterns + i] = static_cast<std::uint8_t>(i < 5 ? i + 1 : 0);
}

void FillAbility(const engine::InquiryData& scanner, EngineAbility& ability) {
    // The vendor field gets the product here. With the whole size allowed, a long text has no zero
    // behind it; behind a shorter one the caller's old bytes stay, as SetText writes nothing else.
    SetText(ability.vendor, scanner.Product.Text(), sizeof(ability.vendor));
    SetText(ability.revision, scanner.Revision.Text(), sizeof(ability.revision));
    ability.opticalResolution = scanner.OpticalResEx;
    ability.xResolution = scanner.MaxXResColor;
    ability.yResolution = scanner.MaxYResColor;
    ability.isComplete = 1;
    ability.modes = static_cast<BYTE>(ModesOf(scanner));
    ability.paths = static_cast<BYTE>(PathsOf(scanner));
    ability.glassWidth = scanner.FlatbedMaxWidth;
    ability.glassLength = scanner.FlatbedMaxLength;
    ability.feederWidth = scanner.ADFMaxWidth;
    ability.feederLength = scanner.ADFMaxLength;
    ability.halftones =
        static_cast<BYTE>(scanner.HalftonePatternNumber + scanner.ErrorDiffusionPatternNumber);
    ability.hasOwnTones[0] = ability.hasOwnTones[1] = !scanner.Ex1_DownloadGamma;
}

void FillAbilityEx(const engine::InquiryData& scanner, const char* interface, EngineAbilityEx& ability) {
    constexpr DWORD usualFeatures = 0x82712BFF, lightControl = 0x300000;
    // SetText adds no zero at the end. It leaves the last byte of these fields alone, so clearing
    // them first is what ends the texts.
    ability = {};
    SetText(ability.vendor, scanner.Vendor.Text());
    SetText(ability.product, scanner.Product.Text());
    SetText(ability.revision, scanner.Revision.Text());
    SetText(ability.interface, interface);
    for (std::size_t i = 0; i < std::size(ability.halftoneNumbers); ++i)
        ability.halftoneNumbers[i] = scanner.Span()[65 + i];
    ability.abilities[0] = AbilitiesOf(scanner);
    ability.abilities[1] = usualFeatures | (scanner.Ex1_LightControl ? lightControl : 0);
    ability.glassWidth = scanner.FlatbedMaxWidth;
    ability.glassLength = scanner.FlatbedMaxLength;
    ability.feederWidth = scanner.ADFMaxWidth;
    ability.feederLength = scanner.ADFMaxLength;
    ability.opticalResolution = scanner.OpticalResEx;
    ability.lowestX = scanner.MaxXResGray;
    ability.lowestY = scanner.MaxYResGray;
    ability.highestX = scanner.MaxXResColor;
    ability.highestY = scanner.MaxYResColor;
    ability.modes = static_cast<WORD>(ModesOf(scanner));
    ability.paths = static_cast<WORD>(PathsOf(scanner));
    ability.depths[0] = scanner.ChannelPerPixel;
    ability.depths[1] = scanner.BitsPerChannel;
    ability.halftones = scanner.HalftonePatternNumber;
    ability.diffusions = scanner.ErrorDiffusionPatternNumber;
    ability.lineArtStep = scanner.PixelBoundaryLineArt;
    ability.greyStep = scanner.PixelBoundaryGray;
    ability.colourStep = scanner.PixelBoundaryColor;
    ability.halftoneStep = scanner.PixelBoundaryHalftone;
    ability.diffusionStep = scanner.PixelBoundaryErrorDiffusion;
    ability.fourBitStep = scanner.PixelBoundary4BitGray;
    ability.features = (scanner.NewP ? 0x10 : 0) | (scanner.NewP && scanner.Ex3_NVMRecord ? 0x30000004 : 0);
    // This must stay behind the assignment of abilities[1], which would wipe the bit. Without
    // film, its sizes stay 0 from the clearing above.
    if (scanner.NewP && !scanner.Trans) {
        constexpr DWORD scansFilm = 0x01000000;
        ability.abilities[1] |= scansFilm;
        ability.filmWidth = scanner.TransparencyMaxWidth;
        ability.filmLength = scanner.TransparancyMaxLength;
    }
    ability.shadingTarget = scanner.MaxShadingTarget;
}
