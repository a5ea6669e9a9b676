// Both sides of a cheque in grey on their way into upright bitmap files, beside a plain copy of as many bytes. `times_copy`
// tells how much longer it takes.
#include <benchmark/benchmark.h>

#include <chrono>
#include <cstring>
#include <vector>

#include "engines/badger/badger.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "sim/simulator.h"
#include "sim/testing/own_computer.h"

namespace {

using Seconds = std::chrono::duration<double>;
using std::chrono::steady_clock;

// Turns the function's name into the string that is looked up and takes its type from badger.h. A
// variable `library` must be in scope.
#define CALL(function) (*FindExport<decltype(function)>(library, #function))

void SaveCheque(benchmark::State& state) {
    static const OwnComputer computer;
    const auto scanner = sim::AddScanner("Korvel 7", {{"Profile", "korvel"}, {"Connection", "SCSI 0-2"}});
    const HMODULE library = LoadLibrary("badger.dll");
    // Format 2 with 256 greys gives upright bitmaps, and resolution 2 the most dots.
    WriteIniValues(
        "ACQ. SETUP",
        {{"Acq: B/W", "0"}, {"Acq: Gray 256 lev.", "1"}, {"Acq: Resolution", "2"}, {"IMG_Format", "2"}},
        "bench.ini");
    if (!library || CALL(DvqInit)("bench.ini", "bench.cal", 2, 0) != 0 || CALL(BVn_OpenScan)() != 0)
        return state.SkipWithError("the scanner isn't found");
    // Two sides of 1200 by 852 dots, a byte each: 2,044,800 bytes.
    const std::vector<BYTE> pixels(std::size_t{2} * 1200 * 852, 0x55);
    std::vector<BYTE> copy(pixels.size());
    Seconds saving{}, copying{};
    for (auto _ : state) {
        scanner->PutPaper("cheque");
        if (CALL(BVn_FeedDoc)() != 0) return state.SkipWithError("the cheque isn't fed");
        // The clock starts after feeding, so only reading the page and saving both files is
        // measured.
        const auto start = steady_clock::now();
        if (CALL(BVn_ScannerGetImage)("C:\\front.bmp", "C:\\back.bmp", nullptr, 0) != 0)
            return state.SkipWithError("the cheque can't be read");
        const auto end = steady_clock::now();
        std::memcpy(copy.data(), pixels.data(), copy.size());
        // Keeps the compiler from dropping a copy that nobody reads.
        benchmark::DoNotOptimize(copy.data());
        copying += steady_clock::now() - end;
        saving += end - start;
        // UseManualTime below takes this as the iteration's time, which leaves out the feeding and
        // the copy.
        state.SetIterationTime(Seconds(end - start).count());
    }
    CALL(BVn_CloseScan)();
    // Both sums cover the same iterations, so their quotient is that of the averages.
    state.counters["times_copy"] = saving / copying;
}

BENCHMARK(SaveCheque)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(20);

}  // namespace
