#include "kit/scan/queue.h"

#include <algorithm>
#include <chrono>

namespace {

std::size_t BytesOf(const SDKMsgC& message) {
    return message.GetType() == SDK_MSG_DATA ? static_cast<const SDKMsgDataC&>(message).Count() : 0;
}

}  // namespace

void SDKQueueC::Put(SDKMsgPtr message) {
    std::unique_lock lock(mutex_);
    bytes_ += BytesOf(*message);
    messages_.push_back(std::move(message));
    arrived_.notify_one();
    roomMade_.wait(lock, [this] { return !holdsBack_ || bytes_ <= maxBytes_; });
}

SDKMsgPtr SDKQueueC::Get(int milliseconds) {
    std::unique_lock lock(mutex_);
    const auto hasMessage = [this] { return !messages_.empty(); };
    if (milliseconds < 0) {
        arrived_.wait(lock, hasMessage);
    } else if (!arrived_.wait_for(lock, std::chrono::milliseconds(milliseconds), hasMessage)) {
        return nullptr;
    }
    SDKMsgPtr message = std::move(messages_.front());
    messages_.pop_front();
    const std::size_t size = BytesOf(*message);
    bytes_ -= size;
    if (size > 0 && bytes_ <= maxBytes_) roomMade_.notify_all();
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

void SDKQueueC::Release() {
    const std::lock_guard lock(mutex_);
    messages_.clear();
    bytes_ = 0;
    holdsBack_ = false;
    roomMade_.notify_all();
}

void SDKQueueC::Reset() {
    const std::lock_guard lock(mutex_);
    messages_.clear();
    bytes_ = 0;
    holdsBack_ = true;
}

void SDKScanQueueC::Put(SDKMsgPtr message) {
    const SDKMsgTypeE type = message->GetType();
    if (type == SDK_MSG_WINDOW_START) {
        const std::lock_guard lock(mutex_);
        ++windowCount_;
    }
    SDKQueueC::Put(std::move(message));
    if (type != SDK_MSG_WINDOW_DONE) return;
    std::unique_lock lock(mutex_);
    roomMade_.wait(lock, [this] { return !holdsBack_ || freePages_ > 0; });
    if (freePages_ > 0) --freePages_;
}

void SDKScanQueueC::Reset() {
    SDKQueueC::Reset();
    const std::lock_guard lock(mutex_);
    windowCount_ = 0;
    freePages_ = pages_ - 1;
}

void SDKScanQueueC::SetReadAhead(int pages) {
    const std::lock_guard lock(mutex_);
    pages_ = std::max(pages, 1);
    freePages_ = pages_ - 1;
}

void SDKScanQueueC::ReleaseWindow() {
    const std::lock_guard lock(mutex_);
    if (windowCount_ > 0) --windowCount_;
    freePages_ = std::min(freePages_ + 1, pages_);
    roomMade_.notify_all();
}

int SDKScanQueueC::GetWindowCount() const {
    const std::lock_guard lock(mutex_);
    return windowCount_;
}
