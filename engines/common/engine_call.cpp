/*
 * Keeps the shared lock for a whole page and the claim on the scanner for a whole stack. A mutex
 * belongs to one thread, so a keeper thread takes it, reports the outcome to BeginPage, and sleeps
 * until EndPage stops it.
 */
#include "engines/common/engine_call.h"

#include <signal.h>
#include <unistd.h>

#include <condition_variable>
#include <future>
#include <mutex>

thread_local bool EngineCalls::isThreadAsking_ = false;

void EngineCalls::BeginPage() {
    if (!HasPage()) {
        if (IsOthersStack()) throw EngineError{habits_.isBusy};
        std::promise<DWORD> end;
        auto outcome = end.get_future();
        pageKeeper_ = std::jthread([this, end = std::move(end)](const std::stop_token& stop) mutable {
            const DWORD seized = WaitForSingleObject(lock_, habits_.patience);
            end.set_value(seized);
            if (seized != WAIT_OBJECT_0 && seized != WAIT_ABANDONED) return;
            std::mutex own;
            std::unique_lock wait(own);
            // An abandoned lock isn't kept: it is released at once, and BeginPage reports busy.
            if (seized == WAIT_OBJECT_0) std::condition_variable_any().wait(wait, stop, [] { return false; });
            ReleaseMutex(lock_);
        });
        if (outcome.get() != WAIT_OBJECT_0) throw EngineError{habits_.isBusy};
    }
    GoOnWithPage();
}

bool EngineCalls::IsPageForgotten() const {
    const DWORD thread = pageThread_;
    // Signal 0 is never delivered; it only tells whether the thread still exists.
    return thread != 0 && tgkill(getpid(), static_cast<pid_t>(thread), 0) != 0;
}

void EngineCalls::EndPage() {
    // Stops the keeper and joins it, so the lock is free when this returns.
    pageKeeper_ = {};
    pageThread_ = 0;
}

void EngineCalls::HoldStack() {
    const std::lock_guard lock(stackLock_);
    if (!stack_) stack_ = DeviceClaim(stackName_.c_str());
}

void EngineCalls::LeaveStack() {
    const std::lock_guard lock(stackLock_);
    stack_ = {};
}

bool EngineCalls::IsOthersStack() {
    const std::lock_guard lock(stackLock_);
    return !stack_ && DeviceClaim::IsTaken(stackName_.c_str());
}
