// "otter.dll": options of the Parvex TQ scanners. All values stay with its host, a scanner driver; otter asks for them and
// sets them through one function:
//
//     ParvexFunctions functions{.exchange = &Exchange};
//     initOptDll(&info, nullptr, &functions);
//     ExtOptRequest request{.function = DPE_FUNC_READPROFILE, .profile = file, .section = "Parvex"};
//     extOpt(SCN_EXT_OPTIONS, &request);             // Exchange(SD_INPUTMODE, 0, SET_VAL, &number) and so on
#pragma once

#include "options/option_library.h"

// --- What the scanner is ---

struct ParvexDriver {
    LONG revision = 0;
    BYTE reserved[252] = {};
};

struct ParvexBoard {
    char firmware[16] = {};
    char bootloader[16] = {};
    BYTE version = 0;
    BYTE switches = 0;
    BYTE reserved1[2] = {};
    DWORD serialNumber = 0;
    BYTE reserved2[4] = {};
    BYTE installedBoards = 0;  // a bit each
    BYTE level = 'A';          // 'D' has gamma tables
    BYTE reserved3[210] = {};
};

struct ParvexScanner {
    char name[32] = {};
    char firmware[16] = {};
    char firmwareDate[16] = {};
    BYTE hasBack = 0, hasColour = 0, hasGrey = 0, hasBlackAndWhite = 0, hasEndorser = 0;
    BYTE reserved[187] = {};
};
static_assert(sizeof(ParvexDriver) == 256 && sizeof(ParvexBoard) == 256 && sizeof(ParvexScanner) == 256);

struct ParvexInfo {
    INT_PTR reserved[2] = {};
    const ParvexDriver* driver = nullptr;
    const ParvexBoard* board = nullptr;
    const ParvexScanner* scanner = nullptr;
};

// --- What is set ---

// A number (LONG) where nothing else is said. Those from SD_THRESHOLD_OPTION to SD_USE_COLORFILTER_CORRECTION are there
// for each side.
enum ParvexValue : LONG {
    SD_FRAME = 10,      // ParvexFrame; side 1
    SD_COLORMODE = 20,  // ParvexImages
    SD_ROTATION = 60,   // of the pages of each side, in quarter turns
    SD_ENDORSER_ONOFF = 1001,
    SD_IA_ON_OFF = 2000,         // an image header
    SD_IA_RECALL_MODE = 2002,    // the index mode
    SD_THRESHOLD_OPTION = 3000,  // ThresholdOptions
    SD_DESKEW_OPTION = 3100,     // DeskewOptions
    SD_CAMERA_MODE = 3200,       // ParvexCamera
    SD_USE_KFACTOR = 3300,
    SD_KFACTOR = 3310,  // KFactors
    SD_USE_GRAYFILTER = 3400,
    SD_GRAYFILTER = 3410,  // a level for each colour: 65536 bytes
    SD_USE_GAMMATABLE_GRAY = 3500,
    SD_GAMMATABLE_GRAY = 3510,  // 256 bytes
    SD_USE_GAMMATABLE_COLOR = 3600,
    SD_GAMMATABLE_COLOR = 3610,  // blue, green and red: 768 bytes
    SD_USE_COLORFILTER = 3700,
    SD_COLORFILTER = 3710,  // a colour for each colour: 65536 words
    SD_USE_COLORFILTER_CORRECTION = 3750,
    SD_RSOD_ON_OFF = 4000,   // keeps the latest images for previews
    SD_RSOD_INFO = 4001,     // ParvexPreviewInfo
    SD_RSOD_IMG_NO = 4002,   // the sheet that is previewed
    SD_RSOD_PROCESS = 4003,  // ParvexPreview
    SD_LENGTHCONTROL = 10000,
    SD_INPUTMODE = 10001,   // ParvexInput
    SD_ULTRASONIC = 10002,  // ParvexDoubleFeed
    SD_FEEDERADJUST = 10003,
    SD_IGNORE_PAPERSTATUS_TIMEOUT = 10004,
    SD_INTERLEAVED_SCAN_COMMANDS = 10005,
    SD_TESTMODE = 10006,
    SD_ERROR_HANDLING = 10007,
    SD_SCANNERBUFFER = 10008,
};

enum ParvexOperation : LONG {
    SET_VAL,  // the host may put something else in its place
    GET_VAL,
    GET_MIN,
    GET_MAX,
    TEST_VAL,
    SET_DEFAULT,
    GET_DEFAULT,
    SET_PANELMODE,  // ParvexPanelMode
    GET_PANELMODE,
    GET_PANELMAX,
    PREVIEW_OPEN,     // images as they are scanned
    PREVIEW_PROCESS,  // and what the options make of them
};

enum ParvexPanelMode : LONG { PanelSets, PanelShows, PanelDecides };  // then the host's value doesn't count

// `side` is 0 for the whole scanner, 1 for the front and 2 for the back. Answers 0 when it has worked.
using ParvexExchange = LONG(LONG value, LONG side, LONG operation, void* data);

struct ParvexFunctions {
    ParvexExchange* exchange = nullptr;
};

enum ParvexImages : DWORD {
    FrontBlackAndWhite = 0x1,
    FrontGrey = 0x2,
    FrontColour = 0x4,
    BackBlackAndWhite = 0x10000,
    BackGrey = 0x20000,
    BackColour = 0x40000,
};
enum ParvexCamera : LONG { ColourCamera, GreyCamera };
enum ParvexInput : LONG { InputStacker, InputSeparation, InputManual };
enum ParvexDoubleFeed : LONG { DoubleFeedOff, DoubleFeedOn, DoubleFeedOnTop, DoubleFeedOnBottom };

struct ParvexFrame {
    BYTE reserved1[44] = {};
    LONG crop = 0;  // short sheets have short pages
    BYTE reserved2[16] = {};
};

struct ParvexPreviewInfo {  // sheets that can be previewed; both 0: none
    LONG first = 0, last = 0;
    LONG reserved[6] = {};
};

// Bitmaps with their header and colours in front; they stay the host's.
struct ParvexPreview {
    struct Images {
        const void *colour = nullptr, *grey = nullptr, *blackAndWhite = nullptr;
    };
    struct Side {
        Images scanned, processed;
    };
    Side sides[2];
    BYTE reserved[160] = {};
};
static_assert(sizeof(ParvexPreview) == 256);

struct DeskewOptions {
    BYTE doDeskew = 0, threshold = 0, red = 0, green = 0, blue = 0;  // weights of the colours
    BYTE maxError = 0, defectFactor = 0, minBorderSize = 0, minimumBorders = 0, minDocColorPoints = 0;
    BYTE cropOnly = 0, gradError = 0;
    DWORD fillColor = 0;
    BYTE fillColorGray = 0, mode = 0, borderDetection = 0, maxShrink = 0;
    WORD minRatio = 0, maxRatio = 0;
    BYTE reserved[40] = {};
};
static_assert(sizeof(DeskewOptions) == 64);

struct ThresholdOptions {
    BYTE staticThreshold = 0, useBackTracker = 0, dynamicThreshold = 0, windowSize = 0;
    BYTE darkAreaDetection = 0, noiseRemoval = 0, noiseThreshold = 0, destFrame = 0;
    BYTE reserved[8] = {};
};
static_assert(sizeof(ThresholdOptions) == 16);

struct KFactors {  // what is grey of each colour; 255 is all
    BYTE red = 0, green = 0, blue = 0, reserved = 0;
};

// Argument of CHK_COLVECTOR: whether the scanner can take these images, and which come nearest.
struct ParvexColourVector {
    enum Task : LONG { UseNone = -1, TestCurrent, TestThese };

    DWORD size = sizeof(ParvexColourVector);
    DWORD reserved1 = 0;
    DWORD images = 0;  // ParvexImages; 0 with TestCurrent: those that are set
    BYTE reserved2[24] = {};
    LONG task = TestCurrent;
};
static_assert(sizeof(ParvexColourVector) == 40);
