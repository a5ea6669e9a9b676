/*
 * Takes up to three pages from a driver and throws their data away. ScanSome sets a receiver as
 * the output, starts, and calls TakePage until no page waits or something fails.
 */
#include "tools/check_driver/scan_use.h"

#include <vector>

namespace {

// Agrees to everything with 0, and names itself as the receiver of each level that begins.
ModuleRecord taker{.procedure = [](void*, UINT message, WPARAM, LPARAM param2) -> ResultWord {
    if (message >= message::BeginDocument && message <= message::BeginWindow)
        *reinterpret_cast<ModuleRecord*>(param2) = taker;
    return 0;
}};

ResultWord TakePage(ModuleRecord& driver) {
    ModuleRecord next;
    // Counts through the begin messages, so their numbers must be consecutive.
    for (int begin = message::BeginDocument; begin <= message::BeginWindow; ++begin)
        if (const ResultWord result = driver.Send(begin, 0, &next); result < 0) return result;
    std::vector<BYTE> buffer(0x8000);
    ResultWord read = 0;
    do read = driver.Send(message::ReadData, buffer.size(), buffer.data());
    while (read > 0);
    for (const int finish : {message::EndWindow, message::EndPage, message::EndDocument}) driver.Send(finish);
    // Data may end with 0 or with EndOfData; both mean a complete page.
    return read == 0 || ErrorNumber(read) == error::EndOfData ? 0 : read;
}

}  // namespace

void ScanSome(ModuleRecord& driver) {
    constexpr int enough = 3;
    driver.Send(message::SetOutput, reinterpret_cast<WPARAM>(&taker));
    LONG answer = PageWaiting;
    ResultWord result = driver.Send(message::StartScan);
    for (int page = 0; page < enough && result >= 0 && answer == PageWaiting; ++page) {
        result = TakePage(driver);
        if (result >= 0) result = driver.Send(message::NextPage, 1, &answer);
    }
    // Also done after a failure, so that the driver doesn't keep the receiver.
    driver.Send(message::Flush);
    driver.Send(message::SetOutput);
}
