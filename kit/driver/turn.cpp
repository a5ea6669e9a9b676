/*
 * Keeps a count of takes with an owning thread, both under one lock. A pause empties the count and
 * later puts the same number back, so nested holds survive it. A waiter woken by the event still
 * has to check the count, as another thread may have been quicker.
 */
#include "kit/driver/turn.h"

#include "platform/system/sync.h"
#include "platform/window/message.h"

Turn::Turn() : free_(CreateEvent(nullptr, FALSE, FALSE, nullptr)) {}

Turn::~Turn() {
    CloseHandle(free_);
}

void Turn::Take() {
    Return(1);
}

bool Turn::TryTake() {
    const std::lock_guard lock(lock_);
    if (!IsMine()) return false;
    owner_ = std::this_thread::get_id();
    ++times_;
    return true;
}

void Turn::Give() {
    std::unique_lock lock(lock_);
    if (--times_ == 0) LetNextIn(std::move(lock));
}

int Turn::Leave() {
    std::unique_lock lock(lock_);
    if (times_ == 0 || !IsMine()) return 0;
    const int times = std::exchange(times_, 0);
    LetNextIn(std::move(lock));
    return times;
}

void Turn::Return(int times) {
    std::unique_lock lock(lock_);
    while (!IsMine()) {
        // Counted before the lock goes: a turn given back in between then still sets the event,
        // which stays set until a waiter comes for it.
        ++waiting_;
        lock.unlock();
        WaitForAnswer(free_);
        lock.lock();
        --waiting_;
    }
    owner_ = std::this_thread::get_id();
    times_ += times;
}

void Turn::LetNextIn(std::unique_lock<std::mutex> lock) {
    const bool isAwaited = waiting_ > 0;
    lock.unlock();
    if (isAwaited) SetEvent(free_);
}
