// Finding how crooked a page lies, and turning it, beside a well-known library on the same page.
#include "bench/in_turns.h"
#include "imaging/leveret.h"
#include "imaging/mink.h"
#include "imaging/page_search.h"
#include "imaging/print_angle.h"
#include "imaging/testing/bitmap.h"
#include "imaging/testing/drawn_page.h"
#include "platform/system/memory.h"
#include "platform/system/module.h"
#include "sim/testing/own_computer.h"

#include <leptonica/allheaders.h>  // last: it defines TRUE and FALSE

namespace {

const OwnComputer computer;  // with the image libraries

// The page for all benchmarks here but ByPrint. Its skew of 2 is also the angle by which Turn and
// TurnWithMink turn.
DrawnPage DrawLetter(int dotsPerInch) {
    return DrawSheet({.skew = 2, .margin = 0.1, .noise = 10}, dotsPerInch);
}

// Only a view: rows has to outlive the result. The bytes in a row come from dividing the whole by
// the height, so padding is included, but all rows must be equally long and the height not zero.
PixelRows RowsOf(const DrawnPage& page, const std::vector<BYTE>& rows, int bits) {
    return {rows.data(), rows.size() / static_cast<std::size_t>(page.height), page.width, page.height, bits};
}

// Their picture of the same page.
class Pix {
  public:
    Pix(const DrawnPage& page, int bits) : picture_(pixCreate(page.width, page.height, bits)) {
        for (int y = 0; y < page.height; y++) {
            for (int x = 0; x < page.width; x++) {
                const BYTE level = page.grey[static_cast<std::size_t>(y * page.width + x)];
                // In Leptonica's one-bit pictures a 1 is black, so the comparison turns dark
                // levels into ones: 127 gives 1, 128 gives 0. With 8 bits the level goes in as it
                // is.
                pixSetPixel(picture_, x, y, bits == 1 ? level < 128 : level);
            }
        }
    }
    ~Pix() { pixDestroy(&picture_); }
    // The destructor releases the picture, so a copied pointer would release it twice.
    Pix(const Pix&) = delete;
    Pix& operator=(const Pix&) = delete;

    void FindSkew() const {
        l_float32 angle = 0, confidence = 0;
        // Works on one-bit pictures only, which is why the benchmarks that call this build their
        // Pix with 1, whatever depth the other side gets.
        pixFindSkew(picture_, &angle, &confidence);
        benchmark::DoNotOptimize(angle);
    }
    void Turn(double degrees) const {
        // Takes an 8-bit picture and radians, 2 degrees being about 0.035, and fills the corners
        // that come in with 0, black. The result is a new picture, so each run has to release it.
        PIX* turned = pixRotateAMGray(picture_, static_cast<l_float32>(degrees * std::numbers::pi / 180), 0);
        pixDestroy(&turned);
    }

  private:
    PIX* picture_;
};

// ---- Finding

void ByEdges(benchmark::State& state) {
    constexpr int dotsPerInch = 300;
    const int bits = static_cast<int>(state.range(0));
    const DrawnPage page = DrawLetter(dotsPerInch);
    const std::vector<BYTE> rows = PackPage(page, bits);
    const Pix picture(page, 1);
    // The rows and the picture are prepared beforehand, so neither side's run includes drawing or
    // packing. For 8 and 24 bits alike, the library searches the same one-bit picture.
    InTurns(
        state, [&] { benchmark::DoNotOptimize(FindPage(RowsOf(page, rows, bits), dotsPerInch, false)); },
        [&] { picture.FindSkew(); });
}
BENCHMARK(ByEdges)->ArgName("bits")->Arg(8)->Arg(24)->Unit(benchmark::kMillisecond)->UseManualTime();

void ByLeveret(benchmark::State& state) {
    // Loaded before InTurns begins, so that no run includes it.
    const auto detect = FindExport<decltype(CalcDetectSkew)>(LoadLibrary("leveret.dll"), "CalcDetectSkew");
    const int bits = static_cast<int>(state.range(0));
    const DrawnPage page = DrawLetter(300);
    const std::vector<BYTE> rows = PackPage(page, bits);
    const Pix picture(page, 1);
    double angle = 0;
    PageCorners corners;
    SIZE size;
    InTurns(
        state,
        [&] {
            // The cast applies to the size and not to the quotient, so the whole page has to stay
            // below 2 GB. Each run overwrites the same three results.
            detect(page.width, page.height, static_cast<int>(rows.size()) / page.height, rows.data(), &angle,
                   &corners, &size, bits == 1, 0);
        },
        [&] { picture.FindSkew(); });
}
BENCHMARK(ByLeveret)
    ->ArgName("bits")
    ->Arg(1)
    ->Arg(8)
    ->Arg(24)
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime();

void ByPrint(benchmark::State& state) {
    constexpr int dotsPerInch = 200;
    const DrawnPage page = DrawSheet({.skew = 2, .margin = 0, .backing = 0.95}, dotsPerInch);
    const std::vector<BYTE> rows = PackPage(page, 1);
    const Pix picture(page, 1);
    InTurns(
        state,
        [&] {  // as filters do, which look for edges first
            benchmark::DoNotOptimize(FindPage(RowsOf(page, rows, 1), dotsPerInch, false));
            // Runs whether or not the edges were found, so the time is that of both searches
            // together.
            benchmark::DoNotOptimize(FindPrintAngle(RowsOf(page, rows, 1), dotsPerInch, true));
        },
        [&] { picture.FindSkew(); });
}
BENCHMARK(ByPrint)->Unit(benchmark::kMillisecond)->UseManualTime();

// ---- Turning

void Turn(benchmark::State& state) {
    const DrawnPage page = DrawLetter(300);
    const std::vector<BYTE> rows = PackPage(page, 8);
    const PixelRows source = RowsOf(page, rows, 8);
    const Pix picture(page, 8);
    // As large as the source, because the area has the page's full width and height and the rows
    // keep their length. Allocated once, outside the runs.
    std::vector<BYTE> turned(rows.size());
    constexpr double degrees = 2;
    // Centred on the middle of the page. The angle has the opposite sign to the one that
    // picture.Turn gets.
    const TurnedArea area{page.width / 2.0, page.height / 2.0, page.width, page.height, -degrees};
    InTurns(
        state, [&] { TurnUpright(source, area, 0, turned.data(), source.rowBytes); },
        [&] { picture.Turn(degrees); });
}
BENCHMARK(Turn)->Unit(benchmark::kMillisecond)->UseManualTime();

void TurnWithMink(benchmark::State& state) {
    constexpr int dotsPerInch = 300;
    const auto execute =
        FindExport<decltype(ZELK_ImgFlt_Execute)>(LoadLibrary("mink.dll"), "ZELK_ImgFlt_Execute");
    const DrawnPage page = DrawLetter(dotsPerInch);
    const Pix picture(page, 8);
    constexpr double degrees = 2;
    Bitmap bitmap(page.width, page.height, 8, dotsPerInch, PackPage(page, 8));
    // For argument 0 the pointer skips the header and dataDIB is cleared, so the filter gets bare
    // pixels; for 1 it gets the bitmap with its header. The two changes belong together, hence the
    // comma under one condition.
    if (state.range(0) == 0) bitmap.record.pOrgImg += bitmap.HeaderBytes(), bitmap.record.dataDIB = 0;
    InTurns(
        state,
        [&] {
            // A fresh copy for each run, since execute gets its address and reports the output
            // buffer in it; bitmap.record stays as prepared.
            ZELK_IMG_INF image = bitmap.record;
            ZELK_IMG_PRM parameters;
            parameters.deskew = 2;
            parameters.smoothing = 1;
            parameters.deskewAngle = degrees * std::numbers::pi / 180;
            // Here a result other than zero means failure.
            if (execute(&image, &parameters)) state.SkipWithError("not turned");
            // With kind 1 the output is a global memory handle that is left to the caller. Without
            // this, each run would leave a turned page behind.
            if (image.outBuffKind == 1) GlobalFree(image.hOutBuff);
        },
        [&] { picture.Turn(degrees); });
}
BENCHMARK(TurnWithMink)->ArgName("bitmap")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->UseManualTime();

}  // namespace
