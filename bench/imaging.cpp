// Each page filter on a page of A4 at 300 dots an inch, beside a plain copy of the same bitmap.
#include <benchmark/benchmark.h>

#include <functional>

#include "imaging/testing/bitmap.h"
#include "imaging/testing/drawn_page.h"
#include "platform/system/module.h"
#include "sim/testing/own_computer.h"

namespace {

// A single drawn sheet is packed into a bitmap of 1, 8 or 24 bits, and one mink call is timed on
// it again and again. The table of stages says which depth and which parameters each benchmark
// uses; Filter does the rest for all of them. Because a call may change the bitmap, its record and
// the parameters, Filter restores all three before each one, with the clock stopped. PlainCopy
// runs at the same three depths, to give each stage its yardstick.
const OwnComputer computer;  // with the image libraries

constexpr int dpi = 300;

const DrawnPage& SamplePage() {
    // Drawn once and shared, so all depths show the same sheet. Its skew, margin and noise give
    // the filters something to correct.
    static const DrawnPage page = DrawSheet({.skew = 2, .margin = 0.1, .noise = 10}, dpi);
    return page;
}

Bitmap MakeBitmap(int bits) {
    const DrawnPage& page = SamplePage();
    return {page.width, page.height, bits, dpi, PackPage(page, bits)};
}

void PlainCopy(benchmark::State& state) {
    Bitmap page = MakeBitmap(static_cast<int>(state.range(0)));
    const std::size_t bytes = page.HeaderBytes() + page.RowBytes() * page.record.dwHeight;
    std::vector<BYTE> copy(bytes);
    for (auto _ : state) {
        std::memcpy(copy.data(), page.record.pOrgImg, bytes);
        benchmark::ClobberMemory();
    }
}

void Filter(benchmark::State& state, int bits, const std::function<void(ZELK_IMG_PRM&)>& set) {
    static const auto execute =
        FindExport<decltype(ZELK_ImgFlt_Execute)>(LoadLibrary("mink.dll"), "ZELK_ImgFlt_Execute");
    Bitmap page = MakeBitmap(bits);
    const std::size_t bytes = page.HeaderBytes() + page.RowBytes() * page.record.dwHeight;
    const std::vector<BYTE> original(page.record.pOrgImg, page.record.pOrgImg + bytes);
    // This copies the record only; its pOrgImg still points to the memory of `page`.
    const ZELK_IMG_INF record = page.record;
    ZELK_IMG_PRM parameters;
    // Comes before `set`, so that a stage could choose another level.
    parameters.blackLevel = 100;
    set(parameters);
    for (auto _ : state) {
        state.PauseTiming();
        // The record has to come first, since the next line takes its target from pOrgImg, which
        // the last call may have changed.
        page.record = record;
        std::copy(original.begin(), original.end(), page.record.pOrgImg);
        ZELK_IMG_PRM used = parameters;
        state.ResumeTiming();
        if (execute(&page.record, &used)) state.SkipWithError("the filter failed");
    }
}

struct Stage {
    const char* name;
    int bits;
    void (*set)(ZELK_IMG_PRM&);
};
// The lambdas capture nothing and so become plain function pointers, which lets the table be
// constexpr and ready before `registered` reads it. A stage changes only what it names; the rest
// stays as Filter has set it.
constexpr Stage stages[] = {
    {"Deskew/1", 1, [](ZELK_IMG_PRM& p) { p.deskew = 1; }},
    {"Deskew/8", 8, [](ZELK_IMG_PRM& p) { p.deskew = 1; }},
    {"DeskewSmoothly/8", 8, [](ZELK_IMG_PRM& p) { p.deskew = p.smoothing = 1; }},
    {"DeskewSmoothly/24", 24, [](ZELK_IMG_PRM& p) { p.deskew = p.smoothing = 1; }},
    {"Crop/8", 8, [](ZELK_IMG_PRM& p) { p.crop = 1; }},
    {"RemoveBorder/1", 1, [](ZELK_IMG_PRM& p) { p.autoBdrRmvl = 1; }},
    {"RemoveBorder/24", 24, [](ZELK_IMG_PRM& p) { p.autoBdrRmvl = 1; }},
    {"WhitenPaper/8", 8, [](ZELK_IMG_PRM& p) { p.whiteLevel = 1; }},
    {"AdjustTones/8", 8, [](ZELK_IMG_PRM& p) { p.bright = 140; }},
    {"AdjustTones/24", 24, [](ZELK_IMG_PRM& p) { p.bright = 140; }},
    {"FixedThreshold/8", 8, [](ZELK_IMG_PRM& p) { p.binaryMode = FixedThreshold, p.threshold = 128; }},
    {"ErrorDiffusion/8", 8, [](ZELK_IMG_PRM& p) { p.binaryMode = Halftone; }},
    {"Dither/8", 8, [](ZELK_IMG_PRM& p) { p.binaryMode = Halftone, p.halftoneKind = 1; }},
    {"DynamicThreshold/8", 8, [](ZELK_IMG_PRM& p) { p.binaryMode = DynamicThreshold; }},
    {"TextAndPhoto/8", 8, [](ZELK_IMG_PRM& p) { p.binaryMode = TextAndPhoto, p.halftoneKind = 1; }},
    {"RemoveSpecks/1", 1, [](ZELK_IMG_PRM& p) { p.noise_matrix = 3, p.noise_kind = 1; }},
    {"PaintFrame/8", 8, [](ZELK_IMG_PRM& p) { p.borderInterval = 30; }},
    {"Invert/8", 8, [](ZELK_IMG_PRM& p) { p.invert = 1; }},
    {"Mirror/1", 1, [](ZELK_IMG_PRM& p) { p.flip_H = 1; }},
    {"Mirror/24", 24, [](ZELK_IMG_PRM& p) { p.flip_H = 1; }},
};

BENCHMARK(PlainCopy)->Arg(1)->Arg(8)->Arg(24)->Unit(benchmark::kMillisecond)->UseRealTime();

// Initialising this variable registers the stages before main runs the benchmarks. Nothing reads
// its value.
[[maybe_unused]] const bool registered = [] {
    for (const Stage& stage : stages) {
        benchmark::RegisterBenchmark(stage.name, Filter, stage.bits, stage.set)
            ->Unit(benchmark::kMillisecond)
            ->UseRealTime();
    }
    return true;
}();

}  // namespace
