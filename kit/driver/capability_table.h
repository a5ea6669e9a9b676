// What each scanner model of a driver can do: one constant table of numbers and texts, a section a model.
//
//     using namespace Capability;
//     const CapabilityRow capabilities[] = {
//         {ModelSection, 150},
//         {FeederWord, 0x6B4},
//         {InquiryPattern, "060002025B000010"},
//         ...
//     };
//
// A model's section is the number of its name in the driver's string table. What a section leaves out has the
// default that its reader states (capabilities.cpp, open.cpp).
#pragma once

#include <cstdint>
#include <span>

namespace Capability {

enum Entry : int {
    ModelSection = -1,

    // Three image types: bitonal as named, grey + 100, colour + 200.
    Bitonal = 1000,  // not 0: the scanner delivers this type
    Grey = 1100,
    Colour = 1200,
    BrightnessAdjustable = 1001,
    ContrastAdjustable = 1002,
    Photometric = 1003,
    Compressions =
        1004,           // bit 0 none, 1 and 2 Group 3 (one, two dimensions), 3 Group 4, 4 LZW, 5 JBIG, 6 JPEG
    GreyDepths = 1105,  // bit n-1: n bits a sample
    ColourDepths = 1205,
    PlanarConfigurations = 1206,  // bit 0 pixels, 1 lines, 2 planes
    FastPreviewResolution = 1007,
    FastPreviewMode = 1008,
    DitherNames = 1050,  // texts, up to the first missing one

    DefaultPageSizeText = 3000,  // "name,width,length"
    PageSizeTexts = 3001,        // texts, up to the first missing one
    MinimumWidth = 3100,         // a measure (text); the number + 1 is the same limit in dots
    MaximumWidth = 3102,
    MinimumLength = 3104,
    MaximumLength = 3106,
    MaximumWidthDots = 3108,  // what one scan can hold at any resolution; 0: no limit
    MaximumLengthDots = 3109,
    WidthStep = 3200,  // positive: pixels; negative: bytes of a line
    WidthLimitStep = 3201,
    LengthStep = 3202,
    LengthLimitStep = 3203,
    LineAlignment = 3300,
    FillOrderOfDevice = 3301,

    BrightnessMaximum = 4000,
    BrightnessLight = 4001,
    BrightnessNormal = 4002,
    BrightnessDark = 4003,
    BrightnessAutoLimit = 4005,
    ContrastMaximum = 4100,
    ContrastAutoLimit = 4101,

    // Resolutions: the kind (0 a range, 1 a list, 2 as the other axis) and behind it minimum, maximum, step,
    // default and from + 10 the list. Bitonal as named, grey + 1000, colour + 2000.
    XResolutions = 5000,
    YResolutions = 8000,

    ReadAheadWindows = 11000,
    BufferKilobytes = 11001,  // 0: no limit
    BufferFlag = 11002,
    FeederWord = 11100,  // FeederBits
    MaximumPages = 11101,
    ManualFeedMinimum = 11102,  // seconds
    ManualFeedMaximum = 11103,
    ManualFeedDefault = 11104,
    FeederFlag = 11105,

    InquiryLength = 12000,    // bytes of the INQUIRY answer that are compared
    InquiryPattern = 12001,   // two hexadecimal digits a byte
    InquiryMask = 12002,      // one character a byte, '1': must match
    IdentifyTimeout = 12003,  // milliseconds
    DeviceTimeout = 12004,
    BarcodeTypesLimited = 12050,
    BarcodeFlag = 12060,

    PageOrientation = 13000,
    HostRotation = 13001,
    DeviceRotation = 13002,
    ImageFilters = 13100,
    BarcodeEngine = 13150,
    Barcodes = 13200,
    ColourReduction = 13300,
    AllSoftwareFeatures = 13400,
    Grey4FromGrey8 = 13500,

    HelpEnabled = 14010,
    HelpFileName = 14011,
    PlatenLengthText = 15000,
    JpegHeaders = 15001,
};

}  // namespace Capability

struct CapabilityRow {
    constexpr CapabilityRow(int entry, std::int32_t number) : entry(entry), number(number) {}
    constexpr CapabilityRow(int entry, const char* text) : entry(entry), text(text) {}

    int entry;
    std::int32_t number = 0;
    const char* text = nullptr;  // a number and a text may stand under the same entry
};

using CapabilityTable = std::span<const CapabilityRow>;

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
