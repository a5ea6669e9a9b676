// From what the user does to the messages that windows get.
#include "platform/drawing/rectangles.h"
#include "platform/system/time.h"
#include "platform/window/input.h"
#include "platform/window/keyboard.h"
#include "platform/window/message_queue.h"

namespace {

constexpr UINT doubleClickTime = 500;

POINT& CursorPosition() {  // under the window lock
    static POINT position{GetSystemMetrics(SM_CXSCREEN) / 2, GetSystemMetrics(SM_CYSCREEN) / 2};
    return position;
}

struct Target {
    WindowRef window;
    int hit = HTNOWHERE;
};

// The innermost window at the point that wants to know of it.
Target FindTarget(const WindowRef& window, POINT screen) {
    std::vector<WindowRef> inside;
    {
        const std::lock_guard guard(WindowLock());
        const POINT origin = ScreenClientOrigin(*window);
        for (const auto& child : window->children)
            if (child->style & WS_VISIBLE && Contains(Moved(child->place, origin.x, origin.y), screen))
                inside.push_back(child);
    }
    for (const auto& child : inside) {
        if (child->style & WS_DISABLED) break;  // its mouse is the parent's
        if (Target found = FindTarget(child, screen); found.window) return found;
    }
    const int hit = static_cast<int>(SendMessage(window->handle, WM_NCHITTEST, 0, Packed(screen)));
    return hit == HTTRANSPARENT || hit == HTNOWHERE ? Target{} : Target{window, hit};
}

WPARAM HeldButtons() {
    const std::pair<int, WPARAM> flags[] = {{VK_LBUTTON, MK_LBUTTON},
                                            {VK_RBUTTON, MK_RBUTTON},
                                            {VK_MBUTTON, MK_MBUTTON},
                                            {VK_SHIFT, MK_SHIFT},
                                            {VK_CONTROL, MK_CONTROL}};
    WPARAM held = 0;
    for (const auto& [key, flag] : flags)
        if (GetKeyState(key) < 0) held |= flag;
    return held;
}

bool IsPress(UINT message) {
    return message == WM_LBUTTONDOWN || message == WM_RBUTTONDOWN || message == WM_MBUTTONDOWN;
}

bool IsSecondClick(HWND window, const InputEvent& event) {
    struct Click {
        HWND window = 0;
        UINT message = 0;
        DWORD time = 0;
        POINT point;
    };
    static thread_local Click last;
    const DWORD now = GetTickCount();
    const bool near = std::abs(last.point.x - event.point.x) <= GetSystemMetrics(SM_CXDOUBLECLK) &&
                      std::abs(last.point.y - event.point.y) <= GetSystemMetrics(SM_CYDOUBLECLK);
    const bool second =
        last.window == window && last.message == event.message && now - last.time <= doubleClickTime && near;
    last = second ? Click{} : Click{window, event.message, now, event.point};
    return second;
}

// The window that the pointer has left is told.
void MoveOver(HWND window) {
    static thread_local HWND hovered = 0;
    const HWND left = std::exchange(hovered, window);
    if (left != window && IsWindow(left)) PostMessage(left, WM_MOUSELEAVE, 0, 0);
}

void TranslateMouse(MessageQueue& queue, const InputEvent& event) {
    if (event.message == WM_MOUSELEAVE) return MoveOver(0);
    SetCursorPos(event.point.x, event.point.y);
    const WPARAM held = HeldButtons() | event.value << 16;
    if (const auto captured = queue.capture ? FindHandle<Window>(queue.capture) : nullptr) {
        POINT point = event.point;
        if (event.message != WM_MOUSEWHEEL) ScreenToClient(captured->handle, &point);
        PostMessage(captured->handle, event.message, held, Packed(point));
        return;
    }
    const auto top = FindHandle<Window>(event.window);
    if (!top) return;
    if (top->style & WS_DISABLED) {  // a dialog is open over it
        if (IsPress(event.message)) SetForegroundWindow(GetLastActivePopup(event.window));
        return;
    }
    const auto [window, hit] = FindTarget(top, event.point);
    if (!window) return;
    const HWND handle = window->handle;
    MoveOver(handle);
    if (event.message == WM_MOUSEWHEEL) {
        PostMessage(handle, event.message, held, Packed(event.point));
        return;
    }
    if (IsPress(event.message)) {
        const LRESULT answer = SendMessage(handle, WM_MOUSEACTIVATE, event.window,
                                           MAKELPARAM(static_cast<DWORD>(hit), event.message));
        if (answer != MA_NOACTIVATE && !(top->extendedStyle & WS_EX_NOACTIVATE))
            SetActiveWindow(event.window);
        if (answer == MA_ACTIVATEANDEAT) return;
    }
    SendMessage(handle, WM_SETCURSOR, handle, MAKELPARAM(static_cast<DWORD>(hit), event.message));
    UINT message = event.message;
    const bool twice = IsPress(message) && IsSecondClick(handle, event);
    if (hit != HTCLIENT) {
        constexpr UINT toFrame = WM_NCMOUSEMOVE - WM_MOUSEMOVE;
        PostMessage(handle, message + toFrame + (twice ? 2 : 0), static_cast<WPARAM>(hit),
                    Packed(event.point));
        return;
    }
    if (twice && window->windowClass->style & CS_DBLCLKS) message += 2;
    POINT point = event.point;
    ScreenToClient(handle, &point);
    PostMessage(handle, message, held, Packed(point));
}

// A disabled control leaves its keys to the dialog around it.
HWND KeyTarget(const MessageQueue& queue) {
    HWND target = queue.focus ? queue.focus : queue.active;
    while (!IsWindowEnabled(target) && GetWindowLong(target, GWL_STYLE) & static_cast<LONG>(WS_CHILD))
        target = GetAncestor(target, GA_PARENT);
    return target;
}

LPARAM KeyData(const InputEvent& event) {
    const bool alt = GetKeyState(VK_MENU) < 0 && GetKeyState(VK_CONTROL) >= 0;
    return 1 | (alt ? altHeld : 0) | (event.repeats ? keyRepeats : 0);
}

void TranslateKey(const MessageQueue& queue, const InputEvent& event) {
    const HWND target = KeyTarget(queue);
    if (!target) return;
    const bool up = event.kind == InputEvent::KeyUp;
    const LPARAM keyData = KeyData(event);
    const bool system = keyData & altHeld || event.value == VK_MENU || event.value == VK_F10;
    const UINT message = up ? (system ? WM_SYSKEYUP : WM_KEYUP) : (system ? WM_SYSKEYDOWN : WM_KEYDOWN);
    PostMessage(target, message, event.value, keyData | (up ? LPARAM{3} << 30 : textFollows));
}

void TranslateText(const MessageQueue& queue, const InputEvent& event) {
    const LPARAM keyData = KeyData(event);
    if (queue.focus)
        PostMessage(KeyTarget(queue), keyData & altHeld ? WM_SYSCHAR : WM_CHAR, event.value, keyData);
}

}  // namespace

void TranslateInput(MessageQueue& queue, const InputEvent& event) {
    switch (event.kind) {
        case InputEvent::Mouse: return TranslateMouse(queue, event);
        case InputEvent::KeyDown:
        case InputEvent::KeyUp: return TranslateKey(queue, event);
        case InputEvent::Text: return TranslateText(queue, event);
        case InputEvent::Close:
            if (IsWindowEnabled(event.window)) PostMessage(event.window, WM_SYSCOMMAND, SC_CLOSE, 0);
            return;
        case InputEvent::Activate:
            if (!(static_cast<DWORD>(GetWindowLong(event.window, GWL_EXSTYLE)) & WS_EX_NOACTIVATE))
                SetActiveWindow(GetLastActivePopup(event.window));
            return;
        case InputEvent::Deactivate:
            if (queue.active != event.window) return;
            // The user went to another program: lists and menus close.
            ReleaseCapture();
            SendMessage(event.window, WM_NCACTIVATE, FALSE, 0);
            return;
        case InputEvent::Restored:
            if (IsIconic(event.window)) PostMessage(event.window, WM_SYSCOMMAND, SC_RESTORE, 0);
            return;
        case InputEvent::Moved:
            SetWindowPos(event.window, 0, event.point.x, event.point.y, 0, 0,
                         SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
            return;
        case InputEvent::Resized:
            SetWindowPos(event.window, 0, 0, 0, event.point.x, event.point.y,
                         SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
            return;
    }
}

BOOL GetCursorPos(POINT* point) {
    const std::lock_guard guard(WindowLock());
    *point = CursorPosition();
    return TRUE;
}

BOOL SetCursorPos(int x, int y) {
    const std::lock_guard guard(WindowLock());
    CursorPosition() = {x, y};
    return TRUE;
}
