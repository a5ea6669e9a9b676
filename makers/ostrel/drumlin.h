// Ostrel's page library, "DRUMLIN.DLL". Their simple scanners send raw pictures; this makes pages of them. From one picture
// of a side it makes up to two images at once, one in grey or colour and one in black and white: found on the backing,
// straightened, cut, toned, cleaned and compressed.
//
//     hipInit(0, "");
//     hipStart(&job);
//     hipCamera(HipFront, &camera);      // what holds for all pages of a side
//     hipCalcWidthHeightSize(&page);     // how much memory both images may take
//     hipRun(&page);
//     hipStop();
//     hipClose();
//
// A job belongs to the thread that has started it, so several may run side by side. hipRun uses all cores.
#pragma once

#include "platform/types.h"

enum HipResult : int {
    HipDone = 0,
    HipBadArgument = 1,
    HipInvalidArgument = 2,
    HipUnsupported = 3,
    HipNoMemory = 4,
    HipInvalidWidth = 5,
    HipInvalidHeight = 6,
    HipLevelsTooSmall = 7,  // the image's size says how many bytes it takes
    HipBitsTooSmall = 8,
};

enum HipSide : int { HipFront = 1, HipRear = 2, HipFlatbed = 3 };

enum HipFormat : BYTE {
    HipNothing = 0,
    HipColour = 1,    // red, green, blue
    HipColour48 = 2,  // the same in two bytes each, the high one first
    HipGrey = 5,      // 255 is white
    HipBits = 6,      // 1 is black, the leftmost pixel is the highest bit
    HipColour56 = 8,  // as HipColour48, and a byte of grey
};

struct HipJob {
    WORD kind = 1;
    LONG sides = 0;
};

enum HipEdgeColour : BYTE { HipEdgesStay = 0, HipWhiteEdges = 1, HipBlackEdges = 2 };

struct HipCameraRecord {
    const BYTE* tones =
        nullptr;  // 256 for red, green and blue each, for images in grey and colour; null: as they are
    HipEdgeColour edges = HipEdgesStay;
    WORD edgeLeft = 0, edgeTop = 0, edgeRight = 0, edgeBottom = 0;  // how wide they are, in 1/1200 inch
};

// Light of one colour makes ink of that colour invisible: where there is more of it than the threshold, paper is taken for
// it.
struct HipDropOut {
    BYTE colour = 0;  // 0: none, 1: red, 2: green, 3: blue
    BYTE threshold = 175;
    BYTE background = 245;

    bool operator==(const HipDropOut&) const = default;
};

enum HipCropping : BYTE {
    HipFixed = 2,       // the area lies on the picture
    HipAutomatic = 3,   // the whole document, whatever its size is
    HipAggressive = 4,  // without anything that could be backing
    HipRelative = 16,   // the area lies on the document
};

// Writing counts as much as the squares that it takes up, for who leaves out blank pages.
enum HipInkCount : BYTE { HipNoInk = 0, HipInkDots = 1, HipWriting = 2 };

// What both images have in common. Measures are dots at the image's own resolution.
struct HipImage {
    HipFormat format = HipNothing;  // HipNothing: it isn't wanted
    WORD resolution = 0;
    HipCropping cropping = HipFixed;
    BYTE deskew = 0;
    LONG left = 0, top = 0;
    LONG width = 0, length = 0;  // wanted; then as the image has become
    BYTE* data = nullptr;
    DWORD size = 0;      // bytes there; then bytes used, or needed
    HipDropOut dropOut;  // for images that aren't in colour
    HipInkCount countsInk = HipNoInk;
    WORD ink = 0;  // out: how much of it is print, in 1/1000
};

enum HipLevelsCompression : BYTE { HipRawLevels = 0, HipJpeg = 2 };
struct HipLevels : HipImage {
    BYTE inverted = 0;  // 1: grey is ink, so that 255 is black
    HipLevelsCompression compression = HipRawLevels;
    BYTE sharpens = 0;
    const BYTE* jpegTables = nullptr;  // 64 divisors for brightness and 64 for colour, row after row
};

enum HipMethod : BYTE {
    HipThreshold = 2,
    HipNearby = 5,       // by what is close to each dot
    HipIntelligent = 7,  // by what is around it; the threshold doesn't count
    HipAdaptive = 8,     // the same, and they do
    HipClusteredScreen = 16,
    HipDispersedScreen = 17,
    HipBayerScreen = 18,
    HipErrorDiffusion = 19,
};
enum HipNoiseFilter : BYTE { HipKeepNoise = 0, HipLonePixel = 2, HipMajorityRule = 3 };
enum HipBitsCompression : BYTE { HipRawBits = 0, HipGroup4 = 3, HipGroup4NoPad = 4 };
struct HipBlackAndWhite : HipImage {
    HipMethod method = HipThreshold;
    BYTE threshold = 128;  // what is darker becomes black
    BYTE contrast = 128;
    BYTE removesHalftones = 0;
    HipNoiseFilter noiseFilter = HipKeepNoise;
    BYTE polarity = 0;       // 1: white on black
    BYTE removesBorder = 0;  // what is seen beside the paper becomes white
    BYTE framed = 0;         // a thin line runs around it
    HipBitsCompression compression = HipRawBits;
};

struct HipPicture {
    const BYTE* data = nullptr;
    LONG width = 0, lines = 0;
    std::size_t rowBytes = 0;
    WORD resolution = 0;
    HipFormat format = HipNothing;
};

struct HipPage {
    WORD revision = 8;
    HipSide side = HipFront;
    HipPicture input;
    LONG left = 0, top = 0;  // dots of the picture: where areas on it count from
    HipPicture backing;      // some lines of it as the sensor sees it without paper; may be missing
    HipLevels levels;
    HipBlackAndWhite bits;
    LONG skew = 0;  // out: how crooked the document lay, in 1/100 degree, clockwise
};

// `folder` may hold settings of the library; there are none.
int hipInit(int mode, const char* folder);
int hipStart(const HipJob* job);
int hipCamera(int side, const HipCameraRecord* camera);
int hipToggle(int side);  // nonzero: the side is known
int hipCalcWidthHeightSize(HipPage* page);
int hipRun(HipPage* page);
int hipStop();
int hipClose();
const char* hipVersion();
int hipLogMessage(const char* line);  // into "DRUMLIN.LOG" of the folder that hipInit has got

// Ostrel's other programs use these two; here they answer HipUnsupported.
int hipPack(LONG, LONG, LONG, LONG, LONG);
int hipResampleNewSize(LONG, LONG, LONG, LONG, LONG, LONG, LONG);
