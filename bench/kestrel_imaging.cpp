// What a driver's host does with an A4 page of 300 dots an inch, beside a plain copy of its bytes.
#include <benchmark/benchmark.h>

#include <algorithm>

#include "imaging/turn_upright.h"
#include "kit/scan/page_image.h"
#include "makers/marlpit/marlpit.h"
#include "makers/tarvick/process.h"
#include "platform/system/module.h"
#include "sim/testing/own_computer.h"

namespace {

// Each benchmark draws its page before the clock starts and then repeats one operation: copying,
// turning, making black and white, or dropping colours. Turn calls our own code and MakeBitonal
// goes through Process, while DropColours calls a function that it looks up in a library. All of
// them report their speed through CountBytes, by the size of the page that goes in. Descriptions
// of input and output are built once and hold pointers to local buffers, which must live until the
// loop ends.
const OwnComputer computer;  // with the makers' libraries

constexpr int width = 2480, lines = 3508;

// Lines of text on white paper, on a black backing. 0 is white.
PageImage DrawPage(int bits = 8) {
    PageImage page(width, lines, bits);
    for (int y = 0; y < lines; ++y) {
        std::uint8_t* row = page.Row(y);
        for (int x = 0; x < width; ++x) {
            const bool isPaper = x > 60 && x < width - 60 && y > 60 && y < lines - 60;
            // 31 leaves 1 when divided by 5, so the middle condition inks 14 dots and leaves 21
            // blank: 105 / 7 * 31 % 5 is 0 and 112 gives 1, but 119 gives 2.
            const bool isText = y % 50 < 20 && x / 7 * 31 % 5 < 2 && x % 600 > 60;
            // Whole bytes are painted, one for grey and three equal ones for colour, so `bits` has
            // to be 8 or 24; with 1 the count would be 0.
            std::fill_n(row + x * bits / 8, bits / 8,
                        static_cast<std::uint8_t>(!isPaper ? 250
                                                  : isText ? 230
                                                           : 10));
        }
    }
    return page;
}

void CountBytes(benchmark::State& state, const PageImage& page) {
    // The input counts even where the output is smaller, as with black and white, so that rates
    // for the same page can be compared.
    state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(page.data->Count()));
}

void PlainCopy(benchmark::State& state) {
    const PageImage page = DrawPage(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        // A new page in each iteration, as in Turn, so that both times include getting the memory.
        PageImage copy(page.width, page.lines, page.bits);
        std::ranges::copy(page.data->Data(), copy.Row(0));
        benchmark::ClobberMemory();
    }
    CountBytes(state, page);
}
BENCHMARK(PlainCopy)->ArgName("bits")->Arg(8)->Arg(24)->Unit(benchmark::kMillisecond)->UseRealTime();

void Turn(benchmark::State& state) {
    const PageImage page = DrawPage(static_cast<int>(state.range(0)));
    const double angle = static_cast<double>(state.range(1));
    for (auto _ : state) {
        const PageImage upright(width, lines, page.bits);
        TurnUpright({page.Row(0), page.rowBytes, width, lines, page.bits},
                    {width / 2.0, lines / 2.0, width, lines, angle}, 0, upright.Row(0), upright.rowBytes);
    }
    CountBytes(state, page);
}
BENCHMARK(Turn)
    ->ArgNames({"bits", "degrees"})
    ->ArgsProduct({{8, 24}, {1, 5}})
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

// The words are those of the driver's modes 4 to 10.
void MakeBitonal(benchmark::State& state, DWORD mode, DWORD filter, DWORD options = 0) {
    const PageImage page = DrawPage();
    // Rows are rounded up to 32 bits: 2480 dots need 310 bytes and get 312.
    std::vector<BYTE> bits((width + 31) / 32 * 4 * lines);
    // The fields are named because their order differs from that of the parameters, where the mode
    // comes before the filter.
    const RureZevRequest request{.filter = filter,
                                 .mode = mode,
                                 .options = options,
                                 .width = width,
                                 .lines = lines,
                                 .input = page.Row(0),
                                 .output = bits.data()};
    for (auto _ : state) Process(request);
    CountBytes(state, page);
}
// Arguments are passed on as they stand, so a mode without options can leave them out and gets the
// default of 0.
#define MODE(name, ...) \
    BENCHMARK_CAPTURE(MakeBitonal, name, __VA_ARGS__)->Unit(benchmark::kMillisecond)->UseRealTime()
MODE(FixedThreshold, 0x80, 0);
MODE(DynamicThresholdForText, 0x10000100, 0);
MODE(DynamicThresholdWithoutSpecks, 0x10000100, 0, 0x1E);
MODE(DynamicThresholdForForms, 0x20001880, 0x02330000);
MODE(Dither, 0x80408080, 0);
MODE(ErrorDiffusion, 0x90408080, 0);

void DropColours(benchmark::State& state) {
    PageImage page = DrawPage(24);
    auto* drop =
        FindExport<decltype(Marlpit_DropoutColor)>(LoadLibrary("Marlpitdcbw.dll"), "Marlpit_DropoutColor");
    // The sizes assume rows without padding, 2480 * 3 = 7440 bytes each. With another width,
    // compare this with page.rowBytes first.
    const MarlpitImage image{.pixels = page.Row(0),
                             .kind = MarlpitImage::Light,
                             .bits = 24,
                             .width = width,
                             .lines = lines,
                             .bytesPerLine = width * 3,
                             .byteCount = width * 3 * lines};
    const MarlpitDropout options{.greyOutput = 1};
    // One byte for each dot, as the output is grey: a third of the input.
    std::vector<BYTE> grey(width * lines);
    MarlpitImage result{.pixels = grey.data()};
    for (auto _ : state) drop(&image, &options, &result, 0);
    CountBytes(state, page);
}
BENCHMARK(DropColours)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
