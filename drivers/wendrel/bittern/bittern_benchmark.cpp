// A page from a bittern scanner to the application, straight through and filtered on the way, beside the bare filter and
// a plain copy of the same page: Letter in grey, 300 dots an inch. The last two scan ten crooked sheets as fast as a
// scanner can feed them: filtering must not keep it waiting.
#include <benchmark/benchmark.h>

#include <cstring>

#include "drivers/wendrel/imaging/mink_library.h"
#include "platform/system/ini.h"
#include "platform/system/sync.h"
#include "runtime/testing/scan_host.h"
#include "sim/simulator.h"
#include "sim/testing/own_computer.h"

namespace {

// Two tag numbers beside the resolution, for Application to set. filter_test.cpp calls the same
// numbers Deskew and Crop.
constexpr int resolution = 300, deskew = 1110, crop = 5718;

// The page is drawn at the first call and then shared, so drawing costs the benchmarks nothing
// after that. Width and length count 1200 to the inch: 10176 / 4 = 2544 dots by 13200 / 4 = 3300
// lines at this resolution.
const sim::Picture& CrookedPage() {
    static const auto page = sim::TakePicture(sim::ReadStack("skewed").front(), sim::SheetSide::Front,
                                              {.xResolution = resolution,
                                               .yResolution = resolution,
                                               .width = 10176,
                                               .length = 13200,
                                               .kind = sim::ImageKind::Grey,
                                               .backing = 40});
    return *page;
}

void PlainCopy(benchmark::State& state) {
    const sim::Picture& page = CrookedPage();
    std::vector<std::uint8_t> copy(page.data.size());
    for (auto _ : state) {
        std::memcpy(copy.data(), page.data.data(), copy.size());
        // Nobody reads the copy, so without this the compiler could drop the memcpy.
        benchmark::ClobberMemory();
    }
}
BENCHMARK(PlainCopy)->Unit(benchmark::kMillisecond)->UseRealTime();

// The quick scanner takes no time for a sheet, which leaves the driver's own time to be measured;
// the real one takes 100 ms. Both pointers are kept so that benchmarks can change the paper.
struct Computer : OwnComputer {
    Computer() {
        const auto add = [](const char* name, const char* connection, const char* product, const char* time) {
            return sim::AddScanner(name, {{"Connection", connection},
                                          {"Profile", "wendrel"},
                                          {"Product", product},
                                          {"SheetTime", time}});
        };
        quick = add("quick", "SCSI 3", "DT-L3146", "0");
        real = add("real", "SCSI 4", "DT-L3171", "100");
    }
    std::shared_ptr<sim::Scanner> quick, real;
};

const Computer& OurComputer() {
    static const Computer computer;
    return computer;
}

void BareFilter(benchmark::State& state) {
    // Called for its effect alone: the computer is set up before the library is loaded.
    OurComputer();
    MinkLibrary mink;
    mink.Load();
    const sim::Picture& picture = CrookedPage();
    for (auto _ : state) {
        // Execute takes the page away by move, so each round needs a new one. Making it stays off
        // the clock.
        state.PauseTiming();
        PageImage page(picture.width, picture.rows, 8, 4);
        // Copies on from the first row through the whole page, so rows must lie in it exactly as
        // in the picture.
        std::ranges::copy(picture.data, page.Row(0));
        ZELK_IMG_PRM how;
        how.deskew = how.crop = 1;
        how.blackLevel = 50;
        state.ResumeTiming();
        benchmark::DoNotOptimize(mink.Execute(std::move(page), resolution, how));
    }
}
BENCHMARK(BareFilter)->Unit(benchmark::kMillisecond)->UseRealTime();

struct Application : ScanHost {
    // Choose runs first, as the argument of the base's constructor: the scanners exist and
    // setscan.ini names one of them before the host is built.
    Application(const char* model, const char* connection, bool filters)
        : ScanHost(Choose(model, connection)) {
        Set(tag::XResolution, resolution);
        Set(tag::BitsPerSample, 8);
        Set(tag::ScanType, 3);
        Set(tag::ScanAhead, 1);
        Set(deskew, filters);
        Set(crop, filters);
    }
    static const char* Choose(const char* model, const char* connection) {
        OurComputer();
        WritePrivateProfileString("bittern", "Model", model, "setscan.ini");
        WritePrivateProfileString("bittern", "Connection", connection, "setscan.ini");
        return "bittern";
    }
};

void Page(benchmark::State& state) {
    const bool filters = state.range(0);
    state.SetLabel(filters ? "straightened and cropped" : "straight through");
    Application host("Wendrel DT-L3146", "SCSI 3", filters);
    // A head start. One sheet is read before the loop, then each round adds one and takes one, so
    // the scanner can go on ahead.
    OurComputer().quick->PutPaper("skewed*5");
    // Room for a byte a dot: 2600 x 3700 holds the 2544 x 3300 of the page.
    std::vector<BYTE> page(std::size_t{2600} * 3700);
    host.Read(page);  // the simulator draws it once
    for (auto _ : state) {
        OurComputer().quick->PutPaper("skewed");  // there is always one more
        if (host.Read(page) == 0) state.SkipWithError("no page");
    }
}
BENCHMARK(Page)->DenseRange(0, 1)->Unit(benchmark::kMillisecond)->UseRealTime();

void TenSheets(benchmark::State& state) {
    const bool filters = state.range(0);
    state.SetLabel(filters ? "straightened and cropped, 100 ms a sheet" : "straight through, 100 ms a sheet");
    Application host("Wendrel DT-L3171", "SCSI 4", filters);
    std::vector<BYTE> page(std::size_t{2600} * 3700);
    for (auto _ : state) {
        state.PauseTiming();
        OurComputer().real->TakePaperOut();
        OurComputer().real->PutPaper("skewed*10");
        Sleep(300);  // the driver believes in an empty feeder for a moment
        state.ResumeTiming();
        for (int sheet = 0; sheet < 10; ++sheet)
            if (host.Read(page) == 0) state.SkipWithError("no page");
        state.PauseTiming();
        // The eleventh read meets the end of the stack, off the clock, so that the next round
        // starts a new scan.
        host.Read(page);
        state.ResumeTiming();
    }
}
// Ten sheets at 100 ms take about a second, so three rounds will do. About 1000 ms with and
// without filters means that filtering keeps up.
BENCHMARK(TenSheets)->DenseRange(0, 1)->Iterations(3)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
