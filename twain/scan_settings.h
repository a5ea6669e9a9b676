// What a user has chosen for his pages. The data source, its scanner modules and its settings window share this record
// and the file in which it is kept.
#pragma once

#include <array>
#include <span>
#include <string>

#include "platform/types.h"

namespace twain {

enum PaperSource {
    Feeder = 1,
    Glass = 2,
    Film = 3,
    Negative = 4,
    FeederBothSides = 5,
    FeederOther = 7,
    BothSides = 8
};
constexpr bool IsOfFeeder(int paperSource) {
    return paperSource != Glass && paperSource != Film && paperSource != Negative;
}

// As the settings have it. While a page is prepared it becomes a PageType.
enum ImageType { LineArt, Halftone, Grey, Colour, Palette, Grey4, Grey16, Colour48 };
constexpr bool IsColourImage(int imageType) {
    return imageType == Colour || imageType == Palette || imageType == Colour48;
}
enum PageType {
    LineArtPage,
    HalftonePage,
    GreyPage,
    ColourInThreePasses,
    ColourPage,
    PalettePage,
    Grey4Page,
    Grey16Page,
    Colour48Page
};

// What is done to a page after it was scanned. Who looks for more than the scanner's own black and white or grey may ask for
// the first and the third.
enum Function {
    FromColour = 0x04,
    FromGrey = 0x08,
    GreyFromColour = 0x10,
    Descreens = 0x40,
    MakesGrey4 = 0x80
};

// What modules answer.
enum Result {
    Done = -700,
    NoPaper = -701,
    NoMemory = -702,
    DiskFull = -703,
    CantWrite = -704,
    Cancelled = -705,
    ModulesMissing = -706,
    TooSmall = -710,
    ScannerMissing = -713,
    Printing = -715,
    LastStrip = 6,
    EngineFault = 0,  // the engine knows more
};

struct Tones {
    int brightness = 100, contrast = 100, highlight = 255, shadow = 0, gamma = 100;  // gamma: hundredths
    int hue = 180, saturation = 100, lightness = 100;
};

// What red, green and blue are made of, in percent of the three.
using ColourMix = std::array<std::array<int, 3>, 3>;
inline constexpr ColourMix sameColours{{{100, 0, 0}, {0, 100, 0}, {0, 0, 100}}};

struct ScanSettings {
    char model[20] = "";  // of the scanner

    // ---- Of all pages
    int totalPages = -1, unit = 0, autoSize = 1, detail = 0, showHint = 1, autoLevel = 0, lockScale = 0;
    int savingTime = 30, enabledSaving = 1;

    // ---- Of this one
    int source = Feeder, speed = 0, type = Colour, halftone = 3, diffusion = 0;
    int filter = 0;  // 1 red, 2 green, 3 blue
    int sharpen = 0, descreen = 0, colorMatch = 0, autoCrop = 0, mirror = 0, invert = 0;
    int planar = 0;  // strips bring all of red first, then green and blue
    int xResolution = 300, yResolution = 300, resolutionsDiffer = 0, xScale = 100, yScale = 100;
    std::array<Tones, 4> tones;  // all, red, green, blue
    // Black and white has a limit in place of the brightness. -1: it's that of other pages.
    int lineArtBrightness = -1;     // the user's
    int ownLineArtBrightness = -1;  // the application's, which goes first
    int lineArtForNow = -1;         // the same, said for other pages: it isn't kept
    int ownBrightness = -1;         // the application's of other pages; `tones` have the user's
    int useFilm = 0, zoomPreview = 0, paperSize = 0, background = 0, leadingEdge = 0, trailEdge = 0;
    int overScan = 0;                         // of the feeder, 1/300 inch
    int x = 0, y = 0, width = 0, length = 0;  // 1/300 inch
    int pixels = 0, lines = 0;                // as they are wanted
    int previewX = 0, previewY = 0;           // what is looked at before, 1/300 inch
    int previewWidth = 0, previewLength = 0;  // 0: all

    // ---- While it is scanned
    int indicator = 1, onePass = 1, functions = 0, bitsPixel = 0;
    int scanPixel = 0, scanLine = 0, scanByte = 0;  // of the scanner
    int realPixel = 0, realLine = 0, realByte = 0;  // of the finished page
    int isScanned = 0;                              // it waits in the image module
    int currentLine = 0;                            // how much of it has been handed over
    int threshold = 128;
    std::array<WORD, 3> exposures{1000, 1000, 1000};  // of red, green and blue, 1/10 percent
    ColourMix matching = sameColours;
};

// Keeps what the file doesn't know. Pages have sections of their own: "1".
void ReadSettings(const std::string& file, ScanSettings& settings, int page = 1);
bool SaveSettings(const std::string& file, const ScanSettings& settings, int page = 1);
// What the settings window doesn't show can't be seen or changed there by who hasn't chosen it: each application has its
// own, which lies aside while another one scans.
void ChangeHiddenSettings(const std::string& file, const std::string& before, const std::string& now);
ScanSettings FactorySettings(const ScanSettings& present);

// Engines deliver pages that are ready to look at. The gamma of all colours with which they stay so depends on the kind.
int UsualGammaOf(int imageType);

struct PaperSize {
    int twain, code;  // TWSS_, and that of the settings
    const char* name;
    int width, length;              // 1/300 inch
    int chosenWidth, chosenLength;  // when it's chosen by name
};
std::span<const PaperSize> PaperSizes();

// 256 levels. 100 percent changes nothing.
void BuildGammaTable(BYTE* table, int brightness, int contrast, int highlight, int shadow, int gamma,
                     int invert);

// What becomes of the levels of all colours (0), or then of red, green or blue (1 to 3), of pages with this usual gamma.
using ToneTable = std::array<BYTE, 256>;
ToneTable ToneTableOf(const std::array<Tones, 4>& tones, std::size_t channel, int usualGamma);

// That of the chosen kind of pages.
int BrightnessOf(const ScanSettings& settings);
std::array<Tones, 4> TonesOf(const ScanSettings& settings);
// What it means for black and white: what is darker becomes black.
int ThresholdOf(int brightness);

}  // namespace twain
