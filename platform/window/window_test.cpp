/*
 * Drives the window functions through their public calls and checks what a program would notice:
 * messages, stored values, places, z-order, pixels and input. The fixture registers a class whose
 * procedure writes each message to one log and then leaves it to DefWindowProc, and it makes a
 * visible top-level window for the tests to act on. That log outlives a test, so it is emptied
 * during set-up and again where only later messages count. Input tests post events to the thread's
 * own queue and read them back as a message loop would.
 */
#include "platform/window/window.h"

#include <gmock/gmock.h>

#include <vector>

#include "platform/drawing/gdi.h"
#include "platform/window/input.h"
#include "platform/window/message_queue.h"
#include "platform/window/testing.h"

namespace {

using testing::ElementsAre;

// Only window and message are kept; the defaulted comparison is what lets ElementsAre match whole
// entries.
struct Seen {
    HWND window;
    UINT message;
    bool operator==(const Seen&) const = default;
};

// A window procedure gets no pointer to the fixture, so the log has to be reachable without one.
std::vector<Seen>& Log() {
    static std::vector<Seen> log;
    return log;
}

// Logged before the default handling, so that messages which DefWindowProc sends in turn stand
// after the one that caused them.
LRESULT Record(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    Log().push_back({window, message});
    return DefWindowProc(window, message, wParam, lParam);
}

// The messages of one window that matter to programs, in order.
std::vector<UINT> MessagesOf(HWND window, std::vector<UINT> wanted) {
    // Repeats are kept: a message that came twice is listed twice and fails an ElementsAre that
    // names it once.
    std::vector<UINT> messages;
    for (const Seen& seen : Log())
        if (seen.window == window && std::ranges::find(wanted, seen.message) != wanted.end())
            messages.push_back(seen.message);
    return messages;
}

class WindowTest : public testing::Test {
  protected:
    // The class must exist before the window is made, and the log is cleared last so that the
    // messages of making `top` don't count in a test.
    WindowTest() {
        WNDCLASS description;
        description.lpfnWndProc = Record;
        description.cbWndExtra = 4;
        // A system colour is given as a brush by its index plus one.
        description.hbrBackground = COLOR_WINDOW + 1;
        description.lpszClassName = "Recorder";
        RegisterClass(&description);
        top = make(WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0);
        Log().clear();
    }
    // The window goes first, because a class can't be unregistered while one of its windows
    // exists. The three spellings of the class name in this fixture also check that case doesn't
    // matter.
    ~WindowTest() override {
        if (IsWindow(top)) DestroyWindow(top);
        UnregisterClass("recorder", 0);
    }

    // The place is fixed, and tests count on it: a child's corner lies at (10, 10) in its parent's
    // client area.
    HWND make(DWORD style, HWND parent, int id = 0) {
        return CreateWindow("RECORDER", "", style, 10, 10, 100, 50, parent, static_cast<HMENU>(id), 0,
                            nullptr);
    }

    HWND top = 0;
};

TEST_F(WindowTest, TellsItsLifeInOrder) {
    const std::vector<UINT> life = {WM_NCCREATE,  WM_NCCALCSIZE, WM_CREATE,   WM_SIZE,
                                    WM_MOVE,      WM_SHOWWINDOW, WM_ACTIVATE, WM_SETFOCUS,
                                    WM_KILLFOCUS, WM_DESTROY,    WM_NCDESTROY};
    const HWND window = make(WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0);
    EXPECT_THAT(MessagesOf(window, life), ElementsAre(WM_NCCREATE, WM_NCCALCSIZE, WM_CREATE, WM_SIZE, WM_MOVE,
                                                      WM_SHOWWINDOW, WM_ACTIVATE, WM_SETFOCUS));
    // Made before the log is cleared, so that only the messages of destruction are compared below.
    const HWND child = make(WS_CHILD | WS_VISIBLE, window);
    Log().clear();
    DestroyWindow(window);
    EXPECT_THAT(MessagesOf(window, life),
                ElementsAre(WM_SHOWWINDOW, WM_ACTIVATE, WM_KILLFOCUS, WM_DESTROY, WM_NCDESTROY));
    // The last two entries of the whole log show that a child is gone before its parent is.
    const std::vector<Seen> end(Log().end() - 2, Log().end());
    EXPECT_THAT(end, ElementsAre(Seen{child, WM_NCDESTROY}, Seen{window, WM_NCDESTROY}));
    EXPECT_FALSE(IsWindow(child));
    EXPECT_EQ(GetFocus(), top);
}

TEST_F(WindowTest, IsNotMadeWhenItsProcedureRefuses) {
    WNDCLASS refusing;
    // The refused WM_CREATE isn't logged, since the lambda answers it before Record is called.
    refusing.lpfnWndProc = [](HWND window, UINT message, WPARAM wParam, LPARAM lParam) -> LRESULT {
        return message == WM_CREATE ? -1 : Record(window, message, wParam, lParam);
    };
    refusing.lpszClassName = "Refuser";
    RegisterClass(&refusing);
    EXPECT_EQ(CreateWindow("Refuser", "", WS_CHILD, 0, 0, 1, 1, top, 0, 0, nullptr), 0u);
    // CreateWindow gave no handle, so the window is known only from the last entry in the log.
    EXPECT_THAT(MessagesOf(Log().back().window, {WM_DESTROY, WM_NCDESTROY}),
                ElementsAre(WM_DESTROY, WM_NCDESTROY));
    EXPECT_EQ(GetWindow(top, GW_CHILD), 0u);
    // Succeeds only if no window of the class was left behind.
    EXPECT_TRUE(UnregisterClass("Refuser", 0));
    EXPECT_FALSE(UnregisterClass("Recorder", 0));  // `top` is one of them
}

TEST_F(WindowTest, KeepsWhatIsHungOnIt) {
    const LPARAM address = reinterpret_cast<LPARAM>(this);
    SetWindowLongPtr(top, GWLP_USERDATA, address);
    SetWindowLongPtr(top, 0, address);  // four bytes were asked for, a pointer fits
    EXPECT_EQ(GetWindowLongPtr(top, GWLP_USERDATA), address);
    EXPECT_EQ(GetWindowLongPtr(top, 0), address);
    SetProp(top, "Sheet", 7);
    EXPECT_EQ(GetProp(top, "SHEET"), 7u);
    SetWindowText(top, "Blätter");
    char text[4];
    // The two bytes of "ä" and the closing zero need five bytes with "Bl", but there are four, so
    // the text ends after two.
    EXPECT_EQ(GetWindowText(top, text, sizeof text), 2);  // never half a letter
    EXPECT_STREQ(text, "Bl");
    EXPECT_EQ(FindWindow("recorder", "Blätter"), top);
    EXPECT_EQ(FindWindow("Recorder", "Other"), 0u);
}

TEST_F(WindowTest, HasTheClientAreaThatWasAskedFor) {
    for (const DWORD style : {WS_OVERLAPPEDWINDOW, WS_POPUP | WS_CAPTION, WS_POPUP | WS_BORDER, WS_POPUP}) {
        RECT rect{0, 0, 200, 150};
        // Turns the wanted client area into the outer rectangle; left and top become zero or
        // negative. With a left of -4, the client area of a window at 40 must begin at 44.
        AdjustWindowRectEx(&rect, style, FALSE, WS_EX_CLIENTEDGE);
        const HWND window = CreateWindowEx(WS_EX_CLIENTEDGE, "Recorder", "", style, 40, 30,
                                           rect.right - rect.left, rect.bottom - rect.top, 0, 0, 0, nullptr);
        RECT client;
        GetClientRect(window, &client);
        EXPECT_EQ(client, (RECT{0, 0, 200, 150}));
        POINT corner{0, 0};
        ClientToScreen(window, &corner);
        EXPECT_EQ(corner, (POINT{40 - rect.left, 30 - rect.top}));
        DestroyWindow(window);
    }
}

TEST_F(WindowTest, OrdersChildrenAsTabsGo) {
    const HWND first = make(WS_CHILD, top, 1);
    const HWND second = make(WS_CHILD, top, 2);
    const HWND third = make(WS_CHILD, top, 3);
    // New children go to the end, so the order was first, second, third; putting the first behind
    // the third gives second, third, first.
    SetWindowPos(first, third, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    std::vector<HWND> order;
    for (HWND child = GetWindow(top, GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT))
        order.push_back(child);
    EXPECT_THAT(order, ElementsAre(second, third, first));
}

// Painting that is due is done first, as the pixel would otherwise be an old one. The point is in
// client coordinates of `window`.
COLORREF ColorAt(HWND window, int x, int y) {
    UpdateWindow(window);
    const HDC dc = GetDC(window);
    const COLORREF color = GetPixel(dc, x, y);
    ReleaseDC(window, dc);
    return color;
}

TEST_F(WindowTest, PaintsAroundAndUnderItsChildren) {
    const HBRUSH red = CreateSolidBrush(RGB(255, 0, 0));
    WNDCLASS plain;
    plain.lpfnWndProc = DefWindowProc;
    plain.hbrBackground = red;
    plain.lpszClassName = "Red";
    RegisterClass(&plain);
    // The usual 100 by 50 would be too small for the child's second place, which reaches from 100
    // to 150.
    SetWindowPos(top, 0, 0, 0, 400, 300, SWP_NOMOVE | SWP_NOZORDER);
    const HWND child = CreateWindow("Red", "", WS_CHILD | WS_VISIBLE, 20, 20, 50, 50, top, 0, 0, nullptr);
    const COLORREF white = GetSysColor(COLOR_WINDOW);
    EXPECT_EQ(ColorAt(top, 30, 30), RGB(255, 0, 0));
    InvalidateRect(top, nullptr, TRUE);
    EXPECT_EQ(ColorAt(top, 30, 30), RGB(255, 0, 0));
    InvalidateRect(top, nullptr, TRUE);
    UpdateWindow(child);  // first, and yet not under its parent
    EXPECT_EQ(ColorAt(top, 30, 30), RGB(255, 0, 0));
    // The child covered 20 to 70, so (30, 30) is now the parent's to paint, while (110, 30) lies
    // in the new place.
    MoveWindow(child, 100, 20, 50, 50, TRUE);
    EXPECT_EQ(ColorAt(top, 30, 30), white);
    EXPECT_EQ(ColorAt(top, 110, 30), RGB(255, 0, 0));
    ShowWindow(child, SW_HIDE);
    EXPECT_EQ(ColorAt(top, 110, 30), white);
    DestroyWindow(child);
    UnregisterClass("Red", 0);
    DeleteObject(red);
}

// What a display reports, on the way to the windows.
TEST_F(WindowTest, GetsTheMouseWhereItPoints) {
    const HWND child = make(WS_CHILD | WS_VISIBLE, top);
    const HWND off = CreateWindow("Recorder", "", WS_CHILD | WS_VISIBLE | WS_DISABLED, 200, 10, 50, 50, top,
                                  0, 0, nullptr);
    SetWindowPos(top, 0, 100, 100, 400, 300, SWP_NOZORDER);
    const auto press = [&](HWND over, UINT message) {
        POINT point{5, 6};
        ClientToScreen(over, &point);
        MessageQueue::Current().postInput(
            {.kind = InputEvent::Mouse, .window = top, .message = message, .point = point});
        MSG result;
        // Other messages are dispatched as in a program's loop. WM_LBUTTONDOWN plus 2 is
        // WM_LBUTTONDBLCLK, so a press that arrives as a double-click ends the loop too.
        while (GetMessage(&result, 0, 0, 0) && result.message != message && result.message != message + 2)
            DispatchMessage(&result);
        return result;
    };
    const MSG click = press(child, WM_LBUTTONDOWN);
    EXPECT_EQ(click.hwnd, child);
    EXPECT_EQ(click.lParam, Packed({5, 6}));
    EXPECT_EQ(press(off, WM_LBUTTONDOWN).hwnd, top);  // a disabled control leaves its mouse to the parent
    SetCapture(top);
    const MSG captured = press(child, WM_MOUSEMOVE);
    EXPECT_EQ(captured.hwnd, top);
    // The capturing window gets the point in its own client area: the child's corner (10, 10) plus
    // (5, 6).
    EXPECT_EQ(captured.lParam, Packed({15, 16}));
    ReleaseCapture();
}

TEST_F(WindowTest, LeavesTheKeysOfADisabledControlToItsParent) {
    const HWND child = make(WS_CHILD | WS_VISIBLE, top);
    SetFocus(child);
    for (const HWND expected : {child, top}) {
        MessageQueue::Current().postInput(
            {.kind = InputEvent::KeyDown, .window = top, .point = {}, .value = VK_SPACE});
        MSG key;
        ASSERT_TRUE(PeekMessage(&key, 0, WM_KEYDOWN, WM_KEYDOWN, PM_REMOVE));
        EXPECT_EQ(key.hwnd, expected);
        // Takes effect in the second round, where the same key is expected at the parent.
        EnableWindow(child, FALSE);
    }
}

TEST_F(WindowTest, SeesTheKeysThatWereHeldWhenTheInputCame) {
    // Held in an optional so that the key can be let go after the event is posted but before it is
    // read.
    std::optional<HoldKey> shift(VK_SHIFT);
    MessageQueue::Current().postInput(
        {.kind = InputEvent::Mouse, .window = top, .message = WM_MOUSEMOVE, .point = {}});
    shift.reset();
    MSG message;
    // The event's point (0, 0) lies outside `top`, which begins at (10, 10); the capture brings it
    // there all the same.
    SetCapture(top);
    while (PeekMessage(&message, 0, WM_MOUSEMOVE, WM_MOUSEMOVE, PM_REMOVE)) {
        EXPECT_EQ(message.wParam, MK_SHIFT);
        EXPECT_LT(GetKeyState(VK_SHIFT), 0);
    }
    // Shows that the loop ran at least once; otherwise its checks would have passed unseen.
    EXPECT_EQ(message.message, WM_MOUSEMOVE);
    // The lowest bit tells whether the key is toggled, which a press changes, so it is left out.
    EXPECT_EQ(GetKeyState(VK_SHIFT) & ~1, 0);
    ReleaseCapture();
}

}  // namespace
