/*
 * Keeps the numbers of scroll bars, draws them and follows the mouse on them, for the scroll bar
 * control as well as for bars in a window's frame. Track turns a bar's numbers into pixels, and
 * since drawing and hit testing both use it, they agree. ScrollDrag turns a press into scroll
 * requests, which go to the parent or the window itself. A request doesn't move the bar: the
 * receiver works out the new position, for instance with PositionAfter(), and sets it with
 * SetScrollInfo().
 */
#include "platform/controls/scroll_bar.h"

#include <array>
#include <cmath>

#include "platform/controls/classes.h"
#include "platform/window/message.h"

// --- Numbers ---

void ScrollBar::set(const SCROLLINFO& info) {
    if (info.fMask & SIF_RANGE) minimum = info.nMin, maximum = info.nMax;
    // nPage is unsigned while page is an int, so larger values are cut to the largest int.
    if (info.fMask & SIF_PAGE) page = static_cast<int>(std::min<UINT>(info.nPage, 0x7FFFFFFF));
    if (info.fMask & SIF_POS) position = info.nPos;
    // Done last and whatever the mask says, so that a new range or page also adjusts a position
    // that was set earlier.
    position = held(position);
}

void ScrollBar::get(SCROLLINFO& info) const {
    if (info.fMask & SIF_RANGE) info.nMin = minimum, info.nMax = maximum;
    if (info.fMask & SIF_PAGE) info.nPage = static_cast<UINT>(page);
    if (info.fMask & SIF_POS) info.nPos = position;
    if (info.fMask & SIF_TRACKPOS) info.nTrackPos = tracked;
}

// With 0 to 49, a page of 10 and a line of 1, a page step is 9 and the last position 40, so
// SB_PAGEDOWN from 35 wants 44 and gets 40. Bars counted in pixels pass a larger line.
int PositionAfter(const SCROLLINFO& info, WORD request, int line) {
    int page = std::max(static_cast<int>(info.nPage) - line, line);
    // Never below nMin, even when the page is longer than the range, so the limits of the clamp
    // stay in order.
    int last = std::max(info.nMin, info.nMax - std::max(static_cast<int>(info.nPage) - 1, 0));
    int wanted = info.nPos;
    switch (request) {
        case SB_LINEUP: wanted -= line; break;
        case SB_LINEDOWN: wanted += line; break;
        case SB_PAGEUP: wanted -= page; break;
        case SB_PAGEDOWN: wanted += page; break;
        case SB_THUMBTRACK:
        // Taken from the info rather than from the message, whose position is cut to 16 bits.
        case SB_THUMBPOSITION: wanted = info.nTrackPos; break;
        case SB_TOP: wanted = info.nMin; break;
        case SB_BOTTOM: wanted = last; break;
        default: break;
    }
    return std::clamp(wanted, info.nMin, last);
}

// --- Places ---

namespace {

constexpr int smallestThumb = 18;

// A bar measured along its way, whichever way that is.
struct Track {
    // For a bar 17 wide and 200 high with 0 to 99 and a page of 10, the arrows take 17 each and
    // leave a room of 166. The thumb would be 16 long and is raised to 18, which leaves it a way
    // of 148 pixels.
    Track(const ScrollBar& bar, const RECT& place, bool isVertical) : vertical(isVertical) {
        length = vertical ? Height(place) : Width(place);
        // In a very short bar the arrows share the length: 20 pixels give two arrows of 10 and no
        // room between them.
        arrow = std::min(vertical ? Width(place) : Height(place), length / 2);
        int room = length - 2 * arrow;
        // In 64 bits, since a range over all int values doesn't fit into 32.
        std::int64_t range = std::int64_t{bar.maximum} - bar.minimum + 1;
        thumb = bar.page > 0 && range > 0 ? static_cast<int>(room * std::int64_t{bar.page} / range) : arrow;
        // The lower limit is cut to the room as well; otherwise a short bar would give std::clamp
        // limits in the wrong order.
        thumb = std::clamp(thumb, std::min(smallestThumb, room), room);
        way = room - thumb;
        // At least 1, because the next line divides by it.
        steps = std::max(bar.last() - bar.minimum, 1);
        begin = arrow + static_cast<int>(way * (std::int64_t{bar.position} - bar.minimum) / steps);
    }

    // A stretch of the bar as a rectangle in the bar's place.
    RECT stretch(const RECT& place, int from, int to) const {
        if (vertical) return {place.left, place.top + from, place.right, place.top + to};
        return {place.left + from, place.top, place.left + to, place.bottom};
    }
    int along(const RECT& place, POINT at) const { return vertical ? at.y - place.top : at.x - place.left; }

    bool vertical;
    int length, arrow, thumb, way, steps, begin;
};

// The tests run from the start of the bar to its end, each relying on the ones before. A disabled
// arrow keeps its place and answers None, so a press there doesn't count as paging.
ScrollPart PartAt(const Track& track, const ScrollBar& bar, int at) {
    if (at < track.arrow)
        return bar.disabledArrows & ESB_DISABLE_LTUP ? ScrollPart::None : ScrollPart::LineUp;
    if (at >= track.length - track.arrow) {
        return bar.disabledArrows & ESB_DISABLE_RTDN ? ScrollPart::None : ScrollPart::LineDown;
    }
    if (at < track.begin) return ScrollPart::PageUp;
    return at < track.begin + track.thumb ? ScrollPart::Thumb : ScrollPart::PageDown;
}

}  // namespace

void DrawScrollBar(HDC dc, const RECT& place, bool vertical, const ScrollBar& bar, bool enabled,
                   ScrollPart pressed) {
    FillRect(dc, &place, GetSysColorBrush(COLOR_SCROLLBAR));
    Track track(bar, place, vertical);
    bool works = enabled && bar.canScroll();
    auto arrow = [&](int from, Arrow direction, ScrollPart part, UINT off) {
        RECT button = track.stretch(place, from, from + track.arrow);
        if (pressed == part) FillRect(dc, &button, GetSysColorBrush(COLOR_3DLIGHT));
        DrawArrow(dc, button, direction, {.disabled = !works || (bar.disabledArrows & off) != 0});
    };
    arrow(0, vertical ? Arrow::Up : Arrow::Left, ScrollPart::LineUp, ESB_DISABLE_LTUP);
    arrow(track.length - track.arrow, vertical ? Arrow::Down : Arrow::Right, ScrollPart::LineDown,
          ESB_DISABLE_RTDN);
    // A bar that can't scroll, or whose thumb has no way to go, shows its arrows and ground
    // without a thumb.
    if (!works || track.way <= 0) return;
    RECT thumb = track.stretch(place, track.begin, track.begin + track.thumb);
    thumb = vertical ? Shrunk(thumb, 4, 1) : Shrunk(thumb, 1, 4);
    COLORREF color = pressed == ScrollPart::Thumb ? theme::ThumbHot : theme::Thumb;
    DrawRounded(dc, thumb, 3, color, color);
}

// --- Following the mouse ---

ScrollDrag::ScrollDrag(ScrollBar& bar, const RECT& place, bool vertical, POINT at, Request request)
    : bar_(bar), place_(place), vertical_(vertical), at_(at), request_(std::move(request)) {
    Track track(bar_, place_, vertical_);
    // The part is settled at the press and stays the same until the end, wherever the mouse goes.
    // None makes the whole drag silent.
    part_ = bar_.canScroll() ? PartAt(track, bar_, track.along(place_, at)) : ScrollPart::None;
    // Where on the thumb it was taken, so that it doesn't jump to put its start under the mouse.
    grip_ = track.along(place_, at) - track.begin;
    // A thumb that is pressed and let go without moving then reports the position it already had.
    bar_.tracked = bar_.position;
    // The first step comes at once; the later ones follow the caller's timer.
    repeat();
}

void ScrollDrag::move(POINT at) {
    // Remembered for every part, because repeat() checks it to see whether the mouse is still
    // there.
    at_ = at;
    if (part_ != ScrollPart::Thumb) return;
    Track track(bar_, place_, vertical_);
    if (track.way <= 0) return;
    // With arrows of 17, a way of 148 and a grip of 5, the mouse at 96 gives (96 - 5 - 17) / 148 =
    // 0.5, half of the steps.
    double share = static_cast<double>(track.along(place_, at) - grip_ - track.arrow) / track.way;
    int wanted = bar_.minimum + static_cast<int>(std::lround(std::clamp(share, 0.0, 1.0) * track.steps));
    // Small moves often lead to the same position; the receiver hears of changes only.
    if (wanted == bar_.tracked) return;
    bar_.tracked = wanted;
    request_(SB_THUMBTRACK, wanted);
}

void ScrollDrag::repeat() {
    // A page's steps end where the mouse is.
    Track track(bar_, place_, vertical_);
    if (!Contains(place_, at_) || PartAt(track, bar_, track.along(place_, at_)) != part_) return;
    switch (part_) {
        case ScrollPart::LineUp: return request_(SB_LINEUP, 0);
        case ScrollPart::LineDown: return request_(SB_LINEDOWN, 0);
        case ScrollPart::PageUp: return request_(SB_PAGEUP, 0);
        case ScrollPart::PageDown: return request_(SB_PAGEDOWN, 0);
        default: return;
    }
}

// A thumb reports its final position before SB_ENDSCROLL. Clearing part_ makes a second call do
// nothing.
void ScrollDrag::finish() {
    if (part_ == ScrollPart::None) return;
    if (part_ == ScrollPart::Thumb) request_(SB_THUMBPOSITION, bar_.tracked);
    part_ = ScrollPart::None;
    request_(SB_ENDSCROLL, 0);
}

// --- The control ---

namespace {

class ScrollBarControl : public Control {
  public:
    using Control::Control;

  private:
    bool vertical() const { return has(SBS_VERT); }

    void pressed(const MouseEvent& event) override {
        if (has(WS_TABSTOP)) takeFocus();
        capture();
        // The first wait is firstRepeat; ticked() sets the same timer again with nextRepeat for
        // the steps after it.
        SetTimer(window(), 1, firstRepeat, nullptr);
        drag_.emplace(bar_, client(), vertical(), event.at,
                      [this](WORD request, int position) { tell(request, position); });
        redraw();
    }
    void dragged(const MouseEvent& event) override {
        if (drag_) drag_->move(event.at);
    }
    void ticked(UINT_PTR timer) override {
        SetTimer(window(), timer, nextRepeat, nullptr);
        if (drag_) drag_->repeat();
    }
    void released(const MouseEvent&) override { release(); }
    // The drag ends here and not in released(), so that it also ends properly when another window
    // takes the capture.
    void captureLost() override {
        KillTimer(window(), 1);
        if (!drag_) return;
        // Taken out of drag_ before finish() sends messages: if the parent's answer leads back
        // here, the control already counts as not pressed.
        ScrollDrag drag = *std::exchange(drag_, std::nullopt);
        drag.finish();
    }

    bool keyPressed(int key) override {
        constexpr struct {
            int key;
            WORD request;
        } keys[] = {{VK_UP, SB_LINEUP},      {VK_LEFT, SB_LINEUP},  {VK_DOWN, SB_LINEDOWN},
                    {VK_RIGHT, SB_LINEDOWN}, {VK_PRIOR, SB_PAGEUP}, {VK_NEXT, SB_PAGEDOWN},
                    {VK_HOME, SB_TOP},       {VK_END, SB_BOTTOM}};
        // The arrow keys of both directions work whichever way the bar lies. Each key sends a
        // complete scroll, closed by SB_ENDSCROLL.
        for (const auto& row : keys) {
            if (row.key != key) continue;
            tell(row.request, 0);
            tell(SB_ENDSCROLL, 0);
            return true;
        }
        return false;
    }

    // The parent decides and sets the position.
    void tell(WORD request, int position) const {
        // Only the low 16 bits of the position fit into the message. For a thumb the full value
        // can be read as nTrackPos through GetScrollInfo().
        WPARAM what = static_cast<WPARAM>(MAKELPARAM(request, static_cast<DWORD>(position)));
        SendMessage(parent(), vertical() ? WM_VSCROLL : WM_HSCROLL, what, window());
    }

    // Keeps a dialog from using the arrow keys to move the focus.
    UINT keysWanted(const MSG*) override { return DLGC_WANTARROWS; }

    LRESULT answer(UINT message, WPARAM wParam, LPARAM lParam) override {
        switch (message) {
            case SBM_SETSCROLLINFO:
                bar_.set(*reinterpret_cast<const SCROLLINFO*>(lParam));
                redraw();
                return bar_.position;
            case SBM_GETSCROLLINFO: bar_.get(*reinterpret_cast<SCROLLINFO*>(lParam)); return TRUE;
            case SBM_ENABLE_ARROWS:
                bar_.disabledArrows = static_cast<UINT>(wParam);
                redraw();
                return TRUE;
            default: return Control::answer(message, wParam, lParam);
        }
    }

    void paint(HDC dc) override {
        RECT area = client();
        DrawScrollBar(dc, area, vertical(), bar_, enabled(), drag_ ? drag_->part() : ScrollPart::None);
        if (focused()) DrawFocus(dc, area);
    }

    ScrollBar bar_;
    std::optional<ScrollDrag> drag_;
};

// --- Bars in the frame of a window ---

using FrameBars = std::array<ScrollBar, 2>;  // SB_HORZ, SB_VERT

// Both bars of a window are made together at the first use, with the usual range of 0 to 100.
// SB_VERT picks the second; any other value picks the first.
ScrollBar& FrameBar(HWND window, int bar) {
    std::shared_ptr<void>& state = ScrollState(window);
    if (!state) {
        auto bars = std::make_shared<FrameBars>();
        for (ScrollBar& each : *bars) each.maximum = 100;
        state = bars;
    }
    return (*std::static_pointer_cast<FrameBars>(state))[bar == SB_VERT];
}

DWORD StyleOf(int bar) {
    return bar == SB_VERT ? WS_VSCROLL : bar == SB_HORZ ? WS_HSCROLL : WS_VSCROLL | WS_HSCROLL;
}

void RedrawFrame(HWND window) {
    RedrawWindow(window, nullptr, 0, RDW_FRAME | RDW_INVALIDATE | RDW_NOCHILDREN);
}

void SetFrameBar(HWND window, int bar, const SCROLLINFO& info) {
    ScrollBar& state = FrameBar(window, bar);
    state.set(info);
    bool shown = GetWindowLong(window, GWL_STYLE) & static_cast<LONG>(StyleOf(bar));
    // The bar comes and goes with the need for it, unless SIF_DISABLENOSCROLL asks to keep it.
    // Setting a position alone doesn't show or hide it.
    bool needed = state.last() > state.minimum || info.fMask & SIF_DISABLENOSCROLL;
    if (info.fMask & (SIF_RANGE | SIF_PAGE) && shown != needed) ShowScrollBar(window, bar, needed);
}

}  // namespace

const ControlClass scrollBarClass = DescribeControl<ScrollBarControl>("SCROLLBAR");

void PaintFrameScrollBar(HWND window, int bar, HDC dc, const RECT& place) {
    DrawScrollBar(dc, place, bar == SB_VERT, FrameBar(window, bar), IsWindowEnabled(window),
                  ScrollPart::None);
}

void PressFrameScrollBar(HWND window, int bar, const RECT& place, POINT point) {
    // Shares ownership of bars that already exist, since the drag goes on using them while
    // handlers called from the loop may destroy the window.
    std::shared_ptr<void> held = ScrollState(window);
    POINT offset{0, 0};  // from the client area to the whole window
    RECT outer;
    GetWindowRect(window, &outer);
    ClientToScreen(window, &offset);
    // The place is measured from the corner of the window, while mouse messages count from the
    // client area. If that begins 8 right of and 31 below the corner, a mouse at 5, 5 is at 13, 36
    // here.
    ScrollDrag drag(FrameBar(window, bar), place, bar == SB_VERT, point, [&](WORD request, int position) {
        SendMessage(window, bar == SB_VERT ? WM_VSCROLL : WM_HSCROLL,
                    static_cast<WPARAM>(MAKELPARAM(request, static_cast<DWORD>(position))), 0);
    });
    SetCapture(window);
    UINT_PTR timer = SetTimer(0, 0, firstRepeat, nullptr);
    MSG message;
    // Runs until the button is let go, the capture is lost or no message comes, so the call
    // returns only after the scroll has ended.
    while (GetCapture() == window && GetInnerMessage(message)) {
        if (message.message == WM_LBUTTONUP) break;
        if (message.message == WM_MOUSEMOVE) {
            POINT at = Unpacked(message.lParam);
            drag.move({at.x + offset.x - outer.left, at.y + offset.y - outer.top});
        } else if (message.message == WM_TIMER && !message.hwnd && message.wParam == timer) {
            timer = SetTimer(0, timer, nextRepeat, nullptr);
            drag.repeat();
        } else {
            // Other messages are passed on, so windows can repaint while the button is held.
            DispatchMessage(&message);
        }
    }
    KillTimer(0, timer);
    if (GetCapture() == window) ReleaseCapture();
    drag.finish();
}

// --- The calls ---

int SetScrollInfo(HWND window, int bar, const SCROLLINFO* info, BOOL redraw) {
    if (!info || !IsWindow(window)) return 0;
    if (bar == SB_CTL) {
        // A control keeps its own numbers and is asked by message; frame bars are kept with the
        // window.
        return static_cast<int>(SendMessage(window, SBM_SETSCROLLINFO, static_cast<WPARAM>(redraw),
                                            reinterpret_cast<LPARAM>(info)));
    }
    SetFrameBar(window, bar, *info);
    if (redraw) RedrawFrame(window);
    return FrameBar(window, bar).position;
}

BOOL GetScrollInfo(HWND window, int bar, SCROLLINFO* info) {
    if (!info || !IsWindow(window)) return FALSE;
    if (bar == SB_CTL) return SendMessage(window, SBM_GETSCROLLINFO, 0, reinterpret_cast<LPARAM>(info)) != 0;
    FrameBar(window, bar).get(*info);
    return TRUE;
}

int SetScrollPos(HWND window, int bar, int position, BOOL redraw) {
    int before = GetScrollPos(window, bar);
    SCROLLINFO info{.fMask = SIF_POS, .nPos = position};
    SetScrollInfo(window, bar, &info, redraw);
    return before;
}

int GetScrollPos(HWND window, int bar) {
    SCROLLINFO info{.fMask = SIF_POS};
    return GetScrollInfo(window, bar, &info) ? info.nPos : 0;
}

BOOL SetScrollRange(HWND window, int bar, int minimum, int maximum, BOOL redraw) {
    SCROLLINFO info{.fMask = SIF_RANGE, .nMin = minimum, .nMax = maximum};
    SetScrollInfo(window, bar, &info, redraw);
    // The position returned by SetScrollInfo() may rightly be 0, so it can't tell success from
    // failure.
    return IsWindow(window);
}

BOOL ShowScrollBar(HWND window, int bar, BOOL show) {
    if (!IsWindow(window)) return FALSE;
    if (bar == SB_CTL) return ShowWindow(window, show ? SW_SHOW : SW_HIDE), TRUE;
    DWORD style = static_cast<DWORD>(GetWindowLong(window, GWL_STYLE));
    DWORD wanted = show ? style | StyleOf(bar) : style & ~StyleOf(bar);
    // Nothing to change means no new frame layout.
    if (wanted == style) return TRUE;
    SetWindowLong(window, GWL_STYLE, static_cast<LONG>(wanted));
    FrameChanged(window);
    return TRUE;
}

BOOL EnableScrollBar(HWND window, UINT bar, UINT arrows) {
    if (!IsWindow(window)) return FALSE;
    if (bar == SB_CTL) return SendMessage(window, SBM_ENABLE_ARROWS, arrows, 0) != 0;
    for (int each : {SB_HORZ, SB_VERT}) {
        // SB_BOTH matches in both rounds; otherwise one bar is changed.
        if (bar == SB_BOTH || static_cast<int>(bar) == each) FrameBar(window, each).disabledArrows = arrows;
    }
    RedrawFrame(window);
    return TRUE;
}
