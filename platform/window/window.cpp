// Windows come, change and go.
#include "platform/window/window.h"

#include <algorithm>

#include "platform/drawing/rectangles.h"
#include "platform/system/errors.h"
#include "platform/system/processes.h"
#include "platform/window/display.h"
#include "platform/window/menu.h"
#include "platform/window/message_queue.h"
#include "platform/window/other_programs.h"

// Makes, destroys and answers for the windows of this process and runs their procedures.
// CreateWindowEx ties a shared Window to the calling thread's queue, links it under a parent and
// leads it through its first messages; DestroyWindow says farewell and takes it out again.
// WindowLock guards lists and fields that threads share, but messages go out with it released,
// since a procedure may run long or call back in here; so the procedure is copied under the lock
// and called after. A handler may destroy its window, so creation and destruction ask IsWindow
// before going on.
LRESULT CallProcedure(const WindowRef& window, UINT message, WPARAM wParam, LPARAM lParam) {
    WNDPROC procedure = nullptr;
    {
        const std::lock_guard guard(WindowLock());
        procedure = window->procedure;
    }
    return procedure(window->handle, message, wParam, lParam);
}

// Takes the procedure from the caller, not from the window, so a subclass can pass messages on to
// the one before it. SubclassWindow returns null for an unknown window; the answer is then 0.
LRESULT CallWindowProc(WNDPROC procedure, HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    return procedure ? procedure(window, message, wParam, lParam) : 0;
}

// --- Creation ---

namespace {

constexpr DWORD ERROR_CAN_NOT_COMPLETE = 1003;

// A style that is neither child nor pop-up gets a caption, and top-level windows get
// WS_CLIPSIBLINGS: 0 becomes 0x04C00000.
DWORD CompleteStyle(DWORD style) {
    if (style & WS_CHILD) return style;
    if (!(style & WS_POPUP)) style |= WS_CAPTION;
    return style | WS_CLIPSIBLINGS;
}

// Only `width` and `x` are tested for CW_USEDEFAULT; each decides for its partner too. Width comes
// first because centring needs it. With a parent area of 1200 by 900 and both left open, a
// top-level window gets 600 by 450 at x = 300, y = 150. A child gets zeros instead.
RECT FirstPlace(const Window& parent, DWORD style, int x, int y, int width, int height) {
    const int roomX = parent.client.right - parent.client.left;
    const int roomY = parent.client.bottom - parent.client.top;
    if (width == CW_USEDEFAULT) {
        width = style & WS_CHILD ? 0 : roomX / 2;
        height = style & WS_CHILD ? 0 : roomY / 2;
    }
    if (x == CW_USEDEFAULT) {
        x = style & WS_CHILD ? 0 : (roomX - width) / 2;
        y = style & WS_CHILD ? 0 : (roomY - height) / 3;
    }
    // Negative sizes become 0, so the right and bottom edges never lie before the left and top
    // ones.
    return {x, y, x + std::max(width, 0), y + std::max(height, 0)};
}

// Sends no window messages itself: callers do that before, while the handle still leads to the
// window. The caller's reference must keep the object alive, as the steps after Unlink still use
// it.
void RemoveFromSystem(const WindowRef& window) {
    window->queue->forgetWindow(window->handle);
    ForgetInput(window);
    {
        const std::lock_guard guard(WindowLock());
        Unlink(*window);
        window->image.reset();
    }
    if (window->systemMenu) DestroyMenu(window->systemMenu);
    RemoveHandle(window->handle);
    window->controlState.reset();
    window->dialog.reset();
}

// `client` counts from the window's own corner and `place` from the parent's, so WM_MOVE reports
// their sum: a window at 10 with a frame of 4 reports 14.
void SendCreationSize(const Window& window) {
    const RECT client = window.client;
    SendMessage(window.handle, WM_SIZE, SIZE_RESTORED, Packed({Width(client), Height(client)}));
    SendMessage(window.handle, WM_MOVE, 0,
                Packed({window.place.left + client.left, window.place.top + client.top}));
}

// The event goes in the low word and the child's number in the high one: WM_CREATE from control 5
// arrives as 0x00050001.
void TellParent(const Window& window, UINT event) {
    if (!(window.style & WS_CHILD) || window.extendedStyle & WS_EX_NOPARENTNOTIFY || !window.parent) return;
    SendMessage(window.parent->handle, WM_PARENTNOTIFY, MAKELPARAM(event, static_cast<DWORD>(window.id)),
                window.handle);
}

// A control that hid itself in WM_CREATE stays hidden.
void ShowFirstTime(Window& window, DWORD style) {
    // `style` is what the caller asked for, `window.style` what the handlers have left of it by
    // now.
    if (!(style & WS_VISIBLE) || (style & WS_CHILD && !(window.style & WS_VISIBLE))) return;
    {
        const std::lock_guard guard(WindowLock());
        // With these bits cleared ShowWindow starts from a hidden, normal window and has a real
        // change to make. If both were asked for, maximized wins over minimized below.
        window.style &= ~(WS_VISIBLE | WS_MINIMIZE | WS_MAXIMIZE);
    }
    ShowWindow(window.handle, style & WS_MAXIMIZE   ? SW_SHOWMAXIMIZED
                              : style & WS_MINIMIZE ? SW_SHOWMINIMIZED
                                                    : SW_SHOW);
}

}  // namespace

// Works in three stages: checks and fills the object, links it under the lock, then sends the
// creation messages. Until the handle exists a failure needs no cleanup; after that, each way out
// has to take the window out of the system, unless a handler already did.
HWND CreateWindowEx(DWORD extendedStyle, const char* className, const char* text, DWORD style, int x, int y,
                    int width, int height, HWND parentHandle, HMENU menu, HINSTANCE instance,
                    void* parameter) {
    const auto windowClass = FindClass(instance, className);
    // Null both without a parent handle and for a handle that is no window here; `owned` tells the
    // two apart.
    const auto relative = parentHandle ? FindWindowObject(parentHandle) : nullptr;
    // A window of another program is taken as an owner that there is nothing to do with.
    const bool owned = !parentHandle || relative || (!(style & WS_CHILD) && IsWindow(parentHandle));
    if (!windowClass || !owned) return 0;
    // Top-level windows hang under the desktop, and so does a child created without a parent. For
    // a top-level window `relative` only supplies the owner.
    const WindowRef parent = style & WS_CHILD && relative ? relative : Desktop();
    if (parent == Desktop()) OfferWindows();

    const auto window = std::make_shared<Window>();
    // This binds the window to the calling thread; DestroyOwned later compares this queue to
    // decide who may destroy it.
    window->queue = MessageQueue::Current().shared_from_this();
    window->windowClass = windowClass;
    window->procedure = windowClass->procedure;
    window->instance = instance;
    // The local `style` keeps WS_VISIBLE even where the window's own copy loses it, because
    // ShowFirstTime needs the original wish.
    style = CompleteStyle(style);
    // A child counts as visible while it is created, a top-level window is shown when it is ready.
    window->style = style & WS_CHILD ? style : style & ~WS_VISIBLE;
    window->extendedStyle = extendedStyle;
    window->id = menu;
    window->text = text ? text : "";
    {
        // Place, owner, handle and link are set under one lock, so another thread that takes it
        // never finds the window half linked.
        const std::lock_guard guard(WindowLock());
        window->place = FirstPlace(*parent, style, x, y, width, height);
        // For now the client area is the whole window. The real one can only be asked for after
        // WM_NCCREATE.
        window->client = {0, 0, window->place.right - window->place.left,
                          window->place.bottom - window->place.top};
        // The owner is the top-level window around the given one: naming a button as parent makes
        // its dialog the owner. The desktop never becomes an owner.
        if (!(style & WS_CHILD) && relative && relative != Desktop())
            window->owner = TopLevel(*relative).handle;
        window->handle = AddHandle(window);
        // Nothing is linked yet, so letting go of the shared pointer is enough.
        if (!window->handle) return 0;
        // The order of children is their tab order: each new one comes last.
        Link(*parent, window, style & WS_CHILD ? HWND_BOTTOM : HWND_TOP);
    }

    const HWND handle = window->handle;
    // The record holds the caller's own pointers and handles, so the name may be null here
    // although the window keeps an empty text.
    CREATESTRUCT creation{.lpCreateParams = parameter,
                          .hInstance = instance,
                          .hMenu = menu,
                          .hwndParent = parentHandle,
                          .cy = window->place.bottom - window->place.top,
                          .cx = window->place.right - window->place.left,
                          .y = window->place.top,
                          .x = window->place.left,
                          .style = static_cast<LONG>(style),
                          .lpszName = text,
                          .lpszClass = className,
                          .dwExStyle = extendedStyle};
    const auto record = reinterpret_cast<LPARAM>(&creation);
    // A refusal here skips WM_DESTROY and WM_NCDESTROY. The procedure may also have destroyed the
    // window itself, and then there is nothing left to remove.
    if (!SendMessage(handle, WM_NCCREATE, 0, record)) {
        if (IsWindow(handle)) RemoveFromSystem(window);
        return 0;
    }
    window->client = AskForClientArea(*window);
    const LRESULT created = SendMessage(handle, WM_CREATE, 0, record);
    if (!IsWindow(handle)) return 0;
    if (created == -1) {
        // The error is set after the destruction, whose handlers could otherwise overwrite it.
        DestroyWindow(handle);
        SetLastError(ERROR_CAN_NOT_COMPLETE);
        return 0;
    }
    SendCreationSize(*window);
    TellParent(*window, WM_CREATE);
    ShowFirstTime(*window, style);
    // Handlers of the size, parent and show messages may have destroyed the window, and a dead
    // handle must not be returned.
    return IsWindow(handle) ? handle : 0;
}

HWND CreateWindow(const char* className, const char* text, DWORD style, int x, int y, int width, int height,
                  HWND parent, HMENU menu, HINSTANCE instance, void* parameter) {
    return CreateWindowEx(0, className, text, style, x, y, width, height, parent, menu, instance, parameter);
}

// --- Destruction ---

namespace {

// Returns a copy, so callers can send messages and unlink children while they walk it, and its
// references keep the children alive meanwhile.
std::vector<WindowRef> ChildrenOf(const Window& window) {
    const std::lock_guard guard(WindowLock());
    return window.children;
}

// Searches only the desktop's children, since CreateWindowEx gives owners to top-level windows
// only. They are gathered under the lock and destroyed outside it, because destroying sends
// messages.
void DestroyOwned(HWND owner) {
    std::vector<WindowRef> owned;
    {
        const std::lock_guard guard(WindowLock());
        for (const auto& window : Desktop()->children)
            if (window->owner == owner) owned.push_back(window);
    }
    // The lambda holds its own reference, so the object lasts until the other thread gets to it.
    // Such a window can outlast its owner for a while.
    for (const auto& window : owned) {
        // Another thread may be busy; nobody waits for it here.
        if (window->queue.get() == &MessageQueue::Current())
            DestroyWindow(window->handle);
        else
            window->queue->callWithoutWaiting([=] { return DestroyWindow(window->handle); });
    }
}

// Children are listed after the parent's handler ran, so those it destroyed are not visited. The
// IsWindow check covers children that a sibling's handler destroyed in the meantime.
void SendDestroy(const WindowRef& window) {
    SendMessage(window->handle, WM_DESTROY, 0, 0);
    for (const auto& child : ChildrenOf(*window))
        if (IsWindow(child->handle)) SendDestroy(child);
}

// Removal follows WM_NCDESTROY directly, so the handler can still use the handle, while the
// children below are already gone.
void FinishDestroy(const WindowRef& window) {
    for (const auto& child : ChildrenOf(*window)) FinishDestroy(child);
    SendMessage(window->handle, WM_NCDESTROY, 0, 0);
    RemoveFromSystem(window);
}

}  // namespace

// `destroying` is set at the first call and never cleared, so a second call from within a handler
// returns FALSE and doesn't start over. Children destroyed along with their parent go through
// SendDestroy and FinishDestroy without that flag.
BOOL DestroyWindow(HWND handle) {
    const auto window = FindOwnWindow(handle);
    if (!window || window == Desktop() || std::exchange(window->destroying, true)) return FALSE;
    TellParent(*window, WM_DESTROY);
    DestroyOwned(handle);
    if (window->style & WS_VISIBLE) {
        if (window->style & WS_CHILD)
            SetWindowPos(handle, 0, 0, 0, 0, 0,
                         SWP_HIDEWINDOW | SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
        else
            ShowWindow(handle, SW_HIDE);
    }
    // The flag doesn't hold back a parent's destruction, which takes its children directly. If
    // that happened during the messages so far, the work is done and counts as success.
    if (!IsWindow(handle)) return TRUE;
    ActivateNext(window);
    SendDestroy(window);
    if (!IsWindow(handle)) return TRUE;
    FinishDestroy(window);
    if (Display* display = Display::IfOpen()) display->remove(handle);
    return TRUE;
}

// --- What a window keeps ---

namespace {

// Only the low half of a style's number is meant, also when it came as a negative one.
DWORD ChangeStyle(const WindowRef& window, int index, DWORD value) {
    std::atomic<DWORD>& style = index == GWL_STYLE ? window->style : window->extendedStyle;
    const DWORD before = style;
    // The WM_STYLECHANGING handler gets the record's address and may alter `styleNew`; what it
    // leaves there is stored. The caller gets the earlier style back in either case.
    STYLESTRUCT change{before, value};
    SendMessage(window->handle, WM_STYLECHANGING, static_cast<WPARAM>(index),
                reinterpret_cast<LPARAM>(&change));
    {
        const std::lock_guard guard(WindowLock());
        style = change.styleNew;
    }
    SendMessage(window->handle, WM_STYLECHANGED, static_cast<WPARAM>(index),
                reinterpret_cast<LPARAM>(&change));
    return before;
}

}  // namespace

LPARAM GetWindowLongPtr(HWND handle, int index) {
    const auto window = FindWindowObject(handle);
    if (!window) return 0;
    const std::lock_guard guard(WindowLock());
    switch (index) {
        case GWLP_WNDPROC: return reinterpret_cast<LPARAM>(window->procedure);
        case GWLP_HINSTANCE: return window->instance;
        case GWLP_HWNDPARENT: return GetParent(handle);
        case GWLP_ID: return static_cast<LPARAM>(window->id);
        // The cast keeps the sign: a style with WS_POPUP comes back as a negative number, also
        // when LPARAM is wider.
        case GWL_STYLE: return static_cast<LONG>(window->style);
        case GWL_EXSTYLE: return static_cast<LONG>(window->extendedStyle);
        case GWLP_USERDATA: return window->userData;
    }
    // Extra values are kept under their starting index and not as raw bytes, so a value is found
    // only at the index it was set with. One never set reads as 0.
    const auto found = window->extra.find(index);
    return found == window->extra.end() ? 0 : found->second;
}

LPARAM SetWindowLongPtr(HWND handle, int index, LPARAM value) {
    const auto window = FindWindowObject(handle);
    if (!window) return 0;
    // Styles branch off before the lock is taken, because ChangeStyle sends messages.
    if (index == GWL_STYLE || index == GWL_EXSTYLE)
        return static_cast<LONG>(ChangeStyle(window, index, static_cast<DWORD>(value)));
    const std::lock_guard guard(WindowLock());
    // GetWindowLongPtr takes WindowLock again, so it must be a lock that one thread can hold
    // twice.
    const LPARAM before = GetWindowLongPtr(handle, index);
    switch (index) {
        case GWLP_WNDPROC: window->procedure = reinterpret_cast<WNDPROC>(value); return before;
        case GWLP_HINSTANCE: window->instance = static_cast<HINSTANCE>(value); return before;
        case GWLP_HWNDPARENT: window->owner = static_cast<HWND>(value); return before;
        case GWLP_ID: window->id = static_cast<UINT_PTR>(value); return before;
        case GWLP_USERDATA: window->userData = value; return before;
    }
    // Unknown negative indices end here too. With DLGWINDOWEXTRA and pointers of 8 bytes, 0 to 23
    // are accepted.
    if (index < 0 || index >= window->windowClass->windowBytes) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return 0;
    }
    window->extra[index] = value;
    return before;
}

LONG GetWindowLong(HWND window, int index) {
    return static_cast<LONG>(GetWindowLongPtr(window, index));
}

LONG SetWindowLong(HWND window, int index, LONG value) {
    return static_cast<LONG>(SetWindowLongPtr(window, index, value));
}

WNDPROC SubclassWindow(HWND window, WNDPROC procedure) {
    return reinterpret_cast<WNDPROC>(
        SetWindowLongPtr(window, GWLP_WNDPROC, reinterpret_cast<LPARAM>(procedure)));
}

namespace {

// Returns the slot itself, so callers can fill it through the reference; it must not be kept
// beyond the window's life. For an unknown window they get a spare slot of their thread, emptied
// at each call so that nothing stored there turns up later.
std::shared_ptr<void>& StateOf(HWND handle, std::shared_ptr<void> Window::*state) {
    static thread_local std::shared_ptr<void> none;
    const auto window = FindHandle<Window>(handle);
    if (window) return (*window).*state;
    none.reset();
    return none;
}

}  // namespace

std::shared_ptr<void>& ControlState(HWND window) {
    return StateOf(window, &Window::controlState);
}

std::shared_ptr<void>& ScrollState(HWND window) {
    return StateOf(window, &Window::scrollState);
}

BOOL SetProp(HWND handle, const char* name, HANDLE value) {
    const auto window = FindWindowObject(handle);
    if (!window) return FALSE;
    const std::lock_guard guard(WindowLock());
    window->properties[name] = value;
    return TRUE;
}

// A missing property and one set to 0 look the same to the caller.
HANDLE GetProp(HWND handle, const char* name) {
    const auto window = FindWindowObject(handle);
    if (!window) return 0;
    const std::lock_guard guard(WindowLock());
    const auto found = window->properties.find(name);
    return found == window->properties.end() ? 0 : found->second;
}

BOOL SetWindowText(HWND window, const char* text) {
    return IsWindow(window) && SendMessage(window, WM_SETTEXT, 0, reinterpret_cast<LPARAM>(text ? text : ""));
}

int GetWindowText(HWND window, char* buffer, int size) {
    if (size <= 0) return 0;
    // Ends the buffer first, so it holds a valid text even if the procedure writes nothing.
    buffer[0] = '\0';
    // Windows of other programs get no message; their text comes from the description.
    if (const auto other = DescribeElsewhere(window)) return CopyText(other->text, buffer, size);
    return static_cast<int>(
        SendMessage(window, WM_GETTEXT, static_cast<WPARAM>(size), reinterpret_cast<LPARAM>(buffer)));
}

int GetWindowTextLength(HWND window) {
    if (const auto other = DescribeElsewhere(window)) return static_cast<int>(other->text.size());
    return static_cast<int>(SendMessage(window, WM_GETTEXTLENGTH, 0, 0));
}

std::string WindowText(HWND window) {
    // One more for the closing zero: "abc" needs 4, GetWindowText then reports 3 and the string
    // shrinks to that. If the text changed between the two calls, the count actually copied
    // decides.
    std::string text(static_cast<std::size_t>(GetWindowTextLength(window)) + 1, '\0');
    text.resize(static_cast<std::size_t>(GetWindowText(window, text.data(), static_cast<int>(text.size()))));
    return text;
}

DWORD GetWindowContextHelpId(HWND handle) {
    const auto window = FindWindowObject(handle);
    const std::lock_guard guard(WindowLock());
    return window ? window->helpId : 0;
}

BOOL SetWindowContextHelpId(HWND handle, DWORD helpId) {
    const auto window = FindWindowObject(handle);
    const std::lock_guard guard(WindowLock());
    if (window) window->helpId = helpId;
    return window != nullptr;
}

// Other programs are asked only when the handle is unknown here. On failure `processId` stays
// untouched.
DWORD GetWindowThreadProcessId(HWND handle, DWORD* processId) {
    const auto window = FindWindowObject(handle);
    const auto other = window ? std::nullopt : DescribeElsewhere(handle);
    if (!other && (!window || !window->queue)) return 0;
    if (processId) *processId = other ? other->process : GetCurrentProcessId();
    return other ? other->thread : window->queue->thread();
}

// The window and its parents up to the desktop must all be visible: a visible button in a hidden
// dialog gives FALSE. So does a chain that never reaches the desktop. Owners play no part.
BOOL IsWindowVisible(HWND handle) {
    const auto window = FindHandle<Window>(handle);
    const std::lock_guard guard(WindowLock());
    for (const Window* w = window.get(); w; w = w->parent) {
        if (!(w->style & WS_VISIBLE)) return FALSE;
        if (w == Desktop().get()) return TRUE;
    }
    return FALSE;
}

// Looks at the window's own bit only; a child of a disabled window still counts as enabled.
BOOL IsWindowEnabled(HWND handle) {
    const auto window = FindWindowObject(handle);
    const std::lock_guard guard(WindowLock());
    return window && !(window->style & WS_DISABLED);
}

BOOL IsIconic(HWND handle) {
    return (GetWindowLong(handle, GWL_STYLE) & static_cast<LONG>(WS_MINIMIZE)) != 0;
}
