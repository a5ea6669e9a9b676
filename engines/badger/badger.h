// How programs scan cheques with a Korvel 7: the functions that badger.dll exports.
//
//     OptionalLibrary badger("badger.dll", {"DvqInit", "DvqScanOne"});
//     badger.Find<decltype(DvqInit)>("DvqInit")("cheques.ini", "cheques.cal", 3, 0);  // target 3 of the first adapter
//     DvqResult result;
//     badger.Find<decltype(DvqScanOne)>("DvqScanOne")("front.bmp", "back.bmp", &result, sizeof result);
//     std::puts(result.codeLine);
//
// They answer 0 or the number of what went wrong (korvel::Problem), and 1 when they were called wrongly. How cheques are
// scanned stands in section "ACQ. SETUP" of the profile file, which begins with what the scanner is set to. Without a folder
// in its name it lies in the Windows folder; all other files lie in the current one then.
//
// Several programs may use one scanner, but only one has it from DvqOpenScan to DvqCloseScan. To the others it isn't ready
// meanwhile, though they may ask for its status. tools/acquire/badger_scan.cpp is a whole example.
#pragma once

#include "platform/types.h"

namespace korvel {

enum Problem : int {
    CalledWrongly = 1,
    NoDocument = 62000,
    TwoDocuments = 62001,
    PaperIsJammed = 62002,
    NoCodeLine = 62003,
    CoverIsOpen = 62004,
    DocumentLost = 62005,
    SorterProblem = 62006,
    PageNeverEnds = 62007,
    StillBusy = 62008,
    NoScanner = 62020,
    ImprinterIsNotReady = 62021,
    NoMemory = 62022,
    NotOpen = 62023,
    ImprinterProblem = 62024,
    FileProblem = 62025,
    BadSerialNumber = 62027,
    DocumentTooLong = 62028,
    NoSuchSide = 62040,
    Cancelled = 62041,
    NoGainFound = 62042,
    NoExposureFound = 62044,
    StatusFailed = 62100,
    ErrorsFailed = 62101,
    SensorFailed = 62102,
    ConfigurationFailed = 62103,
    CalibrationFailed = 62104,
    ConfigurationRefused = 62105,
    CalibrationRefused = 62106,
    SensorRefused = 62107,
    FeedFailed = 62108,
    EjectFailed = 62109,
    DrawInFailed = 62110,
    EndPageFailed = 62111,
    SetDeviceFailed = 62112,
    ReadDeviceFailed = 62113,
    ImprintFailed = 62114,
    WakeImprinterFailed = 62115,
    NotReady = 62116,  // or another program is scanning
    ReadFailed = 62117,
    LinesFailed = 62118,
    AlreadyOpen = 62323,
};

}  // namespace korvel

// What is known of a document after its scan.
struct DvqResult {
    char codeLine[100] = {};  // ends with a zero
    DWORD lineWidth = 0;      // bytes of a line that come from the scanner for one side
    DWORD reserved[7] = {};
    DWORD fedAt = 0;  // GetTickCount
};
static_assert(sizeof(DvqResult) == 34 * 4);

// Room for an image in place of a file. What doesn't fit is cut off.
struct DvqImage {
    void* data = nullptr;
    DWORD size = 0;
};

// ---- First of all
int DvqInit(const char* profile, const char* calibrationFile, WORD target, WORD adapter);

// ---- Scanning. Files take the place of older ones once their image is whole; that of a side which isn't scanned is deleted.
// A bitmap in grey whose name ends in .jpg becomes a JPEG file, as good as "JPeg_Quality" of the profile says.
int DvqOpenScan();
int DvqScanDoc(const char* front, const char* back, void* result, DWORD length);
int DvqScanDocToMem(const DvqImage* front, const DvqImage* back, int value, void* result, int length);
int DvqCloseScan();
int DvqScanOne(const char* front, const char* back, void* result, int length);  // all three
// The front goes into one more file, in black and white: dots from `threshold` (0 to 255) on are white. Answers 1.
int DvqRedDropOut(int, BYTE threshold, const char* file);
int DvqEject(int, int);  // documents leave by themselves

// The same step by step.
int BVn_OpenScan();
int BVn_FeedDoc();
int BVn_ScannerGetImage(const char* front, const char* back, void* result, int length);
int BVn_CloseScan();

// ---- The scanner
int DvqGetStatus(short* states, short* errors);  // korvel::State and korvel::Error in status.h
int DvqClearErrors();
int DvqReadCounters(int* minutes, int* documents);  // in tens
int DvqSetCounters(int minutes, int documents);
int DvqReadSN(char* text);  // 17 bytes: 16 hexadecimal digits and a zero
int DvqSetSN(const char* text);
int DvqUpdPrtString(int isText, const char* text);  // what the next scans print; 0: the bitmap of the profile
// Asks for a white sheet. `speed` is "Acq: CCD speed" of the profile; the flags are korvel::CalibrationStep. Both speeds
// share their gains: after CalibrateAll for the one, the other only wants EvenOut.
int DvqCalib(int speed, int flags);
int DvqUpdateFirmw(const char* file);
int DvqInfo(HWND window);  // shows who it is and what it has done

namespace korvel {
enum CalibrationStep {
    CalibrateFront = 0x01,
    CalibrateBack = 0x02,
    FindExposure = 0x04,
    ClearExposure = 0x08,
    EvenOut = 0x10,
    ClearDarkLevels = 0x20,
    Reset = 0x40,
    FindGain = 0x80,
    CalibrateAll = CalibrateFront | CalibrateBack | FindGain | EvenOut,
};
}

// ---- For technicians
int scsi_tx_cmd(DWORD word, int length, const void* data);  // 0, or -1 when it failed
int scsi_rx_cmd(DWORD word, int length, void* data);
int DvqMessage(int, int);
int DvqVn();
int DvrVn();
double Vn_get_clock();
