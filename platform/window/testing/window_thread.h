// A second thread with a window, for tests and benchmarks.
#pragma once

#include <future>
#include <thread>

#include "platform/window/message.h"
#include "platform/window/window.h"

// Makes one window and turns its messages until this object ends.
class WindowThread {
  public:
    explicit WindowThread(HWND (*makeWindow)()) {
        std::promise<HWND> made;
        auto window = made.get_future();
        thread_ = std::thread([made = std::move(made), makeWindow]() mutable {
            made.set_value(makeWindow());
            MSG message;
            while (GetMessage(&message, 0, 0, 0)) DispatchMessage(&message);
        });
        window_ = window.get();
    }
    ~WindowThread() {
        PostThreadMessage(GetWindowThreadProcessId(window_, nullptr), WM_QUIT, 0, 0);
        thread_.join();
    }
    HWND window() const { return window_; }

  private:
    HWND window_ = 0;
    std::thread thread_;
};
