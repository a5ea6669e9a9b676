// The caret in pictures of windows. For platform/window alone.
#pragma once

#include "platform/window/window_object.h"

RECT CaretPlace(const Window& topLevel);  // of the calling thread's; empty when it is elsewhere

// Draws the thread's caret into the picture of its top-level window while it lives: pictures themselves stay
// free of it, so painting needn't care.
class ShownCaret {
  public:
    explicit ShownCaret(const Window& topLevel);
    ~ShownCaret();
    ShownCaret(const ShownCaret&) = delete;
    ShownCaret& operator=(const ShownCaret&) = delete;

  private:
    void invert() const;

    CairoSurface image_;
    RECT place_;
};
