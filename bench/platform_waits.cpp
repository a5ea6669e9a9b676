// What the system's events and waits cost beside the bare means of this machine.
#include <benchmark/benchmark.h>

#include <condition_variable>
#include <mutex>
#include <thread>

#include "platform/system/futex.h"
#include "platform/system/sync.h"

namespace {

// An auto-reset event in three makes.
class SystemEvent {
  public:
    ~SystemEvent() { CloseHandle(event_); }
    void Set() { SetEvent(event_); }
    void Wait() { WaitForSingleObject(event_, INFINITE); }

  private:
    // The first FALSE asks for auto-reset, the second for an event that starts unsignalled, as the
    // other two do.
    const HANDLE event_ = CreateEvent(nullptr, FALSE, FALSE, nullptr);
};

// The flag keeps a Set that comes before the Wait, and two Sets without a Wait between them count
// as one.
class ConditionEvent {
  public:
    void Set() {
        {
            const std::lock_guard guard(lock_);
            set_ = true;
        }
        // Only after the lock is released, so that the woken thread needn't wait for it again.
        changed_.notify_one();
    }
    void Wait() {
        std::unique_lock guard(lock_);
        changed_.wait(guard, [this] { return set_; });
        // The wait returns with the lock held, so no second waiter can see the flag before it is
        // cleared.
        set_ = false;
    }

  private:
    std::mutex lock_;
    std::condition_variable changed_;
    bool set_ = false;
};

class FutexEvent {
  public:
    void Set() {
        // The store must precede the wake-up: a waiter on its way to sleep then finds 1 instead of
        // the expected 0 and doesn't sleep.
        word_.store(1, std::memory_order_release);
        FutexWake(word_, FutexScope::Process);
    }
    void Wait() {
        // The exchange takes the signal and resets it in one step, so a single waiter gets each
        // one. The loop is needed because a wake-up may come without a signal.
        while (word_.exchange(0, std::memory_order_acquire) == 0)
            FutexWait(word_, 0, nullptr, FutexScope::Process);
    }

  private:
    std::atomic<std::uint32_t> word_ = 0;
};

// To another thread and back: two wake-ups.
template <typename Event>
void RoundTrip(benchmark::State& state) {
    // One event for each direction, or a thread could consume the signal that it has just set for
    // its partner.
    Event there, back;
    std::atomic<bool> ends = false;
    std::thread partner([&] {
        for (there.Wait(); !ends; there.Wait()) back.Set();
    });
    for (auto _ : state) {
        there.Set();
        back.Wait();
    }
    // Has to come before the last Set: the partner looks at it on waking, and would otherwise
    // answer and wait for good.
    ends = true;
    there.Set();
    partner.join();
}
BENCHMARK(RoundTrip<FutexEvent>)->UseRealTime();
BENCHMARK(RoundTrip<ConditionEvent>)->UseRealTime();
BENCHMARK(RoundTrip<SystemEvent>)->UseRealTime();

// What is signalled already.
template <typename Event>
void SetAndWait(benchmark::State& state) {
    Event event;
    for (auto _ : state) {
        event.Set();
        event.Wait();
    }
}
BENCHMARK(SetAndWait<FutexEvent>);
BENCHMARK(SetAndWait<ConditionEvent>);
BENCHMARK(SetAndWait<SystemEvent>);

void WaitForOneOfNine(benchmark::State& state) {
    HANDLE events[9];
    for (HANDLE& event : events) event = CreateEvent(nullptr, FALSE, FALSE, nullptr);
    for (auto _ : state) {
        // Only the last of the nine is signalled, and the wait resets it, so each iteration starts
        // with all of them unsignalled.
        SetEvent(events[8]);
        WaitForMultipleObjects(9, events, FALSE, INFINITE);
    }
    for (const HANDLE event : events) CloseHandle(event);
}
BENCHMARK(WaitForOneOfNine);

void NamedMutex(benchmark::State& state) {
    const HANDLE mutex = CreateMutex(nullptr, FALSE, "Benchmark");
    for (auto _ : state) {
        WaitForSingleObject(mutex, INFINITE);
        ReleaseMutex(mutex);
    }
    CloseHandle(mutex);
}
BENCHMARK(NamedMutex);

}  // namespace
