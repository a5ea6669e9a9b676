// The tree of windows: parents, owners, order and search.
#include <algorithm>

#include "platform/system/errors.h"
#include "platform/system/fork_lock.h"
#include "platform/system/lasting.h"
#include "platform/window/display.h"
#include "platform/window/message_queue.h"
#include "platform/window/other_programs.h"
#include "platform/window/window_object.h"

std::recursive_mutex& WindowLock() {
    static Lasting<std::recursive_mutex> lock;
    return *lock;
}

namespace {

const int isHeld = HoldWhileForking<WindowLock>();

struct DesktopWindow {
    const WindowRef window = std::make_shared<Window>();

    DesktopWindow() {
        window->windowClass =
            std::make_shared<WindowClass>(WindowClass{.name = "#32769", .procedure = DefWindowProc});
        window->procedure = DefWindowProc;
        window->style = WS_VISIBLE | WS_CLIPCHILDREN;
        window->place = {0, 0, GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)};
        window->client = window->place;
        window->handle = AddHandle(window);
    }
};

}  // namespace

WindowRef Desktop() {
    static Lasting<DesktopWindow> desktop;
    return desktop->window;
}

WindowRef FindWindowObject(HWND handle) {
    auto window = FindHandle<Window>(handle);
    if (!window) SetLastError(ERROR_INVALID_WINDOW_HANDLE);
    return window;
}

WindowRef FindOwnWindow(HWND handle) {
    auto window = FindWindowObject(handle);
    if (!window || window->queue.get() == &MessageQueue::Current()) return window;
    SetLastError(ERROR_ACCESS_DENIED);
    return nullptr;
}

Window& TopLevel(Window& window) {
    Window* top = &window;
    while (top->parent && top->parent != Desktop().get()) top = top->parent;
    return *top;
}

bool IsShown(const Window& window) {
    for (const Window* w = &window; w; w = w->parent) {
        if (!(w->style & WS_VISIBLE) || (w->style & WS_MINIMIZE && w != &window)) return false;
        if (w == Desktop().get()) return true;
    }
    return false;
}

POINT ScreenOrigin(const Window& window) {
    const POINT outer = window.parent ? ScreenClientOrigin(*window.parent) : POINT{};
    return {outer.x + window.place.left, outer.y + window.place.top};
}

POINT ScreenClientOrigin(const Window& window) {
    const POINT origin = ScreenOrigin(window);
    return {origin.x + window.client.left, origin.y + window.client.top};
}

bool IsInside(const Window& outer, const Window* inner) {
    while (inner && inner != &outer) inner = inner->parent;
    return inner;
}

void Unlink(Window& window) {
    if (!window.parent) return;
    std::erase_if(window.parent->children, [&](const WindowRef& child) { return child.get() == &window; });
    window.parent = nullptr;
}

void Link(Window& parent, const WindowRef& window, HWND after) {
    auto& siblings = parent.children;
    if (after == HWND_TOPMOST) window->extendedStyle |= WS_EX_TOPMOST;
    if (after == HWND_NOTOPMOST || after == HWND_BOTTOM) window->extendedStyle &= ~WS_EX_TOPMOST;
    const bool topmost = window->extendedStyle & WS_EX_TOPMOST;

    auto place = siblings.begin();
    if (after == HWND_BOTTOM) {
        place = siblings.end();
    } else if (after == HWND_TOP || after == HWND_TOPMOST || after == HWND_NOTOPMOST) {
        if (!topmost)
            place = std::find_if(siblings.begin(), siblings.end(), [](const WindowRef& other) {
                return !(other->extendedStyle & WS_EX_TOPMOST);
            });
    } else {
        place = std::find_if(siblings.begin(), siblings.end(),
                             [&](const WindowRef& other) { return other->handle == after; });
        if (place != siblings.end()) ++place;
    }
    siblings.insert(place, window);
    window->parent = &parent;
}

// Their procedures aren't called any more.
void DropWindowsOf(const MessageQueue& queue) {
    std::vector<WindowRef> windows;
    ForEachHandle([&](HANDLE, const std::shared_ptr<HandleObject>& object) {
        if (auto window = std::dynamic_pointer_cast<Window>(object); window && window->queue.get() == &queue)
            windows.push_back(std::move(window));
    });
    for (const auto& window : windows) {
        const std::lock_guard guard(WindowLock());
        Unlink(*window);
        RemoveHandle(window->handle);
        if (Display* display = Display::IfOpen()) display->remove(window->handle);
    }
}

// --- Questions about the family ---

HWND GetDesktopWindow() {
    return Desktop()->handle;
}

HWND GetParent(HWND handle) {
    const auto window = FindWindowObject(handle);
    if (!window) return 0;
    const std::lock_guard guard(WindowLock());
    if (!(window->style & WS_CHILD)) return window->owner;
    return window->parent ? window->parent->handle : 0;
}

HWND GetAncestor(HWND handle, UINT kind) {
    const auto window = FindWindowObject(handle);
    if (!window || !window->parent) return 0;
    const std::lock_guard guard(WindowLock());
    if (kind == GA_PARENT) return window->parent->handle;
    HWND top = TopLevel(*window).handle;
    if (kind == GA_ROOTOWNER)
        while (const HWND owner = GetParent(top)) top = GetAncestor(owner, GA_ROOT);
    return top;
}

HWND GetWindow(HWND handle, UINT relation) {
    const auto window = FindWindowObject(handle);
    if (!window) return 0;
    const std::lock_guard guard(WindowLock());
    if (relation == GW_OWNER) return window->owner;
    if (relation == GW_CHILD) return window->children.empty() ? 0 : window->children.front()->handle;
    if (!window->parent) return 0;
    const auto& siblings = window->parent->children;
    const auto self = std::find(siblings.begin(), siblings.end(), window);
    switch (relation) {
        case GW_HWNDFIRST: return siblings.front()->handle;
        case GW_HWNDLAST: return siblings.back()->handle;
        case GW_HWNDNEXT: return std::next(self) == siblings.end() ? 0 : (*std::next(self))->handle;
        case GW_HWNDPREV: return self == siblings.begin() ? 0 : (*std::prev(self))->handle;
    }
    return 0;
}

BOOL IsWindow(HWND handle) {
    return FindHandle<Window>(handle) || DescribeElsewhere(handle);
}

BOOL IsChild(HWND parentHandle, HWND handle) {
    const auto parent = FindHandle<Window>(parentHandle);
    const auto window = FindHandle<Window>(handle);
    if (!parent || !window || parent == window) return FALSE;
    const std::lock_guard guard(WindowLock());
    const Window* inner = window.get();
    while (inner && inner != parent.get()) inner = inner->style & WS_CHILD ? inner->parent : nullptr;
    return inner != nullptr;
}

HWND FindWindowEx(HWND parentHandle, HWND after, const char* className, const char* title) {
    const auto parent = parentHandle ? FindWindowObject(parentHandle) : Desktop();
    if (!parent) return 0;
    const std::lock_guard guard(WindowLock());
    bool looking = !after;
    for (const auto& window : parent->children) {
        const bool matches = (!className || EqualNoCase(window->windowClass->name, className)) &&
                             (!title || EqualNoCase(window->text, title));
        if (looking && matches) return window->handle;
        looking = looking || window->handle == after;
    }
    return 0;
}

HWND FindWindow(const char* className, const char* title) {
    const HWND own = FindWindowEx(0, 0, className, title);
    return own ? own : FindElsewhere(className, title);
}

// --- Visits: of those that are there at the start, without the lock ---

namespace {

void Collect(const Window& window, bool descend, std::vector<HWND>& found) {
    for (const auto& child : window.children) {
        found.push_back(child->handle);
        if (descend) Collect(*child, true, found);
    }
}

BOOL Visit(const Window& parent, bool descend, DWORD thread, WNDENUMPROC visit, LPARAM parameter) {
    std::vector<HWND> found;
    {
        const std::lock_guard guard(WindowLock());
        Collect(parent, descend, found);
    }
    for (const HWND window : found) {
        if (!IsWindow(window) || (thread && GetWindowThreadProcessId(window, nullptr) != thread)) continue;
        if (!visit(window, parameter)) return FALSE;
    }
    return TRUE;
}

}  // namespace

BOOL EnumWindows(WNDENUMPROC visit, LPARAM parameter) {
    if (!Visit(*Desktop(), false, 0, visit, parameter)) return FALSE;
    const std::vector<HWND> others = WindowsElsewhere();
    return std::ranges::all_of(others, [=](HWND window) { return visit(window, parameter); });
}

BOOL EnumChildWindows(HWND handle, WNDENUMPROC visit, LPARAM parameter) {
    const auto parent = handle ? FindWindowObject(handle) : Desktop();
    return parent && Visit(*parent, handle != 0, 0, visit, parameter);
}
