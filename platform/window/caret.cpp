/*
 * Keeps one caret for each thread and paints it by inverting pixels of the top-level window's
 * image. Changes to the caret, and the timer that makes it blink, only mark that window as
 * changed. A ShownCaret inverts the caret's place when it is made and again when it goes, so the
 * image holds the caret only in between.
 */
#include "platform/window/caret.h"

#include "platform/drawing/rectangles.h"
#include "platform/window/display.h"
#include "platform/window/input.h"
#include "platform/window/message.h"

namespace {

constexpr UINT blinkTime = 530;

struct Caret {
    HWND window = 0;
    POINT position;
    SIZE size;
    // A new caret stays unseen until ShowCaret brings this down to 0; further calls don't go
    // below.
    int hidden = 1;
    bool lit = true;  // blinks only where somebody sees it
    UINT_PTR blinking = 0;
};

thread_local Caret caret;

void Changed() {
    const auto window = FindHandle<Window>(caret.window);
    if (!window) return;
    const std::lock_guard guard(WindowLock());
    TopLevel(*window).changed = true;
}

void Blink(HWND, UINT, UINT_PTR, DWORD) {
    caret.lit = !caret.lit;
    Changed();
}

}  // namespace

BOOL CreateCaret(HWND window, HBITMAP, int width, int height) {
    DestroyCaret();
    caret = {.window = window, .position = {}, .size = {width ? width : 1, height ? height : 1}};
    // Without a display there is no timer, and the caret stays lit.
    if (Display::Get()) caret.blinking = SetTimer(0, 0, blinkTime, Blink);
    return IsWindow(window);
}

BOOL DestroyCaret() {
    // Before the caret is cleared, since the window is found through it.
    Changed();
    if (caret.blinking) KillTimer(0, caret.blinking);
    caret = {};
    return TRUE;
}

BOOL SetCaretPos(int x, int y) {
    caret.position = {x, y};
    caret.lit = true;  // and for a while: nobody types without seeing where
    if (caret.blinking) SetTimer(0, caret.blinking, blinkTime, Blink);
    Changed();
    return caret.window != 0;
}

BOOL ShowCaret(HWND window) {
    if (!caret.window || (window && window != caret.window)) return FALSE;
    if (caret.hidden > 0) --caret.hidden;
    Changed();
    return TRUE;
}

RECT CaretPlace(const Window& topLevel) {
    const auto window = caret.hidden ? nullptr : FindHandle<Window>(caret.window);
    if (!window) return {};
    const std::lock_guard guard(WindowLock());
    if (&TopLevel(*window) != &topLevel) return {};
    const POINT top = ScreenOrigin(topLevel);
    const POINT client = ScreenClientOrigin(*window);
    // From the screen to the image of the top-level window: with that at 100, the client area at
    // 110 and the caret at 5, x is 15.
    const int x = client.x - top.x + caret.position.x;
    const int y = client.y - top.y + caret.position.y;
    return Intersection({x, y, x + caret.size.cx, y + caret.size.cy}, VisibleRegion(*window, false).Bounds());
}

// The place is worked out once and kept, so the destructor inverts the same pixels even if the
// caret has moved or blinked since.
ShownCaret::ShownCaret(const Window& topLevel)
    : image_(topLevel.image), place_(caret.lit ? CaretPlace(topLevel) : RECT{}) {
    invert();
}

ShownCaret::~ShownCaret() {
    invert();
}

// Twice brings back what was there.
void ShownCaret::invert() const {
    if (!image_ || IsEmpty(place_)) return;
    const std::unique_ptr<cairo_t, decltype(&cairo_destroy)> painter(cairo_create(image_.get()),
                                                                     cairo_destroy);
    // Difference with white turns a colour value c into 1 - c: 0.2 becomes 0.8, and 0.2 again the
    // second time.
    cairo_set_operator(painter.get(), CAIRO_OPERATOR_DIFFERENCE);
    cairo_set_source_rgb(painter.get(), 1, 1, 1);
    cairo_rectangle(painter.get(), place_.left, place_.top, Width(place_), Height(place_));
    cairo_fill(painter.get());
}
