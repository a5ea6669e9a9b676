// Ten sheets, both sides in colour at 200 dots an inch, from an osprey scanner to the application: straight through, and
// with all that is done behind the scan. It must keep up with a scanner that feeds a sheet in a second.
#include <benchmark/benchmark.h>

#include <vector>

#include "platform/system/ini.h"
#include "platform/system/sync.h"
#include "runtime/testing/scan_host.h"
#include "sim/simulator.h"
#include "sim/testing/own_computer.h"

namespace {

constexpr int sheets = 10, sides = 2;

struct Computer : OwnComputer {
    Computer() {
        scanner = sim::AddScanner(
            "osprey",
            {{"Connection", "SCSI 3"}, {"Profile", "wendrel"}, {"Product", "DT-R4826"}, {"SheetTime", "0"}});
        WritePrivateProfileString("osprey", "Model", "Wendrel DT-R4826", "setscan.ini");
        WritePrivateProfileString("osprey", "Connection", "SCSI 3", "setscan.ini");
        WritePrivateProfileString("SupportFunction", "AutoColor", "1", "C:\\Windows\\orrinlt\\OSPREY.ini");
    }
    std::shared_ptr<sim::Scanner> scanner;
};

int ReadPages(const ScanHost& host) {
    constexpr std::size_t most = 0xFFFF;
    std::vector<BYTE> buffer(most);
    int pages = 0;
    while (host.driver.Send(message::StartScan) >= 0) {
        while (host.driver.Send(message::ReadData, most, buffer.data()) > 0) {
        }
        host.driver.Send(message::EndDocument);
        ++pages;
    }
    return pages;
}

void Stack(benchmark::State& state) {
    static const Computer computer;
    constexpr int pictures = 1708, picturesOfBack = 1707, autoColour = 5792, deskew = 1110, crop = 5718;
    const bool filters = state.range(0);
    state.SetLabel(filters ? "straightened, cropped, colour found out" : "straight through");
    ScanHost host("osprey");
    host.Set(tag::ScanType, 4);
    host.Set(tag::ScanAhead, 1);
    host.Set(pictures, filters ? 2 : 1);
    host.Set(picturesOfBack, filters ? 2 : 1);
    for (const int window : {1, -1}) {
        host.Set(tag::Window, window);
        host.Set(tag::SamplesPerPixel, 3);
        host.Set(tag::BitsPerSample, 8);
    }
    host.Set(tag::Window, 0);
    for (const int setting : {autoColour, deskew, crop}) host.Set(setting, filters);
    for (auto _ : state) {
        state.PauseTiming();
        computer.scanner->TakePaperOut();
        computer.scanner->PutPaper("skewed*10");
        Sleep(1000);  // the driver believes in an empty feeder for a moment
        state.ResumeTiming();
        if (ReadPages(host) != sheets * sides) state.SkipWithError("not all pages came");
    }
}
BENCHMARK(Stack)->DenseRange(0, 1)->Iterations(3)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
