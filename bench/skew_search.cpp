// Finding how crooked a page of A4 at 300 dots an inch lies, beside a well-known library on the same page.
#include <benchmark/benchmark.h>

#include "imaging/leveret.h"
#include "imaging/testing/drawn_page.h"
#include "platform/system/module.h"
#include "sim/testing/own_computer.h"

#include <leptonica/allheaders.h>  // last: it defines TRUE and FALSE

namespace {

const OwnComputer computer;  // with the image libraries

const DrawnPage& SamplePage() {
    static const DrawnPage page = DrawSheet({.skew = 2, .margin = 0.1, .noise = 10}, 300);
    return page;
}

void Leveret(benchmark::State& state) {
    const auto detect = FindExport<decltype(CalcDetectSkew)>(LoadLibrary("leveret.dll"), "CalcDetectSkew");
    const DrawnPage& page = SamplePage();
    const int bits = static_cast<int>(state.range(0));
    const std::vector<BYTE> rows = PackPage(page, bits);
    double angle = 0;
    PageCorners corners;
    SIZE size;
    for (auto _ : state) {
        if (!detect(page.width, page.height, static_cast<int>(rows.size()) / page.height, rows.data(), &angle,
                    &corners, &size, bits == 1, 0)) {
            state.SkipWithError("no page");
        }
    }
    state.counters["degrees"] = angle;
}
BENCHMARK(Leveret)->ArgName("bits")->Arg(1)->Arg(8)->Arg(24)->Unit(benchmark::kMillisecond)->UseRealTime();

void Leptonica(benchmark::State& state) {
    const DrawnPage& page = SamplePage();
    PIX* picture = pixCreate(page.width, page.height, 1);
    for (int y = 0; y < page.height; y++) {
        for (int x = 0; x < page.width; x++) {
            if (page.grey[static_cast<std::size_t>(y * page.width + x)] < 128) {
                pixSetPixel(picture, static_cast<l_uint32>(x), static_cast<l_uint32>(y), 1);
            }
        }
    }
    l_float32 angle = 0, confidence = 0;
    for (auto _ : state) pixFindSkew(picture, &angle, &confidence);
    state.counters["degrees"] = -angle;
    pixDestroy(&picture);
}
BENCHMARK(Leptonica)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
