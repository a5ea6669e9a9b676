// What the scanner keeps without power: its number, how much it has scanned, and since when.
#include "drivers/ostrel/fulmar/driver.h"
#include "kit/module/catch_error.h"
#include "platform/system/fill_in.h"
#include "platform/system/time.h"

void FulmarDriverC::ReadMemory(engine::MemoryData& memory) {
    device_.SendCmdReadBlock(engine::ReadCDB(engine::Read::Memory, memory.GetLength()), memory);
    const std::uint32_t month = memory.FirstScanMonth, day = memory.FirstScanDay, year = memory.FirstScanYear;
    isStamped_ = month >= 1 && month <= 12 && day >= 1 && day <= 31 && year != 0 && year != 0xFFFF;
}

// Three times at most, while the program runs: a scanner that can't write scans all the same.
void FulmarDriverC::StampFirstScan() {
    static std::atomic<int> failures = 0;
    if (isStamped_ || failures >= 3) return;
    try {
        SYSTEMTIME now;
        GetLocalTime(&now);
        engine::MemoryData memory;
        ReadMemory(memory);
        if (isStamped_ || device_.MissingBytes() > 0) return;
        memory.FirstScanMonth = now.wMonth;
        memory.FirstScanDay = now.wDay;
        memory.FirstScanYear = now.wYear;
        device_.SendCmdWriteBlock(
            engine::SendCDB(engine::Send::Memory, memory.GetLength(), engine::usualQualifier), memory);
        isStamped_ = true;
    } catch (int) {
        ++failures;
    }
}

// Counters come from the scanner as they are now. One that doesn't tell them leaves these rows out.
std::vector<ScannerFact> FulmarDriverC::Describe() {
    constexpr DWORD usb2 = 0x00020000, usb1 = 0x00010001;
    const DWORD transport = !device_.IsStillImage() ? device_.GetTransportVersion()
                            : device_.IsHighSpeed() ? usb2
                                                    : usb1;
    std::vector<ScannerFact> facts{
        {"S/N", serialNumber_.empty() ? "<<Unknown>>" : serialNumber_},
        {"Firmware", firmware_.empty() ? "<Unknown>" : firmware_},
        {"Host Interface", library_ ? library_.VersionText() : "<DRUMLIN library not found>"},
        {"Device Interface", FillIn("%s v%d.%02d", {device_.IsStillImage() ? "USB" : "ASPI",
                                                    HIWORD(transport), LOWORD(transport)})},
        {"Simplex/Duplex", GetCapabilities().feederWord & feeder::BackSide ? "Duplex" : "Simplex"}};
    if (device_.IsNoDevice()) return facts;
    engine::MemoryData memory;
    if (CatchError([&] { ReadMemory(memory); })) return facts;
    const auto count = [](std::uint32_t scans) {
        return std::to_string(std::max(static_cast<LONG>(scans), 0));
    };
    facts.push_back({"Initial Scan", isStamped_ ? FillIn("%d/%d/%d", {static_cast<int>(memory.FirstScanMonth),
                                                                      static_cast<int>(memory.FirstScanDay),
                                                                      static_cast<int>(memory.FirstScanYear)})
                                                : "<<Date not set>>"});
    facts.push_back({"ADF Scan Count", count(memory.ADFSingleModeScanCount)});
    if (scanner_.FB) facts.push_back({"Flatbed Scan Count", count(memory.FlatbedScanCount)});
    return facts;
}
