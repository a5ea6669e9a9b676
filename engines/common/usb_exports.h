// Exports that are alike in all engines for scanners on USB:
//
//     {"LampOn", LampOn},
//     {"StartScan", StartScan<dormouse>},
#pragma once

#include <algorithm>
#include <cstring>

#include "engines/common/usb_engine.h"
#include "engines/engine_api.h"

constexpr int badRequest = 151;           // an error
constexpr std::size_t memoryBytes = 128;  // that callers may keep in the scanner

// The high byte comes first: 0x01, 0x2C is 300. `bytes` must reach at least to at + 1.
inline int Word(std::span<const BYTE> bytes, std::size_t at) {
    return bytes[at] << 8 | bytes[at + 1];
}

// The engine's object is a template argument, so each instance is a plain function without
// parameters for it and fits into a table of exports.
template <auto& scanner>
BOOL InitializeScanner() {
    return scanner.Locked([] { scanner.InitializeScanner(); });
}

template <auto& scanner>
BOOL GetScannerAbility(EngineAbility* ability) {
    // A null pointer returns FALSE before the lock is tried, as in the other exports that take
    // one.
    return ability && scanner.Locked([&] {
        *ability = {};
        scanner.ReadAbility(*ability);
    });
}

// Doesn't clear the structure first, so fields that ReadAbility leaves alone keep the caller's
// values.
template <auto& scanner>
BOOL GetScannerAbilityEx(EngineAbilityEx* ability) {
    return ability && scanner.Locked([&] { scanner.ReadAbility(*ability); });
}

// Doesn't go through Locked, so it can be asked while a page is scanned. Taking the status also
// clears it; without a place to put it the error stays for the next call.
template <auto& scanner>
BOOL GetScannerStatus(BYTE* first, BYTE* second, BYTE* third, BYTE* status) {
    for (BYTE* unused : {first, second, third})
        if (unused) *unused = 0;
    if (status) *status = static_cast<BYTE>(scanner.TakeStatus());
    return status != nullptr;
}

template <auto& scanner>
BOOL GetScannerStatusEx(BYTE*, BYTE*, BYTE*, LONG* status) {
    if (status) *status = scanner.TakeStatus();
    return status != nullptr;
}

template <auto& scanner, std::size_t plain>  // bytes: callers without the extension have no more
BOOL SetScanParameter(const EngineScanParam* page) {
    return page && scanner.Locked([&] {
        // What isn't copied keeps the values that EngineScanParam starts with. `plain` must reach
        // beyond ExtScanParam, since that field decides how much the caller has.
        EngineScanParam copy;
        const bool isExtended = page->ExtScanParam & engine::ext::IsExtended;
        std::memcpy(static_cast<void*>(&copy), page, isExtended ? sizeof(copy) : plain);
        scanner.SetScanParameter(copy);
    });
}

template <auto& scanner>
BOOL StartScan() {
    return scanner.Locked([] { scanner.StartScan(); });
}

template <auto& scanner>
BOOL StopScan() {
    // Uses the lock of `calls` directly: scanner.Locked refuses while a page is scanned, which is
    // just when this is needed.
    return scanner.calls.Locked([] { scanner.StopScan(); });
}

template <auto& scanner>
BOOL DoCancel() {
    constexpr std::uint8_t cancel[] = {0x17, 0, 0, 0, 0, 1};
    return scanner.calls.Unlocked([&] {
        const CommandLink::Brief brief(scanner.link);  // for a command that hangs, too
        // Set before the command goes out, so the page counts as cancelled even if Run throws.
        scanner.isCancelled = true;
        scanner.link.Run(cancel, {}, Way::None);
    });
}

template <auto& scanner>
BOOL LeaveStack() {
    scanner.calls.LeaveStack();
    return TRUE;
}

template <auto& scanner>
BOOL AskWhileWaiting(BOOL (*goesOn)(DWORD waited)) {
    scanner.link.goesOn = goesOn;
    return TRUE;
}

template <auto& scanner>
BOOL DoCalibration(int, int, int) {
    return scanner.Locked([] { scanner.Calibrate(); });
}

template <auto& scanner>
BOOL DetectOtherAccessories(BYTE* found, int length) {
    return found && length >= 2 && scanner.Locked([&] {
        // The whole buffer is cleared, then two flags are set; longer buffers have zeros behind
        // them.
        std::fill_n(found, length, BYTE{0});
        const auto [hasFeeder, hasFilmUnit] = scanner.FindAccessories();
        found[0] = hasFeeder;
        found[1] = hasFilmUnit;
    });
}

// Not a mere question: when there is no paper, HasPaper also leaves the stack.
template <auto& scanner>
BOOL GetADFStatus(BYTE* hasPaper) {
    return hasPaper && scanner.Locked([&] { *hasPaper = scanner.HasPaper(); });
}

template <auto& scanner>
BOOL DoPaperFeed() {
    return scanner.Locked([] { scanner.FeedPaper(); });
}

template <auto& scanner>
BOOL PassThroughCmd(const EngineCommand* command) {
    // Refused during a page, so a caller's own command can't get between those of a scan.
    return command && scanner.Locked([&] { scanner.link.Run(*command); });
}

// What the sensor sees of a strip of white
enum RawReads { RawFormat = 0x70, RawLines = 0x71 };

template <auto& scanner>
BOOL ReadFlashRAMInfo(BYTE* info) {
    return info && scanner.Locked([&] {
        engine::CalibrationFormat format;
        scanner.link.ReadFormat(format, static_cast<engine::Read>(RawFormat));
        info[0] = format.BytesPerChannel;
        info[1] = 4;
        // Bytes of one line in three colours: 1 byte and 2550 pixels make 7650. They go to bytes
        // 10 to 13, so `info` needs at least 14; memcpy works there whatever the alignment.
        const DWORD size = format.BytesPerChannel * format.PixelPerLine * 3;
        std::memcpy(info + 10, &size, sizeof(size));
    });
}

template <auto& scanner>
BOOL ReadFlashRAMData(BYTE* buffer, DWORD length, int) {
    // `buffer` must have room for `length` bytes.
    return buffer && scanner.Locked([&] { std::ranges::copy(scanner.link.Read(RawLines, length), buffer); });
}

template <auto& scanner>
BOOL SetPowerSaveTime(int minutes) {
    constexpr int powerSaver = 0xA2;
    return scanner.Locked([&] {
        // Two bytes, the high one first: 300 minutes are sent as 0x01, 0x2C. Higher bits than
        // these 16 are dropped.
        scanner.link.Send(powerSaver, {static_cast<BYTE>(minutes >> 8), static_cast<BYTE>(minutes)});
    });
}
