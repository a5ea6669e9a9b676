// Asks the user for patience.
#pragma once

#include "platform/window/input.h"

// Shows the wait cursor for as long as the object lives, then puts the earlier one back.
class WaitCursor {
  public:
    WaitCursor() : before_(SetCursor(LoadCursor(0, IDC_WAIT))) {}
    ~WaitCursor() { SetCursor(before_); }
    WaitCursor(const WaitCursor&) = delete;
    WaitCursor& operator=(const WaitCursor&) = delete;

  private:
    const HCURSOR before_;
};
