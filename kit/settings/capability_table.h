// What each scanner model of a driver can do: one constant table of numbers and texts, a section a model.
//
//     using namespace Capability;
//     const CapabilityRow models[] = {
//         {ModelSection, 150},
//         {Product, "HX-12"},
//         {FeederWord, feeder::Feeder | feeder::Duplex},
//         ...
//     };
//     const CapabilityRow allModels[] = {
//         {Vendor, "BRINDLOW"},
//         {Grey, 1},
//         {XResolutions, "100 200 300"},
//         ...
//     };
//     static const std::vector<CapabilityRow> table = WithCommon(models, allModels);
//
// A model's section is the number of its name in the driver's string table. What a section leaves out has the default
// that its reader states (capability_reader.cpp, open.cpp).
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "kit/settings/capabilities.h"

namespace Capability {

enum Entry : int {
    ModelSection = -1,

    // Those that differ by the type of image are named for bitonal ones: Of(GreyImage, Photometric).
    Bitonal = 1000,  // not 0: the scanner delivers this type
    Grey = 1100,
    Colour = 1200,
    BrightnessAdjustable = 1001,
    ContrastAdjustable = 1002,
    Photometric =
        1003,  // what 255, or a bit that is 1, means. 1: light; 0: dark, as usual for bitonal images only
    Compressions = 1004,  // Uncompressed | Group4 ...
    GreyDepths = 1105,    // Depth(4) | Depth(8)
    ColourDepths = 1205,
    PlanarConfigurations = 1206,   // bit 0 pixels, 1 lines, 2 planes
    FastPreviewResolution = 1007,  // what previews are scanned with while "PreviewSpeed" is on
    FastPreviewMode = 1008,
    DitherNames = 1050,  // texts, up to the first missing one

    DefaultPageSizeText = 3000,  // "name,width,length"
    PageSizeTexts = 3001,        // texts, up to the first missing one
    MinimumWidth = 3100,         // of a scan: a measure (text); the number + 1 is the same limit in dots
    MaximumWidth = 3102,
    MinimumLength = 3104,
    MaximumLength = 3106,
    MaximumWidthDots = 3108,  // what one scan can hold at any resolution; 0: no limit
    MaximumLengthDots = 3109,
    WidthStep = 3200,       // widths are whole multiples of it. Positive: pixels; negative: bytes of a line
    WidthLimitStep = 3201,  // ... and so are the limits in dots
    LengthStep = 3202,
    LengthLimitStep = 3203,
    LineAlignment = 3300,      // bytes: lines are filled up to a multiple of it
    FillOrderOfDevice = 3301,  // 1: the highest bit of a byte is the left dot; 2: the lowest

    BrightnessMaximum = 4000,
    BrightnessLight = 4001,  // what the words of old applications stand for
    BrightnessNormal = 4002,
    BrightnessDark = 4003,
    BrightnessAutoLimit = 4005,  // 1: it can be automatic
    ContrastMaximum = 4100,
    ContrastAutoLimit = 4101,

    // A list: "100 200 300". It counts for all types of image unless one has its own: Of(ColourImage, XResolutions).
    // Or a group each: its kind (Resolutions::Kind) and behind it what follows below: XResolutions + Highest.
    // Without YResolutions, a list counts for both directions.
    XResolutions = 5000,
    YResolutions = 8000,

    ReadAheadWindows = 11000,  // pages that are scanned before the application asks for them
    BufferKilobytes = 11001,   // what they may take in memory; 0: no limit
    BufferFlag = 11002,        // the kit does nothing with it
    FeederWord = 11100,        // the bits of namespace feeder (kit/settings/capabilities.h)
    MaximumPages = 11101,
    ManualFeedMinimum = 11102,  // seconds
    ManualFeedMaximum = 11103,
    ManualFeedDefault = 11104,
    FeederFlag = 11105,  // the kit does nothing with it

    // Who the scanner says that it is, in its INQUIRY answer: two names ("TS-1*" begins so), and for those whose names don't
    // tell, bytes.
    Vendor = 12010,
    Product = 12011,
    InquiryLength = 12000,    // bytes of the INQUIRY answer that are compared
    InquiryPattern = 12001,   // two hexadecimal digits a byte
    InquiryMask = 12002,      // one character a byte, '1': must match
    IdentifyTimeout = 12003,  // milliseconds
    DeviceTimeout = 12004,
    BarcodeTypesLimited = 12050,  // 1: only the first eleven types are read
    BarcodeFlag = 12060,          // the kit does nothing with it

    PageOrientation = 13000,      // 0: pages can't be fed in another direction than they are delivered in
    HostRotation = 13001,         // 1: the kit turns pages; 0: nobody does; 2: see DeviceRotation
    DeviceRotation = 13002,       // 1: the scanner turns them, unless HostRotation is 1
    ImageFilters = 13100,         // bit 0: for bitonal images, 1: for grey and colour too
    BarcodeEngine = 13150,        // its version; 2: the driver reads barcodes itself
    Barcodes = 13200,             // bit 0: barcodes, 1: PDF417
    ColourReduction = 13300,      // bit 0: colour as a palette, 1: as an optimised one too
    AllSoftwareFeatures = 13400,  // "SoftwareFeatures" tells applications that the kit does all
    Grey4FromGrey8 = 13500,       // 16 shades are offered and made of 256

    HelpEnabled = 14010,
    HelpFileName = 14011,
    PlatenLengthText = 15000,  // a measure
    JpegHeaders = 15001,       // 1: the scanner's JPEG headers tell a wrong size
};

inline constexpr int Lowest = 1;
inline constexpr int Highest = 2;
inline constexpr int Step = 3;
inline constexpr int Preferred = 4;
inline constexpr int Items = 10;  // of a list, one after the other

inline constexpr int Uncompressed = 1 << 0;
inline constexpr int Group3 = 1 << 1;
inline constexpr int Group3TwoDimensions = 1 << 2;
inline constexpr int Group4 = 1 << 3;
inline constexpr int Lzw = 1 << 4;
inline constexpr int Jbig = 1 << 5;
inline constexpr int Jpeg = 1 << 6;

constexpr int Depth(int bitsPerSample) {
    return 1 << (bitsPerSample - 1);
}

constexpr int Of(ImageType type, int entry) {
    return entry + type * (entry < XResolutions ? 100 : 1000);
}

}  // namespace Capability

struct CapabilityRow {
    constexpr CapabilityRow(int entry, std::int32_t number) : entry(entry), number(number) {}
    constexpr CapabilityRow(int entry, const char* text) : entry(entry), text(text) {}

    int entry;
    std::int32_t number = 0;
    const char* text = nullptr;  // a number and a text may stand under the same entry
};

using CapabilityTable = std::span<const CapabilityRow>;

// Every model's own rows, and behind them those that all have in common. Of two rows for one entry the first counts.
std::vector<CapabilityRow> WithCommon(CapabilityTable models, CapabilityTable common);

// Reads one model's section.
class SDKKeyTableC {
  public:
    SDKKeyTableC(CapabilityTable table, int model) : table_(table), model_(model) {}

    std::int32_t GetLong(int entry, std::int32_t fallback) const;
    const char* GetString(int entry, const char* fallback) const;

  private:
    const CapabilityRow* Find(int entry, bool text) const;

    CapabilityTable table_;
    int model_;
};
