/*
 * Drives a second copy of this test binary from the first, to check what one program can do with a
 * window of another. The disabled test is the whole body of the second process: it opens a window
 * and runs its message loop until that window is destroyed. AreFoundCalledAndClosed starts it by
 * name, finds its window, sends it data and reads the answer back through the window's text. It
 * then stops the process by signal, posts WM_CLOSE to it and lets it go on to its end.
 */
#include <gtest/gtest.h>
#include <signal.h>

#include <cstdlib>

#include "platform/system/errors.h"
#include "platform/system/processes.h"
#include "platform/system/sync.h"
#include "platform/system/time.h"
#include "platform/window/message.h"
#include "platform/window/window.h"

namespace {

// Each WM_COPYDATA leaves two traces for the sender to check: the window text becomes the bytes
// received, and the result is the sum of dwData and cbData.
LRESULT Receive(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_DESTROY) PostQuitMessage(0);
    if (message != WM_COPYDATA) return DefWindowProc(window, message, wParam, lParam);
    const auto& data = *reinterpret_cast<const COPYDATASTRUCT*>(lParam);
    SetWindowText(window, std::string(static_cast<const char*>(data.lpData), data.cbData).c_str());
    return static_cast<LRESULT>(data.dwData + data.cbData);
}

// The other program: this one, started for this test alone.
TEST(OtherProgram, DISABLED_HasAWindow) {
    WNDCLASS description;
    description.lpfnWndProc = Receive;
    description.lpszClassName = "GuidanceWindow";
    RegisterClass(&description);
    ASSERT_NE(CreateWindow("GuidanceWindow", "Guidance", WS_POPUP, 0, 0, 10, 10, 0, 0, 0, nullptr), 0u);
    MSG message;
    while (GetMessage(&message, 0, 0, 0)) DispatchMessage(&message);
}

TEST(OtherPrograms, AreFoundCalledAndClosed) {
    PROCESS_INFORMATION other;
    ASSERT_TRUE(
        CreateProcess("/proc/self/exe",
                      "other --gtest_also_run_disabled_tests --gtest_filter=OtherProgram.DISABLED_HasAWindow",
                      nullptr, nullptr, FALSE, 0, nullptr, nullptr, nullptr, &other));
    HWND window = 0;
    // The other process needs time to start and open its window, so this asks up to 1000 times, 10
    // ms apart, about ten seconds. The lower case name also checks that class names match without
    // regard to case.
    for (int i = 0; i < 1000 && !window; ++i, Sleep(10)) window = FindWindow("guidancewindow", nullptr);
    ASSERT_NE(window, 0u);
    EXPECT_EQ(FindWindow(nullptr, "Guidance"), window);
    EXPECT_EQ(FindWindow("GuidanceWindow", "Other"), 0u);
    DWORD process = 0;
    GetWindowThreadProcessId(window, &process);
    EXPECT_EQ(process, other.dwProcessId);

    std::string record = "lamp\0cover";
    const COPYDATASTRUCT data{100, 4, record.data()};
    // 100 in dwData and 4 bytes make 104, so both fields must have crossed over.
    EXPECT_EQ(SendMessage(window, WM_COPYDATA, 0, reinterpret_cast<LPARAM>(&data)), 104);
    EXPECT_EQ(WindowText(window), "lamp");
    // This lParam is a pointer that means something in this process alone. The call has to be
    // refused and the text has to stay "lamp".
    SendMessage(window, WM_SETTEXT, 0, reinterpret_cast<LPARAM>("an address of this program"));
    EXPECT_EQ(GetLastError(), ERROR_ACCESS_DENIED);
    EXPECT_EQ(WindowText(window), "lamp");

    const auto closeGuidance = [](HWND found, LPARAM) -> BOOL {
        char name[32] = "";
        GetClassName(found, name, sizeof(name));
        // Returns FALSE, which ends the enumeration, once the window is found and the message is
        // posted. That is why EnumWindows is expected to be false below.
        return std::string(name) != "GuidanceWindow" || !PostMessage(found, WM_CLOSE, 0, 0);
    };
    // As a debugger or Control and Z would stop it: what is posted waits for it.
    kill(static_cast<pid_t>(other.dwProcessId), SIGSTOP);
    const DWORD start = GetTickCount();
    for (int i = 0; i < 10; ++i) EXPECT_EQ(FindWindow("guidancewindow", "lamp"), window);
    EXPECT_TRUE(IsWindow(window));
    EXPECT_FALSE(EnumWindows(closeGuidance, 0));
    EXPECT_LT(GetTickCount() - start, 5000u);  // each question would take two seconds
    kill(static_cast<pid_t>(other.dwProcessId), SIGCONT);
    // Once it runs again, the posted WM_CLOSE destroys the window, WM_DESTROY posts the quit
    // message, GetMessage returns 0 and the process ends.
    EXPECT_EQ(WaitForSingleObject(other.hProcess, 20000), WAIT_OBJECT_0);
    EXPECT_FALSE(IsWindow(window));
    EXPECT_EQ(FindWindow("GuidanceWindow", nullptr), 0u);
    CloseHandle(other.hThread);
    CloseHandle(other.hProcess);
}

// It is said in a window.
TEST(OtherPrograms, AreNobodysWhoHasNoRootFolder) {
    // This style runs the binary anew for the death test, so the child does not inherit windows or
    // threads from earlier tests.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto open = [] {
        setenv("SCANNING_ROOT", "/proc/none", 1);
        std::exit(CreateWindow("STATIC", "", WS_POPUP, 0, 0, 10, 10, 0, 0, 0, nullptr) ? 0 : 1);
    };
    EXPECT_EXIT(open(), testing::ExitedWithCode(0), "");
}

}  // namespace
