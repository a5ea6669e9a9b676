// A colour page on its way through each engine, from the scanner to the caller, beside a plain copy of as many bytes.
// `times_copy` tells how much longer it takes.
#include <benchmark/benchmark.h>

#include <chrono>
#include <cstring>
#include <vector>

#include "engines/engine_api.h"
#include "platform/system/sync.h"
#include "sim/simulator.h"
#include "sim/testing/own_computer.h"

namespace {

using Seconds = std::chrono::duration<double>;
using std::chrono::steady_clock;

struct Model {
    const char *name, *file, *profile, *connection;
};
constexpr Model models[] = {{"OSTREL s83", "shrew.dll", "shrew", "SCSI 2"},
                            {"BRYONY", "F1872.dll", "tenrec", "USB F001:0843"},
                            {"KF655E", "dormouse.dll", "dormouse", "USB F002:0655"}};

struct Computer : OwnComputer {
    Computer() {
        for (const Model& model : models)
            sim::AddScanner(
                model.name,
                {{"Profile", model.profile}, {"Product", model.name}, {"Connection", model.connection}});
    }
};

void ReadPage(benchmark::State& state, const Model& model) {
    // Made once, by the first benchmark that runs, and kept for the others, so that each scanner
    // is added a single time.
    static Computer computer;
    const Engine engine(model.file);
    EngineAbilityEx ability;
    if (!engine.InitializeDriver() || !engine.InitializeScanner() || !engine.GetScannerAbilityEx(&ability))
        return state.SkipWithError("the scanner isn't found");
    EngineScanParam page;
    page.ScanMode = engine::ColourByLine;
    page.BitsPerPixel = 24;
    // A page of the default 2550 by 3300 dots takes 3 * 2550 * 3300 = 25245000 bytes. The copy
    // gets its memory here, outside the measured time.
    std::vector<BYTE> pixels(std::size_t{3} * page.PixelNum * page.LineNum), copy(pixels.size());
    Seconds reading{}, copying{};
    for (auto _ : state) {
        while (!engine.SetScanParameter(&page)) Sleep(10);
        // Setting up, waiting for the lamp and starting lie outside the measured time, which
        // covers ReadScan alone.
        engine.StartScan();
        const auto start = steady_clock::now();
        BYTE status = 0;
        if (!engine.ReadScan(&status, pixels.data(), static_cast<DWORD>(pixels.size())))
            state.SkipWithError("the page can't be read");
        const auto end = steady_clock::now();
        std::memcpy(copy.data(), pixels.data(), pixels.size());
        // Without this the compiler could drop the copy, since nobody reads it, and there would be
        // nothing to compare with.
        benchmark::DoNotOptimize(copy.data());
        copying += steady_clock::now() - end;
        reading += end - start;
        state.SetIterationTime(Seconds(end - start).count());
        engine.StopScan();
    }
    // Both are sums over the iterations: 300 ms of reading beside 100 ms of copying give 3.
    state.counters["times_copy"] = reading / copying;
}

// UseManualTime takes the times from SetIterationTime; without it the set-up and the copy would
// count, too. The fixed ten iterations keep the number of scanned pages known.
BENCHMARK_CAPTURE(ReadPage, shrew, models[0])->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(10);
BENCHMARK_CAPTURE(ReadPage, tenrec, models[1])
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(10);
BENCHMARK_CAPTURE(ReadPage, dormouse, models[2])
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(10);

}  // namespace
