#include "platform/window/display/x_desktop.h"
#include <SDL2/SDL.h>

#include <SDL2/SDL_syswm.h>
#include <X11/Xatom.h>
#include <signal.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdlib>
#include <memory>
#include <string>

#include "platform/system/debug.h"

namespace {

constexpr double usualDensity = 96;
constexpr double millimetresPerInch = 25.4;

int NoteError(Display* display, XErrorEvent* error) {
    char text[128] = "";
    XGetErrorText(display, error->error_code, text, sizeof(text));
    OutputDebugString(
        ("Display: " + std::string(text) + " (request " + std::to_string(error->request_code) + ")").c_str());
    return 0;
}

std::atomic<bool> isLost = false;

int EndWithDisplay(Display*) {
    constexpr int timeToEnd = 60;  // seconds
    isLost = true;
    kill(getpid(), SIGTERM);
    for (unsigned left = timeToEnd; left > 0;) left = sleep(left);
    _exit(EXIT_FAILURE);
}

// The desktop's setting for letters goes first; a server that isn't told otherwise claims the usual density.
double Density(Display* display) {
    if (const char* letters = XGetDefault(display, "Xft", "dpi")) return std::atof(letters);
    const int screen = DefaultScreen(display);
    const int height = DisplayHeightMM(display, screen);
    return height > 0 ? DisplayHeight(display, screen) * millimetresPerInch / height : usualDensity;
}

}  // namespace

double DesktopScale() {
    const std::unique_ptr<Display, decltype(&XCloseDisplay)> display(XOpenDisplay(nullptr), XCloseDisplay);
    if (!display) return 1;
    const char* whole = std::getenv("GDK_SCALE");
    const double scale = std::max(Density(display.get()) / usualDensity, whole ? std::atof(whole) : 1);
    return std::clamp(std::round(scale * 4) / 4, 1.0, 4.0);
}

void GiveKeysWithoutManager(SDL_Window* window) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    if (!window || !SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11) return;
    Display* const display = info.info.x11.display;
    const Atom manager = XInternAtom(display, "_NET_SUPPORTING_WM_CHECK", False);
    Atom type = None;
    int format = 0;
    unsigned long count = 0, rest = 0;
    unsigned char* value = nullptr;
    XGetWindowProperty(display, DefaultRootWindow(display), manager, 0, 1, False, XA_WINDOW, &type, &format,
                       &count, &rest, &value);
    if (value) XFree(value);
    if (count) return;
    SDL_SetWindowInputFocus(window);
    XSync(display, False);
}

void LetDesktopDrag(SDL_Window* window, SDL_HitTestResult part) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    if (!SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11) return;
    Display* const display = info.info.x11.display;
    const Window root = DefaultRootWindow(display);
    int x = 0, y = 0;
    SDL_GetGlobalMouseState(&x, &y);

    // The desktop will see the button go up; SDL would wait for that for ever.
    XEvent event{};
    event.xbutton.type = ButtonRelease;
    event.xbutton.window = info.info.x11.window;
    event.xbutton.root = root;
    event.xbutton.button = Button1;
    event.xbutton.state = Button1Mask;
    event.xbutton.same_screen = True;
    XSendEvent(display, info.info.x11.window, False, ButtonReleaseMask, &event);

    constexpr long moves = 8;  // the numbers before stand for borders and corners, as SDL counts them
    event = {};
    event.xclient.type = ClientMessage;
    event.xclient.window = info.info.x11.window;
    event.xclient.message_type = XInternAtom(display, "_NET_WM_MOVERESIZE", False);
    event.xclient.format = 32;
    event.xclient.data.l[0] = x;
    event.xclient.data.l[1] = y;
    event.xclient.data.l[2] = part == SDL_HITTEST_DRAGGABLE ? moves : part - SDL_HITTEST_RESIZE_TOPLEFT;
    event.xclient.data.l[3] = Button1;
    XUngrabPointer(display, CurrentTime);
    XSendEvent(display, root, False, SubstructureRedirectMask | SubstructureNotifyMask, &event);
    XFlush(display);
}

void SurviveDisplayErrors() {
    XSetErrorHandler(NoteError);
    XSetIOErrorHandler(EndWithDisplay);
}

bool IsDisplayLost() {
    return isLost;
}
