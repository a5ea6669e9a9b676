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

    // Puts the message, then holds its producer back while more bytes than the limit are waiting.
    virtual void Put(SDKMsgPtr message);

    // The oldest message. Null when none has come in `milliseconds`; negative: waits for as long as it takes.
    virtual SDKMsgPtr Get(int milliseconds = -1);

    bool IsEmpty() const;
    void SetMaxBytes(std::size_t bytes);

    // Throws away what is waiting. From now on, or until the next Reset, no producer is held back.
    void Release();
    virtual void Reset();

  protected:
    mutable std::mutex mutex_;
    std::condition_variable roomMade_;
    bool holdsBack_ = true;

  private:
    std::condition_variable arrived_;
    std::deque<SDKMsgPtr> messages_;
    std::size_t bytes_ = 0;
    std::size_t maxBytes_ = SIZE_MAX;
};

// The queue right behind the scanner. It also limits how many pages are scanned ahead of the application.
class SDKScanQueueC : public SDKQueueC {
  public:
    // With a message that ends a page, waits until fewer than `pages` finished ones are unread.
    void Put(SDKMsgPtr message) override;
    void Reset() override;

    void SetReadAhead(int pages);
    void ReleaseWindow();  // the application has read a page
    int GetWindowCount() const;

  private:
    int pages_ = 1;      // that may be finished and unread
    int freePages_ = 0;  // how many more may be finished without a wait
    int windowCount_ = 0;
};
