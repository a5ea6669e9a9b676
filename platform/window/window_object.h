// What the system keeps for each window. For platform/window alone.
//
// One lock (WindowLock) guards the tree of windows and all fields but those marked "own thread". It is never
// held while a window procedure runs.
#pragma once

#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "platform/drawing/rectangles.h"
#include "platform/drawing/surface.h"
#include "platform/system/handles.h"
#include "platform/system/text.h"
#include "platform/window/region.h"
#include "platform/window/window.h"

class MessageQueue;
struct DialogState;

struct WindowClass {
    std::string name;
    HINSTANCE instance = 0;
    UINT style = 0;
    WNDPROC procedure = nullptr;
    int windowBytes = 0;
    HICON icon = 0;
    HCURSOR cursor = 0;
    HBRUSH background = 0;
};

struct Window : HandleObject {
    HWND handle = 0;
    std::shared_ptr<MessageQueue> queue;  // of the thread that made it; null for the desktop
    std::shared_ptr<WindowClass> windowClass;
    WNDPROC procedure = nullptr;
    HINSTANCE instance = 0;

    std::atomic<DWORD> style = 0;  // also read without the lock
    std::atomic<DWORD> extendedStyle = 0;
    std::string text;
    UINT_PTR id = 0;
    LPARAM userData = 0;
    std::map<int, LPARAM> extra;  // by index, so that each holds a pointer, however few bytes were asked for
    std::map<std::string, HANDLE, LessNoCase> properties;
    DWORD helpId = 0;
    HICON bigIcon = 0;
    HICON smallIcon = 0;
    HMENU systemMenu = 0;

    Window* parent = nullptr;  // the desktop for top-level windows; null once it's out of the tree
    HWND owner = 0;
    std::vector<std::shared_ptr<Window>> children;  // in z-order, the top one first

    RECT place;          // in the parent's client area
    RECT client;         // in the window itself
    RECT restored;       // the place before it was minimised or maximised
    bool redraw = true;  // WM_SETREDRAW
    bool destroying = false;
    Region update;  // what is to be painted, in client coordinates
    bool eraseDue = false;
    bool frameDue = false;
    bool active = false;   // how the caption looks
    CairoSurface image;    // own thread; top-level windows have one for themselves and all their children
    bool changed = false;  // own thread; the picture isn't on the display yet

    std::shared_ptr<void> controlState;   // own thread
    std::shared_ptr<void> scrollState;    // own thread
    std::shared_ptr<DialogState> dialog;  // own thread
};
using WindowRef = std::shared_ptr<Window>;

std::recursive_mutex& WindowLock();

WindowRef Desktop();
WindowRef FindWindowObject(HWND handle);  // null with ERROR_INVALID_WINDOW_HANDLE
WindowRef FindOwnWindow(HWND handle);     // of the calling thread; others give null with ERROR_ACCESS_DENIED
std::shared_ptr<WindowClass> FindClass(HINSTANCE instance, const char* name);

// --- The tree, under the lock ---

Window& TopLevel(Window& window);
bool IsShown(const Window& window);        // it and all windows around it are visible
POINT ScreenOrigin(const Window& window);  // of its top-left corner
POINT ScreenClientOrigin(const Window& window);
bool IsInside(const Window& outer, const Window* inner);
void Unlink(Window& window);
void DropWindowsOf(const MessageQueue& queue);  // of a thread that has ended
// `after` is a sibling or HWND_TOP, HWND_BOTTOM, HWND_TOPMOST, HWND_NOTOPMOST.
void Link(Window& parent, const WindowRef& window, HWND after);

// --- Frames ---

struct FrameWidths {
    int left = 0;
    int top = 0;  // the caption included
    int right = 0;
    int bottom = 0;
    int border = 0;  // around the caption
    int caption = 0;
};
FrameWidths MeasureFrame(DWORD style, DWORD extendedStyle);
RECT AskForClientArea(Window& window);  // by WM_NCCALCSIZE; in window coordinates
LRESULT HandleFrameMessage(const WindowRef& window, UINT message, WPARAM wParam, LPARAM lParam);
RECT CaptionArea(const Window& window);  // by which the user moves it; without the buttons

// What WINDOWPOS tells the default procedure besides the public flags.
inline constexpr UINT SWP_NOCLIENTSIZE = 0x0800;
inline constexpr UINT SWP_NOCLIENTMOVE = 0x1000;

// --- Painting ---

// What can be seen of the client area or of the whole window, in coordinates of the top-level window's image.
Region VisibleRegion(const Window& window, bool frame);
void Invalidate(Window& window, const RECT* rect, UINT flags);
void InvalidateFrame(Window& window);
// The parent paints what a window has covered.
void Uncover(Window& parent, const RECT& place);
void PresentChanges();  // shows what this thread has painted since the last call

// The first window of this thread that has something to paint, 0 when there is none.
HWND NextToPaint(const MessageQueue& queue, HWND within);

// --- Activation ---

void ActivateNext(const WindowRef& leaving);  // when it is hidden, minimised or about to go
void ForgetInput(const WindowRef& gone);      // without telling anybody

LRESULT CallProcedure(const WindowRef& window, UINT message, WPARAM wParam, LPARAM lParam);
