// One wait of one thread, from its first look at the objects to its end.
#pragma once

#include <atomic>
#include <span>

#include "platform/system/shared_table.h"
#include "platform/system/waitable.h"

class Wait {
  public:
    // What others write into the word on which the thread sleeps.
    static constexpr std::uint32_t Ended = 1;      // the result is there
    static constexpr std::uint32_t LookAgain = 2;  // something shared has changed

    Wait(std::span<Waitable* const> objects, bool all);
    ~Wait();
    Wait(const Wait&) = delete;
    Wait& operator=(const Wait&) = delete;

    DWORD Run(DWORD milliseconds);

  private:
    friend class Waitable;
    friend class WaitLock;

    bool TryEnd();  // under the wait lock: takes what is there if that's enough
    bool TakeSignalled();
    bool SleepUntil(long long end);  // false when it's time to look without having been woken
    void Link();
    void Unlink();

    const std::span<Waitable* const> objects_;
    const bool all_;
    const DWORD thread_;
    const bool shared_;             // at least one of them is
    long long pause_ = 50'000'000;  // ns until the next look for processes that have died
    DWORD result_ = WAIT_TIMEOUT;
    bool hasEnded_ = false;      // under the wait lock
    Wait* nextEnded_ = nullptr;  // the chain of those to be woken
    std::atomic<std::uint32_t> ownWord_ = 0;
    std::atomic<std::uint32_t>* word_ = &ownWord_;
    SharedTable::Waiter* waiter_ = nullptr;  // whose word other processes can reach, if one was free
};
