// A text in a window of its own. Whoever shows it needn't wait until somebody has read it.
#pragma once

#include <atomic>
#include <string>
#include <thread>

#include "platform/system/time.h"

class MessageWindow {
  public:
    explicit MessageWindow(const std::string& text);
    ~MessageWindow();  // closes it
    MessageWindow(const MessageWindow&) = delete;
    MessageWindow& operator=(const MessageWindow&) = delete;

    bool IsOpen() const { return isOpen_; }
    void AwaitReader() const;  // if it has only just appeared: for programs that end behind it

  private:
    const Deadline noticed_{10'000};  // milliseconds
    std::atomic<bool> isOpen_ = true;
    std::atomic<DWORD> threadId_ = 0;
    std::thread thread_;
};
