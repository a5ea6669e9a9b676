#include "platform/window/display/x_desktop.h"

#include <SDL2/SDL_syswm.h>
#include <X11/Xatom.h>
#include <X11/Xutil.h>
#include <cairo-xlib.h>
#include <poll.h>
#include <signal.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "platform/system/debug.h"
#include "platform/system/meanwhile.h"
#include "platform/system/numbers.h"
#include "platform/window/display/own_sdl.h"

namespace desktop {

namespace {

const auto SDL_GetWindowWMInfo =
    reinterpret_cast<decltype(&::SDL_GetWindowWMInfo)>(FindInOwnSdl("SDL_GetWindowWMInfo"));

Display* connection = nullptr;

Window WindowOnX(SDL_Window* window) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    if (!window || !SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11) return None;
    connection = info.info.x11.display;
    return info.info.x11.window;
}

constexpr double usualDensity = 96;
constexpr double millimetresPerInch = 25.4;

// X has one handler of each kind for the whole program. The application's own go on hearing of its connections.
XErrorHandler errorsOfOthers = nullptr;
XIOErrorHandler lossOfOthers = nullptr;
bool othersHearOfLoss = false;
thread_local bool isOurs = false;  // what is asked of X on this thread

int NoteError(Display* display, XErrorEvent* error) {
    if (!isOurs) return errorsOfOthers ? errorsOfOthers(display, error) : 0;
    char text[128] = "";
    XGetErrorText(display, error->error_code, text, sizeof(text));
    OutputDebugString(
        ("Display: " + std::string(text) + " (request " + std::to_string(error->request_code) + ")").c_str());
    return 0;
}

std::atomic<bool> isLost = false;

int HearOfLoss(Display* display) {
    if (!isOurs && lossOfOthers) return lossOfOthers(display);
    EndWithDisplay();
}

// The desktop's setting for letters goes first; a server that isn't told otherwise claims the usual density.
double Density(Display* display) {
    if (const char* letters = XGetDefault(display, "Xft", "dpi")) return ReadNumber(letters);
    const int screen = DefaultScreen(display);
    const int height = DisplayHeightMM(display, screen);
    return height > 0 ? DisplayHeight(display, screen) * millimetresPerInch / height : usualDensity;
}

}  // namespace

bool FindX() {
    const std::unique_ptr<SDL_Window, decltype(SDL_DestroyWindow)> window(
        SDL_CreateWindow("", 0, 0, 1, 1, SDL_WINDOW_HIDDEN), SDL_DestroyWindow);
    return WindowOnX(window.get()) != None;
}

void KeysFromElsewhere::Hear(const SDL_SysWMEvent& event) {
    const XEvent& happened = event.msg->msg.x11.event;
    isRepeated_ = false;
    if (happened.type == KeymapNotify) held_ = std::to_array(happened.xkeymap.key_vector);
    if (happened.type != KeyPress && happened.type != KeyRelease) return;
    char& keys = held_[happened.xkey.keycode / 8];
    const int key = 1 << happened.xkey.keycode % 8;
    isRepeated_ = happened.type == KeyPress && keys & key;
    keys = static_cast<char>(keys & ~key);  // from now on SDL knows of it
}

void WaitForX(int woken) {
    if (XPending(connection)) return;  // read already, while X was asked for something else
    pollfd sources[] = {{ConnectionNumber(connection), POLLIN, 0}, {woken, POLLIN, 0}};
    poll(sources, std::size(sources), -1);
    eventfd_t count = 0;
    if (sources[1].revents) eventfd_read(woken, &count);
}

// Without cairo, which takes thirty times as long. False for the few screens that have dots of another kind.
static bool PutPicture(Window target, const XWindowAttributes& look, cairo_surface_t* picture) {
    const int width = cairo_image_surface_get_width(picture);
    const int height = cairo_image_surface_get_height(picture);
    const std::unique_ptr<XImage, decltype(&XFree)> image(
        XCreateImage(connection, look.visual, static_cast<unsigned>(look.depth), ZPixmap, 0,
                     reinterpret_cast<char*>(cairo_image_surface_get_data(picture)),
                     static_cast<unsigned>(width), static_cast<unsigned>(height), 32,
                     cairo_image_surface_get_stride(picture)),
        XFree);
    if (!image || look.visual != DefaultVisualOfScreen(look.screen) || look.depth != 24 ||
        image->bits_per_pixel != 32 || image->red_mask != 0xFF0000 || image->byte_order != LSBFirst)
        return false;
    XPutImage(connection, target, DefaultGCOfScreen(look.screen), image.get(), 0, 0, 0, 0,
              static_cast<unsigned>(width), static_cast<unsigned>(height));
    return true;
}

void ShowOnX(SDL_Window* window, cairo_surface_t* picture) {
    const Window target = WindowOnX(window);
    XWindowAttributes look;
    if (!XGetWindowAttributes(connection, target, &look)) return;
    if (PutPicture(target, look, picture)) return;
    const std::unique_ptr<cairo_surface_t, decltype(&cairo_surface_destroy)> surface(
        cairo_xlib_surface_create(connection, target, look.visual, look.width, look.height),
        cairo_surface_destroy);
    const std::unique_ptr<cairo_t, decltype(&cairo_destroy)> cairo(cairo_create(surface.get()),
                                                                   cairo_destroy);
    cairo_set_source_surface(cairo.get(), picture, 0, 0);
    cairo_paint(cairo.get());
    cairo_surface_flush(surface.get());
}

double DesktopScale() {
    const std::unique_ptr<Display, decltype(&XCloseDisplay)> display(XOpenDisplay(nullptr), XCloseDisplay);
    if (!display) return 1;
    const char* whole = std::getenv("GDK_SCALE");
    const double scale = std::max(Density(display.get()) / usualDensity, whole ? ReadNumber(whole) : 1);
    return std::clamp(std::round(scale * 4) / 4, 1.0, 4.0);
}

// A window's property as bytes; windows and atoms come as longs.
static std::string PropertyOf(Display* display, Window window, const char* name) {
    constexpr long most = 1 << 16;
    Atom type = None;
    int format = 0;
    unsigned long count = 0, rest = 0;
    unsigned char* value = nullptr;
    XGetWindowProperty(display, window, XInternAtom(display, name, False), 0, most, False, AnyPropertyType,
                       &type, &format, &count, &rest, &value);
    const std::size_t size = format == 32 ? sizeof(long) : static_cast<std::size_t>(format / 8);
    const std::string bytes = value ? std::string(reinterpret_cast<const char*>(value), count * size) : "";
    if (value) XFree(value);
    return bytes;
}

void GiveKeysWithoutManager(SDL_Window* window) {
    const Window target = WindowOnX(window);
    if (!target || !PropertyOf(connection, DefaultRootWindow(connection), "_NET_SUPPORTING_WM_CHECK").empty())
        return;
    XSetInputFocus(connection, target, RevertToPointerRoot, CurrentTime);
    XSync(connection, False);
}

// The program's own, as well; the number of the process may be missing.
struct WindowOnDesktop {
    Window window = 0;
    long process = 0;
};

static std::vector<WindowOnDesktop> WindowsOnDesktop(Display* display) {
    std::vector<WindowOnDesktop> windows;
    const std::string list = PropertyOf(display, DefaultRootWindow(display), "_NET_CLIENT_LIST");
    for (std::size_t at = 0; at + sizeof(Window) <= list.size(); at += sizeof(Window)) {
        WindowOnDesktop& found = windows.emplace_back();
        std::memcpy(&found.window, list.data() + at, sizeof(Window));
        const std::string process = PropertyOf(display, found.window, "_NET_WM_PID");
        if (process.size() == sizeof(long)) std::memcpy(&found.process, process.data(), sizeof(long));
    }
    return windows;
}

// The window manager does to a window of another program what that could do itself.
static void AskManager(Display* display, Window window, const char* request, std::array<long, 4> values) {
    XEvent event{};
    event.xclient.type = ClientMessage;
    event.xclient.window = window;
    event.xclient.message_type = XInternAtom(display, request, False);
    event.xclient.format = 32;
    std::ranges::copy(values, event.xclient.data.l);
    XSendEvent(display, DefaultRootWindow(display), False, SubstructureRedirectMask | SubstructureNotifyMask,
               &event);
}

bool CloseWindowsOfOthers(const std::string& title, const std::string& className) {
    const Meanwhile asking(isOurs, true);
    const std::unique_ptr<Display, decltype(&XCloseDisplay)> display(XOpenDisplay(nullptr), XCloseDisplay);
    if (!display) return false;
    bool isFound = false;
    for (const auto& [window, process] : WindowsOnDesktop(display.get())) {
        std::string name = PropertyOf(display.get(), window, "_NET_WM_NAME");
        if (name.empty()) name = PropertyOf(display.get(), window, "WM_NAME");
        const std::string kind = PropertyOf(display.get(), window, "WM_CLASS");
        if (process == getpid() || name.find(title) == name.npos || kind.find(className) == kind.npos)
            continue;
        isFound = true;
        AskManager(display.get(), window, "_NET_CLOSE_WINDOW", {CurrentTime});
    }
    XFlush(display.get());
    return isFound;
}

bool SizeWindowsOf(const std::vector<DWORD>& processes, bool isLarge) {
    constexpr long add = 1;
    const Meanwhile asking(isOurs, true);
    const std::unique_ptr<Display, decltype(&XCloseDisplay)> display(XOpenDisplay(nullptr), XCloseDisplay);
    if (!display) return false;
    const auto atom = [&](const char* name) {
        return static_cast<long>(XInternAtom(display.get(), name, False));
    };
    bool isFound = false;
    for (const auto& [window, process] : WindowsOnDesktop(display.get())) {
        if (std::ranges::find(processes, static_cast<DWORD>(process)) == processes.end()) continue;
        isFound = true;
        if (isLarge) {
            AskManager(display.get(), window, "_NET_WM_STATE",
                       {add, atom("_NET_WM_STATE_MAXIMIZED_VERT"), atom("_NET_WM_STATE_MAXIMIZED_HORZ")});
        } else {
            AskManager(display.get(), window, "WM_CHANGE_STATE", {IconicState});
        }
    }
    XFlush(display.get());
    return isFound;
}

void LetDesktopDrag(SDL_Window* window, SDL_HitTestResult part) {
    const Window target = WindowOnX(window);
    if (!target) return;
    const Window root = DefaultRootWindow(connection);
    int x = 0, y = 0;
    SDL_GetGlobalMouseState(&x, &y);

    // The desktop will see the button go up; SDL would wait for that for ever.
    XEvent event{};
    event.xbutton.type = ButtonRelease;
    event.xbutton.window = target;
    event.xbutton.root = root;
    event.xbutton.button = Button1;
    event.xbutton.state = Button1Mask;
    event.xbutton.same_screen = True;
    XSendEvent(connection, target, False, ButtonReleaseMask, &event);

    constexpr long moves = 8;  // the numbers before stand for borders and corners, as SDL counts them
    event = {};
    event.xclient.type = ClientMessage;
    event.xclient.window = target;
    event.xclient.message_type = XInternAtom(connection, "_NET_WM_MOVERESIZE", False);
    event.xclient.format = 32;
    event.xclient.data.l[0] = x;
    event.xclient.data.l[1] = y;
    event.xclient.data.l[2] = part == SDL_HITTEST_DRAGGABLE ? moves : part - SDL_HITTEST_RESIZE_TOPLEFT;
    event.xclient.data.l[3] = Button1;
    XUngrabPointer(connection, CurrentTime);
    XSendEvent(connection, root, False, SubstructureRedirectMask | SubstructureNotifyMask, &event);
    XFlush(connection);
}

void SurviveDisplayErrors() {
    static bool isHeard = false;
    isOurs = true;
    const XErrorHandler errors = XSetErrorHandler(NoteError);
    // Who hasn't set one gets X's own, which only ends the program.
    const XIOErrorHandler loss = XSetIOErrorHandler(nullptr), usual = XSetIOErrorHandler(HearOfLoss);
    if (std::exchange(isHeard, true)) return;
    errorsOfOthers = errors;
    lossOfOthers = loss;
    othersHearOfLoss = loss != usual;
}

void EndWithDisplay() {
    constexpr int timeToEnd = 60;  // seconds
    isLost = true;
    if (!othersHearOfLoss) kill(getpid(), SIGTERM);
    for (unsigned left = timeToEnd; left > 0;) left = sleep(left);
    _exit(EXIT_FAILURE);
}

// A forked child has neither the display's thread nor a say in its parent's windows.
static const pid_t program = getpid();

bool IsDisplayLost() {
    return isLost || getpid() != program;
}

}  // namespace desktop
