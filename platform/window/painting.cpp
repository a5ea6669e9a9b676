// Painting: what is due, where it may go, and the pictures that come of it.
#include "platform/window/painting.h"

#include "platform/drawing/objects.h"
#include "platform/drawing/rectangles.h"
#include "platform/window/caret.h"
#include "platform/window/display.h"
#include "platform/window/message_queue.h"

namespace {

bool IsTopLevel(const Window& window) {
    return window.parent == Desktop().get();
}

// Corner of the window within the image of its top-level window, which the whole tree below
// shares. The recursion ends at the top-level window with (0, 0). A child placed at (10, 20) in a
// top-level window whose client area begins at (4, 24) has its corner at (14, 44).
POINT ImageOrigin(const Window& window) {
    if (!window.parent || IsTopLevel(window)) return {};
    const POINT outer = ImageOrigin(*window.parent);
    return {outer.x + window.parent->client.left + window.place.left,
            outer.y + window.parent->client.top + window.place.top};
}

RECT ClientInImage(const Window& window) {
    const POINT origin = ImageOrigin(window);
    return Moved(window.client, origin.x, origin.y);
}

}  // namespace

// The part of the window, or of its client area, that can be seen, in coordinates of the shared
// image. It starts with the full rectangle, takes away children if they are to be spared, then
// walks outwards through the parents. The callers hold WindowLock, since the walk reads the live
// tree.
Region VisibleRegion(const Window& window, bool frame) {
    const POINT origin = ImageOrigin(window);
    Region region(
        frame ? RECT{origin.x, origin.y, origin.x + Width(window.place), origin.y + Height(window.place)}
              : ClientInImage(window));
    const auto cover = [&](const Window& other) {
        const POINT corner = ImageOrigin(other);
        if (other.style & WS_VISIBLE)
            region.Remove(
                {corner.x, corner.y, corner.x + Width(other.place), corner.y + Height(other.place)});
    };
    if (!frame && window.style & WS_CLIPCHILDREN)
        for (const auto& child : window.children) cover(*child);
    // The walk ends below the top-level window: each of those has an image of its own, so they do
    // not cut into each other here.
    for (const Window* inner = &window; inner->parent && !IsTopLevel(*inner); inner = inner->parent) {
        region.Limit(ClientInImage(*inner->parent));
        if (!(inner->style & WS_CLIPSIBLINGS)) continue;
        for (const auto& sibling : inner->parent->children) {
            // Children are listed from front to back, so only the siblings before this one can
            // cover it.
            if (sibling.get() == inner) break;
            cover(*sibling);
        }
    }
    return region;
}

// --- What is due ---

void Invalidate(Window& window, const RECT* rect, UINT flags) {
    // Nothing is recorded for a window that is hidden, has its redraw turned off or has no queue
    // to wake. Callers hold WindowLock.
    if (!window.redraw || !window.queue || !(window.style & WS_VISIBLE)) return;
    const RECT client{0, 0, Width(window.client), Height(window.client)};
    const RECT part = rect ? Intersection(*rect, client) : client;
    window.update.Add(part);
    if (flags & RDW_ERASE) window.eraseDue = true;
    if (flags & RDW_FRAME) window.frameDue = true;
    window.queue->wakeToPaint();

    // What a window paints may go over its children: they follow.
    if (flags & RDW_NOCHILDREN || (window.style & WS_CLIPCHILDREN && !(flags & RDW_ALLCHILDREN))) return;
    for (const auto& child : window.children) {
        if (IsEmpty(Intersection(part, child->place))) continue;
        // The child's place is relative to this client area, its update region to its own. A part
        // from 0 to 50 becomes -22 to 28 for a child placed at 20 whose client area begins at 2;
        // the call below cuts that to 0 to 28.
        const RECT inside =
            Moved(part, -child->place.left - child->client.left, -child->place.top - child->client.top);
        // The parent's painting may wipe out background and frame alike, so the child owes both,
        // whatever the caller asked for.
        Invalidate(*child, &inside, flags | RDW_ERASE | RDW_FRAME);
    }
}

void InvalidateFrame(Window& window) {
    // An empty rectangle and not null, since null would make the whole client area due.
    const RECT nothing{};
    Invalidate(window, &nothing, RDW_FRAME | RDW_NOCHILDREN);
}

// The place is in the parent's client coordinates. RDW_ALLCHILDREN reaches the siblings that lay
// beneath even if the parent spares its children when it paints.
void Uncover(Window& parent, const RECT& place) {
    Invalidate(parent, &place, RDW_ERASE | RDW_ALLCHILDREN);
}

namespace {

bool IsDue(const Window& window) {
    return window.frameDue || !window.update.IsEmpty();
}

// Searches parents before children, so that a child paints over its parent and not the other way
// round. A hidden or minimized window ends the search for its whole branch; one that belongs to
// another queue is passed over, but its children are still looked at.
HWND FirstDue(const Window& window, const MessageQueue& queue) {
    if (!(window.style & WS_VISIBLE) || window.style & WS_MINIMIZE) return 0;
    if (window.queue.get() == &queue && IsDue(window)) return window.handle;
    for (const auto& child : window.children)
        if (const HWND found = FirstDue(*child, queue)) return found;
    return 0;
}

}  // namespace

HWND NextToPaint(const MessageQueue& queue, HWND within) {
    const auto start = within ? FindHandle<Window>(within) : Desktop();
    const std::lock_guard guard(WindowLock());
    return start && IsShown(*start) ? FirstDue(*start, queue) : 0;
}

BOOL InvalidateRect(HWND handle, const RECT* rect, BOOL erase) {
    const auto window = FindWindowObject(handle);
    if (!window) return FALSE;
    const std::lock_guard guard(WindowLock());
    Invalidate(*window, rect, erase ? RDW_ERASE : 0);
    return TRUE;
}

BOOL ValidateRect(HWND handle, const RECT* rect) {
    const auto window = FindWindowObject(handle);
    if (!window) return FALSE;
    const std::lock_guard guard(WindowLock());
    if (rect)
        window->update.Remove(*rect);
    else
        window->update.Clear();
    // The two marks go only when no area is left. Had frameDue stayed set, IsDue would still
    // report the window with nothing left to paint.
    if (window->update.IsEmpty()) window->eraseDue = window->frameDue = false;
    return TRUE;
}

BOOL RedrawWindow(HWND handle, const RECT* rect, HRGN, UINT flags) {
    const auto window = FindWindowObject(handle);
    if (!window) return FALSE;
    // Validating comes first, so with both flags given the rectangle ends up due.
    if (flags & RDW_VALIDATE) ValidateRect(handle, rect);
    if (flags & RDW_INVALIDATE) {
        const std::lock_guard guard(WindowLock());
        Invalidate(*window, rect, flags);
    }
    if (flags & (RDW_UPDATENOW | RDW_ERASENOW)) UpdateWindow(handle);
    return TRUE;
}

namespace {

void PaintDue(const WindowRef& window) {
    std::vector<WindowRef> children;
    bool due = false;
    {
        const std::lock_guard guard(WindowLock());
        if (!(window->style & WS_VISIBLE)) return;
        due = IsDue(*window);
        // The list is copied because a WM_PAINT handler may add or destroy children, and the
        // messages are sent without the lock.
        children = window->children;
    }
    if (due) SendMessage(window->handle, WM_PAINT, 0, 0);
    for (const auto& child : children) PaintDue(child);
}

}  // namespace

// Paints the window and its descendants at once. A due parent that does not spare its children
// would later paint over them, so such parents get their WM_PAINT first. A window that is not
// shown counts as success with nothing done.
BOOL UpdateWindow(HWND handle) {
    const auto window = FindWindowObject(handle);
    if (!window) return FALSE;
    std::vector<HWND> around;  // painted later, they would go over this one
    {
        const std::lock_guard guard(WindowLock());
        if (!IsShown(*window)) return TRUE;
        for (const Window* inner = window.get(); inner->parent && !IsTopLevel(*inner); inner = inner->parent)
            if (IsDue(*inner->parent) && !(inner->parent->style & WS_CLIPCHILDREN))
                around.push_back(inner->parent->handle);
    }
    // The walk collected from the inside out; painting has to go from the outside in. For a button
    // in a panel in a top-level window the list is panel, window, and the messages go to window,
    // then panel.
    for (auto outer = around.rbegin(); outer != around.rend(); ++outer) SendMessage(*outer, WM_PAINT, 0, 0);
    PaintDue(window);
    PresentChanges();
    return TRUE;
}

// --- Device contexts ---

namespace {

HDC OpenWindow(const WindowRef& window, const Region& part, POINT origin) {
    // OpenPart already holds this lock when it calls, so WindowLock must allow the same thread to
    // take it twice.
    const std::lock_guard guard(WindowLock());
    Window& top = TopLevel(*window);
    // The image is made at first use, and again after ApplyChange has dropped it for a new size. A
    // window without width or height still gets one of 1 by 1.
    if (!top.image) {
        const Display* display = Display::Get();
        top.image = CreateImage(std::max(Width(top.place), 1), std::max(Height(top.place), 1),
                                display ? display->pictureScale() : 1);
    }
    // Marked when the context is opened, not when something is drawn, so PresentChanges passes the
    // window on in either case.
    top.changed = true;
    DrawingArea area{.image = top.image,
                     .origin = origin,
                     .visible = part.Bounds(),
                     .covered = {},
                     .window = window->handle};
    // A drawing area takes bounds and the holes in them, not a region. If a child from 20 to 40 is
    // cut out of a part from 0 to 100, the bounds stay 0 to 100 and the child's rectangle is
    // listed as covered.
    Region covered(area.visible);
    covered.Remove(part);
    area.covered = covered.Rects();
    return CreateDC(area);
}

// Only a window's own thread paints it; others get a device context to measure with.
HDC OpenPart(HWND handle, bool frame) {
    const auto window = FindWindowObject(handle);
    if (!window) return 0;
    if (window->queue.get() != &MessageQueue::Current()) return CreateCompatibleDC(0);
    const std::lock_guard guard(WindowLock());
    // A window that is not shown, or has its redraw turned off, gets a context with an empty
    // visible part.
    const bool seen = IsShown(*window) && window->redraw;
    const POINT corner = ImageOrigin(*window);
    const RECT client = ClientInImage(*window);
    return OpenWindow(window, seen ? VisibleRegion(*window, frame) : Region(),
                      frame ? corner : POINT{client.left, client.top});
}

}  // namespace

// Takes over what is due, has the frame and background painted where needed, and opens a context
// limited to what is both due and visible. No message is sent under the lock.
HDC BeginPaint(HWND handle, PAINTSTRUCT* paint) {
    *paint = {};
    const auto window = FindOwnWindow(handle);
    if (!window) return 0;
    Region part;
    bool erase = false;
    bool frame = false;
    {
        const std::lock_guard guard(WindowLock());
        // The due state is taken and cleared before any message goes out, so whatever a handler
        // invalidates meanwhile stays due for the next WM_PAINT.
        std::swap(part, window->update);
        erase = std::exchange(window->eraseDue, false);
        frame = std::exchange(window->frameDue, false);
    }
    if (frame) SendMessage(handle, WM_NCPAINT, 1, 0);
    {
        const std::lock_guard guard(WindowLock());
        const RECT client = ClientInImage(*window);
        // Read before the region moves: rcPaint is in client coordinates, while the drawing part
        // is in those of the image. It is not reduced by what covers the window.
        paint->rcPaint = part.Bounds();
        part.Move(client.left, client.top);
        part.Limit(VisibleRegion(*window, false));
        paint->hdc = OpenWindow(window, part, {client.left, client.top});
    }
    // A result of 0 means that the handler did not erase, and fErase then tells the painter to do
    // it.
    if (erase) paint->fErase = !SendMessage(handle, WM_ERASEBKGND, paint->hdc, 0);
    return paint->hdc;
}

BOOL EndPaint(HWND, const PAINTSTRUCT* paint) {
    return DeleteDC(paint->hdc);
}

HDC GetDC(HWND handle) {
    // The screen has no image to draw to here, so 0 and the desktop get a context for measuring,
    // as other threads' windows do.
    return handle && handle != GetDesktopWindow() ? OpenPart(handle, false) : CreateCompatibleDC(0);
}

HDC GetWindowDC(HWND handle) {
    return handle && handle != GetDesktopWindow() ? OpenPart(handle, true) : CreateCompatibleDC(0);
}

int ReleaseDC(HWND, HDC context) {
    return DeleteDC(context);
}

// --- Pictures ---

namespace {

CairoSurface TaskBarIcon(const Window& window) {
    const auto icon = FindHandle<Icon>(window.bigIcon ? window.bigIcon : window.windowClass->icon);
    return icon ? icon->image : nullptr;
}

}  // namespace

// Hands this thread's changed top-level windows to the display. They are gathered and their marks
// cleared under the lock; the display is called after it is released.
void PresentChanges() {
    Display* display = Display::Get();
    if (!display) return;
    std::vector<WindowRef> changed;
    {
        const std::lock_guard guard(WindowLock());
        for (const auto& window : Desktop()->children)
            if (window->queue.get() == &MessageQueue::Current() && std::exchange(window->changed, false))
                changed.push_back(window);
    }
    for (const auto& window : changed) {
        if (!(window->style & WS_VISIBLE)) {
            display->remove(window->handle);
            continue;
        }
        // Clearing the mark loses nothing here, as OpenWindow sets it again when it makes the
        // image.
        if (!window->image) continue;
        const HWND owner = window->extendedStyle & WS_EX_APPWINDOW ? 0 : window->owner;
        // WS_CAPTION is made of two bits, one of them WS_BORDER, so a window with a mere border
        // would pass a test for any bit.
        const bool titled = (window->style & WS_CAPTION) == WS_CAPTION;
        const ShownWindow look{.window = window->handle,
                               .owner = owner,  // without one it has a button in the task bar
                               .place = window->place,
                               .caption = CaptionArea(*window),
                               .caret = CaretPlace(*window),
                               .sizable = (window->style & WS_THICKFRAME) != 0,
                               .popUp = !titled && (owner || window->extendedStyle & WS_EX_NOACTIVATE),
                               .minimized = (window->style & WS_MINIMIZE) != 0,
                               .active = window->active,
                               .title = window->text,
                               .icon = TaskBarIcon(*window)};
        const ShownCaret caret(*window);
        display->show(look, window->image.get());
    }
}

// Runs on the window's own thread, because only there does painting get a context that reaches the
// image. False also covers a call that brought no answer.
bool SaveWindowPicture(HWND handle, const std::string& path) {
    const auto window = FindWindowObject(handle);
    if (!window || !window->queue) return false;
    const auto save = [&]() -> LRESULT {
        UpdateWindow(handle);
        const std::lock_guard guard(WindowLock());
        Window& top = TopLevel(*window);
        if (!IsShown(*window) || !top.image) return FALSE;
        const ShownCaret caret(top);
        const POINT corner = ImageOrigin(*window);
        // A view into the shared image, not a copy, which is how a child can be saved without its
        // surroundings.
        const CairoSurface part(
            cairo_surface_create_for_rectangle(top.image.get(), corner.x, corner.y, Width(window->place),
                                               Height(window->place)),
            cairo_surface_destroy);
        return cairo_surface_write_to_png(part.get(), path.c_str()) == CAIRO_STATUS_SUCCESS;
    };
    return window->queue->call(save).value_or(FALSE);
}
