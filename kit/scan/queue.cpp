/*
 * Hands messages from producers to one consumer, and makes producers wait when too much lies
 * unread. A producer waits in Put after its message is in: for bytes to drain or, with a finished
 * page in the scan queue, for a page to be released. These waits and WaitForConsumer share
 * `roomMade_`, which is why it is notified with notify_all. Release ends them and lets producers
 * run free until Reset.
 */
#include "kit/scan/queue.h"

#include <algorithm>
#include <chrono>
#include <utility>

namespace {

std::size_t BytesOf(const SDKMsgC& message) {
    const auto* const data = As<SDKMsgDataC>(message);
    return data ? data->Count() : 0;
}

bool IsSetting(const SDKMsgC& message) {
    return message.GetType() == SDK_MSG_TAG_LONG || message.GetType() == SDK_MSG_TAG_RAT ||
           message.GetType() == SDK_MSG_TAG_ASCII || message.GetType() == SDK_MSG_NOTE;
}

}  // namespace

void SDKQueueC::Put(SDKMsgPtr message) {
    // Measured before the move, which leaves `message` null.
    const std::size_t size = BytesOf(*message);
    const bool isSetting = IsSetting(*message), beginsPage = message->GetType() == SDK_MSG_WINDOW_START;
    std::unique_lock lock(mutex_);
    bytes_ += size;
    messages_.push_back(std::move(message));
    if (!isSetting) opensPage_ = beginsPage;
    // A setting that follows a page's start wakes nobody; the next message that is no setting
    // does, and the consumer then finds them all waiting.
    const bool isNews = !isSetting || !opensPage_;
    // `bytes_` already counts this message. With a limit of 100 and messages of 30, the first
    // passes (30 + 60), the second waits (60 + 60) until one is taken out.
    const auto hasRoom = [&] { return !holdsBack_ || bytes_ == 0 || bytes_ + 2 * size <= maxBytes_; };
    const bool waits = !hasRoom();
    lock.unlock();
    if (isNews) arrived_.notify_one();  // the consumer finds the lock free
    if (!waits) return;
    lock.lock();
    roomMade_.wait(lock, hasRoom);
}

SDKMsgPtr SDKQueueC::Get(int milliseconds) {
    std::unique_lock lock(mutex_);
    if (!std::exchange(hasConsumer_, true)) roomMade_.notify_all();
    const auto hasMessage = [this] { return !messages_.empty(); };
    if (milliseconds < 0) {
        arrived_.wait(lock, hasMessage);
    } else if (!hasMessage() &&
               (milliseconds == 0 ||
                !arrived_.wait_for(lock, std::chrono::milliseconds(milliseconds), hasMessage))) {
        return nullptr;
    }
    SDKMsgPtr message = std::move(messages_.front());
    messages_.pop_front();
    hasEnded_ = EndsScan(*message);
    const std::size_t size = BytesOf(*message);
    bytes_ -= size;
    lock.unlock();
    if (size > 0) roomMade_.notify_all();
    return message;
}

bool SDKQueueC::IsEmpty() const {
    const std::lock_guard lock(mutex_);
    return messages_.empty();
}

void SDKQueueC::SetMaxBytes(std::size_t bytes) {
    const std::lock_guard lock(mutex_);
    maxBytes_ = bytes;
}

bool SDKQueueC::HasEnded() const {
    const std::lock_guard lock(mutex_);
    return hasEnded_;
}

void SDKQueueC::WaitForConsumer() {
    std::unique_lock lock(mutex_);
    roomMade_.wait(lock, [this] { return hasConsumer_ || !holdsBack_; });
}

void SDKQueueC::Release() {
    const std::lock_guard lock(mutex_);
    std::erase_if(messages_, [](const SDKMsgPtr& message) { return !EndsScan(*message); });
    bytes_ = 0;
    holdsBack_ = false;
    roomMade_.notify_all();
}

void SDKQueueC::Reset() {
    const std::lock_guard lock(mutex_);
    messages_.clear();
    bytes_ = 0;
    holdsBack_ = true;
    hasConsumer_ = hasEnded_ = opensPage_ = false;
}

void SDKScanQueueC::Put(SDKMsgPtr message) {
    const bool isComplete = message->GetType() == SDK_MSG_WINDOW_DONE;
    {
        const std::lock_guard lock(mutex_);
        // Counted before the message can be taken out: a ReleaseWindow that came first would stop
        // at zero and be lost. The lock ends before the base's Put, which takes the same mutex.
        windowCount_ += message->GetType() == SDK_MSG_WINDOW_START;
        finished_ += EndsPage(*message);
    }
    SDKQueueC::Put(std::move(message));
    if (!isComplete) return;
    std::unique_lock lock(mutex_);
    // With `pages_` 2, the first finished page passes (1 < 2) and the second waits for a
    // ReleaseWindow.
    roomMade_.wait(lock, [this] { return !holdsBack_ || finished_ < pages_; });
}

void SDKScanQueueC::Reset() {
    SDKQueueC::Reset();
    const std::lock_guard lock(mutex_);
    windowCount_ = finished_ = 0;
}

void SDKScanQueueC::SetReadAhead(int pages) {
    const std::lock_guard lock(mutex_);
    // With 0, the wait in Put could only end by Release.
    pages_ = std::max(pages, 1);
}

void SDKScanQueueC::ReleaseWindow() {
    const std::lock_guard lock(mutex_);
    windowCount_ = std::max(windowCount_ - 1, 0);
    finished_ = std::max(finished_ - 1, 0);
    roomMade_.notify_all();
}

int SDKScanQueueC::GetWindowCount() const {
    const std::lock_guard lock(mutex_);
    return windowCount_;
}
