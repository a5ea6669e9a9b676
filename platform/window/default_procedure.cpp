// What a window does with the messages that its own procedure leaves.
#include <algorithm>

#include "platform/drawing/gdi.h"
#include "platform/drawing/rectangles.h"
#include "platform/window/control_hooks.h"
#include "platform/window/dialog.h"
#include "platform/window/input.h"
#include "platform/window/menu.h"
#include "platform/window/message_queue.h"

namespace {

// Gives the standard answers to window messages: DefWindowProc finds the window, then answers in
// place or through a helper, and what it doesn't know yields 0. Matters of the frame go to
// HandleFrameMessage. Many helpers send further messages to the window, its parent or its owner,
// so that their procedures can have a say. Context help and placing by keys run message loops of
// their own, which last as long as the window holds the mouse capture.
HWND Around(const Window& window) {
    return window.style & WS_CHILD ? GetParent(window.handle) : window.owner;
}

// Climbs one step only. If the receiver leaves the message to DefWindowProc too, that may pass it
// on in turn. Without a parent or owner the answer is 0, as if nobody had handled it.
LRESULT PassOn(const Window& window, UINT message, WPARAM wParam, LPARAM lParam) {
    const HWND around = Around(window);
    return around ? SendMessage(around, message, wParam, lParam) : 0;
}

LRESULT StoreText(Window& window, const char* text) {
    {
        const std::lock_guard guard(WindowLock());
        window.text = text ? text : "";
    }
    // WS_CAPTION consists of two bits, one of them WS_BORDER, so both are compared: a mere border
    // shows no title to repaint.
    if ((window.style & WS_CAPTION) == WS_CAPTION) InvalidateFrame(window);
    return TRUE;
}

LRESULT Erase(const Window& window, HDC dc) {
    // FALSE says that nothing was erased; a class without a brush leaves the background to its own
    // painting.
    if (!window.windowClass->background) return FALSE;
    // Drawing counts from the corner of the client area, while window.client is placed relative to
    // the window, so only its size is used.
    const RECT client{0, 0, Width(window.client), Height(window.client)};
    FillRect(dc, &client, window.windowClass->background);
    return TRUE;
}

LRESULT ControlColors(UINT message, HDC dc) {
    // The colors set in the dc match the returned brush, so that text doesn't stand on patches of
    // another color. An edit field gets COLOR_WINDOW, a button COLOR_BTNFACE.
    const bool field = message == WM_CTLCOLOREDIT || message == WM_CTLCOLORLISTBOX;
    const int background = field                             ? COLOR_WINDOW
                           : message == WM_CTLCOLORSCROLLBAR ? COLOR_SCROLLBAR
                                                             : COLOR_BTNFACE;
    SetTextColor(dc, GetSysColor(COLOR_WINDOWTEXT));
    SetBkColor(dc, GetSysColor(background));
    return GetSysColorBrush(background);
}

// The smallest and largest size are asked for where a user or the program could break them.
void LimitSize(const Window& window, WINDOWPOS& change) {
    if (change.flags & SWP_NOSIZE || window.style & WS_CHILD || !(window.style & WS_THICKFRAME)) return;
    MINMAXINFO limits{};
    // The usual limits are filled in before the message is sent, so a program changes only those
    // that it cares about.
    limits.ptMaxSize = {GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)};
    limits.ptMaxTrackSize = {32767, 32767};
    limits.ptMinTrackSize = {GetSystemMetrics(SM_CXMIN), GetSystemMetrics(SM_CYMIN)};
    SendMessage(window.handle, WM_GETMINMAXINFO, 0, reinterpret_cast<LPARAM>(&limits));
    // std::clamp requires an upper bound that isn't below the lower one, so the maximum is raised
    // where needed and the minimum wins: with a minimum of 200 and a maximum of 100, a width of
    // 150 becomes 200.
    change.cx = std::clamp(change.cx, limits.ptMinTrackSize.x,
                           std::max(limits.ptMinTrackSize.x, limits.ptMaxTrackSize.x));
    change.cy = std::clamp(change.cy, limits.ptMinTrackSize.y,
                           std::max(limits.ptMinTrackSize.y, limits.ptMaxTrackSize.y));
}

// WM_MOVE and WM_SIZE are sent from here, so a procedure that keeps WM_WINDOWPOSCHANGED to itself
// won't get them for that change. The client area is stored relative to the window: a window at
// 100 with its client area at 4 reports 104.
void TellPlace(const Window& window, const WINDOWPOS& change) {
    const RECT client = window.client;
    if (!(change.flags & SWP_NOCLIENTMOVE))
        SendMessage(window.handle, WM_MOVE, 0,
                    Packed({window.place.left + client.left, window.place.top + client.top}));
    if (!(change.flags & SWP_NOCLIENTSIZE))
        SendMessage(window.handle, WM_SIZE, window.style & WS_MAXIMIZE ? SIZE_MAXIMIZED : SIZE_RESTORED,
                    Packed({Width(client), Height(client)}));
}

LRESULT ChooseCursor(const Window& window, WPARAM wParam, LPARAM lParam) {
    // The parent is asked first. A nonzero answer means that it has chosen the cursor, and the
    // child must not replace it.
    if (window.style & WS_CHILD && PassOn(window, WM_SETCURSOR, wParam, lParam)) return TRUE;
    // The low word says which part of the window was hit. Over a client area whose class has no
    // cursor, the present one stays, for programs that set it themselves.
    if (LOWORD(static_cast<DWORD>(lParam)) != HTCLIENT)
        SetCursor(LoadCursor(0, IDC_ARROW));
    else if (window.windowClass->cursor)
        SetCursor(window.windowClass->cursor);
    // FALSE even after setting a cursor: a child that asked through PassOn then goes on to put its
    // own choice over it.
    return FALSE;
}

LRESULT ActivateByMouse(const Window& window, WPARAM wParam, LPARAM lParam) {
    // Any nonzero answer from the parent stands, so a parent can keep a click on its child from
    // activating.
    if (window.style & WS_CHILD)
        if (const LRESULT answer = PassOn(window, WM_MOUSEACTIVATE, wParam, lParam)) return answer;
    return MA_ACTIVATE;
}

LRESULT ChangeIcon(Window& window, WPARAM kind, HICON icon) {
    const std::lock_guard guard(WindowLock());
    // Any kind other than ICON_BIG means the small icon, as in WM_GETICON. The old handle goes
    // back to the sender and isn't freed here.
    const HICON before = std::exchange(kind == ICON_BIG ? window.bigIcon : window.smallIcon, icon);
    InvalidateFrame(window);
    return before;
}

void SendHelp(HWND control) {
    HELPINFO help;
    help.iCtrlId = GetDlgCtrlID(control);
    help.hItemHandle = control;
    help.dwContextId = GetWindowContextHelpId(control);
    GetCursorPos(&help.MousePos);
    // Sent, not posted: the structure lives on this stack. From the control, WM_HELP climbs
    // through PassOn until a procedure handles it.
    SendMessage(control, WM_HELP, 0, reinterpret_cast<LPARAM>(&help));
}

// The question mark was pressed: the next click says about what.
void AskWhatFor(const Window& window) {
    const HWND handle = window.handle;
    const HCURSOR before = SetCursor(LoadCursor(0, IDC_HELP));
    SetCapture(handle);
    MSG message;
    // Also ends when something else takes the capture away.
    while (GetCapture() == handle && GetInnerMessage(message)) {
        const bool cancelled = message.message == WM_KEYDOWN && message.wParam == VK_ESCAPE;
        if (message.message == WM_LBUTTONDOWN || cancelled) {
            ReleaseCapture();
            // The message has its point in screen coordinates, but the child is looked up in those
            // of the client area.
            POINT point = message.pt;
            ScreenToClient(handle, &point);
            const HWND control = cancelled ? 0 : ChildWindowFromPoint(handle, point);
            if (control) SendHelp(control);
        } else if (message.message != WM_MOUSEMOVE) {
            // Mouse moves are swallowed; other messages, such as those for painting, still reach
            // their windows.
            DispatchMessage(&message);
        }
    }
    SetCursor(before);
}

// What the window can't do now is grey. Whether it can be closed is the program's own affair.
void PrepareSystemMenu(const Window& window, HMENU menu) {
    // A maximized window, for example, offers Restore, greys Move, Size and Maximize, and offers
    // Minimize if it has that button.
    const bool changed = window.style & (WS_MINIMIZE | WS_MAXIMIZE);
    const auto offer = [menu](UINT command, bool possible) {
        EnableMenuItem(menu, command, possible ? MF_ENABLED : MF_GRAYED);
    };
    offer(SC_RESTORE, changed);
    offer(SC_MOVE, !changed);
    offer(SC_SIZE, !changed && window.style & WS_THICKFRAME);
    offer(SC_MINIMIZE, window.style & WS_MINIMIZEBOX);
    offer(SC_MAXIMIZE, !changed && window.style & WS_MAXIMIZEBOX);
}

LRESULT ShowSystemMenu(const Window& window, POINT corner) {
    if (!(window.style & WS_SYSMENU)) return 0;
    const HMENU menu = GetSystemMenu(window.handle, FALSE);
    // Done each time the menu opens, because the window's state may have changed since the last
    // time.
    PrepareSystemMenu(window, menu);
    const UINT command =
        static_cast<UINT>(TrackPopupMenu(menu, TPM_RETURNCMD, corner.x, corner.y, 0, window.handle, nullptr));
    // TPM_RETURNCMD makes the menu answer the choice, 0 for none, instead of sending it. Posting
    // lets the command run after the present message is done with.
    if (command) PostMessage(window.handle, WM_SYSCOMMAND, command, 0);
    return 0;
}

LRESULT ShowSystemMenu(const Window& window) {
    // For the keyboard, where no mouse position applies: the menu opens at the upper left corner
    // of the client area.
    POINT corner{0, 0};
    ClientToScreen(window.handle, &corner);
    return ShowSystemMenu(window, corner);
}

// With the arrow keys, finely while Control is held. Enter ends it, Escape puts the window back.
void PlaceByKeys(const Window& window, bool sizes) {
    const HWND handle = window.handle;
    RECT before;
    GetWindowRect(handle, &before);
    RECT place = before;
    SetCapture(handle);
    MSG message;
    while (GetCapture() == handle && GetInnerMessage(message)) {
        // A click ends it too and leaves the window where it is.
        if (message.message == WM_LBUTTONDOWN) ReleaseCapture();
        if (message.message != WM_KEYDOWN) {
            // Mouse messages go no further, so that the window doesn't react to them while it is
            // being placed.
            if (message.message < WM_MOUSEFIRST || message.message > WM_MOUSELAST) DispatchMessage(&message);
            continue;
        }
        // GetKeyState is negative while the key is down: 1 pixel a press with Control, 10 without.
        const LONG step = GetKeyState(VK_CONTROL) < 0 ? 1 : 10;
        const WPARAM key = message.wParam;
        const LONG right = key == VK_RIGHT ? step : key == VK_LEFT ? -step : 0;
        const LONG down = key == VK_DOWN ? step : key == VK_UP ? -step : 0;
        // Sizing moves only the right and lower edges: the Right key turns a width of 300 into 310
        // and leaves the upper left corner alone.
        if (sizes)
            place.right += right, place.bottom += down;
        else
            place = Moved(place, right, down);
        if (key == VK_ESCAPE) place = before;
        MoveWindow(handle, place.left, place.top, Width(place), Height(place), TRUE);
        // Read back because the window may not have taken the size asked for, as when LimitSize
        // holds it at its minimum. Otherwise `place` would run on, and the opposite key would seem
        // dead until it had caught up.
        GetWindowRect(handle, &place);
        // Comes after MoveWindow, so that Escape has put the old place back before the loop ends.
        if (key == VK_ESCAPE || key == VK_RETURN) ReleaseCapture();
    }
}

LRESULT SystemCommand(const Window& window, WPARAM wParam, LPARAM lParam) {
    // The system uses the low four bits for itself, so they are cut off before comparing: 0xF012
    // counts as SC_MOVE, 0xF010.
    switch (wParam & 0xFFF0) {
        case SC_CLOSE: return SendMessage(window.handle, WM_CLOSE, 0, 0);
        case SC_MINIMIZE: ShowWindow(window.handle, SW_MINIMIZE); return 0;
        case SC_MAXIMIZE: ShowWindow(window.handle, SW_SHOWMAXIMIZED); return 0;
        case SC_RESTORE: ShowWindow(window.handle, SW_RESTORE); return 0;
        case SC_CONTEXTHELP: AskWhatFor(window); return 0;
        case SC_MOVE: PlaceByKeys(window, false); return 0;
        case SC_SIZE: PlaceByKeys(window, true); return 0;
        case SC_KEYMENU:
            // Alt+Space arrives here from HandleKey as VK_SPACE. A letter such as F (0x46) opens
            // nothing.
            if (!lParam || lParam == VK_SPACE || lParam > 0xFF) ShowSystemMenu(window);
            return 0;
    }
    return 0;
}

LRESULT HandleKey(const Window& window, UINT message, WPARAM key) {
    // The keys reach the window with the focus, often a control, but closing and the system menu
    // concern its top-level window.
    const HWND top = GetAncestor(window.handle, GA_ROOT);
    if (message == WM_KEYDOWN && key == VK_F1) SendHelp(window.handle);
    if (message == WM_SYSKEYDOWN && key == VK_F4) PostMessage(top, WM_SYSCOMMAND, SC_CLOSE, 0);
    if (message == WM_SYSCHAR && key == VK_SPACE) PostMessage(top, WM_SYSCOMMAND, SC_KEYMENU, VK_SPACE);
    const bool isMenuKey = (message == WM_KEYUP && key == VK_APPS) ||
                           (message == WM_SYSKEYDOWN && key == VK_F10 && GetKeyState(VK_SHIFT) < 0);
    // The point (-1, -1) says that the menu was asked for by key, so whoever shows it has to pick
    // a place.
    if (isMenuKey) SendMessage(window.handle, WM_CONTEXTMENU, window.handle, Packed({-1, -1}));
    return 0;
}

LRESULT AskForContextMenu(const Window& window, LPARAM lParam) {
    // The click comes in client coordinates and WM_CONTEXTMENU carries screen ones. Its wParam
    // keeps naming the clicked window, even when PassOn takes it to a parent.
    POINT point = Unpacked(lParam);
    ClientToScreen(window.handle, &point);
    return SendMessage(window.handle, WM_CONTEXTMENU, window.handle, Packed(point));
}

}  // namespace

LRESULT DefWindowProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    const auto window = FindHandle<Window>(handle);
    if (!window) return 0;
    switch (message) {
        // TRUE lets the creation go on; 0 would call it off.
        case WM_NCCREATE: return TRUE;
        case WM_NCCALCSIZE:
        case WM_NCPAINT:
        case WM_NCHITTEST:
        case WM_NCACTIVATE:
        case WM_NCLBUTTONDOWN:
        case WM_NCLBUTTONDBLCLK: return HandleFrameMessage(window, message, wParam, lParam);

        case WM_SETTEXT: return StoreText(*window, reinterpret_cast<const char*>(lParam));
        case WM_GETTEXT: {
            // The same lock under which StoreText replaces the string, so no half-changed text is
            // copied.
            const std::lock_guard guard(WindowLock());
            return CopyText(window->text, reinterpret_cast<char*>(lParam), static_cast<int>(wParam));
        }
        case WM_GETTEXTLENGTH: {
            const std::lock_guard guard(WindowLock());
            return static_cast<LRESULT>(window->text.size());
        }
        case WM_SETICON: return ChangeIcon(*window, wParam, static_cast<HICON>(lParam));
        case WM_GETICON: return wParam == ICON_BIG ? window->bigIcon : window->smallIcon;
        case WM_QUERYDRAGICON: return window->windowClass->icon;

        case WM_PAINT: {
            PAINTSTRUCT paint;
            // Even without drawing, this pair marks the area as painted. Without it WM_PAINT would
            // come again and again.
            BeginPaint(handle, &paint);
            EndPaint(handle, &paint);
            return 0;
        }
        case WM_ERASEBKGND: return Erase(*window, static_cast<HDC>(wParam));
        case WM_SETREDRAW: window->redraw = wParam != 0; return 0;
        case WM_CTLCOLORMSGBOX:
        case WM_CTLCOLOREDIT:
        case WM_CTLCOLORLISTBOX:
        case WM_CTLCOLORBTN:
        case WM_CTLCOLORDLG:
        case WM_CTLCOLORSCROLLBAR:
        case WM_CTLCOLORSTATIC: return ControlColors(message, static_cast<HDC>(wParam));

        // Works on the sender's own structure: the limited size goes back to it through the
        // pointer.
        case WM_WINDOWPOSCHANGING: LimitSize(*window, *reinterpret_cast<WINDOWPOS*>(lParam)); return 0;
        case WM_WINDOWPOSCHANGED: TellPlace(*window, *reinterpret_cast<const WINDOWPOS*>(lParam)); return 0;

        case WM_ACTIVATE:
            if (LOWORD(wParam) != WA_INACTIVE && !(window->style & WS_MINIMIZE)) SetFocus(handle);
            return 0;
        case WM_MOUSEACTIVATE: return ActivateByMouse(*window, wParam, lParam);
        case WM_SETCURSOR: return ChooseCursor(*window, wParam, lParam);
        case WM_CANCELMODE:
            if (GetCapture() == handle) ReleaseCapture();
            return 0;
        case WM_MOUSEWHEEL:
        // These stop at the top-level window, whereas WM_HELP below goes on to its owner as well.
        case WM_CONTEXTMENU: return window->style & WS_CHILD ? PassOn(*window, message, wParam, lParam) : 0;
        case WM_HELP: return PassOn(*window, message, wParam, lParam);
        case WM_RBUTTONUP: return AskForContextMenu(*window, lParam);
        case WM_NCRBUTTONUP:
            // Messages from the frame already have screen coordinates, so nothing is converted
            // here.
            return wParam == HTCAPTION || wParam == HTSYSMENU ? ShowSystemMenu(*window, Unpacked(lParam)) : 0;
        case WM_KEYDOWN:
        case WM_KEYUP:
        case WM_SYSKEYDOWN:
        case WM_SYSCHAR: return HandleKey(*window, message, wParam);

        case WM_VKEYTOITEM:
        case WM_CHARTOITEM: return -1;  // the list does as usual

        // A program that wants to ask before closing has to handle WM_CLOSE itself and not pass it
        // on.
        case WM_CLOSE: DestroyWindow(handle); return 0;
        case WM_SYSCOMMAND: return SystemCommand(*window, wParam, lParam);
        case WM_POWERBROADCAST: return TRUE;
    }
    return 0;
}
