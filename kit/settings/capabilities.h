// What the chosen scanner model can do. The driver works it out from its capability table when it starts
// (kit/settings/capability_reader.h); the standard settings build their choices from it.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "runtime/protocol.h"

enum ImageType : int { BitonalImage, GreyImage, ColourImage };

// Codes of the setting "Mode": samples a pixel times 256 plus bits a sample, above them the kind of palette.
inline constexpr int blackAndWhite = 257;
inline constexpr int optimisedPalette256 = 0x20108;
inline constexpr int fixedPalette16 = 0x3030104;  // from a scan of 3 bits
inline constexpr int fixedPalette256From6 = 0x6030108;
inline constexpr int fixedPalette256From12 = 0xC030108;

// Bits of the model's feeder word. The setting "Feeder" tells applications of them with feeder::code (runtime/protocol.h).
namespace feeder {
inline constexpr unsigned Flatbed = 0x0001;
inline constexpr unsigned OnePageType = 0x0002;
inline constexpr unsigned Feeder = 0x0004;
inline constexpr unsigned EitherSource = 0x0008;
inline constexpr unsigned TellsPaper = 0x0020;        // whether there is some, before a scan
inline constexpr unsigned TriesFeederFirst = 0x0040;  // and takes the flatbed when it is empty
inline constexpr unsigned Duplex = 0x0080;
inline constexpr unsigned DuplexBackFirst = 0x0100;
inline constexpr unsigned BackOnly = 0x0200;
inline constexpr unsigned BackSide = Duplex | DuplexBackFirst | BackOnly;
inline constexpr unsigned StopsByItself =
    0x0400;  // when it is asked to, behind the sheets that are on their way
inline constexpr unsigned ManualFeed = 0x1000;
inline constexpr unsigned ManualOn = 0x2000;
inline constexpr unsigned ManualKey = 0x4000;
inline constexpr unsigned ManualAuto = 0x8000;
inline constexpr unsigned ManualTimeout = 0x10000;
}  // namespace feeder

struct Resolutions {
    enum Kind : int { Range, List, SameAsX };
    Kind kind = Range;
    int minimum = 0;
    int maximum = 0;
    int step = 0;
    int preferred = 0;
    std::vector<int> items;  // of a list

    bool Offers(int dotsPerInch) const;
};

struct PageSizeItem {
    std::string name;
    Rational width;  // inches
    Rational length;
};

struct Capabilities {
    // Image types
    std::vector<int> samples;  // 1, 3
    std::vector<int> greyDepths;
    std::vector<int> colourDepths;
    std::vector<int> modes;  // bitonal, grey, colour, then `paletteModes` palettes
    std::size_t paletteModes = 0;
    std::uint32_t modeMask = 0;         // bit b-1: grey of b bits; 16 + b-1: colour; the top three: palettes
    std::vector<int> dialogGreyDepths;  // what is left in dialogs that restrict the lists
    std::vector<int> dialogColourDepths;
    std::vector<int> dialogModes;
    bool palette16 = false;
    bool palette256 = false;
    bool colour2Bits = false;
    bool colour8Bits = false;
    bool bothReductions = false;
    bool paletteOutput = false;
    bool grey4FromGrey8 = false;

    std::array<int, 3> photometric{};
    std::array<std::vector<int>, 3> compressions;
    bool group3OneDimension = false;
    bool group3TwoDimensions = false;
    bool group4 = false;
    bool bitonalJbig = false;
    bool greyJbig = false;
    bool jpeg = false;
    bool greyJpeg = false;
    std::vector<int> planarConfigurations;
    bool pixelInterleaved = false;
    int fillOrder = 1;
    int lineAlignment = 1;
    std::vector<std::string> dithers;

    // Tone
    std::array<bool, 3> brightnessAdjustable{};
    std::array<bool, 3> contrastAdjustable{};
    int brightnessMaximum = 255;
    int brightnessAutoLimit = 0;
    int brightnessLight = 150;
    int brightnessNormal = 128;
    int brightnessDark = 115;
    int contrastMaximum = 255;
    int contrastAutoLimit = 0;

    // Resolution and preview
    std::array<Resolutions, 3> xResolutions;
    std::array<Resolutions, 3> yResolutions;
    bool only200Dpi = false;
    bool colour150Dpi = false;
    std::array<int, 3> previewResolutions{};
    std::array<int, 3> previewModes{};

    // Paper
    std::vector<PageSizeItem> pageSizes;  // the last one is "Scanner's Maximum"
    PageSizeItem defaultPageSize;
    struct Axis {
        Rational minimum;  // inches; the same limits in dots, 0: none
        Rational maximum;
        int minimumDots = 0;
        int maximumDots = 0;
        int scanDots = 0;  // what one scan can hold; 0: no limit
        int step = 1;      // positive: pixels; negative: bytes of a line
        int limitStep = 1;
    };
    Axis width;
    Axis length;
    Rational platenLength;

    // Feeding
    unsigned feederWord = 0;
    int feederCode = 0;  // the value of "Feeder"
    bool flatbedWithFeeder = false;
    std::vector<int> scanTypes;
    int maximumPages = 500;
    int manualMinimum = 3;
    int manualMaximum = 60;
    int manualDefault = 30;
    bool feederFlag = false;

    int readAheadWindows = 5;
    std::uint32_t bufferLimit = 0;  // bytes
    bool bufferFlag = false;

    // Orientation and image processing
    bool orientation = true;
    int hostRotation = 1;
    int deviceRotation = 0;
    int filters = 0;   // bit 0: bitonal images, 1: also grey and colour
    int barcodes = 0;  // bit 0: barcodes, 1: PDF417
    int barcodeEngine = 1;
    int barcodeTypesLimited = 0;
    int barcodeFlag = 0;
    bool allSoftwareFeatures = false;
    bool rewritesJpegHeaders = false;
};
