// "TwainScanMode" 1: a single sheet is wanted, whatever lies in the feeder, and whether sheets are scanned ahead or not.
// Behind it there is no page; who asks once more begins anew. A sheet that is left out as blank is none: then the next one
// is wanted.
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
        for (;;) {
            try {
                const ResultWord result = ask();
                hasPage_ = true;
                return result;
            } catch (int code) {
                if (code == error::NoPage && WasLeftOut()) continue;
                Forget();
                throw;
            }
        }
    }
    // ... and message::NextPage, into `answer`.
    template <typename Ask>
    ResultWord AskForNext(bool isSingle, LONG* answer, Ask ask) {
        hasEnough_ = isSingle && hasBegun_;
        const ResultWord result = ask();
        hasEnough_ = false;
        if (result < 0 || !answer) return result;
        if (*answer == NoPageNow && WasLeftOut()) *answer = PageWaiting;
        hasPage_ = *answer == PageWaiting;
        if (*answer == NoPageNow) Forget();
        return result;
    }
    bool HasEnough() const { return hasEnough_; }
    void BeginScan() {
        sheets_ = 0;
        hasPage_ = isOver_ = false;
    }

    // ---- On the scan's thread

    bool MayFeed(bool isSingle) {
        isOver_ = isSingle && sheets_ != 0;
        return !isOver_;
    }
    // Whether it is the first one since the application began.
    bool NoteSheet() {
        ++sheets_;
        return !hasBegun_.exchange(true);
    }

  private:
    bool WasLeftOut() { return isOver_.exchange(false) && !hasPage_; }

    std::atomic<bool> hasBegun_ = false, hasEnough_ = false;
    std::atomic<bool> isOver_ = false;  // the scan, since it has had its sheet
    bool hasPage_ = false;              // of this scan, the application
    int sheets_ = 0;
};

}  // namespace brisca
