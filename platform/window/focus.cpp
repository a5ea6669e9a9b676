// Who is active and who has the keyboard and the mouse.
#include "platform/window/input.h"
#include "platform/window/message_queue.h"
#include "platform/window/screen.h"

namespace {

HWND& Foreground() {  // under the window lock
    static HWND foreground = 0;
    return foreground;
}

bool CanHaveFocus(const Window& window) {
    const std::lock_guard guard(WindowLock());
    for (const Window* w = &window; w && w != Desktop().get(); w = w->parent)
        if (w->style & (WS_DISABLED | WS_MINIMIZE)) return false;
    return window.parent != nullptr;
}

bool Holds(HWND outer, HWND inner) {
    return inner && (outer == inner || IsChild(outer, inner));
}

void Deactivate(HWND window, HWND next) {
    if (!IsWindow(window)) return;
    SendMessage(window, WM_NCACTIVATE, FALSE, 0);
    SendMessage(window, WM_ACTIVATE, WA_INACTIVE, next);
}

void SetForeground(HWND window) {
    const std::lock_guard guard(WindowLock());
    Foreground() = window;
}

}  // namespace

HWND SetFocus(HWND handle) {
    MessageQueue& queue = MessageQueue::Current();
    if (handle) {
        const auto window = FindOwnWindow(handle);
        if (!window || !CanHaveFocus(*window)) return 0;
        const HWND top = GetAncestor(handle, GA_ROOT);
        if (queue.active != top) SetActiveWindow(top);
    }
    const HWND before = queue.focus;
    if (before == handle) return before;
    queue.focus = handle;
    if (before && IsWindow(before)) SendMessage(before, WM_KILLFOCUS, handle, 0);
    if (handle && queue.focus == handle) SendMessage(handle, WM_SETFOCUS, before, 0);
    return before;
}

HWND GetFocus() {
    return MessageQueue::Current().focus;
}

HWND SetActiveWindow(HWND handle) {
    MessageQueue& queue = MessageQueue::Current();
    const HWND before = queue.active;
    const auto window = FindOwnWindow(handle);
    if (!window || window->style & (WS_CHILD | WS_DISABLED) || window->destroying) return 0;
    SetForeground(handle);
    if (before == handle) {
        if (!window->active) SendMessage(handle, WM_NCACTIVATE, TRUE, 0);  // back from another program
        return before;
    }

    queue.active = handle;
    if (before) Deactivate(before, handle);
    if (queue.active != handle || !IsWindow(handle)) return before;
    SetWindowPos(handle, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    SendMessage(handle, WM_NCACTIVATE, TRUE, 0);
    SendMessage(handle, WM_ACTIVATE, WA_ACTIVE, before);
    if (queue.active == handle && !Holds(handle, queue.focus)) SetFocus(handle);
    return before;
}

static thread_local HWND worksFor = 0;

WorksFor::WorksFor(HWND window) : before_(std::exchange(worksFor, window)) {}

WorksFor::~WorksFor() {
    worksFor = before_;
}

HWND GetActiveWindow() {
    const HWND active = MessageQueue::Current().active;
    return active || !IsWindow(worksFor) ? active : worksFor;
}

BOOL SetForegroundWindow(HWND handle) {
    const auto window = FindWindowObject(handle);
    if (!window || !window->queue) return FALSE;
    if (window->queue.get() == &MessageQueue::Current())
        SetActiveWindow(handle);
    else
        window->queue->callWithoutWaiting([=]() -> LRESULT { return SetActiveWindow(handle); });
    return TRUE;
}

HWND GetForegroundWindow() {
    const std::lock_guard guard(WindowLock());
    return IsWindow(Foreground()) ? Foreground() : 0;
}

HWND GetLastActivePopup(HWND handle) {
    const std::lock_guard guard(WindowLock());
    for (const auto& window : Desktop()->children)
        if (window->owner == handle && window->style & WS_VISIBLE &&
            !(window->extendedStyle & WS_EX_NOACTIVATE))
            return GetLastActivePopup(window->handle);
    return handle;
}

// The owner comes first, then whichever window of the thread lies on top.
void ActivateNext(const WindowRef& leaving) {
    MessageQueue& queue = MessageQueue::Current();
    const HWND handle = leaving->handle;
    if (leaving->style & WS_CHILD) {
        if (Holds(handle, queue.focus)) SetFocus(GetParent(handle));
        return;
    }
    if (queue.active != handle) return;

    WindowRef next;
    {
        const std::lock_guard guard(WindowLock());
        const auto serves = [&](const WindowRef& window) {
            return window && window != leaving && window->style & WS_VISIBLE && !window->destroying &&
                   !(window->style & (WS_DISABLED | WS_MINIMIZE)) &&
                   !(window->extendedStyle & WS_EX_NOACTIVATE);
        };
        next = FindHandle<Window>(leaving->owner);
        if (!serves(next)) {
            next = nullptr;
            for (const auto& window : Desktop()->children)
                if (!next && window->queue == leaving->queue && serves(window)) next = window;
        }
    }
    if (next && next->queue == leaving->queue) {
        SetActiveWindow(next->handle);
        return;
    }
    queue.active = 0;
    Deactivate(handle, next ? next->handle : 0);
    SetFocus(0);
    SetForeground(0);
    if (next) SetForegroundWindow(next->handle);
}

void ForgetInput(const WindowRef& gone) {
    MessageQueue& queue = *gone->queue;
    for (HWND* holder : {&queue.focus, &queue.active, &queue.capture})
        if (*holder == gone->handle) *holder = 0;
}

// --- Mouse capture ---

HWND SetCapture(HWND window) {
    MessageQueue& queue = MessageQueue::Current();
    const HWND before = std::exchange(queue.capture, window);
    if (before && before != window && IsWindow(before)) SendMessage(before, WM_CAPTURECHANGED, 0, window);
    return before;
}

BOOL ReleaseCapture() {
    SetCapture(0);
    return TRUE;
}

HWND GetCapture() {
    return MessageQueue::Current().capture;
}
