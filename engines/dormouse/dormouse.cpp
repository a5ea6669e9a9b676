// What callers find by name (engine_api.h). Most of it is a command or two.
#include "engines/dormouse/dormouse.h"
#include "engines/dormouse/notes.h"

#include <algorithm>
#include <cstring>

#include "engines/common/colour_matrix.h"
#include "engines/common/raw_data.h"
#include "engines/common/usb_exports.h"
#include "platform/system/files.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"

namespace {

enum Reads { Memory = 0x69, PanelInfo = 0x6A, Panel = 0x6B, Firmware = 0x90 };
enum Sends {
    SendMemory = 0x85,
    SendPanel = 0x86,
    Convolution = 0x89,
    RawControl = 0x93,
    Edges = 0x94,
    Register = 0xB0,
};

// ---- Coming and going

BOOL InitializeDriver() {
    return dormouse.Locked([] {
        dormouse.calls.LeaveStack();
        dormouse.opticsAt = 0;
        notes::Begin();
        dormouse.calls.lastError = 0;
        dormouse.isFast = false;
    });
}
BOOL DownLoadFirmware() {
    return dormouse.Locked([] { return dormouse.LoadFirmware(); });
}
BOOL DetectFirmwareStatus(BYTE* status) {
    return status && dormouse.Locked([&] {
        const auto told = dormouse.link.Read(Firmware, 8);
        std::reverse_copy(told.begin(), told.begin() + 3, status);
    });
}
BOOL Yes() {
    return TRUE;
}
BOOL No() {
    return FALSE;
}
BOOL YesWith(void*) {
    return TRUE;
}

// ---- Pages

BOOL SetGamma16BitTable(const WORD* levels, int channel, int) {
    return levels && dormouse.Locked([&] { dormouse.SetTones(std::span(levels, 256), channel); });
}
// Tables for line art tell darkness.
BOOL SetGammaTable(const BYTE* levels, int channel, int) {
    if (!levels) return FALSE;
    std::array<WORD, 256> words;
    for (std::size_t i = 0; i < words.size(); ++i) {
        const int level = levels[i] * 256;
        words[i] = static_cast<WORD>(dormouse.ScansBits() ? 65535 - level : level);
    }
    return SetGamma16BitTable(words.data(), channel, static_cast<int>(words.size()));
}
BOOL ReadScan(BYTE* status, BYTE* buffer, DWORD size) {
    constexpr BYTE endOfPage = 183;
    return buffer && dormouse.calls.Locked([&] {
        const bool isWhole = dormouse.ReadScan(std::span(buffer, size));
        if (status) *status = isWhole ? 0 : endOfPage;
    });
}
BOOL SetSpeedMode(int mode) {
    dormouse.isFast = (mode & 0xFF) != 0;
    return TRUE;
}

// ---- Paper and lamp

BOOL LampOn() {
    return dormouse.Locked([] {
        dormouse.SwitchLamp(1);
        dormouse.link.Run(scsi::TestUnitReadyCDB());
    });
}
BOOL LampOff() {
    return dormouse.Locked([] { dormouse.SwitchLamp(0); });
}
BOOL FlatbedTransLightSwitch(int mode) {
    constexpr int glass = 4, film = 3;
    return (mode == 0 || mode == 2) && dormouse.Locked([&]() -> BOOL {
        if (!dormouse.FindAccessories().hasFilmUnit) return FALSE;
        dormouse.SwitchLamp(mode == 0 ? glass : film);
        return TRUE;
    });
}
BOOL LeadingSideEdge(void*, int) {
    dormouse.Locked([] { dormouse.link.Send(Edges, {0}); });
    return TRUE;
}

// ---- Colours

BOOL SetColorMatrix(const MatrixRecord* matrix) {
    return matrix && dormouse.Locked([&] {
        if (matrix->count != 3) throw EngineError{badRequest};
        std::array<int, 9> coefficients;
        std::memcpy(coefficients.data(), &matrix->coefficients, sizeof(coefficients));
        dormouse.SendMatrix(coefficients);
    });
}
BOOL GetColorMatrix(MatrixRecord* matrix) {
    constexpr int parts = 1024;
    return matrix && dormouse.Locked([&] { *matrix = ReadMatrix(dormouse.link, parts); });
}
// The scanner wants a sign and a size of seven bits.
BOOL SetConvolution(const int* coefficients, int value) {
    constexpr int most = 126, negative = 0x80;
    return coefficients && dormouse.Locked([&] {
        std::array<BYTE, 6> bytes{};
        for (std::size_t i = 0; i < 5; ++i) {
            const bool isNegative = coefficients[i] < 0 || coefficients[i] > most;
            bytes[i] = static_cast<BYTE>(isNegative ? negative | -coefficients[i] : coefficients[i]);
        }
        bytes[5] = static_cast<BYTE>(value);
        dormouse.link.Send(Convolution, bytes);
    });
}

// ---- The panel and its buttons

BOOL SetLCD_String(const char* text, int length) {
    constexpr int longest = 80;
    if (length > longest) {
        dormouse.calls.lastError = badRequest;
        return FALSE;
    }
    return text && length >= 0 && dormouse.Locked([&] {
        std::vector<BYTE> bytes{0, 0xFF, 0xFF, static_cast<BYTE>(length)};
        bytes.insert(bytes.end(), text, text + length);
        dormouse.link.Send(SendPanel, bytes);
    });
}
BOOL SetControlPanelParm(int kind, int value) {
    return kind >= 0 && kind <= 2 && dormouse.Locked([&] {
        std::array<BYTE, 3> bytes{0xFF, 0xFF, 0xFF};
        bytes[static_cast<std::size_t>(2 - kind)] = static_cast<BYTE>(value);
        dormouse.link.Send(SendPanel, bytes);
    });
}
// All that the panel holds, or the three bytes of its settings; its text begins at `place`.
std::vector<BYTE> ReadPanel(std::size_t& place, std::size_t& length) {
    const auto info = dormouse.link.Read(PanelInfo, 40);
    place = static_cast<std::size_t>(Word(info, 0)) << 16 | static_cast<std::size_t>(Word(info, 2));
    length = static_cast<std::size_t>(Word(info, 4)) << 16 | static_cast<std::size_t>(Word(info, 6));
    constexpr std::size_t mostBytes = 0x10000;
    if (place + length > mostBytes) throw EngineError{badRequest};
    std::vector<BYTE> data(std::max<std::size_t>(place + length, 3));
    engine::ReadCDB read(static_cast<engine::Read>(Panel), data.size());
    constexpr BYTE panel = 2;
    read.GetBuffer()[3] = panel;
    dormouse.link.Read(read, data);
    return data;
}
int GetLCD_String(char* buffer, int length) {
    int copied = 0;
    if (!buffer) return 0;
    dormouse.Locked([&] {
        std::size_t place = 0, size = 0;
        const auto data = ReadPanel(place, size);
        if (length < static_cast<int>(size)) throw EngineError{badRequest};
        std::memcpy(buffer, data.data() + place, size);
        copied = static_cast<int>(size);
    });
    return copied;
}
BOOL GetControlPanelParm(int kind, BYTE* value) {
    return value && kind >= 0 && kind <= 2 && dormouse.Locked([&] {
        std::size_t place = 0, size = 0;
        *value = ReadPanel(place, size)[static_cast<std::size_t>(2 - kind)];
    });
}
// What its program has noted, where there is anything.
BOOL SaveFirmDebug() {
    return dormouse.Locked([] {
        constexpr int hasNotes = 0x08;
        constexpr std::size_t mostBytes = 0x10000;
        const auto info = dormouse.link.Read(PanelInfo, 40);
        const std::size_t length =
            static_cast<std::size_t>(Word(info, 4)) << 16 | static_cast<std::size_t>(Word(info, 6));
        if (!(info[1] & hasNotes) || length == 0) return;
        const auto text = dormouse.link.Read(Panel, std::min(length, mostBytes));
        const std::string folder = TempFolder() + "\\bryony";
        CreateDirectory(folder.c_str(), nullptr);
        if (const Stream file = OpenStream(folder + "\\firmDebug.txt", "ab"))
            std::fwrite(text.data(), 1, text.size(), file.get());
    });
}
BOOL InitialButton(BYTE* record) {
    EngineAbilityEx ability;
    if (!record || !GetScannerAbilityEx<dormouse>(&ability)) return FALSE;
    record[0] = 3;
    record[1] = ability.reserved128[0];
    return TRUE;
}
BOOL CheckPushButton(BYTE* state) {
    constexpr BYTE hasButtons = 131;
    if (state) *state = hasButtons;
    return TRUE;
}
BOOL ReadPushButton(BYTE* state) {
    constexpr BYTE pressed = 129;
    if (!state) return FALSE;
    state[0] = state[1] = 0;
    if (dormouse.IsScanning()) return TRUE;
    return dormouse.Locked([&] {
        const auto event = dormouse.link.ReadEvent();
        if (event[0] == 0) return;
        state[0] = pressed;
        state[1] = event[0];
        std::fill_n(state + 2, 4, BYTE{0});
    });
}

// ---- Registers and memory

BOOL WriteAsicRegister(int number, int value) {
    return dormouse.calls.Unlocked([&] {
        dormouse.link.Send(
            Register, {static_cast<BYTE>(number >> 8), static_cast<BYTE>(number), static_cast<BYTE>(value)});
    });
}
BOOL SendAsicRegister(int number, int value) {
    return dormouse.Locked([&] { return WriteAsicRegister(number, value); });
}
BOOL ReadAsicRegister(int number, BYTE* value) {
    return value && dormouse.Locked([&] { *value = dormouse.link.Read(Register, 1, number).front(); });
}
// Callers have its numbers in this machine's byte order: four of four bytes, then fourteen of two.
void TurnNumbers(std::span<BYTE> memory) {
    constexpr std::size_t longOnes = 16, all = longOnes + 28;
    for (std::size_t at = 0, size = 4; at < all; at += size) {
        size = at < longOnes ? 4 : 2;
        std::ranges::reverse(memory.subspan(at, size));
    }
}
BOOL ReadNVMData(BYTE* record) {
    return record && dormouse.Locked([&] {
        std::vector<BYTE> memory = dormouse.link.Read(Memory, memoryBytes);
        TurnNumbers(memory);
        std::ranges::copy(memory, record);
    });
}
BOOL WriteNVMData(const BYTE* record) {
    return record && dormouse.Locked([&] {
        std::vector<BYTE> memory(record, record + memoryBytes);
        TurnNumbers(memory);
        dormouse.Store(SendMemory, memory);
    });
}
BOOL InitializeNVM(void*) {
    return dormouse.Locked([] { dormouse.Store(SendMemory, std::array<BYTE, memoryBytes>{}); });
}
BOOL GetRawDataInfo(RawDataRecord* record) {
    return record && dormouse.Locked([&] {
        const SensorView view = LookAtSensor(dormouse.link);
        view.lines.Write(notes::Folder() + "Prnu.dat");
        *record = view.record;
    });
}
BOOL SendRawDataControl(const int* record) {
    return record && dormouse.Locked([&] {
        std::array<BYTE, 16> control{};
        std::memcpy(control.data(), record, 2 * sizeof(int));
        dormouse.link.Send(RawControl, control);
        dormouse.MoveOptics(record[2], 8, 2);
    });
}
BOOL ReadCaliFormat(BYTE* format) {
    return format && dormouse.Locked([&] { std::ranges::copy(dormouse.link.Read(RawFormat, 32), format); });
}
BOOL ReadPRNURaw(BYTE* buffer, DWORD length) {
    return ReadFlashRAMData<dormouse>(buffer, length, 0);
}

}  // namespace

BOOL DllMain(HINSTANCE, DWORD reason, void*) {
    if (reason != DLL_PROCESS_ATTACH) return TRUE;
    notes::Begin();
    return dormouse.calls.IsReady();
}

ExportTable ModuleExports() {
    return {
        {"InitializeDriver", InitializeDriver},
        {"TerminateDriver", LeaveStack<dormouse>},
        {"InitializeScanner", InitializeScanner<dormouse>},
        {"DownLoadFirmware", DownLoadFirmware},
        {"DetectFirmwareStatus", DetectFirmwareStatus},
        {"GetScannerAbility", GetScannerAbility<dormouse>},
        {"GetScannerAbilityEx", GetScannerAbilityEx<dormouse>},
        {"GetScannerStatus", GetScannerStatus<dormouse>},
        {"GetScannerStatusEx", GetScannerStatusEx<dormouse>},
        {"ResetScanner", YesWith},
        {"SetScanParameter", SetScanParameter<dormouse, 68>},
        {"SetGammaTable", SetGammaTable},
        {"SetGamma16BitTable", SetGamma16BitTable},
        {"StartScan", StartScan<dormouse>},
        {"ReadScan", ReadScan},
        {"StopScan", StopScan<dormouse>},
        {"DoCancel", DoCancel<dormouse>},
        {"LeaveStack", LeaveStack<dormouse>},
        {"AskWhileWaiting", AskWhileWaiting<dormouse>},
        {"DoCalibration", DoCalibration<dormouse>},
        {"SetSpeedMode", SetSpeedMode},
        {"SlowDownScanSpeed", No},
        {"SpeedUpScanSpeed", No},
        {"GetEOPStatus", Yes},
        {"GetEOPStatusEx", No},
        {"TestNVM", Yes},
        {"DetectOtherAccessories", DetectOtherAccessories<dormouse>},
        {"GetADFStatus", GetADFStatus<dormouse>},
        {"DoPaperFeed", DoPaperFeed<dormouse>},
        {"PassThroughCmd", PassThroughCmd<dormouse>},
        {"LampOn", LampOn},
        {"LampOff", LampOff},
        {"FlatbedTransLightSwitch", FlatbedTransLightSwitch},
        {"SetPowerSaveTime", SetPowerSaveTime<dormouse>},
        {"SetPowerSavingTime", SetPowerSaveTime<dormouse>},
        {"LeadingSideEdge", LeadingSideEdge},
        {"SetColorMatrix", SetColorMatrix},
        {"GetColorMatrix", GetColorMatrix},
        {"SetConvolution", SetConvolution},
        {"SetLCD_String", SetLCD_String},
        {"GetLCD_String", GetLCD_String},
        {"SetControlPanelParm", SetControlPanelParm},
        {"GetControlPanelParm", GetControlPanelParm},
        {"SaveFirmDebug", SaveFirmDebug},
        {"InitialButton", InitialButton},
        {"CheckPushButton", CheckPushButton},
        {"ReadPushButton", ReadPushButton},
        {"ResetPushButton", Yes},
        {"SendAsicRegister", SendAsicRegister},
        {"WriteAsicRegister", WriteAsicRegister},
        {"ReadAsicRegister", ReadAsicRegister},
        {"ReadNVMData", ReadNVMData},
        {"WriteNVMData", WriteNVMData},
        {"InitializeNVM", InitializeNVM},
        {"GetRawDataInfo", GetRawDataInfo},
        {"SendRawDataControl", SendRawDataControl},
        {"ReadFlashRAMInfo", ReadFlashRAMInfo<dormouse>},
        {"ReadFlashRAMData", ReadFlashRAMData<dormouse>},
        {"ReadCaliFormat", ReadCaliFormat},
        {"ReadPRNURaw", ReadPRNURaw},
    };
}
