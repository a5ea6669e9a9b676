// What window messages cost within a thread and between two, beside a bare hand-over with a condition
// variable.
#include <benchmark/benchmark.h>

#include <condition_variable>
#include <mutex>
#include <semaphore>
#include <thread>

#include "platform/window/testing/window_thread.h"

namespace {

constexpr UINT lastOfBatch = WM_USER + 1;

LRESULT Answer(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    // lParam is the address of a semaphore on the poster's stack, which therefore has to wait for
    // this release before it leaves.
    if (message == lastOfBatch) reinterpret_cast<std::binary_semaphore*>(lParam)->release();
    // The answer depends on the argument, 1 giving 2, so a sender gets back something that the
    // window procedure has worked out.
    return message == WM_USER ? static_cast<LRESULT>(wParam + 1)
                              : DefWindowProc(window, message, wParam, lParam);
}

HWND MakeWindow() {
    // A class name can be registered only once in a process, while each benchmark makes its own
    // window. The static also holds when two threads come here at once.
    static const ATOM once = [] {
        WNDCLASS description;
        description.lpfnWndProc = Answer;
        description.lpszClassName = "Bench";
        return RegisterClass(&description);
    }();
    benchmark::DoNotOptimize(once);
    // A window belongs to the thread that creates it, which is why the benchmarks with two threads
    // hand over this function and not a finished window.
    return CreateWindow("Bench", "", WS_POPUP, 0, 0, 10, 10, 0, 0, 0, nullptr);
}

void SendWithinThread(benchmark::State& state) {
    const HWND window = MakeWindow();
    // Within one thread SendMessage calls the window procedure directly, past the queue.
    for (auto _ : state) benchmark::DoNotOptimize(SendMessage(window, WM_USER, 1, 0));
    DestroyWindow(window);
}
BENCHMARK(SendWithinThread);

void PostAndDispatchWithinThread(benchmark::State& state) {
    const HWND window = MakeWindow();
    MSG message;
    for (auto _ : state) {
        PostMessage(window, WM_USER, 1, 0);
        // One message is taken for each one posted, so the queue doesn't grow and GetMessage finds
        // something without sleeping.
        GetMessage(&message, 0, 0, 0);
        DispatchMessage(&message);
    }
    DestroyWindow(window);
}
BENCHMARK(PostAndDispatchWithinThread);

void SendToOtherThread(benchmark::State& state) {
    const WindowThread other(MakeWindow);
    for (auto _ : state) benchmark::DoNotOptimize(SendMessage(other.window(), WM_USER, 1, 0));
}
// Real time, because this thread sleeps while the other answers and its processor time would leave
// that out.
BENCHMARK(SendToOtherThread)->UseRealTime();

void PostToOtherThread(benchmark::State& state) {
    const WindowThread other(MakeWindow);
    constexpr int batch = 1000;
    std::binary_semaphore done(0);
    for (auto _ : state) {
        for (int i = 0; i < batch; ++i) PostMessage(other.window(), WM_USER, 1, 0);
        // Posted messages keep their order, so once this one is answered, the 1000 before it have
        // been too.
        PostMessage(other.window(), lastOfBatch, 0, reinterpret_cast<LPARAM>(&done));
        done.acquire();
    }
    // Counts the WM_USER messages only: 10 iterations make 10,000 items, without the 10 closing
    // messages.
    state.SetItemsProcessed(state.iterations() * batch);
}
BENCHMARK(PostToOtherThread)->UseRealTime();

// The least that an answer from another thread can cost: there and back.
void ConditionVariableThereAndBack(benchmark::State& state) {
    std::mutex lock;
    std::condition_variable changed;
    // Read and written only under the lock. Each iteration goes from Asked to Answered; Ended
    // comes once, after the last.
    enum { Idle, Asked, Answered, Ended } step = Idle;
    std::thread other([&] {
        std::unique_lock guard(lock);
        for (;;) {
            // Waiting gives up the lock, which lets the benchmark's thread ask again. The
            // condition also covers a question put before this thread first waits.
            changed.wait(guard, [&] { return step == Asked || step == Ended; });
            if (step == Ended) return;
            step = Answered;
            changed.notify_all();
        }
    });
    for (auto _ : state) {
        std::unique_lock guard(lock);
        step = Asked;
        changed.notify_all();
        changed.wait(guard, [&] { return step == Answered; });
    }
    {
        // Under the lock, so that the change can't fall between the other thread's test of step
        // and its going to sleep, where the notification would be lost.
        const std::lock_guard guard(lock);
        step = Ended;
    }
    changed.notify_all();
    other.join();
}
BENCHMARK(ConditionVariableThereAndBack)->UseRealTime();

}  // namespace
