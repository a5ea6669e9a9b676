// What the application that fetches a driver's pages has heard last, and whether another thread has stopped them since: while it
// saved a page, say, or between two questions for paper. Then it hears of that when it asks for the next one. Who begins a new
// job gets his pages, whoever has ended the last one.
#pragma once

#include <mutex>
#include <optional>

#include "platform/system/threads.h"
#include "platform/system/time.h"

class Fetcher {
  public:
    enum class Heard {
        End,        // of the pages, or nothing yet
        NoPage,     // for now
        StillNone,  // again, and soon: it waits for paper
        Page,       // is there, and hasn't begun
        More        // may come behind the page at hand
    };

    // Each answer, on the thread that gets it.
    void Hear(Heard heard) {
        const std::lock_guard lock(lock_);
        if (heard == Heard::More && heard_ == Heard::End) return;  // it only tidies up
        const bool isNoNews = heard_ == Heard::NoPage || heard_ == Heard::StillNone;
        if (heard == Heard::NoPage && isNoNews && asksSoon_) heard = Heard::StillNone;
        heard_ = heard;
        thread_ = GetCurrentThreadId();
        time_ = GetTickCount();
        if (heard == Heard::End) stop_.reset();
    }
    bool KeepsAsking() const {
        const std::lock_guard lock(lock_);
        return heard_ == Heard::StillNone && asksSoon_;
    }

    // A thread has had enough of the pages. That is news for who fetches them on another one, unless his job was over.
    void Stop(DWORD thread, bool breaksOff) {
        const std::lock_guard lock(lock_);
        const bool goesOn = heard_ > Heard::StillNone ? breaksOff || !HasPaused(longestPause)
                                                      : heard_ == Heard::StillNone && !HasPaused(often);
        stop_.reset();
        if (thread == thread_ || !goesOn) {
            heard_ = Heard::End;
            return;
        }
        stop_.emplace(longestPause);
        stopper_ = thread;
    }
    // Asked when somebody wants a page, which may be the first one of a job. Says so once.
    bool WasStopped(bool mayBeginJob) {
        const std::lock_guard lock(lock_);
        const bool isNews = stop_ && !stop_->Passed() && stopper_ != GetCurrentThreadId() &&
                            (!mayBeginJob || heard_ == Heard::Page);
        stop_.reset();
        asksSoon_ = !HasPaused(often);
        return isNews;
    }

  private:
    // Between two questions for paper, and between others: who asks later begins a new job. In milliseconds.
    static constexpr DWORD often = 1000, longestPause = 3000;

    bool HasPaused(DWORD pause) const { return GetTickCount() - time_ >= pause; }

    mutable std::mutex lock_;  // everything below
    Heard heard_ = Heard::End;
    DWORD thread_ = 0, time_ = 0;  // of that
    bool asksSoon_ = false;        // behind that
    std::optional<Deadline> stop_;
    DWORD stopper_ = 0;
};
