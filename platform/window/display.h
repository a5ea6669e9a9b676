// A screen with keyboard and mouse, when there is one. For platform/window alone.
//
// It shows the pictures of top-level windows and posts what its user does to their threads
// (MessageQueue::postInput).
//
// Windows count in units of 96 to the inch, whatever the screen's density: on a desktop that shows everything
// at twice the size a unit is two dots wide. Pictures come with pictureScale() dots for each unit, so that
// letters and lines stay sharp.
#pragma once

#include <string>
#include <vector>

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

struct Monitor {
    RECT whole;
    RECT work;  // what panels leave of it
};
// The one at this point, or the nearest. Without a display there is one, in memory.
Monitor MonitorAt(POINT point);

class Display {
  public:
    static Display* Get();     // null without one
    static Display* IfOpen();  // null until somebody has asked for it

    virtual ~Display() = default;
    virtual std::vector<Monitor> monitors() = 0;  // the main one first
    virtual int pictureScale() const = 0;
    virtual bool placesWindows() const = 0;  // else lists and menus show only in their owner's window
    virtual void show(const ShownWindow& look, cairo_surface_t* picture) = 0;  // the picture is copied
    virtual void remove(HWND window) = 0;                                      // hidden or gone
    virtual void setCursor(int number) = 0;                                    // as in IDC_..., 0 for none
    virtual void setClipboard(const std::string& text) = 0;
    virtual std::string clipboard() = 0;
    virtual bool closeForeign(const std::string& title, const std::string& className) = 0;  // as in screen.h
    virtual bool sizeForeign(const std::vector<DWORD>& processes, bool isLarge) = 0;        // the same
};
