// Moving a scan area over a full-page colour preview (letter, 300 dots an inch), beside a plain copy of the page.
#include <benchmark/benchmark.h>

#include <cstring>

#include "kit/preview/testing.h"
#include "platform/drawing/gdi.h"

namespace {

constexpr int pageWidth = 2550, pageHeight = 3300;
// Rows of a device-independent bitmap are padded to a multiple of four bytes: 2550 pixels take
// 7650, which becomes 7652.
constexpr int rowBytes = (pageWidth * 3 + 3) / 4 * 4;

struct ColourPage {
    ColourPage() : bits(std::size_t{rowBytes} * pageHeight) {
        // Levels that change along the row instead of one flat colour: byte 100 gets 700 >> 3 =
        // 87, and higher values wrap at 256.
        for (std::size_t i = 0; i < bits.size(); i++) bits[i] = static_cast<BYTE>(i * 7 >> 3);
        // The negative height marks the first row as the top one.
        info.bmiHeader = {.biWidth = pageWidth, .biHeight = -pageHeight, .biBitCount = 24};
    }

    // user is the address given to SetCallback, so the page has to outlive the dialog; DragArea
    // declares it first for that.
    static LRESULT Answer(WPARAM request, LPARAM parameter, LPARAM user) {
        const auto& page = *reinterpret_cast<const ColourPage*>(user);
        // parameter is read as a PagePaint only for this request, so the test has to come before
        // the cast.
        if (LOWORD(request) != static_cast<WORD>(PageRequest::Paint)) return 0;
        const auto& paint = *reinterpret_cast<const PagePaint*>(parameter);
        SetStretchBltMode(paint.dc, HALFTONE);
        StretchDIBits(paint.dc, 0, 0, paint.area.right, paint.area.bottom, 0, 0, pageWidth, pageHeight,
                      page.bits.data(), &page.info, DIB_RGB_COLORS, SRCCOPY);
        return 0;
    }

    std::vector<BYTE> bits;
    BITMAPINFO info{};
};

// From the mouse's message to the repainted window.
void DragArea(benchmark::State& state) {
    ColourPage page;
    PreviewDialog dialog;
    dialog.SetCallback(ColourPage::Answer, &page);
    dialog.Open("SDKPreview", "1", DialogShowsPreview, {300, 400});
    dialog.SetArea(2, 2, 4, 5);
    dialog.Press(4, 4);
    int step = 0;
    for (auto _ : state) {
        // The button stays down throughout. x runs from 3.5 to 6.4 and y from 3 to 7.9, so each
        // move differs from the one before.
        dialog.MoveTo(3.5 + step % 30 * 0.1, 3 + step % 50 * 0.1);
        // Inside the timed loop, so that repainting counts towards the move that caused it.
        RunWaitingMessages();
        ++step;
    }
    dialog.Release(4, 4);
    RECT image;
    GetClientRect(dialog.image, &image);
    // The time depends on how many pixels are painted, so the label tells the size.
    state.SetLabel(std::to_string(image.right) + " x " + std::to_string(image.bottom) + " pixels");
}
BENCHMARK(DragArea)->Unit(benchmark::kMillisecond);

void PlainCopy(benchmark::State& state) {
    const ColourPage page;
    std::vector<BYTE> copy(page.bits.size());
    for (auto _ : state) {
        std::memcpy(copy.data(), page.bits.data(), copy.size());
        // Makes the copy count as read; the compiler might drop it otherwise.
        benchmark::ClobberMemory();
    }
}
BENCHMARK(PlainCopy)->Unit(benchmark::kMillisecond);

}  // namespace
