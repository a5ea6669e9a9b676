/*
 * A window procedure that plays a list of bitmaps as a loop. Each window owns an Animation, kept
 * in its GWLP_USERDATA from WM_CREATE to WM_DESTROY. showFramesMessage replaces the list and sets
 * the timer anew, each tick moves on to the next picture, and WM_PAINT stretches the current one
 * over the client area.
 */
#include "kit/dialogs/busy_animation.h"

#include <memory>
#include <vector>

#include "kit/dialogs/drawing.h"
#include "platform/window/message.h"

namespace {

constexpr UINT_PTR frameTimer = 1;
constexpr UINT framePeriod = 500;  // ms

struct Animation {
    std::vector<const BITMAPINFO*> frames;
    std::size_t current = 0;
};

// The rows follow the header and the colour table: at byte 40 + 2 * 4 = 48 for one bit per pixel,
// at byte 40 for 24 bits, which have no table. biClrUsed isn't looked at, so a table must be full.
const void* RowsOf(const BITMAPINFO& frame) {
    const int depth = frame.bmiHeader.biBitCount;
    const std::size_t colours = depth <= 8 ? std::size_t{1} << depth : 0;
    return reinterpret_cast<const BYTE*>(&frame) + sizeof(BITMAPINFOHEADER) + colours * sizeof(RGBQUAD);
}

void Show(HWND window, Animation& animation, std::size_t count, const BITMAPINFO* const* frames) {
    // Stops the timer of an earlier list, which a single picture would otherwise inherit.
    KillTimer(window, frameTimer);
    animation = {.frames = {frames, frames + count}};
    if (count > 1) SetTimer(window, frameTimer, framePeriod, nullptr);
    // Erasing matters when the list is empty: it clears the last picture away. A tick does without
    // it, as the next picture covers the whole area.
    InvalidateRect(window, nullptr, TRUE);
}

void Paint(HWND window, const Animation& animation) {
    const WindowPaint dc(window);
    if (animation.frames.empty()) return;
    const BITMAPINFO& frame = *animation.frames[animation.current];
    RECT area;
    GetClientRect(window, &area);
    StretchDIBits(dc, 0, 0, area.right, area.bottom, 0, 0, frame.bmiHeader.biWidth, frame.bmiHeader.biHeight,
                  RowsOf(frame), &frame, DIB_RGB_COLORS, SRCCOPY);
}

}  // namespace

LRESULT BusyAnimationProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_CREATE)
        SetWindowLongPtr(window, GWLP_USERDATA,
                         reinterpret_cast<LPARAM>(std::make_unique<Animation>().release()));
    auto* animation = reinterpret_cast<Animation*>(GetWindowLongPtr(window, GWLP_USERDATA));
    // Some messages arrive before WM_CREATE or after WM_DESTROY, when there is no Animation.
    if (!animation) return DefWindowProc(window, message, wParam, lParam);
    switch (message) {
        case showFramesMessage:
            Show(window, *animation, wParam, reinterpret_cast<const BITMAPINFO* const*>(lParam));
            return 0;
        case WM_PAINT: Paint(window, *animation); return 0;
        case WM_GETDLGCODE: return DLGC_STATIC;
        case WM_TIMER:
            animation->current = (animation->current + 1) % animation->frames.size();
            InvalidateRect(window, nullptr, FALSE);
            return 0;
        case WM_DESTROY: {
            const std::unique_ptr<Animation> last(animation);
            KillTimer(window, frameTimer);
            // Later messages must not find the Animation that is deleted at the end of this block.
            SetWindowLongPtr(window, GWLP_USERDATA, 0);
            return 0;
        }
        default: return DefWindowProc(window, message, wParam, lParam);
    }
}
