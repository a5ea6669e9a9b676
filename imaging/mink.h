// The page filters of "mink.dll": deskew, crop, tone, binarisation and clean-up of a bitmap in memory.
//
//     const HMODULE mink = LoadLibrary("mink.dll");
//     auto* execute = FindExport<decltype(ZELK_ImgFlt_Execute)>(mink, "ZELK_ImgFlt_Execute");
//     const int error = execute(&image, &parameters);
//     const void* result = image.outBuffKind == 1 ? GlobalLock(image.hOutBuff) : image.pOrgImg;
//
// LoadLibrary and FindExport are in platform/system/module.h, GlobalLock in platform/system/memory.h.
// Calls keep no state and may run side by side.
#pragma once

#include "platform/types.h"

enum ImageFilterError : int {
    IMG_FLT_OK = 0,
    IMG_FLT_ERR_GAMMA = 1,
    IMG_FLT_ERR_WLEVEL = 2,
    IMG_FLT_ERR_BINARY = 3,
    IMG_FLT_ERR_DITHER = 4,
    IMG_FLT_ERR_SUBAREA = 5,
    IMG_FLT_ERR_DTH = 6,
    IMG_FLT_ERR_ASEPARATION = 7,
    IMG_FLT_ERR_REMOVENOISE = 8,
    IMG_FLT_ERR_INVERT = 9,
    IMG_FLT_ERR_MEMORY = 10,
    IMG_FLT_ERR_VERSION = 11,
    IMG_FLT_ERR_OTHERS = 12,
};

// Rows are padded to 32 bits. 1 bit: 1 is black, the leftmost pixel is the highest bit; 4 and 8 bits: the
// largest value is white.
struct ZELK_IMG_INF {
    BYTE* pOrgImg = nullptr;  // with dataDIB a bitmap: header of 40 bytes, palette, rows; else the first row
    DWORD dwWidth = 0;
    DWORD dwHeight = 0;
    BYTE bitsPixel = 0;  // 1, 4, 8 or 24
    BYTE dataDIB = 1;
    BYTE dataUpDown = 0;  // 1: the bottom row comes first
    BYTE orderRGB = 0;  // 1: blue, green, red; 2: luminance and two colour differences; else red, green, blue
    BYTE inLineAlign = 32;  // bits
    BYTE outLineAlign = 32;
    BYTE outBuffKind = 0;  // out: 1 when the result is in the movable block hOutBuff, which the caller frees
    BYTE reserved = 0;
    HGLOBAL hOutBuff = 0;
    DWORD imgDpiX = 0;
    DWORD imgDpiY = 0;
};

enum BinaryMode : BYTE {
    FixedThreshold = 0,
    Halftone = 1,
    DynamicThreshold = 2,
    TextAndPhoto = 3,
    KeepLevels = 99,
};

// A part of the page that is made black and white in its own way.
struct ZELK_SUB_PRM {
    BYTE enable = 0;
    BYTE reserved1[3] = {};
    DWORD dwLeft = 0;
    DWORD dwTop = 0;
    DWORD dwWidth = 0;
    DWORD dwHeight = 0;
    BYTE gamma = 0;
    BYTE reserved2[3] = {};
    BYTE Gs[256] = {};
    BYTE binaryMode = 0;  // FixedThreshold, else Halftone
    BYTE halftoneKind = 0;
    BYTE brightness = 0;  // 128 or 0: as it is
    BYTE threshold = 0;
    BYTE reserved3[64] = {};
};
static_assert(sizeof(ZELK_SUB_PRM) == 348);

constexpr BYTE sizeIsKnown = 0xA5;

// Where the paper lies on an image, as it was before the call and with its rows in that order.
struct PaperOnImage {
    double middleX = 0, middleY = 0, angle = 0;  // pixels; degrees, clockwise
    LONG width = 0, lines = 0;
    BYTE isSought = 0, isSeen = 0;
    BYTE reserved[6] = {};
};

// Drivers fill in more than the filters use: rotAngle, detectionLevel, dth_mode, flip_V, scannerID and mtf to
// bkgdColor change nothing, nor do gamma and Gs of a sub-area.
struct ZELK_IMG_PRM {
    WORD verNo = 2;      // below 2: without fixedPosition and contrast
    BYTE deskew = 0;     // 0: off; 2: by deskewAngle; else by the page's edges
    BYTE smoothing = 0;  // rotated pixels are blended
    DWORD fixSizeX = 0;  // size after deskewing, 0: as it is
    DWORD fixSizeY = 0;
    BYTE reserved1[4] = {};
    double deskewAngle = 0;  // radians; out: the angle by which the page was turned
    BYTE crop = 0;           // 0: off; 1: to the page's edges; 2: to the corners below
    BYTE fixedPosition = 0;  // page in the fixed size: 1 left, 2 right, else centred
    WORD rotAngle = 0;
    LONG cropTopX = 0;  // the topmost, lowest, leftmost and rightmost point of the page; out with crop 1
    LONG cropTopY = 0;
    LONG cropBtmX = 0;
    LONG cropBtmY = 0;
    LONG cropLftX = 0;
    LONG cropLftY = 0;
    LONG cropRitX = 0;
    LONG cropRitY = 0;
    BYTE gamma = 0;  // 1: apply the tone tables
    BYTE reserved2[2] = {};
    BYTE detectionLevel = 0;
    BYTE Gr[256] = {};  // red, and grey pages
    BYTE Gg[256] = {};
    BYTE Gb[256] = {};
    BYTE whiteLevel = 0;  // 1: the paper becomes white
    BYTE binaryMode = KeepLevels;
    BYTE bright = 0;  // 128 or 0: as it is
    BYTE threshold = 0;
    BYTE contrast = 0;      // 128 or 0: as it is
    BYTE halftoneKind = 0;  // 0: error diffusion; 1 to 4: patterns
    BYTE dth_level = 0;     // sensitivity of the dynamic threshold, 0 to 4
    BYTE dth_mode = 0;
    ZELK_SUB_PRM subAreas[3];
    WORD noise_matrix = 0;  // the largest speck to remove, in pixels; 0: off. 5 takes full stops at 300 dpi
    BYTE noise_kind = 0;    // 0: white specks, else black ones
    BYTE flip_H = 0;        // 1: mirror left to right
    BYTE flip_V = 0;
    BYTE autoBdrRmvl = 0;     // 1: what lies beside the page becomes white
    BYTE invert = 0;          // 1: invert
    BYTE blackLevel = 0;      // what is darker, or the same, is background
    WORD borderInterval = 0;  // width of a white frame in pixels
    BYTE reserved3 = 0;
    BYTE scannerID = 0;
    LONG lmtABR = 0;    // -1: remove the border everywhere; else not deeper than this inside the page's edges
    BYTE maskSide = 0;  // 1 left, 2 right: a strip that counts as background when edges are looked for
    BYTE reserved4[3] = {};
    WORD maskWidth = 0;
    BYTE reserved5[2] = {};
    BYTE mtf = 0;
    BYTE led = 0;
    BYTE colortoGray = 0;
    BYTE sRGB = 0;
    BYTE backUniform = 0;
    BYTE bkgdColor = 0;
    WORD chgResolution = 0;  // see ZELK_ImgFlt_Execute_With_Distin_CLBW
    BYTE knowsSize = 0;      // sizeIsKnown: the caller has filled in what follows; others needn't clear it
    BYTE trimsHalfDots = 0;  // 1: with crop 2, too, dots at the edges that are half backing are left out
    WORD paperWidth = 0;     // the chosen size in pixels, for edges that nobody can see; 0: any
    WORD paperLines = 0;
    BYTE isOnWhite = 0;  // 1: white lies behind the page: print tells how it lies, corners become white
    BYTE reserved6[5] = {};
    // Noted in records that are only read, too: so the next call with this image needn't look.
    mutable PaperOnImage paper;
};
static_assert(sizeof(ZELK_IMG_PRM) == 1968);

// Runs the filters that `parameters` ask for, and describes the result in `image`. Bitmaps (dataDIB 1) that have room for it
// hold it; otherwise a page of another size, depth or angle comes in a block of its own, and pOrgImg isn't the result. After an
// error the image is as the filters before it left it.
// What doesn't suit the page is an error: whiteLevel and the threshold unless it is grey, invert in colour, noise_matrix unless
// the result is black and white.
int ZELK_ImgFlt_Execute(ZELK_IMG_INF* image, ZELK_IMG_PRM* parameters);

struct ColorMatrix {
    LONG m[9];   // a row for each result
    LONG shift;  // bits by which each sum is shifted right; the low byte counts
};

enum LineColors : BYTE {
    ThreePlanes = 0,   // each line: three planes
    SharedPlanes = 1,  // each two lines: plane 2 (shared), plane 1, plane 0 (shared), plane 1 of the second
};

// Lines of colour planes, `width` bytes each, in place. With `split` the right half takes `rightMatrix`.
void ZELK_ImgFlt_AdjustRGB(BYTE* planes, int width, int lines, int mode, int split, const ColorMatrix* matrix,
                           const ColorMatrix* rightMatrix);

// --- Both sides of a sheet in one picture ---

enum ComposePlacement : BYTE { BackRight = 0, BackLeft = 1, BackBelow = 2, BackAbove = 3 };

struct ComposeParams {
    BYTE placement = BackRight;
    BYTE reserved[5] = {};
};
static_assert(sizeof(ComposeParams) == 6);

// `composed` becomes a bitmap in a movable block of its own. It's as deep as the deeper image; what neither
// covers is white.
int ImgFlt_ComposeImg(const ZELK_IMG_INF* front, const ZELK_IMG_INF* back, const ComposeParams* parameters,
                      ZELK_IMG_INF* composed);

// --- What is on the page ---

struct ColorDistinctionParams {
    WORD colorRatio = 0;       // coloured pixels that make a colour page, in 1/10000
    WORD margin = 0;           // pixels along the edges that don't count
    BYTE ignoreBackColor = 0;  // 1: the paper's own colour doesn't count
    BYTE reserved[31] = {};
};
static_assert(sizeof(ColorDistinctionParams) == 36);

struct BlankDistinctionParams {
    BYTE enable = 1;
    BYTE level = 128;   // what is darker is content
    WORD inkRatio = 0;  // print up to which a page is blank, in 1/10000
    WORD margin = 0;    // pixels along the edges that don't count
    BYTE reserved[30] = {};
};
static_assert(sizeof(BlankDistinctionParams) == 36);

enum ColorVerdict : int { ColorPage = 0, BlackAndWhitePage = 1 };
enum BlankVerdict : int { BlankPage = 0, PageWithContent = 1 };

// Both only look at the image. `parameters` say what is beside the page (blackLevel).
int ImgFlt_Distin_CLBW(const ZELK_IMG_INF* image, const ZELK_IMG_PRM* parameters,
                       const ColorDistinctionParams* distinction, int* verdict);
int ImgFlt_Distin_Blank(const ZELK_IMG_INF* image, const ZELK_IMG_PRM* parameters,
                        const BlankDistinctionParams* distinction, int* verdict);

// Tells what a 24-bit page is, and runs the filters for it: `color`, or `binary` on the page made grey. With
// chgResolution a colour page goes out at that resolution; fixSizeX and fixSizeY of `color` are sizes at it,
// the corners are those of the scanned page.
int ZELK_ImgFlt_Execute_With_Distin_CLBW(ZELK_IMG_INF* image, ZELK_IMG_PRM* binary, ZELK_IMG_PRM* color,
                                         const ColorDistinctionParams* distinction, int* verdict);

// What a sheet with a patch code asks for.
enum ControlSheet : int {
    NoControlSheet = 0,
    SeparateJobs = 0x0100,            // patch T
    ScanOneSide = 0x0200,             // patch 1
    ScanBothSides = 0x0201,           // patch 2
    ScanWithoutHalftone = 0x0300,     // patch 3
    ScanWithPattern = 0x0301,         // patch 4
    ScanWithErrorDiffusion = 0x0302,  // patch 6
};

// Reads the bars from top to bottom or from left to right. `mirrored`: the image is a mirror image;
// `inverted`: black and white are exchanged; `reserved` is 0.
int ImgFltRecognizeControlSheet(const ZELK_IMG_INF* image, int mirrored, int reserved, int inverted);

// Nonzero when pages of this class of scanner can be deskewed without a black backing (isOnWhite). Cropping
// needs one.
int ImgFltIsSupportDskwCrpEnhMode(int modelClass);

// --- Published, but called by nobody ---

int fnZelk_ImgFlt();  // 42
extern int nZelk_ImgFlt;
