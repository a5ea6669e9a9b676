// Tells the user why a scan doesn't begin when the scanner takes its time.
#pragma once

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <thread>

#include "platform/types.h"

// What the scanner answers meanwhile, and the text that says it.
struct ColdLamp {
    int error;
    int text;  // in the driver's string table
};

inline constexpr auto silently = [](int) {};  // where nobody has to be told

// Lives as long as somebody waits. Its window has a thread of its own: the one that waits may be deep in a command.
class WarmUpNotice {
  public:
    // Milliseconds: so long nothing is said, and so long it may take.
    WarmUpNotice(int patience, int longestWait);
    ~WarmUpNotice();
    WarmUpNotice(const WarmUpNotice&) = delete;
    WarmUpNotice& operator=(const WarmUpNotice&) = delete;

    void Show(int text);

  private:
    void Run();

    const DWORD start_;
    const DWORD patience_;
    const int longestWait_;
    std::atomic<int> text_ = 0;
    std::mutex lock_;
    std::condition_variable end_;
    std::atomic<bool> isOver_ = false;
    std::thread thread_;
};
