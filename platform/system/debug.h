// Trace lines for developers. They can hold what was read from documents, so they go nowhere until somebody
// asks: SCANNING_DEBUG=1 sends them to standard error, and tests collect them.
#pragma once

#include <mutex>
#include <string>

void OutputDebugString(const char* text);
bool IsTraced();  // somebody reads it: for what takes long to put into words

// Collects the trace of all threads while it lives. One may begin and end within another's life, which gets the same.
class DebugCapture {
  public:
    DebugCapture();
    ~DebugCapture();
    DebugCapture(const DebugCapture&) = delete;
    DebugCapture& operator=(const DebugCapture&) = delete;

    std::string Text() const;

  private:
    friend void OutputDebugString(const char* text);
    DebugCapture* const outer_;
    mutable std::mutex lock_;
    std::string text_;
};
