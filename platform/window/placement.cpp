// Where windows are, how large, and whether they are shown.
#include <algorithm>

#include "platform/drawing/rectangles.h"
#include "platform/window/control_hooks.h"
#include "platform/window/display.h"
#include "platform/window/input.h"
#include "platform/window/message_queue.h"
#include "platform/window/other_programs.h"

namespace {

bool IsOwnThread(const Window& window) {
    return window.queue.get() == &MessageQueue::Current();
}

// What changed is left in `change.flags`: NOMOVE, NOSIZE and NOZORDER are set for what stayed.
void ApplyChange(const WindowRef& window, WINDOWPOS& change) {
    const std::lock_guard guard(WindowLock());
    RECT place = window->place;
    // Moving comes before sizing, because right and bottom are counted from the new left and top.
    if (!(change.flags & SWP_NOMOVE)) place = Moved(place, change.x - place.left, change.y - place.top);
    if (!(change.flags & SWP_NOSIZE)) {
        place.right = place.left + std::max(change.cx, 0);
        place.bottom = place.top + std::max(change.cy, 0);
    }
    // Compared with the present place and not taken from the request: a move to where the window
    // already is gets SWP_NOMOVE, and the later steps then treat it as no move.
    const bool moved = place.left != window->place.left || place.top != window->place.top;
    const bool sized = Width(place) != Width(window->place) || Height(place) != Height(window->place);
    if (!moved) change.flags |= SWP_NOMOVE;
    if (!sized) change.flags |= SWP_NOSIZE;

    Window& parent = *window->parent;
    const bool topLevel = &parent == Desktop().get();
    if (!(change.flags & SWP_NOZORDER)) {
        Unlink(*window);
        Link(parent, window, change.hwndInsertAfter);
    }
    // Hiding what is hidden or showing what is shown does not count as a change.
    const bool hidden = change.flags & SWP_HIDEWINDOW && window->style & WS_VISIBLE;
    const bool shown = change.flags & SWP_SHOWWINDOW && !(window->style & WS_VISIBLE);
    // Must come before the new place is stored, since it is the old one that the parent has to
    // repaint. Top-level windows are left out: their parent is the desktop.
    if (!topLevel && (moved || sized || hidden) && !(change.flags & SWP_NOREDRAW))
        Uncover(parent, window->place);
    window->place = place;
    // The image has the old size; OpenWindow makes a new one at the next painting. A mere move
    // keeps the picture.
    if (topLevel && sized) window->image.reset();
    if (topLevel) window->changed = true;
    if (hidden) window->style &= ~WS_VISIBLE;
    if (shown) window->style |= WS_VISIBLE;
}

void PaintChange(const WindowRef& window, const WINDOWPOS& change) {
    if (change.flags & (SWP_NOREDRAW | SWP_HIDEWINDOW)) return;
    const std::lock_guard guard(WindowLock());
    // Messages were sent since the parent was last checked, and a handler may have removed the
    // window from the tree.
    if (!window->parent) return;
    // A top-level window takes its image along when it moves or is restacked, so only inner
    // windows need new painting for that.
    const bool moved = !(change.flags & SWP_NOMOVE) && window->parent != Desktop().get();
    const bool reordered = !(change.flags & SWP_NOZORDER) && window->parent != Desktop().get();
    if (moved || reordered || !(change.flags & SWP_NOSIZE) ||
        change.flags & (SWP_SHOWWINDOW | SWP_FRAMECHANGED))
        Invalidate(*window, nullptr, RDW_ERASE | RDW_FRAME | RDW_ALLCHILDREN);
}

}  // namespace

RECT AskForClientArea(Window& window) {
    // The first rectangle goes in as the window's place and comes back as the client area in the
    // same coordinates, which are then made relative to the window's corner. A place of (100, 100,
    // 300, 200) answered with (104, 124, 296, 196) gives (4, 24, 196, 96).
    NCCALCSIZE_PARAMS areas{{window.place, window.place, window.client}, nullptr};
    SendMessage(window.handle, WM_NCCALCSIZE, TRUE, reinterpret_cast<LPARAM>(&areas));
    return Moved(areas.rgrc[0], -window.place.left, -window.place.top);
}

// Announces the change, applies it, works out the client area, marks what must be painted and
// reports what really changed. The order matters: each step reads the flags that the one before
// has corrected. The messages are sent without the lock, as their handlers may call back into this
// code.
BOOL SetWindowPos(HWND handle, HWND insertAfter, int x, int y, int width, int height, UINT flags) {
    const auto window = FindWindowObject(handle);
    if (!window || !window->queue || !window->parent) return FALSE;
    // The work is done on the window's own thread, and the caller waits for the result.
    if (!IsOwnThread(*window)) {
        const auto call = [=] { return SetWindowPos(handle, insertAfter, x, y, width, height, flags); };
        return window->queue->call(call).value_or(FALSE) != FALSE;
    }
    // A window cannot be placed behind itself, so the order stays as it is.
    if (insertAfter == handle) flags |= SWP_NOZORDER;
    WINDOWPOS change{handle, insertAfter, x, y, width, height, flags};
    // Fills in the present values, so that a WM_WINDOWPOSCHANGING handler sees real numbers and
    // not what the caller left in unused arguments.
    if (flags & SWP_NOMOVE) change.x = window->place.left, change.y = window->place.top;
    if (flags & SWP_NOSIZE) change.cx = Width(window->place), change.cy = Height(window->place);
    if (!(flags & SWP_NOSENDCHANGING))
        SendMessage(handle, WM_WINDOWPOSCHANGING, 0, reinterpret_cast<LPARAM>(&change));
    // The handler may have destroyed the window, and ApplyChange follows the parent without
    // asking.
    if (!window->parent) return FALSE;

    ApplyChange(window, change);
    // The client area counts as unchanged until the lines below show otherwise.
    change.flags |= SWP_NOCLIENTSIZE | SWP_NOCLIENTMOVE;
    if (!(change.flags & SWP_NOSIZE) || change.flags & SWP_FRAMECHANGED) {
        const RECT client = AskForClientArea(*window);
        const std::lock_guard guard(WindowLock());
        const bool sized = Width(client) != Width(window->client) || Height(client) != Height(window->client);
        if (sized) change.flags &= ~SWP_NOCLIENTSIZE;
        window->client = client;
    }
    if (!(change.flags & SWP_NOMOVE)) change.flags &= ~SWP_NOCLIENTMOVE;
    PaintChange(window, change);

    constexpr UINT nothing = SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER;
    // Moving a window to the place and size it already has, as MoveWindow may do, leaves all three
    // flags set, and no WM_WINDOWPOSCHANGED is sent.
    const bool changed = (change.flags & nothing) != nothing || !(change.flags & SWP_NOCLIENTSIZE) ||
                         change.flags & (SWP_SHOWWINDOW | SWP_HIDEWINDOW | SWP_FRAMECHANGED);
    if (changed) SendMessage(handle, WM_WINDOWPOSCHANGED, 0, reinterpret_cast<LPARAM>(&change));

    // Goes by the caller's flags and not by those in `change`, which a handler may have altered.
    // Child windows, hidden ones and those sent to the bottom are not activated.
    const bool raised = !(flags & SWP_NOACTIVATE) && (!(flags & SWP_NOZORDER) || flags & SWP_SHOWWINDOW);
    if (raised && !(window->style & WS_CHILD) && window->style & WS_VISIBLE && insertAfter != HWND_BOTTOM)
        SetActiveWindow(handle);
    return TRUE;
}

// Changes neither place nor order; SWP_FRAMECHANGED alone makes SetWindowPos ask for the client
// area again and repaint the frame.
void FrameChanged(HWND window) {
    SetWindowPos(window, 0, 0, 0, 0, 0,
                 SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED);
}

BOOL MoveWindow(HWND window, int x, int y, int width, int height, BOOL repaint) {
    return SetWindowPos(window, 0, x, y, width, height,
                        SWP_NOZORDER | SWP_NOACTIVATE | (repaint ? 0 : SWP_NOREDRAW));
}

BOOL BringWindowToTop(HWND window) {
    return SetWindowPos(window, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
}

// --- Showing ---

namespace {

void SetState(const WindowRef& window, DWORD state, const RECT& place, WPARAM kind) {
    {
        const std::lock_guard guard(WindowLock());
        // Only the normal place is worth keeping. A window that goes from minimized to maximized
        // still restores to where it was before both.
        if (!(window->style & (WS_MINIMIZE | WS_MAXIMIZE))) window->restored = window->place;
        window->style = (window->style & ~(WS_MINIMIZE | WS_MAXIMIZE)) | state;
    }
    // A minimized window keeps its place and size; the style and the WM_SIZE below are all that
    // tell of it.
    if (kind != SIZE_MINIMIZED)
        SetWindowPos(window->handle, 0, place.left, place.top, Width(place), Height(place),
                     SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED);
    RECT client;
    GetClientRect(window->handle, &client);
    SendMessage(window->handle, WM_SIZE, kind, Packed({client.right, client.bottom}));
}

void ChangeState(const WindowRef& window, int command) {
    const bool minimized = window->style & WS_MINIMIZE;
    const bool maximized = window->style & WS_MAXIMIZE;
    if (command == SW_MINIMIZE || command == SW_SHOWMINIMIZED || command == SW_SHOWMINNOACTIVE) {
        if (!minimized) SetState(window, WS_MINIMIZE, window->place, SIZE_MINIMIZED);
    } else if (command == SW_SHOWMAXIMIZED) {
        const RECT& place = window->place;
        // The monitor that holds the middle of the window is the one it fills.
        const POINT middle{(place.left + place.right) / 2, (place.top + place.bottom) / 2};
        if (!maximized || minimized) SetState(window, WS_MAXIMIZE, MonitorAt(middle).work, SIZE_MAXIMIZED);
    } else if (command == SW_RESTORE || command == SW_SHOWNORMAL) {
        if (minimized || maximized) SetState(window, 0, window->restored, SIZE_RESTORED);
    }
}

void Hide(const WindowRef& window) {
    SendMessage(window->handle, WM_SHOWWINDOW, FALSE, 0);
    SetWindowPos(window->handle, 0, 0, 0, 0, 0,
                 SWP_HIDEWINDOW | SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    // Comes last, when the window has already lost WS_VISIBLE.
    ActivateNext(window);
}

}  // namespace

// Returns whether the window was visible before, not whether the call succeeded. A handle that is
// no window of this program is passed on to the other programs.
BOOL ShowWindow(HWND handle, int command) {
    const auto window = FindHandle<Window>(handle);
    if (!window) return ShowElsewhere(handle, command);
    if (!window->queue) return FALSE;
    if (!IsOwnThread(*window))
        return window->queue->call([=] { return ShowWindow(handle, command); }).value_or(0) != 0;

    const bool visible = window->style & WS_VISIBLE;
    if (command == SW_HIDE) {
        if (visible) Hide(window);
        return visible;
    }
    if (!visible) SendMessage(handle, WM_SHOWWINDOW, TRUE, 0);
    // The state is settled before the window becomes visible, so it appears at its final size at
    // once.
    if (!(window->style & WS_CHILD)) ChangeState(window, command);
    const bool quiet = window->style & WS_CHILD || window->extendedStyle & WS_EX_NOACTIVATE ||
                       command == SW_SHOWNOACTIVATE || command == SW_SHOWNA ||
                       command == SW_SHOWMINNOACTIVE || command == SW_MINIMIZE;
    // A visible window that is not to be activated needs nothing more; otherwise it is shown, and
    // raised and activated unless it is to stay quiet.
    if (!visible || !quiet)
        SetWindowPos(handle, HWND_TOP, 0, 0, 0, 0,
                     SWP_SHOWWINDOW | SWP_NOMOVE | SWP_NOSIZE | (quiet ? SWP_NOACTIVATE | SWP_NOZORDER : 0));
    if (command == SW_MINIMIZE) ActivateNext(window);
    return visible;
}

// Returns whether the window was disabled before, which is also the answer when nothing has to
// change: a disabled window that is disabled again gives TRUE and gets no message.
BOOL EnableWindow(HWND handle, BOOL enable) {
    const auto window = FindWindowObject(handle);
    if (!window || !window->queue) return FALSE;
    const bool disabled = window->style & WS_DISABLED;
    if (disabled != (enable != FALSE)) return disabled;
    if (!enable) SendNotifyMessage(handle, WM_CANCELMODE, 0, 0);
    {
        const std::lock_guard guard(WindowLock());
        window->style = enable ? window->style & ~WS_DISABLED : window->style | WS_DISABLED;
    }
    // Without waiting: a scan thread may do this while the window's thread waits for it.
    SendNotifyMessage(handle, WM_ENABLE, enable != FALSE, 0);
    return disabled;
}

// --- Questions about places ---

BOOL GetClientRect(HWND handle, RECT* rect) {
    *rect = {};
    const auto window = FindWindowObject(handle);
    if (!window) return FALSE;
    const std::lock_guard guard(WindowLock());
    *rect = {0, 0, Width(window->client), Height(window->client)};
    return TRUE;
}

BOOL GetWindowRect(HWND handle, RECT* rect) {
    *rect = {};
    const auto window = FindWindowObject(handle);
    if (!window) return FALSE;
    const std::lock_guard guard(WindowLock());
    const POINT origin = ScreenOrigin(*window);
    *rect = {origin.x, origin.y, origin.x + Width(window->place), origin.y + Height(window->place)};
    return TRUE;
}

// Adds one and the same shift to each point; 0 stands for the screen, and so does an unknown
// handle. From a client area at (100, 50) to one at (30, 20) the shift is (70, 30): the point (5,
// 5) becomes (75, 35), and the shift is returned packed.
int MapWindowPoints(HWND from, HWND to, POINT* points, UINT count) {
    const auto origin = [](HWND handle) {
        const auto window = handle ? FindWindowObject(handle) : nullptr;
        const std::lock_guard guard(WindowLock());
        return window ? ScreenClientOrigin(*window) : POINT{};
    };
    const POINT a = origin(from);
    const POINT b = origin(to);
    for (UINT i = 0; i < count; ++i) points[i] = {points[i].x + a.x - b.x, points[i].y + a.y - b.y};
    return static_cast<int>(Packed({a.x - b.x, a.y - b.y}));
}

BOOL ClientToScreen(HWND window, POINT* point) {
    // Needed because MapWindowPoints would take an unknown handle for the screen and report
    // nothing.
    if (!IsWindow(window)) return FALSE;
    MapWindowPoints(window, 0, point, 1);
    return TRUE;
}

BOOL ScreenToClient(HWND window, POINT* point) {
    if (!IsWindow(window)) return FALSE;
    MapWindowPoints(0, window, point, 1);
    return TRUE;
}

// The point is in client coordinates. The first child that contains it wins, which is the one in
// front; hidden and disabled children count too. With no child there the answer is the window
// itself, and outside the client area it is 0.
HWND ChildWindowFromPoint(HWND handle, POINT point) {
    const auto parent = FindWindowObject(handle);
    if (!parent) return 0;
    const std::lock_guard guard(WindowLock());
    if (!Contains({0, 0, Width(parent->client), Height(parent->client)}, point)) return 0;
    for (const auto& child : parent->children)
        if (Contains(child->place, point)) return child->handle;
    return handle;
}

// --- Rectangles ---

BOOL PtInRect(const RECT* rect, POINT point) {
    return Contains(*rect, point);
}
