// The road of an A4 page, 300 dpi in 24-bit colour, beside a plain copy of the same bytes.
//
// "copies" is what a page costs, counted in plain copies: 2 from the scanner to the application, its own into the driver's
// memory and the one into the application's, and 0.2 for changing threads. Each repair step is one more pass over the bytes:
// about one copy more than "nothing", and up to two where it works pixels out. It is the work of all threads together, on
// one processor, so that the figure doesn't depend on how fast this machine wakes threads, nor on what else it does.
//
// "waiting" is the memory that comes on top while the application lets pages wait, however many follow: at most "limit".
#include <benchmark/benchmark.h>
#include <sched.h>
#include <unistd.h>

#include <cstring>
#include <ctime>
#include <fstream>
#include <limits>

#include "kit/scan/page_repair.h"
#include "platform/system/ini.h"
#include "platform/system/sync.h"
#include "runtime/testing/scan_host.h"
#include "sim/simulator.h"
#include "sim/testing/own_computer.h"

namespace {

constexpr LONG width = 2480, rows = 3508;
constexpr std::size_t pageSize = std::size_t{3} * width * rows;
constexpr std::size_t pieceSize = 0x40000;

const bool usesOneProcessor = [] {
    cpu_set_t one;
    CPU_ZERO(&one);
    CPU_SET(sched_getcpu(), &one);
    return sched_setaffinity(0, sizeof one, &one) == 0;
}();

double WorkOf(auto work) {
    const std::clock_t start = std::clock();
    work();
    return static_cast<double>(std::clock() - start);
}

constexpr int times = 20;  // a page that is read ahead hardly counts among them

double CopyWork() {
    const std::vector<BYTE> scanned(pageSize, 0x5A);
    std::vector<BYTE> page(pageSize, 1);
    return WorkOf([&] {
               for (int i = 0; i < times; ++i) {
                   std::memcpy(page.data(), scanned.data(), pageSize);
                   benchmark::ClobberMemory();
               }
           }) /
           times;
}

void Measure(benchmark::State& state, auto work) {
    work();  // what is made only once
    double best = std::numeric_limits<double>::infinity(), bestCopy = best;
    for (auto _ : state) {
        const double pages = WorkOf([&] {
            for (int i = 0; i < times; ++i) work();
        });
        state.SetIterationTime(pages / times / CLOCKS_PER_SEC);
        best = std::min(best, pages / times);
        bestCopy = std::min(bestCopy, CopyWork());
    }
    state.counters["copies"] = best / bestCopy;
}

// ---- From the scanner to the application

struct Computer : OwnComputer {
    Computer() {
        scanner =
            sim::AddScanner("TS-20", {{"Connection", "SCSI 2"}, {"Product", "TS-20"}, {"Paper", "photo"}});
        WritePrivateProfileString("testdriver", "Model", "TS-20", "setscan.ini");
        WritePrivateProfileString("testdriver", "Connection", "SCSI 2", "setscan.ini");
    }
    std::shared_ptr<sim::Scanner> scanner;
};

class Application : ScanHost {
  public:
    Application() : ScanHost("testdriver"), page_(pageSize + 1) {
        Set(tag::SamplesPerPixel, 3);
        Set(tag::BitsPerSample, 8);
        Set(tag::XResolution, "300");
        Set(tag::PageSize, "Scanner's Maximum");
        Set(tag::ImageWidth, width);
        Set(tag::ImageLength, rows);
        Set(tag::ScanAhead, 1);
        computer_.scanner->PutPaper("photo*5");
    }

    void BeginPage() {
        computer_.scanner->PutPaper("photo");  // there is always one more
        driver.Send(message::StartScan);
    }

    bool ReadPage() {
        std::size_t size = 0;
        for (ResultWord read = 0;; size += static_cast<std::size_t>(read)) {
            const std::size_t room = std::min<std::size_t>(page_.size() - size, 0xFFFF);
            if ((read = driver.Send(message::ReadData, room, &page_[size])) <= 0) break;
        }
        driver.Send(message::EndDocument);
        return size == pageSize;
    }

    void StopScan() { driver.Send(message::Flush); }

  private:
    static inline Computer computer_;
    std::vector<BYTE> page_;
};

void FromScannerToApplication(benchmark::State& state) {
    Application application;
    Measure(state, [&] {
        application.BeginPage();
        if (!application.ReadPage()) state.SkipWithError("the page isn't whole");
    });
}
BENCHMARK(FromScannerToApplication)->Unit(benchmark::kMillisecond)->UseManualTime()->MinTime(0.2);

double UsedMegabytes() {
    double all = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> all >> resident;
    return resident * static_cast<double>(sysconf(_SC_PAGESIZE)) / (1 << 20);
}

void PagesThatWait(benchmark::State& state) {
    Application application;
    application.BeginPage();
    application.ReadPage();
    application.StopScan();
    const double before = UsedMegabytes();
    double most = 0;
    for (auto _ : state) {
        application.BeginPage();
        for (int i = 0; i < 20; ++i) {  // the scanner goes on for as long as it may
            Sleep(5);
            most = std::max(most, UsedMegabytes() - before);
        }
        application.ReadPage();
    }
    state.counters["waiting_MB"] = most;
    state.counters["limit_MB"] = 2;  // unless a model says otherwise
}
BENCHMARK(PagesThatWait)->Iterations(20)->Unit(benchmark::kMillisecond);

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
     {{tag::SamplesPerPixel, 1},
      {tag::BitsPerSample, 1},
      {tag::ImageWidth, 24 * width},
      {repair::Mirror, 1}}},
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
    Measure(state, [&] {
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
                const auto* const piece = As<SDKMsgDataC>(*message);
                if (!piece) continue;
                const auto data = piece->Data();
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
    });
}
BENCHMARK(RepairedPage)
    ->DenseRange(0, std::size(repairs) - 1)
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime()
    ->MinTime(0.05);

}  // namespace
