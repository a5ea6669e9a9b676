// What the host does with pages of Brisca's scanners: an A4 page of 300 dots an inch, beside a plain copy of its bytes and
// the same work by mink.
#include <benchmark/benchmark.h>

#include <algorithm>

#include "drivers/brisca/sheet.h"
#include "imaging/mink.h"
#include "imaging/quarter_turns.h"
#include "kit/scan/page_image.h"
#include "makers/brisca/quorlip.h"
#include "makers/brisca/rdd20.h"
#include "makers/brisca/rmslant.h"
#include "makers/brisca/text_binarisation.h"
#include "platform/system/memory.h"
#include "platform/system/module.h"
#include "sim/testing/own_computer.h"

namespace {

// Run draws a page, describes it in a BriscaImage and times one Work function on it; STEP
// registers a function together with the depth of its page. SplitSides has a loop of its own,
// because it starts from a stream that holds two sides and not from a page. The steps look up
// their library function at their first call and keep the pointer. Some of them give page.bits as
// the target too, so later iterations work on memory that earlier ones have used. RunChain joins
// several steps by passing buffers on, while RunMinkChain sets all its parameters for a single
// call.
const OwnComputer computer;  // with the libraries

constexpr int width = 2480, lines = 3508;

// Callers hold the result in a local static, so the library is loaded and searched once, within
// the first timed call.
template <typename Function>
Function* Find(const char* library, const char* name) {
    return FindExport<Function>(LoadLibrary(library), name);
}

// Lines of text on white paper, on a dark roller. Grey counts ink.
PageImage DrawPage(int bits = 8) {
    PageImage page(width, lines, bits);
    for (int y = 0; y < lines; ++y) {
        std::uint8_t* row = page.Row(y);
        for (int x = 0; x < width; ++x) {
            const bool isPaper = x > 60 && x < width - 60 && y > 60 && y < lines - 60;
            // As 31 leaves 1 when divided by 5, two of every five columns of 7 dots get ink: x
            // from 105 to 118 gives 0 and 1 and is text, x from 119 to 139 gives 2 to 4 and stays
            // paper. The last condition keeps the first 61 dots of each 600 blank.
            const bool isText = y % 50 < 20 && x / 7 * 31 % 5 < 2 && x % 600 > 60;
            const int ink = !isPaper ? 250 : isText ? 230 : 10;
            // Grey holds ink and colour holds light, so paper is 10 in grey but 245 in colour. At
            // 1 bit, bits / 8 is 0 and nothing would be painted; that is why Run makes its bitonal
            // page from the grey one.
            std::fill_n(row + x * bits / 8, bits / 8, static_cast<std::uint8_t>(bits == 8 ? ink : 255 - ink));
        }
    }
    return page;
}

// The image points into the page's own bytes, so the page must outlive it. A 24-bit page becomes 3
// samples of 8 bits.
BriscaImage Describe(const PageImage& page) {
    BriscaImage image;
    image.bits = page.Row(0);
    image.width = width;
    image.lines = lines;
    image.rowBytes = static_cast<DWORD>(page.rowBytes);
    image.bitsPerSample = static_cast<DWORD>(std::min(page.bits, 8));
    image.samplesPerPixel = page.bits == 24 ? 3 : 1;
    image.xResolution = image.yResolution = 300;
    return image;
}

// Each takes the page as it is and leaves its result in `result`, which has room for it.
using Work = void (*)(const BriscaImage& page, BYTE* result);

void Run(benchmark::State& state, int bits, Work work) {
    const PageImage page = bits == 1 ? ToBitonal(DrawPage()) : DrawPage(bits);
    const BriscaImage image = Describe(page);
    // A result can be larger than its page: turned by a quarter, the bitonal page takes 439 * 2480
    // = 1,088,720 bytes, against 310 * 3508 = 1,087,480 before, if its rows have no padding.
    std::vector<BYTE> result(page.data->Count() + 65536);
    for (auto _ : state) {
        work(image, result.data());
        benchmark::ClobberMemory();
    }
    // The bytes of the input are counted, whatever a step writes, so its rate can be set beside
    // that of the plain copy of the same depth.
    state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(page.data->Count()));
}
// The function comes last, as variable arguments, because a template such as RunMink<KeepLevels,
// 138> has a comma that would otherwise split it in two.
#define STEP(name, bits, ...) \
    BENCHMARK_CAPTURE(Run, name, bits, __VA_ARGS__)->Unit(benchmark::kMillisecond)->UseRealTime()

void Copy(const BriscaImage& page, BYTE* result) {
    std::copy_n(page.bits, std::size_t{page.rowBytes} * page.lines, result);
}
STEP(PlainCopyGrey, 8, Copy);
STEP(PlainCopyColour, 24, Copy);

// ---- Both sides of a sheet, line by line in one stream

void SplitSides(benchmark::State& state, int bits, bool isColour) {
    brisca::SheetLayout layout{
        .partBytes = brisca::PartBytes(width, bits), .parts = isColour ? 4 : 2, .sides = {}};
    // In bytes, rounded up: 2480 dots take 310 at 1 bit and 2480 at 8.
    for (auto& side : layout.sides) side.width = static_cast<std::size_t>(width * bits + 7) / 8;
    layout.sides[0].parts = isColour ? std::vector{0, 1, 2} : std::vector{0};
    // In colour the back has one part on each line, and naming it three times fills all three
    // places with it.
    layout.sides[1].parts = isColour ? std::vector{3, 3, 3} : std::vector{1};
    const std::vector<std::uint8_t> stream(layout.LineBytes() * lines, 100);
    for (auto _ : state)
        for (const auto& side : layout.sides) benchmark::DoNotOptimize(TakeSide(layout, side, stream, 0));
    state.SetBytesProcessed(state.iterations() * static_cast<std::int64_t>(stream.size()));
}
#define SPLIT(name, ...) \
    BENCHMARK_CAPTURE(SplitSides, name, __VA_ARGS__)->Unit(benchmark::kMillisecond)->UseRealTime()
SPLIT(Bits, 1, false);
SPLIT(Grey, 8, false);
SPLIT(Colour, 8, true);

// ---- Tones

void ChangeTones(const BriscaImage& page, BYTE*) {
    static const auto make = Find<decltype(GetGammaData)>("quorlip.dll", "GetGammaData");
    static const auto apply = Find<decltype(GammaFuncEx)>("quorlip.dll", "GammaFuncEx");
    // The table is made in every call, so its cost belongs to the step. All three channels share
    // it.
    ToneTable tones;
    make(tones.data(), 256, 8, 8, 10, 5);
    const GammaBlock block{.tables = {&tones, &tones, &tones}};
    apply(&page, page.bits, &block);
}
STEP(TonesGrey, 8, ChangeTones);
STEP(TonesColour, 24, ChangeTones);

void TakeMedians(const BriscaImage& page, BYTE*) {
    static const auto median = Find<decltype(MedianFunc)>("quorlip.dll", "MedianFunc");
    median(&page, page.bits, nullptr);
}
STEP(MedianGrey, 8, TakeMedians);
STEP(MedianColour, 24, TakeMedians);

// ---- The page on its roller

void FindPage(const BriscaImage& page, BYTE*) {
    static const auto find = Find<decltype(DetectWidth)>("quorlip.dll", "DetectWidth");
    PageBlock found;
    find(&page, &found);
}
STEP(FindPage, 8, FindPage);

void MakeUpright(const BriscaImage& page, BYTE* result) {
    static const auto turn = Find<decltype(rm_slant)>("rmslant.dll", "rm_slant");
    // A fixed place, not the one FindPage finds, keeps the amount of turning independent of the
    // detection.
    const PageBlock place{
        .middleX = width, .middleY = lines, .pageWidth = width, .pageLines = lines, .angle = 2000};
    turn(&page, &place, result);
}
STEP(UprightGrey, 8, MakeUpright);
STEP(UprightColour, 24, MakeUpright);

void TurnRight(const BriscaImage& page, BYTE* result) {
    // Lines become columns, so a row of the result is 3508 dots long: 439 bytes at 1 bit, 3508 in
    // grey and 10,524 in colour.
    TurnByQuarters(page.Rows(), QuarterTurn::Right, result,
                   (page.lines * page.bitsPerSample * page.samplesPerPixel + 7) / 8);
}
STEP(QuarterTurnBits, 1, TurnRight);
STEP(QuarterTurnGrey, 8, TurnRight);
STEP(QuarterTurnColour, 24, TurnRight);

// ---- Black and white

template <DWORD mode>
void Binarise(const BriscaImage& page, BYTE* result) {
    static const auto binarise = Find<decltype(BinalizeRectEx)>("quorlip.dll", "BinalizeRectEx");
    // The mode is a template argument because a Work has no parameter for it. The level lies
    // between paper at 10 and text at 230.
    const BinaliseBlock block{.mode = mode, .sliceLevel = 127};
    binarise(&page, result, &block);
}
STEP(BlackAndWhiteByLevel, 8, Binarise<BinaliseBlock::BySliceLevel>);
STEP(BlackAndWhiteBySurroundings, 8, Binarise<BinaliseBlock::BySurroundings>);

void EnhanceText(const BriscaImage& page, BYTE* result) {
    static const auto binarise = Find<decltype(Table_Bina_Ex)>("TableOut_Ex.dll", "Table_Bina_Ex");
    binarise(&page, result, 128);
}
STEP(BlackAndWhiteText, 8, EnhanceText);

void Clean(const BriscaImage& page, BYTE*) {
    static const auto clean = Find<decltype(BinFilter)>("quorlip.dll", "BinFilter");
    const BinFilterBlock block{.filters = 7, .largestSpeck = 3};
    clean(&page, page.bits, &block);
}
STEP(CleanBits, 1, Clean);

void SeeDirection(const BriscaImage& page, BYTE*) {
    static const auto see = Find<decltype(OcrRecognizeDirection)>("rdd20.dll", "OcrRecognizeDirection");
    see(&page);
}
STEP(TextDirection, 1, SeeDirection);

// A crooked page becomes upright, clean and black and white.
void RunChain(const BriscaImage& page, BYTE* result) {
    // Kept between calls, so that only the first pays for allocating it. It has one byte for each
    // dot, which limits the chain to 8-bit pages.
    static std::vector<BYTE> upright(std::size_t{width} * lines);
    ChangeTones(page, nullptr);
    FindPage(page, nullptr);
    MakeUpright(page, upright.data());
    // A copy of the description, which can follow the picture from buffer to buffer while the
    // caller's stays as it is.
    BriscaImage now = page;
    now.bits = upright.data();
    EnhanceText(now, result);
    now.bits = result;
    // The description still says 8 bits, and must match the bitonal rows in `result` before Clean
    // works on them in place.
    now.bitsPerSample = 1;
    now.rowBytes = static_cast<DWORD>(BriscaBitRowBytes(width));
    Clean(now, nullptr);
}
STEP(WholeChain, 8, RunChain);

// ---- The same by mink, which counts light

template <BinaryMode mode, BYTE brightness>
void RunMink(const BriscaImage& page, BYTE*) {
    static const auto execute = Find<decltype(ZELK_ImgFlt_Execute)>("mink.dll", "ZELK_ImgFlt_Execute");
    ZELK_IMG_INF image{
        .pOrgImg = page.bits, .dwWidth = width, .dwHeight = lines, .bitsPixel = 8, .dataDIB = 0};
    image.imgDpiX = image.imgDpiY = 300;
    ZELK_IMG_PRM parameters;
    parameters.binaryMode = mode;
    parameters.bright = brightness;
    parameters.threshold = 128;
    execute(&image, &parameters);
    // When outBuffKind isn't 0, the output is a global block that the caller has to free;
    // otherwise memory would grow with each iteration.
    if (image.outBuffKind) GlobalFree(image.hOutBuff);
}
STEP(MinkTonesGrey, 8, RunMink<KeepLevels, 138>);
STEP(MinkBlackAndWhiteByLevel, 8, RunMink<FixedThreshold, 0>);
STEP(MinkBlackAndWhiteBySurroundings, 8, RunMink<DynamicThreshold, 0>);

void RunMinkChain(const BriscaImage& page, BYTE*) {
    static const auto execute = Find<decltype(ZELK_ImgFlt_Execute)>("mink.dll", "ZELK_ImgFlt_Execute");
    ZELK_IMG_INF image{
        .pOrgImg = page.bits, .dwWidth = width, .dwHeight = lines, .bitsPixel = 8, .dataDIB = 0};
    image.imgDpiX = image.imgDpiY = 300;
    ZELK_IMG_PRM parameters;
    // Tones, deskewing, black and white and noise are all set before the one call, where RunChain
    // makes a call for each step.
    parameters.bright = 138;
    parameters.deskew = 2;
    parameters.deskewAngle = 0.035;
    parameters.smoothing = 1;
    parameters.binaryMode = DynamicThreshold;
    parameters.noise_matrix = 3;
    parameters.noise_kind = 1;
    execute(&image, &parameters);
    if (image.outBuffKind) GlobalFree(image.hOutBuff);
}
STEP(MinkWholeChain, 8, RunMinkChain);

}  // namespace
