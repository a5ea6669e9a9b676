// What callers find by name (engine_api.h). Most of it is a command or two.
#include "engines/tenrec/tenrec.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <random>

#include "engines/common/colour_matrix.h"
#include "engines/common/memory_test.h"
#include "engines/common/raw_data.h"
#include "engines/common/usb_exports.h"
#include "platform/system/module.h"
#include "platform/system/time.h"

namespace {

enum Reads { PreFocus = 0x10, Memory = 0x69, Holder = 0x87 };
enum Sends {
    SendMemory = 0x85,
    SendFlash = 0x86,
    MoveHolder = 0x87,
    MoveOptics = 0x88,
    RawControl = 0x93,
};

std::optional<int> lastOptics;

// ---- Coming and going

BOOL InitializeDriver() {
    return tenrec.Locked([] {
        tenrec.calls.LeaveStack();
        tenrec.isFast = true;
    });
}
BOOL TerminateDriver() {
    return tenrec.Locked([] {
        tenrec.calls.LeaveStack();
        // Its result isn't looked at: gains that can't be given back don't spoil the ending.
        tenrec.calls.Unlocked([] { tenrec.GiveGainsBack(); });  // it may have gone
    });
}
BOOL FindScanner() {
    return tenrec.Locked([] {
        engine::CalibrationFormat format;
        tenrec.link.ReadFormat(format);
    });
}
// "USB\VID_F001&PID_0843": the number under which the scanner maker sells it.
BOOL AssignUSBID(const char* text) {
    UsbProduct product;
    // The starred letters match in either case and aren't counted, so 2 means that both numbers
    // were read, each of up to four hexadecimal digits.
    if (!text || std::sscanf(text, "%*[Uu]%*[Ss]%*[Bb]\\%*[Vv]%*[Ii]%*[Dd]_%4hx&%*[Pp]%*[Ii]%*[Dd]_%4hx",
                             &product.vendor, &product.product) != 2)
        return FALSE;
    // Number 0 is the first pair given to the constructor, the scanner maker's; the engine maker's
    // stays.
    tenrec.link.Replace(0, product);
    return TRUE;
}
BOOL CV_Test(int isOn) {
    // While it's on, the extended ReadAbility and ReadHolderInfo don't ask first whether the
    // scanner is ready, and a bad holder position has an error of its own.
    tenrec.isTesting = isOn;
    return TRUE;
}
BOOL CheckScannerState(int type, BYTE* state) {
    constexpr int highest = 3, ready = 1, busy = 2;
    if (!state) return FALSE;
    // Type 1 judges the number that the caller has put in, without the scanner. Type 2 asks the
    // scanner and writes 0 for ready, 3 for busy and 2 for the rest. Other types fail.
    if (type == 1) return *state <= highest;
    return type == 2 && tenrec.calls.Unlocked([&] {
        engine::CalibrationFormat format;
        tenrec.link.ReadFormat(format);
        *state = format.Flag == ready ? 0 : format.Flag == busy ? 3 : 2;
    });
}

// ---- Pages

BOOL ResetScanner(EngineScanParam*) {
    return tenrec.Locked([] {});
}
BOOL SetGammaTable(const BYTE* levels, int channel, int length) {
    // SetTones looks at the first and the last level, hence at least one. This belongs after
    // SetScanParameter, which makes the plan and sets plain tones itself.
    return levels && length > 0 && tenrec.Locked([&] {
        tenrec.SetTones(std::span(levels, static_cast<std::size_t>(length)), channel);
    });
}
BOOL ReadScan(BYTE*, BYTE* buffer, DWORD size) {
    constexpr DWORD patience = 12'000;  // milliseconds: a page that has begun is worth more of them
    return buffer && tenrec.calls.Locked(patience, [&] { tenrec.ReadScan(std::span(buffer, size)); });
}
BOOL SetSpeedMode(int mode) {
    // The low byte alone counts: 0x0101 is fast, 2 isn't. StartScan hands the value on, so it has
    // to be set before.
    tenrec.isFast = (mode & 0xFF) == 1;
    return TRUE;
}

// ---- Paper and lamp

BOOL LampOn() {
    return tenrec.Locked([] { tenrec.SwitchLamp(true); });
}
BOOL LampOff() {
    return tenrec.Locked([] { tenrec.SwitchLamp(false); });
}

// ---- Colours

BOOL GetColorMatrix(MatrixRecord* matrix) {
    constexpr int parts = 1023;
    // Not the ReadMatrix of device_open.cpp, which is local there and reads cm3.ini: this one gets
    // the link to the scanner.
    return matrix && tenrec.Locked([&] { *matrix = ReadMatrix(tenrec.link, parts); });
}
BOOL SetColorMatrix(const void*) {  // it comes from cm3.ini
    return TRUE;
}

// ---- Raw data, film holder, optics

std::size_t RawBytes(std::span<const BYTE> format) {
    // Starting from a size_t keeps the product out of int, which 65535 * 255 * 255 would overflow.
    // 5100 * 3 * 2 gives 30600.
    return std::size_t{1} * Word(format, 0) * format[2] * format[3];
}
BOOL GetRawDataSize(LONG* size) {
    return size && tenrec.calls.Unlocked(
                       [&] { *size = static_cast<LONG>(RawBytes(tenrec.link.Read(RawFormat, 22))); });
}
BOOL GetRawData(DWORD length, BYTE* buffer) {
    return buffer &&
           tenrec.calls.Unlocked([&] { std::ranges::copy(tenrec.link.Read(RawLines, length), buffer); });
}
BOOL GetRawDataInfo(RawDataRecord* record) {
    constexpr std::size_t width = 15'300;
    return record && tenrec.Locked([&] {
        tenrec.CheckLamp();
        *record = LookAtSensor(tenrec.link, Columns{ReadFirstColumn(tenrec.link), width}).record;
    });
}
// Samples of the last calibration, evenly spread, with three bytes each.
BOOL GetShadingData(BYTE* dark, BYTE* white, int count) {
    // No command is sent here: the levels are those that the last calibration left in memory.
    // Either buffer may be null and is then skipped; one that isn't needs 3 * count bytes.
    if (count <= 0) return TRUE;
    const auto spread = [&](std::span<const std::uint32_t> levels, BYTE* out) {
        const std::size_t columns = levels.size() / 3;
        // The division comes before the times 3, so that an index lands on a whole column: with
        // 100 columns and 4 samples, sample 1 takes column 25, which starts at 75. The shift keeps
        // the upper 8 of 16 bits.
        for (std::size_t i = 0; out && i < static_cast<std::size_t>(count); ++i)
            for (std::size_t colour = 0; colour < 3; ++colour)  // 0 where nothing was measured
                out[3 * i + colour] = static_cast<BYTE>(
                    columns ? levels[i * columns / static_cast<std::size_t>(count) * 3 + colour] >> 8 : 0);
    };
    spread(tenrec.Dark(), dark);
    spread(tenrec.White(), white);
    return TRUE;
}
BOOL GetPreFocusData(DWORD length, BYTE* buffer) {
    return buffer && tenrec.calls.Unlocked([&] {
        tenrec.ExpectReady();
        std::ranges::copy(tenrec.link.Read(PreFocus, length), buffer);
    });
}
BOOL ReadHolderInfo(BYTE* info) {
    return info && tenrec.Locked([&] {
        if (!tenrec.isTesting) tenrec.ExpectReady();
        std::ranges::copy(tenrec.link.Read(Holder, 8), info);
    });
}
BOOL SendHolderControl(int position) {
    constexpr int out = 0xFF, badPosition = 204;
    return tenrec.Locked([&] {
        const auto info = tenrec.link.Read(Holder, 8);
        const auto place = static_cast<BYTE>(position);
        // info[2] is the highest place, and 0xFF is let through beyond it. With 4 there, 5 is
        // refused, while 255 passes, and so does -1, whose low byte is 0xFF.
        if (place > info[2] && place != out) throw EngineError{tenrec.isTesting ? badPosition : badRequest};
        std::array<BYTE, 8> control{info[0], place};
        tenrec.link.Send(MoveHolder, control);
    });
}
BOOL SetOpticalControl(short position) {
    return tenrec.calls.Unlocked([&] {
        tenrec.ExpectReady();
        // Compared after ExpectReady, so that a scanner in trouble is reported even when there is
        // nothing to move.
        if (lastOptics == position) return;
        const int size = std::abs(position);
        // The size, with the sign apart: the top bit means above zero. 300 goes as 0x81 0x2C and
        // -300 as 0x01 0x2C.
        std::array<BYTE, 8> control{static_cast<BYTE>(size >> 8 | (position > 0 ? 0x80 : 0)),
                                    static_cast<BYTE>(size)};
        tenrec.link.Send(MoveOptics, control);
        // Kept after the sending, so that a move which failed is sent again next time.
        lastOptics = position;
    });
}
BOOL SendRawDataControl(const LONG* record) {
    return record && tenrec.Locked([&] {
        // The low half goes first, its upper byte in front; the high half follows the other way
        // round. 0x04030201 becomes 02 01 03 04.
        std::array<BYTE, 16> control{static_cast<BYTE>(record[0] >> 8), static_cast<BYTE>(record[0]),
                                     static_cast<BYTE>(record[0] >> 16), static_cast<BYTE>(record[0] >> 24)};
        // Unlike the first number, this one goes in the machine's own byte order. Bytes 8 to 15
        // stay zero.
        std::memcpy(control.data() + 4, &record[1], sizeof(LONG));
        tenrec.link.Send(RawControl, control);
        tenrec.MoveOptics(record[2], 10, 4);
    });
}

// ---- What it keeps without power

BOOL ReadNVMData(BYTE* record) {
    return record && tenrec.Locked([&] { std::ranges::copy(tenrec.link.Read(Memory, memoryBytes), record); });
}
BOOL WriteNVMData(const BYTE* record) {
    return record && tenrec.Locked([&] { tenrec.Store(SendMemory, std::span(record, memoryBytes)); });
}
BOOL InitializeNVM(const DWORD* size) {
    constexpr DWORD smallest = 40;
    // The size is checked against 40 and not used further: all memoryBytes are overwritten, with
    // 64 zeros and then 0xFF to the end.
    return size && *size >= smallest && tenrec.Locked([&] {
        std::array<BYTE, memoryBytes> fresh{};
        std::fill(fresh.begin() + 64, fresh.end(), BYTE{0xFF});
        tenrec.Store(SendMemory, fresh);
    });
}
BOOL TestNVM() {
    return tenrec.Locked([]() -> BOOL {
        std::array<BYTE, memoryBytes> bits, chance;
        std::minstd_rand random(GetTickCount());
        for (std::size_t i = 0; i < memoryBytes; ++i) {
            // A single bit that wanders: 1, 2, 4 up to 128, then 1 again, as % binds before <<.
            bits[i] = static_cast<BYTE>(1 << i % 8);
            chance[i] = static_cast<BYTE>(random());
        }
        return KeepsMemory([] { return tenrec.link.Read(Memory, memoryBytes); },
                           [](std::span<const BYTE> block) { tenrec.Store(SendMemory, block); },
                           {bits, chance});
    });
}
BOOL DownloadFlashRAMData(const BYTE* data, DWORD length) {
    return data && tenrec.Locked([&] { tenrec.Store(SendFlash, std::span(data, length)); });
}

}  // namespace

BOOL DllMain(HINSTANCE, DWORD reason, void*) {
    // FALSE matters while the process attaches: Windows then gives up loading the library. For
    // other reasons the answer is TRUE.
    return reason != DLL_PROCESS_ATTACH || tenrec.calls.IsReady();
}

// Callers look functions up by the text, so that must stay even if a function is renamed. Those
// with <tenrec> are templates, bound here to the one engine object.
ExportTable ModuleExports() {
    return {
        {"InitializeDriver", InitializeDriver},
        {"TerminateDriver", TerminateDriver},
        {"InitializeScanner", InitializeScanner<tenrec>},
        {"FindScanner", FindScanner},
        {"AssignUSBID", AssignUSBID},
        {"CV_Test", CV_Test},
        {"GetScannerAbility", GetScannerAbility<tenrec>},
        {"GetScannerAbilityEx", GetScannerAbilityEx<tenrec>},
        {"GetScannerStatus", GetScannerStatus<tenrec>},
        {"GetScannerStatusEx", GetScannerStatusEx<tenrec>},
        {"CheckScannerState", CheckScannerState},
        {"ResetScanner", ResetScanner},
        {"SetScanParameter", SetScanParameter<tenrec, 69>},
        {"SetGammaTable", SetGammaTable},
        {"StartScan", StartScan<tenrec>},
        {"ReadScan", ReadScan},
        {"StopScan", StopScan<tenrec>},
        {"DoCancel", DoCancel<tenrec>},
        {"LeaveStack", LeaveStack<tenrec>},
        {"AskWhileWaiting", AskWhileWaiting<tenrec>},
        {"DoCalibration", DoCalibration<tenrec>},
        {"SetSpeedMode", SetSpeedMode},
        {"DetectOtherAccessories", DetectOtherAccessories<tenrec>},
        {"GetADFStatus", GetADFStatus<tenrec>},
        {"DoPaperFeed", DoPaperFeed<tenrec>},
        {"PassThroughCmd", PassThroughCmd<tenrec>},
        {"LampOn", LampOn},
        {"LampOff", LampOff},
        {"SetPowerSaveTime", SetPowerSaveTime<tenrec>},
        {"GetColorMatrix", GetColorMatrix},
        {"SetColorMatrix", SetColorMatrix},
        {"GetRawDataSize", GetRawDataSize},
        {"GetRawData", GetRawData},
        {"GetRawDataInfo", GetRawDataInfo},
        {"GetShadingData", GetShadingData},
        {"GetPreFocusData", GetPreFocusData},
        {"ReadHolderInfo", ReadHolderInfo},
        {"SendHolderControl", SendHolderControl},
        {"SetOpticalControl", SetOpticalControl},
        {"SendRawDataControl", SendRawDataControl},
        {"ReadNVMData", ReadNVMData},
        {"WriteNVMData", WriteNVMData},
        {"InitializeNVM", InitializeNVM},
        {"TestNVM", TestNVM},
        {"ReadFlashRAMInfo", ReadFlashRAMInfo<tenrec>},
        {"ReadFlashRAMData", ReadFlashRAMData<tenrec>},
        {"DownloadFlashRAMData", DownloadFlashRAMData},
    };
}
