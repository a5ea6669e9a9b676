// What the scanner keeps without power: its number, how much it has scanned, and since when.
#include "drivers/fulmar/driver.h"
#include "kit/module/catch_error.h"
#include "platform/system/fill_in.h"
#include "platform/system/time.h"

// Asks for just as many bytes as the block has. A failure comes out as a thrown int, which both
// callers catch in their own way.
void FulmarDriverC::ReadMemory(engine::MemoryData& memory) {
    device_.SendCmdReadBlock(engine::ReadCDB(engine::Read::Memory, memory.GetLength()), memory);
}

// Three times at most, while the program runs: a scanner that can't write scans all the same.
void FulmarDriverC::StampFirstScan() {
    // Shared by all drivers in the process, hence atomic. A success doesn't count here; it sets
    // isStamped_ instead.
    static std::atomic<int> failures = 0;
    if (isStamped_ || failures >= 3) return;
    try {
        SYSTEMTIME now;
        GetLocalTime(&now);
        engine::MemoryData memory;
        // The block is written back whole, so it is read first: otherwise the scanner's number and
        // its counts would be overwritten with the block's usual values.
        ReadMemory(memory);
        memory.FirstScanMonth = now.wMonth;
        memory.FirstScanDay = now.wDay;
        memory.FirstScanYear = now.wYear;
        device_.SendCmdWriteBlock(
            engine::SendCDB(engine::Send::Memory, memory.GetLength(), engine::usualQualifier), memory);
        // Reached only if both the reading and the writing went well.
        isStamped_ = true;
    } catch (int) {
        ++failures;
    }
}

// Works without a scanner too: if the memory can't be read, the list ends after the first five
// facts, and those that come from the memory are left out.
std::vector<ScannerFact> FulmarDriverC::Describe() {
    engine::MemoryData memory;
    const bool isRead = !device_.IsNoDevice() && CatchError([&] { ReadMemory(memory); }) == 0;
    const std::string number = memory.SN.Text().data();  // without the zeros behind it
    // The main version is in the high word, the rest in the low one with at least two digits:
    // 0x00020005 becomes "v2.05".
    const DWORD version = device_.GetTransportVersion();
    const std::string connection =
        device_.IsStillImage() ? "USB" : FillIn("ASPI v%d.%02d", {HIWORD(version), LOWORD(version)});
    std::vector<ScannerFact> facts = {{"S/N", number.empty() ? "<<Unknown>>" : number},
                                      {"Firmware", firmware_},
                                      {"Host Interface", library_.VersionText()},
                                      {"Device Interface", connection},
                                      {"Simplex/Duplex", ScansBothSides() ? "Duplex" : "Simplex"}};
    if (!isRead) return facts;
    const std::string date =
        FillIn("%d/%d/%d", {std::uint32_t{memory.FirstScanMonth}, std::uint32_t{memory.FirstScanDay},
                            std::uint32_t{memory.FirstScanYear}});
    // Until the scanner is stamped, the date in its memory means nothing and isn't shown.
    facts.push_back({"Initial Scan", isStamped_ ? date : "<<Date not set>>"});
    facts.push_back({"ADF Scan Count", std::to_string(std::uint32_t{memory.ADFSingleModeScanCount})});
    if (scanner_.FB)
        facts.push_back({"Flatbed Scan Count", std::to_string(std::uint32_t{memory.FlatbedScanCount})});
    return facts;
}
