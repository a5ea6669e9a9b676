// Which thread fetches a driver's pages, and whether it knows that another one has stopped them. That may come while it saves the
// last page; then it hears of it when it asks for the next one.
#pragma once

#include <mutex>
#include <optional>

#include "platform/system/threads.h"
#include "platform/system/time.h"

class Fetcher {
  public:
    // Behind each of its calls. False: that one has told it of an end.
    void GoOn(bool goesOn) {
        const std::lock_guard lock(lock_);
        thread_ = goesOn ? GetCurrentThreadId() : 0;
        if (!goesOn) stopped_.reset();
    }
    bool IsThisThread() const {
        const std::lock_guard lock(lock_);
        return thread_ == GetCurrentThreadId();
    }
    void Stop() {
        // Who asks later has heard of it in a way of his own, and begins anew.
        constexpr DWORD longestPause = 3000;  // milliseconds
        const std::lock_guard lock(lock_);
        if (thread_) stopped_.emplace(longestPause);
    }
    // Asked when somebody wants a page. Says so once.
    bool WasStopped() {
        const std::lock_guard lock(lock_);
        const bool isNews = stopped_ && !stopped_->Passed() && thread_ == GetCurrentThreadId();
        thread_ = 0;
        stopped_.reset();
        return isNews;
    }

  private:
    mutable std::mutex lock_;  // everything below
    DWORD thread_ = 0;         // 0: none is in the middle of a stack
    std::optional<Deadline> stopped_;
};
