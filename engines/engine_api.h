// How programs drive a scanner through one of the engines:
//
//     Engine engine("shrew.dll");                  // or "F1872.dll" for tenrec, or "dormouse.dll"
//     engine.InitializeDriver();
//     engine.InitializeScanner();                  // finds the scanner
//     engine.GetScannerAbilityEx(&ability);        // before any scan: the engine remembers what it says
//     engine.SetScanParameter(&page);              // while the lamp warms up it fails with 164
//     engine.SetGammaTable(curve, 0, 256);         // as you like; SetScanParameter has put them back
//     engine.StartScan();
//     engine.ReadScan(&status, buffer, size);      // whole lines, until all of the page has come
//     engine.StopScan();                           // on the thread that has started it
//
// Each answers 1, or 0 when something went wrong; GetScannerStatusEx tells what. With ScanMethod::BothSides each sheet goes
// through this twice: the second page is its back. tools/acquire is a whole program.
//
// Measures are in 1/300 inch. Lines come without gaps, from the top: black and white with 1 for black, grey with 0 for
// black, colour as red, green and blue.
#pragma once

#include <span>

#include "platform/system/module.h"
#include "platform/types.h"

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

enum Status : int { ScannerIsWarmingUp = 164 };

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
    BYTE Invert = 0;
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

    // What went wrong last. Asking clears it.
    int Status() const {
        LONG status = 0;
        return GetScannerStatusEx(nullptr, nullptr, nullptr, &status) ? status : 0;
    }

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
    const EngineFunction<BOOL(BOOL (*goesOn)(DWORD waited))> AskWhileWaiting{module_, "AskWhileWaiting"};
    const EngineFunction<BOOL()> LampOn{module_, "LampOn"};
    const EngineFunction<BOOL(BYTE* hasPaper)> GetADFStatus{module_, "GetADFStatus"};
    const EngineFunction<BOOL(BYTE*, BYTE*, BYTE*, LONG* status)> GetScannerStatusEx{module_,
                                                                                     "GetScannerStatusEx"};
};
