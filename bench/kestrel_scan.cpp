// A sheet from the scanner to the application, beside the bare codec on the same page: Letter in 24-bit colour, 300 dots
// an inch; and from the TK-27, whose black and white pages the computer makes.
#include <benchmark/benchmark.h>

#include "runtime/testing/scan_host.h"
#include "sim/simulator.h"
#include "sim/testing/own_computer.h"

namespace {

constexpr int resolution = 300;

void BareCodec(benchmark::State& state) {
    sim::Window window;
    window.xResolution = window.yResolution = resolution;
    window.width = 10200;
    window.length = 13200;
    window.kind = sim::ImageKind::Colour;
    const auto page = sim::TakePicture(sim::ReadStack("letter").front(), sim::SheetSide::Front, window);
    for (auto _ : state) benchmark::DoNotOptimize(sim::EncodeJpeg(*page, {.quality = 75}));
}
BENCHMARK(BareCodec)->Unit(benchmark::kMillisecond)->UseRealTime();

struct Computer : OwnComputer {
    Computer() {
        for (const auto& [product, connection] : {std::pair("TK-37", "SCSI 0-3"), {"TK-27", "SCSI 0-4"}})
            scanners[product] = sim::AddScanner(
                product, {{"Connection", connection}, {"Profile", "kestrel"}, {"Product", product}});
    }
    std::map<std::string, std::shared_ptr<sim::Scanner>> scanners;
};

constexpr int cropping = 1110;
const struct {
    const char* name;
    std::map<int, LONG> settings;
    const char* driver = "kestrel";
    const char* scanner = "TK-37";
} jobs[] = {
    {"JPEG", {{tag::Compression, compression::Jpeg}}},
    {"JPEG, both sides", {{tag::Compression, compression::Jpeg}, {tag::ScanType, scan_type::Duplex}}},
    {"uncompressed", {}},
    {"straightened", {{cropping, 1}}},
    {"black and white by the computer, both sides",
     {{tag::ScanType, scan_type::Duplex}, {tag::SamplesPerPixel, 1}, {tag::BitsPerSample, 1}},
     "bunting",
     "TK-27"},
};

// A batch, so that the driver reads ahead as it does in an application.
void Scan(benchmark::State& state) {
    static const Computer computer;
    const auto& [name, settings, driver, product] = jobs[state.range(0)];
    sim::Scanner& scanner = *computer.scanners.at(product);
    state.SetLabel(name);
    ScanHost host(driver);
    host.Set(tag::XResolution, resolution);
    host.Set(tag::SamplesPerPixel, 3);
    host.Set(tag::BitsPerSample, 8);
    host.Set(tag::ScanType, 3);
    host.Set(tag::ScanAhead, 1);
    for (const auto& [setting, value] : settings) host.Set(setting, value);

    scanner.PutPaper("letter*5");
    std::vector<BYTE> page(std::size_t{3} * 2656 * 3600);
    host.Read(page);  // the simulator draws it once
    for (auto _ : state) {
        scanner.PutPaper("letter");  // there is always one more
        if (host.Read(page) == 0) state.SkipWithError("no page");
    }
}
BENCHMARK(Scan)->DenseRange(0, std::size(jobs) - 1)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
