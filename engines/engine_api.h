// How programs drive a scanner through one of the engines, here with all that lies in its feeder:
//
//     Engine engine("shrew.dll");  // or "F1872.dll" for tenrec, or "dormouse.dll"
//     EngineAbilityEx ability;
//     EngineScanParam page{.ScanMode = engine::Grey, .ScanMethod = engine::Feeder, .BitsPerPixel = 8};
//     std::vector<BYTE> pixels(std::size_t{page.PixelNum} * page.LineNum);
//     BYTE hasPaper = 0, status = 0;
//     engine.InitializeDriver();
//     engine.InitializeScanner();            // finds the scanner
//     engine.GetScannerAbilityEx(&ability);  // before any scan: the engine remembers what it says
//     while (engine.GetADFStatus(&hasPaper) && hasPaper) {
//         while (!engine.SetScanParameter(&page) && engine.LastError() == engine::ScannerIsWarmingUp) Sleep(500);
//         const BOOL isScanned = engine.StartScan() &&
//                                engine.ReadScan(&status, pixels.data(), static_cast<DWORD>(pixels.size()));
//         if (!engine.StopScan() || !isScanned) break;  // it follows in any case
//     }
//     engine.TerminateDriver();
//
// Sleep is in platform/system/sync.h. Each function answers 1, or 0 when something went wrong; LastError tells what. A page may
// be read some lines at a time. SetGammaTable comes behind SetScanParameter, which puts all tones back. Who wants all sheets
// alike may set up the first page alone. With ScanMethod::BothSides each sheet goes through this twice: the second page is its
// back. tools/acquire is a whole program.
//
// Measures are in 1/300 inch. Lines come without gaps, from the top: black and white with 1 for black, grey with 0 for
// black, colour as red, green and blue.
#pragma once

#include <span>

#include "platform/system/module.h"
#include "platform/types.h"

// X's headers say "Status" for int. Behind them a program asks LastError.
#pragma push_macro("Status")
#undef Status

namespace engine {

enum ScanMode : BYTE { LineArt, Halftone, Grey, Colour, ColourByLine };
enum ScanMethod : BYTE { Glass = 0, Feeder = 1, Film = 2, BothSides = 4, BackOnly = 5 };

namespace ext {                                 // bits of ExtScanParam
inline constexpr WORD IsExtended = 0x8000;      // the fields from RExposure on count
inline constexpr WORD HasResolutions = 0x1000;  // XResolution and YResolution, too
inline constexpr WORD HasMatrix = 0x0200;       // shrew: a colour matrix, and
inline constexpr WORD HasCode = 0x0400;         // the number of a colour code
inline constexpr WORD FineTones = 0x2000;
inline constexpr WORD Calibrates = 0x0800;        // dormouse evens out its sensor only when it's told
inline constexpr WORD KeepsCalibration = 0x4000;  // when the scanner could do with a new one, but needn't
}  // namespace ext

// Why functions fail. Engines have other numbers, too: the table in tools/acquire/engine_scan.cpp has words for them.
enum Status : int {
    PaperIsJammed = 103,
    CoverIsOpen = 104,
    FeederIsEmpty = 105,  // by StartScan; with dormouse SetScanParameter fails with 151
    ScannerIsSilent = 123,
    ScannerIsMissing = 129,
    ScannerIsTaken = 150,     // by another program, or by a call of this one that is under way
    ScannerIsReserved = 162,  // the same with shrew
    PageIsImpossible = 151,
    ScannerIsWarmingUp = 164,
    // The sheet was shorter, and the rest of the page is white. dormouse tells it as the status of ReadScan.
    PageHasEnded = 183,
};

}  // namespace engine

#pragma pack(push, 1)

struct EngineScanParam {
    WORD Left = 0, Top = 0, Width = 2550, Length = 3300;
    WORD PixelNum = 2550, LineNum = 3300;  // of the page that is wanted
    BYTE ScanMode = engine::LineArt;
    BYTE ScanMethod = engine::Glass;
    BYTE BitsPerPixel = 1;  // 1 with the first two modes, 8 with grey, 24 with colour; else it fails with 117
    BYTE ScanSpeed = 1;
    signed char Contrast = 0, Brightness = 0;
    BYTE HTPatternNo = 1;
    BYTE Highlight = 255, Shadow = 0;
    BYTE ColorFilter = 0;  // grey and line art: the light that is used, 1 red, 2 green, 3 blue
    BYTE Invert = 0;       // shrew knows no negatives
    BYTE ReadStatus = 0;
    WORD ExtScanParam = 0;
    WORD RExposure = 100, GExposure = 100, BExposure = 100;  // percent
    WORD XResolution = 0, YResolution = 0;
    BYTE own[35] = {};  // each engine has something else here
};
static_assert(sizeof(EngineScanParam) == 71);

struct EngineAbility {  // shrew fills the first 34 bytes
    char vendor[8];
    char revision[4];
    WORD opticalResolution, xResolution, yResolution;
    BYTE kind, isComplete, modes;
    BYTE paths;  // 20h: there is a feeder; 04h: it scans both sides
    WORD glassWidth, glassLength, feederWidth, feederLength;
    BYTE reserved30;
    BYTE halftones;
    BYTE hasOwnTones[2];
    WORD filmWidth, filmLength;
    BYTE reserved38[6];
};
static_assert(sizeof(EngineAbility) == 44);

struct EngineAbilityEx {
    char vendor[12];
    char product[20];
    char revision[8];
    char interface[12];
    char target[8];
    BYTE halftoneNumbers[8];
    DWORD abilities[2];
    BYTE reserved76[4];
    WORD glassWidth, glassLength, feederWidth, feederLength;
    WORD opticalResolution;
    WORD lowestX, lowestY, highestX, highestY;  // resolutions
    WORD modes, paths;
    BYTE reserved102[2];
    BYTE depths[2];
    BYTE halftones, diffusions;
    BYTE lineArtStep, greyStep, colourStep, halftoneStep, diffusionStep,
        fourBitStep;  // pixels: widths are multiples
    BYTE reserved114[4];
    DWORD features;
    WORD filmWidth, filmLength;
    WORD shadingTarget;
    BYTE reserved128[14];
};
static_assert(sizeof(EngineAbilityEx) == 142);
inline constexpr DWORD savesPower = 0x4000;  // of the first word of "abilities"

#pragma pack(pop)

// A command of the caller's own, for PassThroughCmd.
struct EngineCommand {
    std::span<const BYTE> bytes;
    std::span<BYTE> data;  // behind it, or room for the answer
    bool isToScanner = false;
    std::size_t* missing = nullptr;  // gets how many bytes of the room stayed empty
};

template <typename>
class EngineFunction;

// An engine that lacks the function fails when it is called.
template <typename... Arguments>
class EngineFunction<BOOL(Arguments...)> {
  public:
    EngineFunction(HMODULE engine, const char* name)
        : function_(FindExport<BOOL(Arguments...)>(engine, name)) {}
    explicit operator bool() const { return function_; }
    BOOL operator()(Arguments... arguments) const { return function_ && function_(arguments...); }

  private:
    BOOL (*const function_)(Arguments...);
};

class Engine {
  public:
    explicit Engine(const char* file) : module_(LoadLibrary(file)) {}
    ~Engine() {
        if (module_) FreeLibrary(module_);
    }
    Engine(const Engine&) = delete;
    Engine& operator=(const Engine&) = delete;
    explicit operator bool() const { return module_ != 0; }

    // Why the last function has answered 0. Asking clears it. While all goes well there's nothing to ask: engines have an
    // error then, too.
    int LastError() const {
        LONG error = 0;
        return GetScannerStatusEx(nullptr, nullptr, nullptr, &error) ? error : 0;
    }
    int Status() const { return LastError(); }

  private:
    const HMODULE module_;

  public:
    const EngineFunction<BOOL()> InitializeDriver{module_, "InitializeDriver"};
    const EngineFunction<BOOL()> TerminateDriver{module_, "TerminateDriver"};
    const EngineFunction<BOOL(int adapter, int target)> ChooseSCSIScannerByID{module_,  // of shrew
                                                                              "ChooseSCSIScannerByID"};
    const EngineFunction<BOOL()> InitializeScanner{module_, "InitializeScanner"};
    const EngineFunction<BOOL(EngineScanParam*)> ResetScanner{module_, "ResetScanner"};
    const EngineFunction<BOOL(EngineAbility*)> GetScannerAbility{module_, "GetScannerAbility"};
    const EngineFunction<BOOL(EngineAbilityEx*)> GetScannerAbilityEx{module_, "GetScannerAbilityEx"};
    const EngineFunction<BOOL(const BYTE* table, int channel, int length)> SetGammaTable{module_,
                                                                                         "SetGammaTable"};
    const EngineFunction<BOOL(const EngineScanParam*)> SetScanParameter{module_, "SetScanParameter"};
    const EngineFunction<BOOL()> StartScan{module_, "StartScan"};
    const EngineFunction<BOOL(BYTE* status, BYTE* buffer, DWORD size)> ReadScan{module_, "ReadScan"};
    const EngineFunction<BOOL()> StopScan{module_, "StopScan"};
    // The engine is the program's until the feeder is empty; others wait, also for another scanner of this engine. Who wants no
    // more sheets says so, or ends with TerminateDriver.
    const EngineFunction<BOOL()> LeaveStack{module_, "LeaveStack"};
    const EngineFunction<BOOL()> DoCancel{module_, "DoCancel"};  // from any thread; shrew has none
    // While a command takes long `goesOn` is asked now and then, on the thread that has called; FALSE ends the command. The
    // engine is busy then: whatever `goesOn` itself calls fails.
    const EngineFunction<BOOL(BOOL (*goesOn)(DWORD waited))> AskWhileWaiting{module_, "AskWhileWaiting"};
    const EngineFunction<BOOL()> LampOn{module_, "LampOn"};
    const EngineFunction<BOOL(BYTE* hasPaper)> GetADFStatus{module_, "GetADFStatus"};
    const EngineFunction<BOOL(BYTE*, BYTE*, BYTE*, LONG* status)> GetScannerStatusEx{module_,
                                                                                     "GetScannerStatusEx"};
};

#pragma pop_macro("Status")
