// A small window that shows how far a page is, with a button to cancel it.
#pragma once

#include <string>

#include "platform/types.h"

namespace twain {

class ProgressWindow {
  public:
    ProgressWindow(bool isWanted, const std::string& privateFile);
    ~ProgressWindow();
    ProgressWindow(const ProgressWindow&) = delete;
    ProgressWindow& operator=(const ProgressWindow&) = delete;

    bool Show(int done, int all);  // false when the user has cancelled
    bool IsCancelled();
    bool IsThere() const { return window_ != 0; }

  private:
    HWND window_ = 0;
};

}  // namespace twain
