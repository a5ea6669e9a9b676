// Tells the user why a scan doesn't begin when the lamps take their time.
#pragma once

#include "platform/types.h"

// What the scanner answers meanwhile, and the text that says it.
struct ColdLamp {
    int error;
    int text;  // in the driver's string table
};

inline constexpr auto silently = [](int) {};  // where nobody has to be told

// Lives as long as somebody waits, and belongs to that thread.
class WarmUpNotice {
  public:
    explicit WarmUpNotice(int longestWait);  // milliseconds
    ~WarmUpNotice();
    WarmUpNotice(const WarmUpNotice&) = delete;
    WarmUpNotice& operator=(const WarmUpNotice&) = delete;

    void Show(int text);  // from the fifth second on

  private:
    void Open();

    const DWORD start_;
    const int longestWait_;
    HWND dialog_ = 0;
};
