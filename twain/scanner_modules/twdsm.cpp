// "twdsm_n.dll": the scanner for the data source. Most calls go to the engine as they are.
#include <algorithm>
#include <optional>

#include "twain/choices.h"
#include "twain/forwarded.h"
#include "twain/scanner_modules/engine_of_source.h"

namespace twain {
namespace {

// Loaded by the first call and kept until the source lets go of this module.
class Scanner {
  public:
    bool Open() {
        if (isOpen_) return true;
        if (!engine_) engine_.emplace(EngineOfSource(FileBeside(this, "ostrel32.ini")).c_str());
        isOpen_ = *engine_ && Keep(engine_->InitializeDriver());
        return isOpen_;
    }
    void Close() {
        if (isOpen_) engine_->TerminateDriver();
        isOpen_ = false;
        engine_.reset();
    }
    Engine* operator->() { return &*engine_; }

    // Calls what the engine has under that name.
    template <typename... Arguments>
    int Call(const char* name, Arguments... arguments) {
        if (!Open()) return 0;
        const HMODULE module = GetModuleHandle(EngineOfSource(FileBeside(this, "ostrel32.ini")).c_str());
        return Keep(EngineFunction<BOOL(Arguments...)>(module, name)(arguments...));
    }
    // Engines have a number for "nothing to report", too: it counts when something did go wrong.
    int Keep(int result) {
        status_ = result ? 0 : engine_->Status();
        return result;
    }
    int Status() {
        constexpr int noEngine = 1;
        if (!engine_ || !*engine_) return noEngine;
        const auto takeScanError = FindExport<int()>(GetModuleHandle("scan_n.dll"), "TakeScanError");
        if (const int error = takeScanError ? takeScanError() : 0) return error;
        return status_;
    }

  private:
    std::optional<Engine> engine_;
    bool isOpen_ = false;
    int status_ = 0;  // of the last call
};
Scanner scanner;

ScanState StateOfScan() {
    const auto ask = FindExport<ScanState()>(GetModuleHandle("scan_n.dll"), scanStateName);
    return ask ? ask() : ScanState{};
}

// While the back of a sheet waits, the scanner is there.
int TestScanner(HWND, ScanSettings*) {
    if (StateOfScan().isOn) return 1;
    return scanner.Open() && scanner.Keep(scanner->InitializeScanner());
}

// Its lamp warms up meanwhile.
int PrepareScan() {
    if (!TestScanner(0, nullptr)) return 0;
    scanner.Call("LampOn");
    return 1;
}
int DoCalibrationData() {
    return scanner.Call("DoCalibration", BYTE{1}, BYTE{1}, BYTE{8});
}

int OpenDeviceDriver() {
    return scanner.Open();
}
int CloseDeviceDriver() {
    scanner.Close();
    return 1;
}

// Engines tell one highest resolution, the source asks for those of grey and of colour; and it finds out by itself how wide
// steps may be when it isn't told that they are given.
int GetScannerAbilityEx(EngineAbilityEx* ability) {
    constexpr DWORD resolutionsApart = 0x04000000;
    constexpr BYTE greyAndLineArt = 0x90, sixteenBits = 0x02;
    if (!scanner.Open() || !scanner.Keep(scanner->GetScannerAbilityEx(ability))) return 0;
    ability->lowestX = ability->highestX;
    ability->lowestY = ability->highestY;
    ability->reserved76[0] = 1;
    ability->reserved76[3] = ability->abilities[0] & resolutionsApart ? 0x04 : 0;
    ability->depths[1] &= static_cast<BYTE>(~sixteenBits);  // a sample: engines have none
    if (ability->depths[1] == 0) ability->depths[1] = greyAndLineArt;
    return 1;
}

int GetScannerStatusEx(BYTE*, BYTE*, BYTE*, LONG* status) {
    if (!status) return 0;
    *status = scanner.Status();
    return 1;
}

// The glass, or a part of it, small, as the user's "cvpre.bmp"; of film the part that will be scanned. When that is about to
// happen, it's another file, so that his stays.
int PreScanFileEx(HWND window, ScanSettings* settings, EngineAbilityEx* ability, const RECT* area) {
    constexpr int dotsPerInch = 50, colour = 0x60;
    using MakeBitmap = int(HWND, HGLOBAL*, const char*, ScanSettings*, const EngineScanParam*, int);
    auto* const scan = FindExport<MakeBitmap>(GetModuleHandle("scan_n.dll"), "CreateDIB");
    if (!scan) return ModulesMissing;
    const bool isColour = ability->modes & colour;
    ScanSettings page;
    page.indicator = settings && settings->indicator;
    const bool isNegative = settings && settings->source == Negative;
    const SIZE largest = LargestPage(*ability, isNegative ? Negative : Glass);
    const auto part = [&](int ScanSettings::*start, int ScanSettings::*size, LONG most) {
        const int first = settings ? std::min(settings->*start, static_cast<int>(most)) : 0;
        const int wanted = settings ? settings->*size : 0, room = static_cast<int>(most) - first;
        return std::pair(first, wanted > 0 ? std::min(wanted, room) : room);
    };
    const auto [left, width] = part(&ScanSettings::previewX, &ScanSettings::previewWidth, largest.cx);
    const auto [top, length] = part(&ScanSettings::previewY, &ScanSettings::previewLength, largest.cy);
    page.source = isNegative ? Film : Glass;
    if (isNegative) page.exposures = settings->exposures;
    page.type = isColour ? ColourPage : GreyPage;
    page.bitsPixel = isColour ? 24 : 8;
    page.tones[0].gamma = UsualGammaOf(isColour ? Colour : Grey);
    page.xResolution = page.yResolution = dotsPerInch;
    page.scanPixel = page.realPixel = width * dotsPerInch / 300 / 8 * 8;
    page.scanLine = page.realLine = (length * dotsPerInch + 150) / 300;
    page.scanByte = page.realByte = page.scanPixel * page.bitsPixel / 8;
    EngineScanParam parameters;
    parameters.Left = static_cast<WORD>(left);
    parameters.Top = static_cast<WORD>(top);
    parameters.Width = static_cast<WORD>(width);
    parameters.Length = static_cast<WORD>(length);
    parameters.PixelNum = static_cast<WORD>(page.scanPixel);
    parameters.LineNum = static_cast<WORD>(page.scanLine);
    parameters.ScanMode = isColour ? engine::ColourByLine : engine::Grey;
    parameters.BitsPerPixel = static_cast<BYTE>(page.bitsPixel);
    parameters.ExtScanParam = engine::ext::HasResolutions;
    parameters.XResolution = parameters.YResolution = dotsPerInch;
    HGLOBAL unused = 0;
    const bool isForScan = isNegative && area && area->left == 1 && area->right == 2;
    return scan(window, &unused, UserFile(isForScan ? "cvneg.bmp" : "cvpre.bmp").c_str(), &page, &parameters,
                1);
}

// The image module has begun it.
int StopScan() {
    auto* const leave = FindExport<int()>(GetModuleHandle("scan_n.dll"), "LeaveSheet");
    return leave ? leave() : 1;
}

struct Driver {
    static int Call(const char* name, auto... arguments) { return scanner.Call(name, arguments...); }
};

}  // namespace
}  // namespace twain

using namespace twain;

BOOL DllMain(HINSTANCE, DWORD reason, void*) {
    if (reason == DLL_PROCESS_DETACH) scanner.Close();
    return TRUE;
}

ExportTable ModuleExports() {
    return {
        {"TestScanner", TestScanner},
        {"PrepareScan", PrepareScan},
        {"DoCalibrationData", DoCalibrationData},
        {"OpenDeviceDriver", OpenDeviceDriver},
        {"CloseDeviceDriver", CloseDeviceDriver},
        {"GetScannerAbilityEx", GetScannerAbilityEx},
        {"GetScannerStatusEx", GetScannerStatusEx},
        {"StopScan", StopScan},
        {"PreScanFileEx", PreScanFileEx},
        {"LeaveStack", Forwarded<Driver, "LeaveStack">},
        {"GetADFStatus", Forwarded<Driver, "GetADFStatus", BYTE*>},
        {"DoCalibration", Forwarded<Driver, "DoCalibration", BYTE, BYTE, BYTE>},
        {"DoPaperFeed", Forwarded<Driver, "DoPaperFeed">},
        {"PassThroughCmd", Forwarded<Driver, "PassThroughCmd", const EngineCommand*>},
        {"SetSpeedMode", Forwarded<Driver, "SetSpeedMode", BYTE>},
        {"TrunOn", Forwarded<Driver, "LampOn">},
        {"TrunOff", Forwarded<Driver, "LampOff">},
        {"FlatbedTransLightSwitch", Forwarded<Driver, "FlatbedTransLightSwitch", BYTE>},
        {"SetPowerSaveTime", Forwarded<Driver, "SetPowerSaveTime", WORD>},
        {"ReadNVMData", Forwarded<Driver, "ReadNVMData", void*>},
        {"WriteNVMData", Forwarded<Driver, "WriteNVMData", void*>},
    };
}
