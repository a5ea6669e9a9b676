#include "platform/window/message.h"

#include <gmock/gmock.h>

#include <functional>
#include <future>
#include <optional>
#include <thread>

#include "platform/system/errors.h"
#include "platform/system/sync.h"
#include "platform/system/threads.h"
#include "platform/window/testing/window_thread.h"
#include "platform/window/window.h"

namespace {

using testing::ElementsAre;

constexpr UINT call = WM_USER + 1;    // lParam: a function to run
constexpr UINT number = WM_USER + 2;  // answers wParam + 1

LRESULT Answer(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == number) return static_cast<LRESULT>(wParam + 1);
    if (message == call) return (*reinterpret_cast<const std::function<LRESULT()>*>(lParam))();
    return DefWindowProc(window, message, wParam, lParam);
}

HWND MakeWindow() {
    static const ATOM once = [] {
        WNDCLASS description;
        description.lpfnWndProc = Answer;
        description.lpszClassName = "Answerer";
        return RegisterClass(&description);
    }();
    EXPECT_NE(once, 0);
    return CreateWindow("Answerer", "", WS_POPUP, 0, 0, 10, 10, 0, 0, 0, nullptr);
}

class MessageTest : public testing::Test {
  protected:
    ~MessageTest() override { DestroyWindow(window); }
    HWND window = MakeWindow();
};

TEST_F(MessageTest, FetchesInOrderAndByFilter) {
    SetTimer(window, 5, 1, nullptr);
    for (UINT i = 0; i < 3; ++i) PostMessage(window, number + i, i, 0);
    MSG message;
    EXPECT_FALSE(PeekMessage(&message, 0, WM_APP, WM_APP + 5, PM_REMOVE));
    EXPECT_TRUE(PeekMessage(&message, window, number + 1, number + 1, PM_REMOVE));
    PostQuitMessage(7);
    Sleep(20);
    std::vector<UINT> order;
    while (GetMessage(&message, 0, 0, 0)) order.push_back(message.message);
    EXPECT_THAT(order, ElementsAre(number, number + 2));
    EXPECT_EQ(message.wParam, 7u);
    EXPECT_TRUE(GetMessage(&message, 0, 0, 0));
    EXPECT_EQ(message.message, WM_TIMER);
    EXPECT_EQ(message.wParam, 5u);
    KillTimer(window, 5);
    EXPECT_FALSE(PeekMessage(&message, 0, 0, 0, PM_REMOVE));
    EXPECT_EQ(GetMessage(&message, 0x12345678, 0, 0), -1);
}

TEST_F(MessageTest, SendsBothWaysBetweenThreads) {
    std::optional<WindowThread> partner(MakeWindow);
    const HWND there = partner->window();
    EXPECT_EQ(SendMessage(there, number, 41, 0), 42);
    // This thread waits for the partner, which asks back meanwhile.
    const std::function<LRESULT()> askBack = [this] {
        EXPECT_TRUE(InSendMessage());
        return SendMessage(window, number, 1, 0) * 10;
    };
    EXPECT_EQ(SendMessage(there, call, 0, reinterpret_cast<LPARAM>(&askBack)), 20);
    partner.reset();
    EXPECT_FALSE(IsWindow(there));
}

TEST_F(MessageTest, GivesUpOnABusyThreadAndOnOneThatEnds) {
    std::promise<HWND> made;
    std::promise<void> finish;
    std::thread busy([&] {
        made.set_value(MakeWindow());
        finish.get_future().wait();
    });
    const HWND deaf = made.get_future().get();
    DWORD_PTR answer = 0;
    EXPECT_EQ(SendMessageTimeout(deaf, number, 1, 0, SMTO_ABORTIFHUNG, 30, &answer), 0);
    EXPECT_EQ(GetLastError(), ERROR_TIMEOUT);
    std::thread ending([&] {
        Sleep(30);
        finish.set_value();
    });
    EXPECT_EQ(SendMessage(deaf, number, 1, 0), 0);
    ending.join();
    busy.join();
    EXPECT_FALSE(PostMessage(deaf, number, 0, 0));
    EXPECT_FALSE(PostThreadMessage(0x7FFFFFF0, number, 0, 0));
}

int fired = 0;
UINT_PTR firedTimer = 0;

TEST_F(MessageTest, CallsThreadTimersFromTheLoop) {
    fired = 0;
    const UINT_PTR timer = SetTimer(0, 0, 10, [](HWND, UINT, UINT_PTR id, DWORD) {
        firedTimer = id;
        if (++fired == 3) PostQuitMessage(0);
    });
    MSG message;
    while (GetMessage(&message, 0, 0, 0)) DispatchMessage(&message);
    EXPECT_EQ(firedTimer, timer);
    EXPECT_TRUE(KillTimer(0, timer));
    EXPECT_FALSE(KillTimer(0, timer));
}

TEST_F(MessageTest, WaitsForHandlesAndMessagesAtOnce) {
    const HANDLE event = CreateEvent(nullptr, TRUE, FALSE, nullptr);
    EXPECT_EQ(MsgWaitForMultipleObjects(1, &event, FALSE, 10, QS_ALLINPUT), WAIT_TIMEOUT);
    std::thread poster([this] { PostMessage(window, number, 0, 0); });
    EXPECT_EQ(MsgWaitForMultipleObjects(1, &event, FALSE, 5000, QS_ALLINPUT), WAIT_OBJECT_0 + 1);
    poster.join();
    SetEvent(event);
    EXPECT_EQ(MsgWaitForMultipleObjects(1, &event, FALSE, 5000, QS_ALLINPUT), WAIT_OBJECT_0);
    CloseHandle(event);
}

TEST_F(MessageTest, ShowsFetchedMessagesToHooks) {
    static std::vector<UINT> seen;
    seen.clear();
    const HOOKPROC look = [](int code, WPARAM wParam, LPARAM lParam) {
        seen.push_back(reinterpret_cast<const MSG*>(lParam)->message);
        return CallNextHookEx(0, code, wParam, lParam);
    };
    const HHOOK last = SetWindowsHookEx(WH_GETMESSAGE, look, 0, GetCurrentThreadId());
    const HHOOK first = SetWindowsHookEx(WH_GETMESSAGE, look, 0, GetCurrentThreadId());
    PostMessage(window, number, 0, 0);
    MSG message;
    PeekMessage(&message, 0, 0, 0, PM_REMOVE);
    EXPECT_THAT(seen, ElementsAre(number, number));
    EXPECT_TRUE(UnhookWindowsHookEx(first));
    EXPECT_TRUE(UnhookWindowsHookEx(last));
}

}  // namespace
