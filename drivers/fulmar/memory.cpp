// What the scanner keeps without power: its number, how much it has scanned, and since when.
#include "drivers/fulmar/driver.h"
#include "platform/system/time.h"

void FulmarDriverC::ReadMemory(engine::MemoryData& memory) {
    device_.SendCmdReadBlock(engine::ReadCDB(engine::Read::Memory, memory.GetLength()), memory);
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
