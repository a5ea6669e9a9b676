// A page from the kestrel scanner to the application, beside the bare codec on the same page: Letter in
// 24-bit colour, 300 dots an inch.
#include <benchmark/benchmark.h>

#include "bench/own_computer.h"
#include "runtime/testing/scan_host.h"
#include "sim/simulator.h"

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
        scanner = sim::AddScanner("TK-37",
                                  {{"Connection", "SCSI 3"}, {"Profile", "kestrel"}, {"Product", "TK-37"}});
    }
    std::shared_ptr<sim::Scanner> scanner;
};

constexpr int jpeg = 6, cropping = 1110;
const struct {
    const char* name;
    std::map<int, LONG> settings;
} jobs[] = {
    {"JPEG", {{tag::Compression, jpeg}}},
    {"JPEG, both sides", {{tag::Compression, jpeg}, {tag::ScanType, 4}}},
    {"uncompressed", {}},
    {"straightened", {{cropping, 1}}},
};

std::size_t Read(const ScanHost& host, std::vector<BYTE>& page) {
    if (host.driver.Send(message::StartScan) < 0) return 0;
    std::size_t size = 0;
    for (ResultWord read = 0;; size += static_cast<std::size_t>(read)) {
        read = host.driver.Send(message::ReadData, std::min<std::size_t>(page.size() - size, 0xFFFF),
                                &page[size]);
        if (read <= 0) break;
    }
    host.driver.Send(message::EndDocument);
    return size;
}

// A batch, so that the driver reads ahead as it does in an application.
void Scan(benchmark::State& state) {
    static const Computer computer;
    const auto& [name, settings] = jobs[state.range(0)];
    state.SetLabel(name);
    ScanHost host("kestrel");
    host.Set(tag::XResolution, resolution);
    host.Set(tag::SamplesPerPixel, 3);
    host.Set(tag::BitsPerSample, 8);
    host.Set(tag::ScanType, 3);
    host.Set(tag::ScanAhead, 1);
    for (const auto& [setting, value] : settings) host.Set(setting, value);

    computer.scanner->PutPaper("letter*5");
    std::vector<BYTE> page(std::size_t{3} * 2656 * 3600);
    Read(host, page);  // the simulator draws it once
    for (auto _ : state) {
        computer.scanner->PutPaper("letter");  // there is always one more
        if (Read(host, page) == 0) state.SkipWithError("no page");
    }
}
BENCHMARK(Scan)->DenseRange(0, std::size(jobs) - 1)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
