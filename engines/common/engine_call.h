// How the exports of an engine run: one at a time, whatever program calls, and nothing that is thrown leaves them.
//
//     BOOL LampOn() { return shrew.Locked([] { shrew.SwitchLamp(true); }); }
//
// Work that goes wrong throws an EngineError. Its number stays until somebody asks for the engine's status.
#pragma once

#include <atomic>
#include <mutex>
#include <new>
#include <string>
#include <thread>
#include <type_traits>

#include "kit/device/device_claim.h"
#include "platform/system/sync.h"
#include "platform/system/threads.h"

struct EngineError {
    int number = 0;  // 0: the scanner's own report tells
};

class EngineCalls {
  public:
    struct Habits {
        const char* lock;                   // its name, for all programs
        DWORD patience;                     // milliseconds that a call waits for others
        int isBusy, noMemory;               // errors
        void (*tell)(int error) = nullptr;  // of each
    };
    explicit EngineCalls(const Habits& habits) : habits_(habits), lock_(CreateSharedMutex(habits.lock)) {}
    ~EngineCalls() {
        EndPage();
        CloseHandle(lock_);
    }
    EngineCalls(const EngineCalls&) = delete;
    EngineCalls& operator=(const EngineCalls&) = delete;
    bool IsReady() const { return lock_ != 0; }

    // A page that is under way has the lock. Applications may fetch each part of it on another thread: the one that did so
    // last has all calls, others wait.
    void BeginPage();
    void GoOnWithPage() { pageThread_ = GetCurrentThreadId(); }
    void EndPage();
    bool HasPage() const { return pageThread_ != 0; }
    bool IsOnPage() const { return pageThread_ == GetCurrentThreadId(); }  // this thread is
    bool IsPageForgotten() const;  // its thread has ended without a word

    // The scanner is this program's from the moment when it has heard of a page until the last sheet of the stack is
    // scanned, or nobody wants the others. Other programs hear that it's busy, and change nothing.
    void HoldStack();
    void LeaveStack();
    // Behind each sheet, since few programs ask for the next one: `look` leaves an empty feeder.
    template <typename Look>
    void TryToLeaveStack(Look look) {
        try {
            look();
        } catch (const EngineError&) {  // nobody has asked
        }
    }

    // While it lives, its thread asks the program something in the middle of a call. What the program calls from there is
    // refused: the engine is at work.
    class Asking {
      public:
        Asking() { isThreadAsking_ = true; }
        ~Asking() { isThreadAsking_ = false; }
        Asking(const Asking&) = delete;
        Asking& operator=(const Asking&) = delete;
    };

    // `work` may answer the result; without one it is 1.
    template <typename Work>
    BOOL Locked(Work work) {
        return Locked(habits_.patience, work);
    }
    template <typename Work>
    BOOL Locked(DWORD patience, Work work) {
        return Unlocked([&] {
            const Turn turn(*this, patience);
            return work();
        });
    }
    template <typename Work>
    BOOL Unlocked(Work work) {
        try {
            if (isThreadAsking_) throw EngineError{habits_.isBusy};
            if constexpr (std::is_void_v<std::invoke_result_t<Work>>) {
                work();
                return TRUE;
            } else {
                return work();
            }
        } catch (const EngineError& error) {
            Keep(error.number);
        } catch (const std::bad_alloc&) {
            Keep(habits_.noMemory);
        }
        return FALSE;
    }

    // Who got no turn is told so at once, without waiting for another one.
    int TakeBusy() { return lastError == habits_.isBusy ? lastError.exchange(0) : 0; }

    std::atomic<int> lastError = 0;  // also of a cancel from another thread

  private:
    struct Turn {
        Turn(EngineCalls& calls, DWORD patience) : calls(calls), isOfPage(calls.IsOnPage()) {
            if (!isOfPage) calls.Seize(patience);
        }
        ~Turn() {
            if (!isOfPage) ReleaseMutex(calls.lock_);
        }
        EngineCalls& calls;
        const bool isOfPage;
    };

    // A thread that has the lock may take it again.
    void Seize(DWORD patience) {
        const DWORD end = WaitForSingleObject(lock_, patience);
        if (end == WAIT_OBJECT_0 && !IsOthersStack()) return;
        if (end != WAIT_TIMEOUT) ReleaseMutex(lock_);  // its owner may have died in the middle of something
        throw EngineError{habits_.isBusy};
    }
    bool IsOthersStack();

    void Keep(int error) {
        lastError = error;
        if (error != 0 && habits_.tell) habits_.tell(error);
    }

    static thread_local bool isThreadAsking_;
    const Habits habits_;
    const HANDLE lock_;
    const std::string stackName_ = std::string(habits_.lock) + " stack";
    std::mutex stackLock_;
    DeviceClaim stack_;
    std::atomic<DWORD> pageThread_ = 0;
    std::jthread pageKeeper_;  // a mutex is one thread's; this one ends with the page
};
