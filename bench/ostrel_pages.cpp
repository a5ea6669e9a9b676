// What Drumlin makes of one side's raw picture, A4 in colour at 300 dots an inch, beside a plain copy of it and mink, which
// makes one image at a time.
#include <benchmark/benchmark.h>

#include <cstring>
#include <vector>

#include "imaging/testing/bitmap.h"
#include "imaging/testing/drawn_page.h"
#include "makers/ostrel/drumlin.h"
#include "platform/system/module.h"
#include "sim/testing/own_computer.h"

namespace {

// One raw colour picture is drawn at first use and shared by all benchmarks here. Drumlin
// describes the picture and the images wanted, asks the library how much room they need, and then
// times hipRun on buffers of that size. Mink packs the same drawing into a bitmap and has to
// restore it before each call. Processor time is measured for the whole process, so work that a
// library gives to other threads is counted too.
const OwnComputer computer;  // with the image libraries

constexpr int dpi = 300;

// As scanners send it: rows without padding.
struct RawPicture {
    // `drawn` is declared before `pixels` and is therefore complete here. Each grey value is
    // written three times, which makes a colour picture without colour.
    RawPicture() {
        for (const BYTE grey : drawn.grey) pixels.insert(pixels.end(), 3, grey);
    }
    const DrawnPage drawn = DrawSheet({.skew = 2, .margin = 0.3, .noise = 5}, dpi);
    const int width = drawn.width, lines = drawn.height;
    std::vector<BYTE> pixels;
};

const RawPicture& Raw() {
    static const RawPicture raw;
    return raw;
}

void PlainCopy(benchmark::State& state) {
    std::vector<BYTE> copy(Raw().pixels.size());
    for (auto _ : state) {
        std::memcpy(copy.data(), Raw().pixels.data(), copy.size());
        benchmark::ClobberMemory();
    }
}
BENCHMARK(PlainCopy)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

template <typename Function>
Function* Find(const char* name) {
    return FindExport<Function>(LoadLibrary("DRUMLIN.DLL"), name);
}

// The values are bits that can be joined: Both is 1 | 2, so it passes both tests in Drumlin, while
// Colour & BlackAndWhite is 0 and leaves the second image out.
enum Images { Colour = 1, BlackAndWhite = 2, Both = 3 };

void Drumlin(benchmark::State& state, Images images, bool compresses) {
    auto* const calculate = Find<decltype(hipCalcWidthHeightSize)>("hipCalcWidthHeightSize");
    auto* const run = Find<decltype(hipRun)>("hipRun");
    const RawPicture& raw = Raw();
    HipPage page;
    // The row length is three bytes for each dot, with no rounding, to match how RawPicture fills
    // `pixels`.
    page.input = {raw.pixels.data(), raw.width, raw.lines, std::size_t{3} * raw.width, dpi, HipColour};
    page.levels.format = images & Colour ? HipColour : HipNothing;
    page.levels.compression = compresses ? HipJpeg : HipRawLevels;
    page.bits.format = images & BlackAndWhite ? HipBits : HipNothing;
    page.bits.method = HipAdaptive;
    page.bits.compression = compresses ? HipGroup4 : HipRawBits;
    // The casts give both images their common base type, without which the list would have no
    // single type to loop over.
    for (HipImage* image : {static_cast<HipImage*>(&page.levels), static_cast<HipImage*>(&page.bits)}) {
        image->resolution = dpi;
        image->cropping = HipAutomatic;
        image->deskew = 1;
    }
    // Needs the input, formats, compression and cropping that are set above, and gives the sizes
    // by which the buffers are made. A setting changed after this could make them too small.
    calculate(&page);
    std::vector<BYTE> levels(page.levels.size), bits(page.bits.size);
    page.levels.data = levels.data();
    page.bits.data = bits.data();
    for (auto _ : state) {
        // On the way in, `size` tells how much room there is. It is set again each time because a
        // run may leave the length of what it made there, which for compressed images can be far
        // less.
        page.levels.size = static_cast<DWORD>(levels.size());
        page.bits.size = static_cast<DWORD>(bits.size());
        if (run(&page)) state.SkipWithError("the page isn't made");
    }
}
#define DRUMLIN(name, images, compresses)                \
    BENCHMARK_CAPTURE(Drumlin, name, images, compresses) \
        ->Unit(benchmark::kMillisecond)                  \
        ->MeasureProcessCPUTime()                        \
        ->UseRealTime()
DRUMLIN(Colour, Colour, false);
DRUMLIN(BlackAndWhite, BlackAndWhite, false);
DRUMLIN(Both, Both, false);
DRUMLIN(BothCompressed, Both, true);

// Black and white it makes of grey only, which is a third of the work.
void Mink(benchmark::State& state, int bits) {
    // Looked up before the loop, so loading the library isn't timed.
    const auto execute =
        FindExport<decltype(ZELK_ImgFlt_Execute)>(LoadLibrary("mink.dll"), "ZELK_ImgFlt_Execute");
    Bitmap page(Raw().width, Raw().lines, bits, dpi, PackPage(Raw().drawn, bits));
    const std::size_t bytes = page.HeaderBytes() + page.RowBytes() * page.record.dwHeight;
    const std::vector<BYTE> original(page.record.pOrgImg, page.record.pOrgImg + bytes);
    const ZELK_IMG_INF record = page.record;
    for (auto _ : state) {
        state.PauseTiming();
        // Restores the pointer and sizes before the pixels are copied to where pOrgImg points.
        page.record = record;
        std::copy(original.begin(), original.end(), page.record.pOrgImg);
        ZELK_IMG_PRM parameters;
        parameters.blackLevel = 100;
        parameters.deskew = parameters.crop = parameters.smoothing = 1;
        // Colour keeps its levels; only the grey page becomes black and white. Two images thus
        // take two runs, whose times together compare with Drumlin's Both.
        if (bits == 8) parameters.binaryMode = DynamicThreshold;
        state.ResumeTiming();
        if (execute(&page.record, &parameters)) state.SkipWithError("the filter failed");
    }
}
BENCHMARK_CAPTURE(Mink, Colour, 24)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();
BENCHMARK_CAPTURE(Mink, BlackAndWhite, 8)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();

}  // namespace
