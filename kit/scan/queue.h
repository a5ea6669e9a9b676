// Where messages wait between two threads. Any number of threads put, one takes out.
#pragma once

#include <condition_variable>
#include <deque>
#include <mutex>

#include "kit/scan/messages.h"

class SDKQueueC {
  public:
    SDKQueueC() = default;
    virtual ~SDKQueueC() = default;
    SDKQueueC(const SDKQueueC&) = delete;
    SDKQueueC& operator=(const SDKQueueC&) = delete;

    // Puts the message, then holds its producer back until there is room for two more as large: the one that is made
    // next and the one that the consumer has in hand. So all together stay within the limit; only a message that is
    // too large for that has the queue for itself.
    virtual void Put(SDKMsgPtr message);

    // The oldest message. Null when none has come in `milliseconds`; negative: waits for as long as it takes.
    virtual SDKMsgPtr Get(int milliseconds = -1);

    bool IsEmpty() const;
    void SetMaxBytes(std::size_t bytes);

    // Whether the consumer has taken out the end of the scan: nothing more comes.
    bool HasEnded() const;
    void WaitForConsumer();  // until it asks for its first message

    // Throws away what is waiting, but for the end of the scan. From now on, until the next Reset, no producer is held
    // back.
    void Release();
    virtual void Reset();

  protected:
    mutable std::mutex mutex_;
    std::condition_variable roomMade_;
    bool holdsBack_ = true;

  private:
    std::condition_variable arrived_;
    std::deque<SDKMsgPtr> messages_;
    std::size_t bytes_ = 0;  // that are waiting
    std::size_t maxBytes_ = SIZE_MAX;
    bool hasConsumer_ = false;
    bool hasEnded_ = false;
    bool opensPage_ = false;  // its settings come, and nobody is woken for each, since more follows at once
};

// The queue right behind the scanner. It also limits how many pages are scanned ahead of the application.
class SDKScanQueueC : public SDKQueueC {
  public:
    // With a message that ends a page, waits until fewer than `pages` finished ones are unread.
    void Put(SDKMsgPtr message) override;
    void Reset() override;

    void SetReadAhead(int pages);
    void ReleaseWindow();        // the application has read a page, or that it was broken off
    int GetWindowCount() const;  // pages that were begun and not read

  private:
    int pages_ = 1;  // that may be finished and unread
    int finished_ = 0;
    int windowCount_ = 0;
};
