// A screen with keyboard and mouse, when there is one. For platform/window alone.
//
// It shows the pictures of top-level windows and posts what its user does to their threads
// (MessageQueue::postInput). SCANNING_DISPLAY=off keeps windows in memory, =on insists; otherwise DISPLAY or
// WAYLAND_DISPLAY decide.
#pragma once

#include <string>

#include "platform/drawing/surface.h"
#include "platform/types.h"

struct ShownWindow {
    HWND window = 0;
    HWND owner = 0;
    RECT place;    // on the screen, frame included
    RECT caption;  // by which it is moved, in window coordinates; may be empty
    RECT caret;    // beside it the user composes letters; may be empty
    bool sizable = false;
    bool popUp = false;  // menus and lists: above others, never in the task bar
    bool minimized = false;
    bool active = false;
    std::string title;
    CairoSurface icon;  // for the task bar; may be null
};

class Display {
  public:
    static Display* Get();  // null without one

    virtual ~Display() = default;
    virtual SIZE size() = 0;
    virtual void show(const ShownWindow& look, cairo_surface_t* picture) = 0;  // the picture is copied
    virtual void remove(HWND window) = 0;                                      // hidden or gone
    virtual void setCursor(int number) = 0;                                    // as in IDC_..., 0 for none
    virtual void setClipboard(const std::string& text) = 0;
    virtual std::string clipboard() = 0;
};
