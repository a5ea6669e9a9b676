/*
 * Puts a thread to sleep until objects are signalled, and lets whoever signals them finish its
 * wait. Wait::Run looks once under the wait lock and, if that isn't enough, links the wait to its
 * objects and sleeps on a word. EndWaits, called after a change under the same lock, takes the
 * objects on the sleeper's behalf and chains the ended waits; the destructor of WaitLock wakes
 * them. Where objects are shared with other processes, Run also looks again by itself.
 */
#include "platform/system/wait.h"

#include <algorithm>
#include <mutex>
#include <utility>

#include "platform/system/fork_lock.h"
#include "platform/system/futex.h"
#include "platform/system/shared_table.h"
#include "platform/system/threads.h"
#include "platform/system/time.h"

namespace {

std::mutex waitLock;
Wait* endedWaits = nullptr;  // under waitLock: their threads wake when it's free again
const int isHeld = HoldWhileForking<[]() -> std::mutex& { return waitLock; }>();

// A process that dies can't wake those who wait for its mutex: they look for themselves, less and less often.
constexpr long long longestPause = 1'000'000'000;  // ns

long long Now() {
    timespec now = {};
    clock_gettime(CLOCK_MONOTONIC, &now);
    return now.tv_sec * 1'000'000'000LL + now.tv_nsec;
}

}  // namespace

WaitLock::WaitLock() {
    waitLock.lock();
}

WaitLock::~WaitLock() {
    Wait* wait = std::exchange(endedWaits, nullptr);
    waitLock.unlock();
    while (wait) {
        // With the word written the wait may be gone, and waking its address is then harmless.
        Wait* const next = wait->nextEnded_;
        const FutexScope scope = wait->shared_ ? FutexScope::Machine : FutexScope::Process;
        std::atomic<std::uint32_t>& word = *wait->word_;
        // Release pairs with the acquire in Run, which reads result_ without holding the lock.
        word.fetch_or(Wait::Ended, std::memory_order_release);
        FutexWake(word, scope);
        wait = next;
    }
}

bool Waitable::Take(DWORD) {
    return false;
}

void Waitable::EndWaits() {
    for (std::size_t index = 0; index < waits_.size();) {
        Wait* const wait = waits_[index];
        if (!wait->TryEnd()) {
            ++index;
            continue;
        }
        wait->Unlink();  // so the next one has moved up
        // From here until the word is written, this keeps a thread that wakes by itself from
        // taking the objects a second time.
        wait->hasEnded_ = true;
        wait->nextEnded_ = std::exchange(endedWaits, wait);
    }
}

Wait::Wait(std::span<Waitable* const> objects, bool all)
    : objects_(objects),
      all_(all),
      thread_(GetCurrentThreadId()),
      shared_(std::ranges::any_of(objects, &Waitable::IsShared)) {
    if (!shared_) return;
    const SharedTable::Lock lock;
    waiter_ = SharedTable::Get().AddWaiter();
    // If no waiter was free, word_ stays the wait's own word, which other processes can't reach.
    if (waiter_) word_ = &waiter_->word;
}

Wait::~Wait() {
    if (!waiter_) return;
    const SharedTable::Lock lock;
    waiter_->process = 0;
}

bool Wait::TryEnd() {
    if (!shared_) return TakeSignalled();
    // Held over both look and take, so no other process can change a shared object in between.
    const SharedTable::Lock lock;
    return TakeSignalled();
}

bool Wait::TakeSignalled() {
    const auto isSignalled = [this](Waitable* object) { return object->IsSignalled(thread_); };
    if (all_) {
        // Nothing is taken before all are signalled, so a wait for several never holds just some
        // of them.
        if (!std::ranges::all_of(objects_, isSignalled)) return false;
        result_ = WAIT_OBJECT_0;
        for (Waitable* object : objects_)
            if (object->Take(thread_)) result_ = WAIT_ABANDONED_0;
        return true;
    }
    const auto found = std::ranges::find_if(objects_, isSignalled);
    if (found == objects_.end()) return false;
    const DWORD index = static_cast<DWORD>(found - objects_.begin());
    // The index counts for abandoned mutexes too: the third object gives WAIT_ABANDONED_0 + 2.
    result_ = ((*found)->Take(thread_) ? WAIT_ABANDONED_0 : WAIT_OBJECT_0) + index;
    return true;
}

void Wait::Link() {
    for (Waitable* object : objects_) object->waits_.push_back(this);
}

void Wait::Unlink() {
    for (Waitable* object : objects_) std::erase(object->waits_, this);
}

DWORD Wait::Run(DWORD milliseconds) {
    {
        const WaitLock lock;
        if (TryEnd()) return result_;
        if (milliseconds == 0) return WAIT_TIMEOUT;
        // Under the same lock as the look above, so no change in this process can slip in between
        // unnoticed.
        Link();
    }
    const long long end = milliseconds == INFINITE ? 0 : Now() + testclock::RealNanoseconds(milliseconds);
    for (;;) {
        const std::uint32_t word = word_->load(std::memory_order_acquire);
        if (word & Ended) return result_;
        if (word == 0) {
            if (SleepUntil(end)) continue;
            if (shared_) {
                // Let go before the wait lock is taken below: TryEnd takes the two in the order
                // wait lock, table lock.
                const SharedTable::Lock lock;
                SharedTable::Get().RemoveDeadProcesses();
                // Pauses run 50, 100, 200, 400, 800 ms, then 1 s. Without a waiter they stay at 50
                // ms, since looking is then the only way to notice other processes.
                if (waiter_) pause_ = std::min(2 * pause_, longestPause);
            }
        }
        const WaitLock lock;
        // Returning here would destroy the wait while ~WaitLock still has to write to it.
        if (hasEnded_) continue;  // the word is about to say so
        // Cleared before the look, not after: a change that comes during the look sets it again
        // and isn't lost.
        word_->fetch_and(~LookAgain, std::memory_order_acquire);
        const bool ended = TryEnd();
        // The look comes before the clock, so objects that are there at the last moment still
        // count as success.
        if (!ended && (end == 0 || Now() < end)) continue;
        Unlink();
        return ended ? result_ : WAIT_TIMEOUT;
    }
}

bool Wait::SleepUntil(long long end) {
    const long long now = Now();
    if (end != 0 && end <= now) return false;
    long long until = end;
    if (shared_ && (end == 0 || end > now + pause_)) until = now + pause_;
    const timespec moment = {until / 1'000'000'000, until % 1'000'000'000};
    // The futex sleeps only while the word is still 0, so a wake that came just before isn't
    // missed. No moment at all means a private wait without end.
    FutexWait(*word_, 0, until == 0 ? nullptr : &moment, shared_ ? FutexScope::Machine : FutexScope::Process);
    return !shared_ || word_->load(std::memory_order_acquire) != 0;
}

DWORD WaitForObjects(std::span<Waitable* const> objects, bool all, DWORD milliseconds) {
    return Wait(objects, all).Run(milliseconds);
}

DWORD WaitForAny(std::initializer_list<Waitable*> objects, DWORD milliseconds) {
    return WaitForObjects({objects.begin(), objects.size()}, false, milliseconds);
}
