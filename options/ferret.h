// "ferret.dll": options of the Velmor scanners. Its host, a scanner driver, hands over three records, and everything that
// the user sets lands in them:
//
//     initOptDll(&scanner, &data, &host);            // 1 when the records can be used
//     ExtOptRequest request{.function = DPE_FUNC_DIALOGSHOW, .language = 9};
//     extOpt(SCN_EXT_OPTIONS, &request);             // afterwards data.front->threshold and so on are new
#pragma once

#include "options/option_library.h"
#include "options/shared/index_blocks.h"

// --- What the scanner is ---

struct VelmorInquiry {
    BYTE reserved[8] = {};
    char vendor[8] = {};
    char product[16] = {};
    char revision[4] = {};
};

enum VelmorMethod : LONG { VelmorFixed, VelmorAuto, VelmorClarix };  // how a page becomes black and white

struct VelmorRanges {
    BYTE reserved[2] = {};
    BYTE firstMethod = 0, lastMethod = 0;
    struct {
        BYTE reserved1 = 0, first = 0, last = 0, reserved2 = 0;
    } levels[2];  // of VelmorAuto and VelmorClarix
};

struct VelmorAbilities {
    LONG reserved1 = 0;
    LONG sides = 0;
    LONG lastDoubleFeedMode = 0;  // the highest VelmorDoubleFeed; 0: it can't look for them
    LONG canSkipLengthControl = 0;
    LONG canFeedByHand = 0;
    LONG clarixFilters = 0;
    LONG handlesThreshold = 0, handlesAutoThreshold = 0, handlesClarixContrast = 0;
    LONG reserved2[3] = {};
    LONG hasIndex = 0;
    LONG doubleFeedSensor = 0;  // 0: can't tell where on the sheet
    LONG cleansRollers = 0;
    LONG calibratesWhite = 0;
};

inline constexpr LONG velmorRevision = 16;

struct VelmorScanner {
    INT_PTR revision = velmorRevision;
    const VelmorInquiry* inquiry = nullptr;
    void* reserved1[2] = {};
    const VelmorRanges* ranges = nullptr;
    void* reserved2[2] = {};
    const VelmorAbilities* abilities = nullptr;
};

// --- What is set ---

struct VelmorSide {
    BYTE reserved1[23] = {};
    BYTE threshold = 0;  // of darkness: more of it is black, so higher is lighter
    BYTE reserved2[17] = {};
    BYTE method = 0;
    BYTE level = 0;  // of the method; 0 for VelmorFixed
    BYTE reserved3[4] = {};
    BYTE fill = 0;  // VelmorFill
    BYTE reserved4[15] = {};
    BYTE clarix = 0;  // VelmorFilter
};
static_assert(sizeof(VelmorSide) == 64);
enum VelmorFill : BYTE { FillBesideSkewed = 1, FillBelowShort = 2 };  // black instead of white
enum VelmorFilter : BYTE { FilterNumber = 63, TrackBrightness = 64, TrackContrast = 128 };

struct VelmorDevice {
    BYTE reserved[8] = {};
    BYTE doubleFeedMode = 0;  // VelmorDoubleFeed
    BYTE skipsLengthControl = 0;
    BYTE feedsByHand = 0;
};
enum VelmorDoubleFeed : BYTE {
    DoubleFeedActive,
    DoubleFeedReduced,
    DoubleFeedAtStart,
    DoubleFeedBehindStart,
    DoubleFeedInactive
};

struct VelmorData {
    VelmorSide* front = nullptr;
    VelmorSide* back = nullptr;
    void* reserved1[3] = {};
    VelmorDevice* device = nullptr;
    void* reserved2[16] = {};
    IndexParameterBlock* indexParameters = nullptr;
    IndexControlBlock* indexControl = nullptr;
    IndexValueBlock* indexValues = nullptr;
};

// --- What the host does when asked ---

enum VelmorTask : LONG { AskTask, StartTask, StopTask };
enum VelmorCleaning : LONG { CleaningRuns = 0, CleaningEnded = 1 };  // else it has failed
enum VelmorCalibration : LONG {
    CalibrationFailed = -2,
    CalibrationReady = 0,
    CalibrationRuns = 1,
    CalibrationDone = 2
};

struct VelmorHost {
    void (*optionsChanged)();
    // The index of the last sheet: texts, each with its zero, in the order of the texts 5400 to 5423. Answers its length.
    LONG (*lastIndex)(char* record, LONG size);
    // (1, 0): the index set-up has changed. (-1, VelmorTask): white calibration; answers VelmorCalibration.
    LONG (*indexOrCalibration)(LONG subject, LONG task);
    void (*aroundCounters)(LONG isOnError, LONG isOver);  // while the user confirms the counters
    LONG (*cleanRollers)(LONG task);                      // VelmorTask; answers VelmorCleaning
};
