// The road of an A4 page, 300 dpi in 24-bit colour, beside a plain copy of the same bytes.
//
// From the scanner to the application it should take at most four times the copy; a repair step adds one more pass at
// most. Bytes that wait on the way stay below the driver's limit, whatever the number of pages.
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <cstring>
#include <filesystem>

#include "kit/scan/page_repair.h"
#include "platform/system/ini.h"
#include "runtime/testing/scan_host.h"
#include "sim/simulator.h"

namespace {

namespace fs = std::filesystem;

constexpr LONG width = 2480, rows = 3508;
constexpr std::size_t pageSize = std::size_t{3} * width * rows;
constexpr std::size_t pieceSize = 0x40000;

void PlainCopy(benchmark::State& state) {
    const std::vector<BYTE> scanned(pageSize, 0x5A);
    std::vector<BYTE> page(pageSize);
    for (auto _ : state) {
        std::memcpy(page.data(), scanned.data(), pageSize);
        benchmark::ClobberMemory();
    }
}
BENCHMARK(PlainCopy)->Unit(benchmark::kMillisecond)->UseRealTime();

// A computer of its own, with a simulated scanner.
class Computer {
  public:
    Computer() {
        char name[] = "/tmp/page_road.XXXXXX";
        folder_ = mkdtemp(name);
        setenv("SCANNING_ROOT", folder_.c_str(), 1);
        setenv("SCANNING_MODULES", (fs::read_symlink("/proc/self/exe").parent_path() / "../modules").c_str(), 0);
        scanner = sim::AddScanner("TS-20", {{"Connection", "SCSI 2"}, {"Product", "TS-20"}, {"Paper", "photo"}});
        WritePrivateProfileString("testdriver", "Model", "TS-20", "setscan.ini");
        WritePrivateProfileString("testdriver", "Connection", "SCSI 2", "setscan.ini");
    }
    ~Computer() { fs::remove_all(folder_); }

    std::shared_ptr<sim::Scanner> scanner;

  private:
    fs::path folder_;
};

void FromScannerToApplication(benchmark::State& state) {
    static const Computer computer;
    ScanHost host("testdriver");
    host.Set(tag::SamplesPerPixel, 3);
    host.Set(tag::BitsPerSample, 8);
    host.Set(tag::XResolution, "300");
    host.Set(tag::PageSize, "Scanner's Maximum");
    host.Set(tag::ImageWidth, width);
    host.Set(tag::ImageLength, rows);
    host.Set(tag::ScanAhead, 1);
    std::vector<BYTE> page(pageSize + 1);
    const auto scan = [&] {
        computer.scanner->PutPaper("photo");  // there is always one more
        host.driver.Send(message::StartScan);
        std::size_t size = 0;
        for (ResultWord read = 0;; size += static_cast<std::size_t>(read)) {
            const std::size_t room = std::min<std::size_t>(page.size() - size, 0xFFFF);
            if ((read = host.driver.Send(message::ReadData, room, &page[size])) <= 0) break;
        }
        if (size != pageSize) state.SkipWithError("the page isn't whole");
        host.driver.Send(message::EndDocument);
    };
    computer.scanner->PutPaper("photo*5");
    scan();  // the simulator draws it once
    for (auto _ : state) scan();
}
BENCHMARK(FromScannerToApplication)->Unit(benchmark::kMillisecond)->UseRealTime();

// ---- What each repair step costs on the way

struct Repair {
    const char* name;
    std::vector<std::pair<int, LONG>> attributes;
};

const Repair repairs[] = {
    {"nothing", {}},
    {"inverted", {{tag::PhotometricInterpretation, 0}}},
    {"padded lines", {{tag::LineAlignment, 64}}},
    {"lines of colours", {{tag::PlanarConfiguration, repair::linesOfColours}}},
    {"mirrored", {{repair::Mirror, 1}}},
    {"narrower", {{repair::OutputWidth, width - 80}}},
    {"mirrored grey", {{tag::SamplesPerPixel, 1}, {tag::ImageWidth, 3 * width}, {repair::Mirror, 1}}},
    {"mirrored bits",
     {{tag::SamplesPerPixel, 1}, {tag::BitsPerSample, 1}, {tag::ImageWidth, 24 * width}, {repair::Mirror, 1}}},
    {"4-bit grey", {{tag::SamplesPerPixel, 1}, {tag::ImageWidth, 3 * width}, {tag::FourBitGrey, 1}}},
    {"palette", {{tag::ColorReduction, 3}}},
    {"JPEG headers", {{tag::Compression, 6}, {tag::JpegHeaders, 1}}},
};

void RepairedPage(benchmark::State& state) {
    const Repair& repair = repairs[state.range(0)];
    state.SetLabel(repair.name);
    const SDKMsgDataC::Buffer scanned = SDKMsgDataC::NewBuffer(pageSize);
    std::memset(scanned.get(), 0x5A, pageSize);
    std::vector<BYTE> page(pageSize);
    PageQueue queue;
    queue.SetReadAhead(2);
    const auto putTag = [&](int tag, LONG value) { queue.Put(std::make_unique<SDKMsgTagLongC>(tag, value)); };
    for (auto _ : state) {
        queue.Put(std::make_unique<SDKMsgWindowStartC>(1));
        for (const auto& [tag, value] : {std::pair<int, LONG>{tag::ImageWidth, width},
                                         {tag::SamplesPerPixel, 3},
                                         {tag::BitsPerSample, 8},
                                         {tag::Compression, 1},
                                         {tag::PlanarConfiguration, 1},
                                         {tag::PhotometricInterpretation, 2}})
            putTag(tag, value);
        for (const auto& [tag, value] : repair.attributes) putTag(tag, value);
        std::size_t size = 0;
        const auto take = [&] {
            while (const SDKMsgPtr message = queue.Get(0)) {
                if (message->GetType() != SDK_MSG_DATA) continue;
                const auto data = static_cast<SDKMsgDataC&>(*message).Data();
                std::memcpy(&page[size], data.data(), std::min(data.size(), pageSize - size));
                size += data.size();
            }
        };
        for (std::size_t at = 0; at < pageSize; at += pieceSize) {
            const std::span piece(scanned.get() + at, std::min(pieceSize, pageSize - at));
            queue.Put(std::make_unique<SDKMsgDataC>(scanned, piece));
            take();
        }
        queue.Put(std::make_unique<SDKMsgWindowDoneC>());
        take();
        queue.ReleaseWindow();
        benchmark::DoNotOptimize(size);
    }
}
BENCHMARK(RepairedPage)->DenseRange(0, std::size(repairs) - 1)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
