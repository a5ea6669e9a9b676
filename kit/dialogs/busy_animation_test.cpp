/*
 * Puts the animation window on the screen and reads a pixel from its middle while the test moves
 * the clock. Two pictures have to take turns, a single one has to stay, and an empty list has to
 * remove it.
 */
#include "kit/dialogs/busy_animation.h"

#include <gtest/gtest.h>

#include "platform/drawing/gdi.h"
#include "platform/system/time.h"
#include "platform/window/testing.h"

// A packed bitmap as the window expects it: header, two colours, one row padded to four bytes. The
// highest bit of a row is its leftmost pixel, so 0x80 picks colours[1].
struct Frame {
    BITMAPINFOHEADER header;
    RGBQUAD colours[2];
    BYTE row[4] = {0x80, 0, 0, 0};
};

static Frame MakeFrame(BYTE blue) {
    Frame frame{.header = {.biWidth = 1, .biHeight = 1, .biBitCount = 1}, .colours = {}};
    frame.colours[1].rgbBlue = blue;
    return frame;
}

TEST(BusyAnimation, ShowsItsPicturesInTurn) {
    const WNDCLASS record{.lpfnWndProc = BusyAnimationProc,
                          .hbrBackground = COLOR_BTNFACE + 1,
                          .lpszClassName = busyAnimationClass};
    RegisterClass(&record);
    const HWND window =
        CreateWindow(busyAnimationClass, "", WS_POPUP | WS_VISIBLE, 0, 0, 10, 10, 0, 0, 0, nullptr);
    const auto shown = [&] {
        // Painting and timer ticks wait in the queue, so they have to run before the pixel is
        // read.
        RunWaitingMessages();
        const HDC dc = GetDC(window);
        const COLORREF colour = GetPixel(dc, 5, 5);
        ReleaseDC(window, dc);
        return GetBValue(colour);
    };
    testclock::SetSpeed(1e-6);  // only the test lets time pass
    const Frame frames[] = {MakeFrame(100), MakeFrame(200)};
    const Frame* const pointers[] = {&frames[0], &frames[1]};
    SendMessage(window, showFramesMessage, 2, reinterpret_cast<LPARAM>(pointers));
    EXPECT_EQ(shown(), 100);
    // Past one period of 500 ms but short of a second, so the picture changes exactly once.
    testclock::Advance(550);
    EXPECT_EQ(shown(), 200);
    SendMessage(window, showFramesMessage, 1, reinterpret_cast<LPARAM>(pointers));
    testclock::Advance(550);
    EXPECT_EQ(shown(), 100);
    SendMessage(window, showFramesMessage, 0, 0);
    EXPECT_NE(shown(), 100);
    DestroyWindow(window);
    testclock::Restore();
}
