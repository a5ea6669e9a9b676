// "TwainScanMode" 1: a single sheet is wanted, whatever lies in the feeder. Behind it there is no page; who asks once more
// begins anew. Drivers scan nothing ahead then (ScansAhead), so that the kit passes blank sheets as always.
#pragma once

#include <atomic>

#include "runtime/protocol.h"

namespace brisca {

class SinglePage {
  public:
    // ---- On the application's thread

    void Forget() { hasBegun_ = false; }  // who changes settings or flushes pages begins anew
    // Lets `ask` answer message::StartScan.
    template <typename Ask>
    ResultWord Start(Ask ask) {
        hasEnough_ = false;  // that question may have been broken off
        try {
            return ask();
        } catch (int) {
            Forget();
            throw;
        }
    }
    // ... and message::NextPage, into `answer`.
    template <typename Ask>
    ResultWord AskForNext(bool isSingle, const LONG* answer, Ask ask) {
        hasEnough_ = isSingle && hasBegun_;
        const ResultWord result = ask();
        hasEnough_ = false;
        if (result >= 0 && answer && *answer == NoPageNow) Forget();
        return result;
    }
    bool HasEnough() const { return hasEnough_; }

    // ---- On the scan's thread

    // Whether it is the first one since the application began.
    bool NoteSheet() { return !hasBegun_.exchange(true); }

  private:
    std::atomic<bool> hasBegun_ = false, hasEnough_ = false;
};

}  // namespace brisca
