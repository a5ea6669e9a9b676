// Showing a whole page (A4, 300 dots an inch) in a window, beside a plain copy of its bytes and cairo's own
// scaling.
#include <benchmark/benchmark.h>
#include <cairo.h>

#include <cstring>
#include <memory>
#include <vector>

#include "platform/drawing/gdi.h"

namespace {

// Preview shrinks a whole bitmap into a memory view through StretchDIBits, for three depths and
// two stretch modes. PlainCopy moves the pixels of the same Page, without its header and palette.
// CairoScaling shrinks a blank surface of the same size with cairo's default filter. Surfaces,
// bitmaps and pages are made before the clock starts, so the loops hold little more than the
// drawing itself.
constexpr int pageWidth = 2480, pageHeight = 3508;
constexpr int viewWidth = 700, viewHeight = 990;

struct Page {
    // `record` is a 40-byte header followed by 256 palette entries of 4 bytes. Rows are rounded up
    // to 4 bytes: 312 at 1 bit, 2480 at 8 and 7440 at 24.
    explicit Page(int depth)
        : record(40 + 256 * 4),
          bits(static_cast<std::size_t>((pageWidth * depth + 31) / 32 * 4) * pageHeight) {
        BITMAPINFOHEADER header;
        header.biWidth = pageWidth;
        header.biHeight = pageHeight;
        header.biBitCount = static_cast<WORD>(depth);
        std::memcpy(record.data(), &header, sizeof(header));
        // At 1 bit, entry 0 is black and entry 1 is 255, white; at 8 bits the entries are a ramp
        // of greys. Three bytes are set, and the fourth, which is reserved, stays 0.
        for (int i = 0; i < 256; i++)
            std::memset(&record[40 + 4 * static_cast<std::size_t>(i)], depth == 1 ? i * 255 : i, 3);
        // Gives the page changing values instead of one flat tone: bytes 8 and 9 are both 7, byte
        // 10 is 8.
        for (std::size_t i = 0; i < bits.size(); i++) bits[i] = static_cast<BYTE>(i * 7 >> 3);
    }
    std::vector<BYTE> record, bits;
};

void Preview(benchmark::State& state) {
    const Page page(static_cast<int>(state.range(0)));
    const HDC dc = CreateCompatibleDC(0);
    const HBITMAP view = CreateCompatibleBitmap(0, viewWidth, viewHeight);
    SelectObject(dc, view);
    SetStretchBltMode(dc, static_cast<int>(state.range(1)));
    for (auto _ : state) {
        StretchDIBits(dc, 0, 0, viewWidth, viewHeight, 0, 0, pageWidth, pageHeight, page.bits.data(),
                      reinterpret_cast<const BITMAPINFO*>(page.record.data()), DIB_RGB_COLORS, SRCCOPY);
    }
    // The context goes first, because GDI doesn't delete a bitmap that is still selected into one.
    DeleteDC(dc);
    DeleteObject(view);
}
BENCHMARK(Preview)
    ->ArgNames({"bits", "mode"})
    ->ArgsProduct({{1, 8, 24}, {COLORONCOLOR, HALFTONE}})
    ->Unit(benchmark::kMillisecond);

void PlainCopy(benchmark::State& state) {
    const Page page(static_cast<int>(state.range(0)));
    std::vector<BYTE> copy(page.bits.size());
    for (auto _ : state) {
        std::memcpy(copy.data(), page.bits.data(), copy.size());
        benchmark::ClobberMemory();
    }
}
BENCHMARK(PlainCopy)->ArgName("bits")->Arg(1)->Arg(8)->Arg(24)->Unit(benchmark::kMillisecond);

void CairoScaling(benchmark::State& state) {
    using Surface = std::unique_ptr<cairo_surface_t, decltype(&cairo_surface_destroy)>;
    const Surface page(cairo_image_surface_create(CAIRO_FORMAT_RGB24, pageWidth, pageHeight),
                       &cairo_surface_destroy);
    const Surface view(cairo_image_surface_create(CAIRO_FORMAT_RGB24, viewWidth, viewHeight),
                       &cairo_surface_destroy);
    for (auto _ : state) {
        cairo_t* cairo = cairo_create(view.get());
        // Must come before the source is set, as cairo places a source by the scale in force at
        // that moment. Both factors are about 0.282, so the page keeps its shape.
        cairo_scale(cairo, static_cast<double>(viewWidth) / pageWidth,
                    static_cast<double>(viewHeight) / pageHeight);
        cairo_set_source_surface(cairo, page.get(), 0, 0);
        cairo_paint(cairo);
        cairo_destroy(cairo);
    }
}
BENCHMARK(CairoScaling)->Unit(benchmark::kMillisecond);

}  // namespace
