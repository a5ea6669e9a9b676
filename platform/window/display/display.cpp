// The display on SDL: one thread owns all its windows, shows the pictures that it is given and posts what the
// user does. A module of its own, because only programs with a screen should load what SDL needs.
#include "platform/window/display.h"

#include <sys/eventfd.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <deque>
#include <functional>
#include <future>
#include <map>
#include <mutex>
#include <optional>
#include <thread>

#include "platform/drawing/rectangles.h"
#include "platform/system/descriptor.h"
#include "platform/system/lasting.h"
#include "platform/window/display/own_sdl.h"
#include "platform/window/display/x_desktop.h"
#include "platform/window/input.h"
#include "platform/window/keyboard.h"
#include "platform/window/message_queue.h"

namespace desktop {

namespace {

// In units, not dots: HitTest divides by the scale first, so at two dots a unit the border is 12
// dots wide.
constexpr int resizeBorder = 6;

// A zero in withoutNumLock means that Num Lock makes no difference, as with the five in the middle
// of the keypad.
struct KeyRow {
    SDL_Keycode code;
    int key;
    int withoutNumLock = 0;  // where that makes another key of it
};

// Without the right Alt key, which is there to type more characters.
constexpr KeyRow keyTable[] = {
    {SDLK_BACKSPACE, VK_BACK},
    {SDLK_TAB, VK_TAB},
    {SDLK_RETURN, VK_RETURN},
    {SDLK_LSHIFT, VK_SHIFT},
    {SDLK_RSHIFT, VK_SHIFT},
    {SDLK_LCTRL, VK_CONTROL},
    {SDLK_RCTRL, VK_CONTROL},
    {SDLK_LALT, VK_MENU},
    {SDLK_PAUSE, VK_PAUSE},
    {SDLK_CAPSLOCK, VK_CAPITAL},
    {SDLK_ESCAPE, VK_ESCAPE},
    {SDLK_SPACE, VK_SPACE},
    {SDLK_PAGEUP, VK_PRIOR},
    {SDLK_PAGEDOWN, VK_NEXT},
    {SDLK_END, VK_END},
    {SDLK_HOME, VK_HOME},
    {SDLK_LEFT, VK_LEFT},
    {SDLK_UP, VK_UP},
    {SDLK_RIGHT, VK_RIGHT},
    {SDLK_DOWN, VK_DOWN},
    {SDLK_INSERT, VK_INSERT},
    {SDLK_DELETE, VK_DELETE},
    {SDLK_APPLICATION, VK_APPS},
    {SDLK_KP_ENTER, VK_RETURN},
    {SDLK_KP_MULTIPLY, VK_MULTIPLY},
    {SDLK_KP_PLUS, VK_ADD},
    {SDLK_KP_MINUS, VK_SUBTRACT},
    {SDLK_KP_DIVIDE, VK_DIVIDE},
    {SDLK_KP_PERIOD, VK_DECIMAL, VK_DELETE},
    {SDLK_KP_0, VK_NUMPAD0, VK_INSERT},
    {SDLK_KP_1, VK_NUMPAD0 + 1, VK_END},
    {SDLK_KP_2, VK_NUMPAD0 + 2, VK_DOWN},
    {SDLK_KP_3, VK_NUMPAD0 + 3, VK_NEXT},
    {SDLK_KP_4, VK_NUMPAD0 + 4, VK_LEFT},
    {SDLK_KP_5, VK_NUMPAD0 + 5},
    {SDLK_KP_6, VK_NUMPAD0 + 6, VK_RIGHT},
    {SDLK_KP_7, VK_NUMPAD0 + 7, VK_HOME},
    {SDLK_KP_8, VK_NUMPAD0 + 8, VK_UP},
    {SDLK_KP_9, VK_NUMPAD0 + 9, VK_PRIOR},
};

// Gives the virtual key of a pressed key, or 0 where there is none, and then handleKey sends
// nothing. SDL names letters by their small form, virtual keys by the capital one, so 'c' becomes
// 'C'. Keypad 7 is VK_NUMPAD0 + 7 with Num Lock and VK_HOME without it.
int KeyOf(const SDL_Keysym& pressed) {
    const SDL_Keycode code = pressed.sym;
    if (code >= 'a' && code <= 'z') return code - 'a' + 'A';
    if (code >= '0' && code <= '9') return code;
    if (code >= SDLK_F1 && code <= SDLK_F12) return code - SDLK_F1 + VK_F1;
    const auto found = std::ranges::find(keyTable, code, &KeyRow::code);
    if (found != std::end(keyTable))
        return found->withoutNumLock && !(pressed.mod & KMOD_NUM) ? found->withoutNumLock : found->key;
    // Where other letters than Latin ones are typed, Control and C still copy.
    constexpr int lastLatin = 0x24F;
    // Here the place on the keyboard decides. The Cyrillic letter on the C key has the code 0x441,
    // above 0x24F, and becomes 'C'. An umlaut such as 0xE4 lies below the limit and gives 0, so
    // that it arrives as text only.
    const bool isLetter = pressed.scancode >= SDL_SCANCODE_A && pressed.scancode <= SDL_SCANCODE_Z;
    return isLetter && code > lastLatin ? pressed.scancode - SDL_SCANCODE_A + 'A' : 0;
}

// The name is a small number in the form of a pointer, as Win32 has it for its own cursors. It is
// compared and must never be read as a string.
struct CursorPair {
    const char* name;
    SDL_SystemCursor shape;
};

// Numbers that aren't in the table get the arrow.
SDL_SystemCursor ShapeOf(int number) {
    const CursorPair table[] = {{IDC_IBEAM, SDL_SYSTEM_CURSOR_IBEAM},
                                {IDC_WAIT, SDL_SYSTEM_CURSOR_WAIT},
                                {IDC_CROSS, SDL_SYSTEM_CURSOR_CROSSHAIR},
                                {IDC_SIZENWSE, SDL_SYSTEM_CURSOR_SIZENWSE},
                                {IDC_SIZENESW, SDL_SYSTEM_CURSOR_SIZENESW},
                                {IDC_SIZEWE, SDL_SYSTEM_CURSOR_SIZEWE},
                                {IDC_SIZENS, SDL_SYSTEM_CURSOR_SIZENS},
                                {IDC_SIZEALL, SDL_SYSTEM_CURSOR_SIZEALL},
                                {IDC_NO, SDL_SYSTEM_CURSOR_NO},
                                {IDC_HAND, SDL_SYSTEM_CURSOR_HAND},
                                {IDC_APPSTARTING, SDL_SYSTEM_CURSOR_WAITARROW}};
    for (const auto& [name, shape] : table)
        if (reinterpret_cast<std::uintptr_t>(name) == static_cast<std::uintptr_t>(number)) return shape;
    return SDL_SYSTEM_CURSOR_ARROW;
}

// A window as the display's thread knows it. The SDL window is null while a pop-up is drawn into
// its owner's, or when SDL couldn't create one. The hit test keeps a pointer to this object, so it
// must not move while its window lives.
struct Screen {
    ShownWindow look;
    double scale = 1;
    CairoSurface picture;  // in dots
    std::unique_ptr<SDL_Window, decltype(SDL_DestroyWindow)> window{nullptr, SDL_DestroyWindow};
};

using Surface = std::unique_ptr<SDL_Surface, decltype(SDL_FreeSurface)>;

// The same pixels for SDL; null without a picture.
Surface SurfaceOf(cairo_surface_t* picture, SDL_PixelFormatEnum format) {
    // SDL only borrows the pixels: the picture has to outlive the surface that is returned.
    return {picture ? SDL_CreateRGBSurfaceWithFormatFrom(cairo_image_surface_get_data(picture),
                                                         cairo_image_surface_get_width(picture),
                                                         cairo_image_surface_get_height(picture), 32,
                                                         cairo_image_surface_get_stride(picture), format)
                    : nullptr,
            SDL_FreeSurface};
}

// A copy of its own lets the program's thread go on painting while the display's thread shows this
// state. The bytes are copied in one piece, which relies on both images having equally long rows.
CairoSurface CopyOf(cairo_surface_t* picture) {
    const int height = cairo_image_surface_get_height(picture);
    const CairoSurface copy =
        NewImage(cairo_image_surface_get_format(picture), cairo_image_surface_get_width(picture), height);
    const auto stride = static_cast<std::size_t>(cairo_image_surface_get_stride(picture));
    // Cairo may still hold back drawing, and the bytes are complete only after this.
    cairo_surface_flush(picture);
    std::copy_n(cairo_image_surface_get_data(picture), stride * static_cast<std::size_t>(height),
                cairo_image_surface_get_data(copy.get()));
    return copy;
}

// In the size that it has on the screen.
CairoSurface Resized(const CairoSurface& picture, int width, int height) {
    const int ownWidth = cairo_image_surface_get_width(picture.get());
    const int ownHeight = cairo_image_surface_get_height(picture.get());
    // Nothing is copied here: the result is the same surface, and no sharpness is lost by scaling.
    if (ownWidth == width && ownHeight == height) return picture;
    const CairoSurface result = NewImage(CAIRO_FORMAT_RGB24, width, height);
    const std::unique_ptr<cairo_t, decltype(&cairo_destroy)> cairo(cairo_create(result.get()), cairo_destroy);
    cairo_scale(cairo.get(), static_cast<double>(width) / ownWidth, static_cast<double>(height) / ownHeight);
    cairo_set_source_surface(cairo.get(), picture.get(), 0, 0);
    // Without this the outermost dots would be mixed with the transparent area around the picture
    // and come out darker.
    cairo_pattern_set_extend(cairo_get_source(cairo.get()), CAIRO_EXTEND_PAD);
    cairo_paint(cairo.get());
    cairo_surface_flush(result.get());
    return result;
}

// By the caption a window is moved, by its border it is sized.
SDL_HitTestResult HitTest(SDL_Window*, const SDL_Point* dots, void* data) {
    // Called by SDL itself on Wayland and by pressFrame on X, which passes no window; so only the
    // data may be used. It points to the Screen that open() handed over.
    const Screen& screen = *static_cast<const Screen*>(data);
    const ShownWindow& look = screen.look;
    // Dots of the window become units, as in the caption and the border. At a scale of 1.5 dot 8
    // is unit 5 and still on the border, dot 9 is unit 6 and no longer.
    const POINT point{static_cast<LONG>(dots->x / screen.scale), static_cast<LONG>(dots->y / screen.scale)};
    // The border comes before the caption: where a caption reaches up to the edge, its outermost
    // units still size the window.
    if (look.sizable) {
        const bool left = point.x < resizeBorder;
        const bool right = point.x >= Width(look.place) - resizeBorder;
        const bool top = point.y < resizeBorder;
        const bool bottom = point.y >= Height(look.place) - resizeBorder;
        // Top and bottom come first, because they look at left and right too and so find the
        // corners. Further down only the plain sides are left.
        if (top)
            return left    ? SDL_HITTEST_RESIZE_TOPLEFT
                   : right ? SDL_HITTEST_RESIZE_TOPRIGHT
                           : SDL_HITTEST_RESIZE_TOP;
        if (bottom)
            return left    ? SDL_HITTEST_RESIZE_BOTTOMLEFT
                   : right ? SDL_HITTEST_RESIZE_BOTTOMRIGHT
                           : SDL_HITTEST_RESIZE_BOTTOM;
        if (left) return SDL_HITTEST_RESIZE_LEFT;
        if (right) return SDL_HITTEST_RESIZE_RIGHT;
    }
    return Contains(look.caption, point) ? SDL_HITTEST_DRAGGABLE : SDL_HITTEST_NORMAL;
}

// Calls from the program become tasks for one thread, which alone touches SDL's windows, screens_
// and cursor_. A picture goes from show() through waiting_ and a task to showNow() and draw().
// Input goes the other way, from wait() through handle() and send() to the queue of the window's
// thread. The lock guards what both sides use: tasks_, waiting_ and monitors_. Scales and
// canPlace_ are set before the constructor returns and stay as they are, so they are read without
// it.
class SdlDisplay final : public Display {
  public:
    SdlDisplay() {
        std::promise<bool> opened;
        // The promise lives on this stack, so run() may use it just once, for its result. The
        // constructor waits for that and thereby sees all that run() has found out about the
        // screen.
        thread_ = std::thread([&] { run(opened); });
        isOpen_ = opened.get_future().get();
    }
    // The application's own objects may still turn to it when they end.
    void close() {
        if (IsDisplayLost()) return;
        {
            // The thread needs this lock for its last tasks, before it ends SDL. Holding it while
            // waking makes sure that SDL is still there to take the event.
            const std::lock_guard guard(lock_);
            ended_ = true;
            // A display that didn't open has no loop to wake; its thread ends by itself and is
            // only joined.
            if (isOpen_) wake();
        }
        thread_.join();
    }

    bool isOpen() const { return isOpen_; }

    std::vector<Monitor> monitors() override {
        // A copy is returned, since the display's thread replaces the list whenever monitors
        // change.
        const std::lock_guard guard(lock_);
        return monitors_;
    }
    int pictureScale() const override { return pictureScale_; }
    bool placesWindows() const override { return canPlace_; }

    // A display that is slower than the program leaves out what has changed again since.
    void show(const ShownWindow& look, cairo_surface_t* picture) override {
        // Copied before the lock is taken, so that a large picture doesn't hold up the other
        // threads.
        const auto frame = std::make_shared<Frame>(look, CopyOf(picture));
        {
            const std::lock_guard guard(lock_);
            std::shared_ptr<Frame>& waiting = waiting_[look.window];
            // The task that is already queued shares this frame, so replacing its content is
            // enough. Three calls in quick succession leave one task, which shows the third
            // picture. It must happen under the lock, because take() reads the same frame.
            if (waiting) {
                *waiting = *frame;
                return;
            }
            waiting = frame;
        }
        // Only after the lock is released, since post() takes it again and a std::mutex would
        // block its own thread.
        post([=, this] {
            if (const auto wanted = take(frame)) showNow(*wanted);
        });
    }
    void remove(HWND window) override {
        {
            const std::lock_guard guard(lock_);
            waiting_.erase(window);  // what waits needn't be shown any more
        }
        post([=, this] {
            // The owner is looked up while the look is still there. Its own entry stays valid when
            // another is erased from the map, and it is painted anew to cover the place where the
            // pop-up was. For a window that was never shown an empty entry appears and goes again
            // at once.
            const Screen* around = ownerAround(screens_[window].look);
            screens_.erase(window);
            if (around) draw(*around);
        });
    }
    void setCursor(int number) override {
        post([=, this] {
            // Kept in cursor_, because SDL goes on using it until another one is set.
            cursor_.reset(SDL_CreateSystemCursor(ShapeOf(number)));
            SDL_SetCursor(cursor_.get());
        });
    }
    void setClipboard(const std::string& text) override {
        post([=] { SDL_SetClipboardText(text.c_str()); });
    }
    bool closeForeign(const std::string& title, const std::string& className) override {
        // Done on the caller's thread, without a task.
        return !IsDisplayLost() && CloseWindowsOfOthers(title, className);
    }
    bool sizeForeign(const std::vector<DWORD>& processes, bool isLarge) override {
        return !IsDisplayLost() && SizeWindowsOf(processes, isLarge);
    }
    std::string clipboard() override {
        // Shared because std::function wants tasks that can be copied, which a promise can't be.
        const auto text = std::make_shared<std::promise<std::string>>();
        auto answer = text->get_future();
        const bool isAsked = post([=] {
            const std::unique_ptr<char, decltype(SDL_free)> copy(SDL_GetClipboardText(), SDL_free);
            text->set_value(copy ? copy.get() : "");
        });
        // Waits for the display's thread, which therefore must not call this itself. A task that
        // post() has accepted is run even when the display is closing, so the answer comes;
        // otherwise the text is empty.
        return isAsked ? answer.get() : "";
    }

  private:
    struct Frame {
        Frame(const ShownWindow& window, CairoSurface pixels) : look(window), picture(std::move(pixels)) {}
        ShownWindow look;
        CairoSurface picture;
    };

    // --- Any thread ---

    // All under the lock: after the last task SDL is gone, with its events. False when it is too late.
    bool post(std::function<void()> task) {
        if (IsDisplayLost()) return false;
        // close() sets ended_ under the same lock. So a task is either in the queue before that,
        // and the last runTasks() finds it, or it is refused here.
        const std::lock_guard guard(lock_);
        if (ended_) return false;
        tasks_.push_back(std::move(task));
        wake();
        return true;
    }
    void wake() const {
        // It has to match the way in which wait() sleeps. With X that is on the descriptor, whose
        // count stays until it is read, so that a call just before the thread falls asleep isn't
        // lost.
        if (canPlace_) {
            eventfd_write(woken_, 1);
            return;
        }
        SDL_Event event{};
        // No case in handle() knows this event; it only ends SDL_WaitEvent, and the loop then runs
        // the tasks.
        event.type = SDL_USEREVENT;
        SDL_PushEvent(&event);
    }

    // As it looks now; no value when the window has gone, or all of them will at once.
    std::optional<Frame> take(const std::shared_ptr<Frame>& frame) {
        const std::lock_guard guard(lock_);
        const auto waiting = waiting_.find(frame->look.window);
        // The frame has to be the very one of this task. After show, remove and show again the
        // first task would otherwise take the second picture, and the removal queued between them
        // would then erase the window.
        if (ended_ || waiting == waiting_.end() || waiting->second != frame) return std::nullopt;
        waiting_.erase(waiting);
        return *frame;
    }

    // --- The display's thread ---

    int dots(LONG units) const { return static_cast<int>(std::lround(static_cast<double>(units) * scale_)); }
    // With a scale of 1 or more, units that were turned into dots come back unchanged: at 1.5, 7
    // units are 11 dots, and these are 7 units again. The other way round that isn't so, and hence
    // places and sizes are compared in units.
    LONG units(int dots) const { return std::lround(dots / scale_); }
    POINT units(POINT dots) const { return {units(dots.x), units(dots.y)}; }

    void findMonitors() {
        std::vector<Monitor> found;
        const auto inUnits = [this](const SDL_Rect& area) -> RECT {
            // Edges are converted, not widths, so that neighbours still touch. At 1.5 a monitor of
            // 1001 dots beginning at dot 1001 goes from 667 to 1335; its width added to the left
            // edge would give 1334.
            return {units(area.x), units(area.y), units(area.x + area.w), units(area.y + area.h)};
        };
        for (int i = 0; i < SDL_GetNumVideoDisplays(); ++i) {
            SDL_Rect whole{}, work{};
            if (SDL_GetDisplayBounds(i, &whole) == 0 && SDL_GetDisplayUsableBounds(i, &work) == 0)
                found.push_back({inUnits(whole), inUnits(work)});
        }
        // The last known monitors stay when SDL names none. At the start there are none to keep,
        // and run() takes this for a display that can't be used.
        if (found.empty()) return;
        const std::lock_guard guard(lock_);
        monitors_ = std::move(found);
    }

    void run(std::promise<bool>& result) {
        // SDL reads the driver from this when it starts, so it has to come before SDL_Init.
        SDL_SetHint(SDL_HINT_VIDEODRIVER, "x11,wayland");  // others show nothing that a user sees
        // Otherwise SDL would turn SIGINT and SIGTERM into SDL_QUIT, which handle() takes for the
        // end of Wayland.
        SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
        SDL_SetHint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0");  // the program may go on without one
        SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
        // The click that brings a window to the front also reaches the button under it.
        SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");
        SDL_SetHint(SDL_HINT_IME_INTERNAL_EDITING, "1");  // letters that are being composed are shown there
        // Windows have frames of their own, and with Wayland's SDL crashes at the second one.
        SDL_SetHint(SDL_HINT_VIDEO_WAYLAND_ALLOW_LIBDECOR, "0");
        SurviveDisplayErrors();
        bool opened = SDL_Init(SDL_INIT_VIDEO) == 0;
        SurviveDisplayErrors();                     // SDL has put a handler of its own in front
        SDL_EventState(SDL_DROPFILE, SDL_DISABLE);  // no window takes any
        // SDL names no driver when it hasn't started, so opened is tested first. The string_view
        // makes this a comparison of letters rather than of addresses.
        canPlace_ = opened && SDL_GetCurrentVideoDriver() != std::string_view("wayland") && FindX();
        if (canPlace_) {
            scale_ = DesktopScale();  // Wayland counts as we do
            // Rounded up, so that pictures are only ever made smaller: at 1.5 they come with two
            // dots for each unit, and showNow() shrinks them.
            pictureScale_ = static_cast<int>(std::ceil(scale_));
            // SDL leaves these out unless asked; keysFromElsewhere_ listens to them.
            SDL_EventState(SDL_SYSWMEVENT, SDL_ENABLE);
        } else if (opened) {
            keepWindow();
        }
        if (opened) findMonitors();
        opened = !monitors_.empty();
        // From here on other threads may read the scales and canPlace_, so nothing below changes
        // these.
        result.set_value(opened);
        while (opened && !ended_) {
            SDL_Event event;
            if (wait(event)) handle(event);
            runTasks();
        }
        runTasks();  // whoever asked just before the end hears an answer
        // Windows and cursor have to go before SDL_Quit. Left to the destructors of the members,
        // they would be given back to an SDL that has already ended.
        screens_.clear();
        hidden_.reset();
        cursor_.reset();
        SDL_Quit();
    }

    // On Wayland SDL paints through the graphics driver, which comes with the first picture. What is loaded after OpenDisplay
    // ends before it, while this thread still draws. And without any window SDL wouldn't sleep, but look each millisecond.
    void keepWindow() {
        hidden_.reset(SDL_CreateWindow("", 0, 0, 1, 1, SDL_WINDOW_HIDDEN | SDL_WINDOW_ALLOW_HIGHDPI));
        const SDL_Surface* const surface = SDL_GetWindowSurface(hidden_.get());
        if (!surface) return;
        // The window is one unit wide, so the width of its surface is the number of dots for a
        // unit: 2 on a monitor of double density. Without a surface it stays 1.
        pictureScale_ = surface->w;  // as the densest monitor wants it
        SDL_UpdateWindowSurface(hidden_.get());
    }

    // False when there is something else to do.
    bool wait(SDL_Event& event) const {
        if (!canPlace_) return SDL_WaitEvent(&event);
        // What SDL has already read is taken first; sleeping on the connection before that could
        // leave it lying there.
        SDL_PumpEvents();
        if (SDL_PeepEvents(&event, 1, SDL_GETEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT) > 0) return true;
        WaitForX(woken_);
        // The event hasn't been filled in and must not be handled. The loop runs the tasks and
        // then looks for events again.
        return false;
    }

    void runTasks() {
        std::deque<std::function<void()>> tasks;
        {
            const std::lock_guard guard(lock_);
            // The tasks run without the lock: take() needs it, and other threads can go on posting
            // during a slow picture. What they add meanwhile waits for the next turn, for which
            // post() has already woken the loop.
            tasks.swap(tasks_);
        }
        for (const auto& task : tasks) task();
    }

    // Wayland lets no program place its windows. There lists and menus are drawn into their owner's where
    // they fit; others become windows that the user finds beside it.
    const Screen* ownerAround(const ShownWindow& look) const {
        // Gives the owner's Screen when a pop-up is to be drawn into it, else null. It is worked
        // out anew each time, as the owner may have been moved or sized since.
        const auto owner = screens_.find(look.owner);
        if (!look.popUp || canPlace_ || owner == screens_.end()) return nullptr;
        // All of it has to lie inside: from 10 to 110 in an owner from 0 to 400 fits, from 350 to
        // 450 would be cut off and doesn't.
        const bool fits = Intersection(look.place, owner->second.look.place) == look.place;
        return fits ? &owner->second : nullptr;
    }

    void open(Screen& screen) {
        const ShownWindow& look = screen.look;
        const bool popsUp = look.popUp && canPlace_;
        const Uint32 kind = popsUp         ? Uint32{SDL_WINDOW_ALWAYS_ON_TOP | SDL_WINDOW_SKIP_TASKBAR}
                            : look.sizable ? Uint32{SDL_WINDOW_RESIZABLE}
                                           : 0U;
        const Uint32 density = canPlace_ ? 0U : Uint32{SDL_WINDOW_ALLOW_HIGHDPI};
        // For HitTest, which gets only the Screen and not the display.
        screen.scale = scale_;
        // Newer versions of SDL would give a menu the keys, and count its place from its owner.
        SDL_SetHint(SDL_HINT_X11_FORCE_OVERRIDE_REDIRECT, popsUp ? "1" : "0");
        screen.window.reset(SDL_CreateWindow(look.title.c_str(), dots(look.place.left), dots(look.place.top),
                                             dots(Width(look.place)), dots(Height(look.place)),
                                             SDL_WINDOW_BORDERLESS | density | kind));
        // SDL keeps the pointer. That works because a std::map leaves its entries where they are,
        // and an entry takes its window along when it is erased. With X pressFrame() does the test
        // instead.
        if (!canPlace_) SDL_SetWindowHitTest(screen.window.get(), HitTest, &screen);
        const auto owner = screens_.find(look.owner);
        const bool isOwned = owner != screens_.end();
        // This ties a dialog to its owner. A pop-up on X is left out; it passes the keys to its
        // owner instead, in the next line.
        if (isOwned && !popsUp) SDL_SetWindowModalFor(screen.window.get(), owner->second.window.get());
        GiveKeysWithoutManager((isOwned && popsUp ? owner->second : screen).window.get());
    }

    void showNow(const Frame& frame) {
        const ShownWindow& look = frame.look;
        Screen& screen = screens_[look.window];
        // For a new window the former look is an empty one, so the comparisons below find whatever
        // differs from the defaults.
        const ShownWindow before = std::exchange(screen.look, look);
        screen.picture = frame.picture;
        if (const Screen* owner = ownerAround(look)) {
            // It may have been a window of its own until now, when it didn't fit into its owner.
            screen.window.reset();
            return draw(*owner);
        }
        if (!screen.window)
            open(screen);
        else if (look.active && !before.active && SDL_GetKeyboardFocus() != screen.window.get()) {
            // Only when it becomes active and hasn't got the keys yet. Otherwise every new picture
            // would pull the window to the front again.
            SDL_RaiseWindow(screen.window.get());
            GiveKeysWithoutManager(screen.window.get());
        }
        SDL_Window* window = screen.window.get();
        // SDL couldn't create it. The entry stays without a window, and the next picture tries
        // once more.
        if (!window) return;
        if (look.title != before.title) SDL_SetWindowTitle(window, look.title.c_str());
        if (look.icon != before.icon)
            if (const auto icon = SurfaceOf(look.icon.get(), SDL_PIXELFORMAT_ARGB8888))
                SDL_SetWindowIcon(window, icon.get());
        // An empty caret leaves the last place as it is.
        if (look.caret != before.caret && !IsEmpty(look.caret)) {
            const SDL_Rect place{dots(look.caret.left), dots(look.caret.top), dots(Width(look.caret)),
                                 dots(Height(look.caret))};
            SDL_SetTextInputRect(&place);
        }
        if (look.minimized != before.minimized)
            (look.minimized ? SDL_MinimizeWindow : SDL_RestoreWindow)(window);
        int x = 0;
        int y = 0;
        SDL_GetWindowPosition(window, &x, &y);
        // Compared in units, for the user may have left the window between them. At 1.5 dot 100 is
        // unit 67, which would be dot 101; compared in dots, the window would jump by one with the
        // next picture.
        if (units({x, y}) != POINT{look.place.left, look.place.top})
            SDL_SetWindowPosition(window, dots(look.place.left), dots(look.place.top));
        SDL_GetWindowSize(window, &x, &y);
        if (units({x, y}) != POINT{Width(look.place), Height(look.place)})
            SDL_SetWindowSize(window, dots(Width(look.place)), dots(Height(look.place)));
        // Asked again, because the size may just have been changed and the desktop may not have
        // granted it. The picture has to match what the window really has.
        SDL_GetWindowSize(window, &x, &y);
        // Only for scales between whole numbers; at 2 the picture already comes with two dots for
        // each unit. The smaller one is kept, so that painting again needs no scaling.
        if (canPlace_ && scale_ < pictureScale_) screen.picture = Resized(frame.picture, x, y);
        draw(screen);
    }

    // Paints from the pictures that are kept, without asking the program. On X that is the
    // window's own; elsewhere the pop-ups that fit into it are laid over it.
    void draw(const Screen& screen) const {
        if (screen.window && canPlace_) return ShowOnX(screen.window.get(), screen.picture.get());
        SDL_Surface* surface = screen.window ? SDL_GetWindowSurface(screen.window.get()) : nullptr;
        if (!surface) return;
        int width = 0;
        // The width in units against that of the surface in dots gives the density: 600 dots for
        // 300 units make 2.
        SDL_GetWindowSize(screen.window.get(), &width, nullptr);
        const auto inDots = [&](LONG units) {  // of the monitor that it is on
            return static_cast<int>(std::lround(static_cast<double>(units) * surface->w / width));
        };
        const auto add = [&](const Screen& part) {
            const RECT& area = part.look.place;
            // Places are on the screen, so the window's own corner is subtracted; for the window
            // itself that leaves 0, 0.
            SDL_Rect place{inDots(area.left - screen.look.place.left),
                           inDots(area.top - screen.look.place.top), 0, 0};
            const CairoSurface picture = Resized(part.picture, inDots(Width(area)), inDots(Height(area)));
            if (const auto dots = SurfaceOf(picture.get(), SDL_PIXELFORMAT_RGB888))
                SDL_BlitSurface(dots.get(), nullptr, surface, &place);
        };
        // The window first, since each picture covers what is below it.
        add(screen);
        for (const auto& [window, other] : screens_)
            if (ownerAround(other.look) == &screen) add(other);
        SDL_UpdateWindowSurface(screen.window.get());
    }

    // Null for an event that was still under way when its window went. Pop-ups inside their owner
    // have no number of their own and are passed over.
    const Screen* screenOf(Uint32 id) const {
        for (const auto& [handle, screen] : screens_)
            if (screen.window && SDL_GetWindowID(screen.window.get()) == id) return &screen;
        return nullptr;
    }

    void send(Uint32 id, InputEvent event) const {
        const Screen* screen = screenOf(id);
        // The program may have destroyed the window in the meantime, and then the event is
        // dropped. Over a pop-up that is drawn into its owner, the event carries the owner's
        // handle.
        const auto window = screen ? FindHandle<Window>(screen->look.window) : nullptr;
        if (!window) return;
        event.window = screen->look.window;
        // Mouse points come in dots of the window and leave in units of the screen: at 1.5, dot 31
        // in a window at 100 becomes 120. Rounding down keeps the last dot inside, 199 at a scale
        // of 2 being unit 99, and a point just left of the window outside. Other events bring
        // units already.
        if (event.kind == InputEvent::Mouse)
            event.point = {static_cast<LONG>(std::floor(event.point.x / scale_)) + screen->look.place.left,
                           static_cast<LONG>(std::floor(event.point.y / scale_)) + screen->look.place.top};
        window->queue->postInput(event);
    }

    // The wheel's steps travel as 16 bits with a sign: -120 becomes 0xFF88.
    void sendMouse(Uint32 id, UINT message, int x, int y, int wheel = 0) const {
        send(id, {.kind = InputEvent::Mouse,
                  .message = message,
                  .point = {x, y},
                  .value = static_cast<WPARAM>(wheel) & 0xFFFF});
    }

    // A press on the frame may become a double click: the desktop gets it when the mouse is dragged. On
    // Wayland it always has it.
    void pressFrame(const SDL_MouseButtonEvent& button) {
        // Without X the part stays normal, so dragFrame() never acts; there SDL calls HitTest
        // itself.
        const Screen* screen = canPlace_ ? screenOf(button.windowID) : nullptr;
        const bool down = button.type == SDL_MOUSEBUTTONDOWN && button.button == SDL_BUTTON_LEFT;
        const SDL_Point point{button.x, button.y};
        // Any other button, and any release, forgets the part that was held. HitTest only reads
        // the Screen, which is why the const may be cast away.
        framePart_ =
            screen && down ? HitTest(nullptr, &point, const_cast<Screen*>(screen)) : SDL_HITTEST_NORMAL;
        pressedAt_ = {button.x, button.y};
    }

    bool dragFrame(const SDL_MouseMotionEvent& motion) {
        constexpr int steady = 4;  // dots that a hand moves while it clicks
        // After a press at 50, 10 the mouse may go to 53, 13 and it is still a click; at 54, 10 it
        // is a drag.
        if (framePart_ == SDL_HITTEST_NORMAL ||
            (std::abs(motion.x - pressedAt_.x) < steady && std::abs(motion.y - pressedAt_.y) < steady))
            return false;
        // The part is forgotten at the same time, so the desktop is asked once for each press. The
        // caller doesn't send this motion to the program.
        LetDesktopDrag(SDL_GetWindowFromID(motion.windowID), std::exchange(framePart_, SDL_HITTEST_NORMAL));
        return true;
    }

    void handleButton(const SDL_MouseButtonEvent& button) {
        pressFrame(button);
        const bool down = button.type == SDL_MOUSEBUTTONDOWN;
        UINT message = down ? WM_LBUTTONDOWN : WM_LBUTTONUP;
        int key = VK_LBUTTON;
        if (button.button == SDL_BUTTON_RIGHT) {
            message = down ? WM_RBUTTONDOWN : WM_RBUTTONUP;
            key = VK_RBUTTON;
        } else if (button.button == SDL_BUTTON_MIDDLE) {
            message = down ? WM_MBUTTONDOWN : WM_MBUTTONUP;
            key = VK_MBUTTON;
        }
        // Before the message is posted, so that whoever handles it finds the button's new state.
        // It is noted even when the window has gone, or a button would seem to stay down.
        SetKeyDown(key, down);
        sendMouse(button.windowID, message, button.x, button.y);
    }

    void handleKey(const SDL_KeyboardEvent& key) {
        // Noted before keys without a number are left out, because the text that follows from such
        // a key needs it too.
        keyRepeats_ = key.repeat || keysFromElsewhere_.AreRepeated();
        const int number = KeyOf(key.keysym);
        if (!number) return;
        const bool down = key.type == SDL_KEYDOWN;
        SetKeyDown(number, down);
        send(key.windowID, {.kind = down ? InputEvent::KeyDown : InputEvent::KeyUp,
                            .point = {},
                            .value = static_cast<WPARAM>(number),
                            .repeats = keyRepeats_});
    }

    void handleText(const SDL_TextInputEvent& text) const {
        // An access key, or a command that is typed as a key. What KeyOf doesn't know, such as an umlaut, comes here alone.
        const bool alt = GetKeyState(VK_MENU) < 0;
        // With Control held a key is a command, which handleKey() has already sent. The right Alt
        // key isn't in keyTable and so doesn't count as VK_MENU: characters typed with it get
        // through.
        if (GetKeyState(VK_CONTROL) < 0) return;
        // Each character becomes an event of its own. With Alt held an f is dropped here, since it
        // went out as a key, while an umlaut is above 0x7F and is sent.
        for (const char32_t character : Characters(text.text))
            if (!alt || character > 0x7F)
                send(text.windowID,
                     {.kind = InputEvent::Text, .point = {}, .value = character, .repeats = keyRepeats_});
    }

    void handleWindow(const SDL_WindowEvent& change) const {
        // Means something only for the events that bring a place or a size; the others don't look
        // at it.
        const POINT point = units({change.data1, change.data2});
        const Screen* screen = screenOf(change.windowID);
        if (!screen) return;
        const RECT& place = screen->look.place;
        const bool hasKeys =
            SDL_GetKeyboardFocus() == screen->window.get();  // by now; it may have moved twice
        switch (change.event) {
            case SDL_WINDOWEVENT_CLOSE:
                return send(change.windowID, {.kind = InputEvent::Close, .point = {}});
            case SDL_WINDOWEVENT_FOCUS_GAINED:
                if (hasKeys) send(change.windowID, {.kind = InputEvent::Activate, .point = {}});
                return;
            case SDL_WINDOWEVENT_FOCUS_LOST:
                // A list that is a window of its own has taken the focus from its owner.
                if (canPlace_ && !hasKeys)
                    send(change.windowID, {.kind = InputEvent::Deactivate, .point = {}});
                return;
            case SDL_WINDOWEVENT_RESTORED:
                return send(change.windowID, {.kind = InputEvent::Restored, .point = {}});
            case SDL_WINDOWEVENT_LEAVE: return sendMouse(change.windowID, WM_MOUSELEAVE, 0, 0);
            case SDL_WINDOWEVENT_MOVED:
                // SDL also reports the moves that showNow() has made. The look was stored before
                // them, so these are found equal here and don't go back to the program as if the
                // user had moved the window.
                if (point != POINT{place.left, place.top})
                    send(change.windowID, {.kind = InputEvent::Moved, .point = point});
                return;
            case SDL_WINDOWEVENT_SIZE_CHANGED:
                if (point != POINT{Width(place), Height(place)})
                    send(change.windowID, {.kind = InputEvent::Resized, .point = point});
                else if (!canPlace_)
                    draw(*screen);  // another monitor may have other dots
                return;
            // The last picture is kept in the Screen, so the program needn't paint again.
            case SDL_WINDOWEVENT_EXPOSED: return draw(*screen);
        }
    }

    void handle(const SDL_Event& event) {
        // Win32 counts 120 for each notch of the wheel; one notch back gives -120.
        constexpr int wheelStep = 120;
        switch (event.type) {
            case SDL_MOUSEMOTION:
                if (dragFrame(event.motion)) return;
                return sendMouse(event.motion.windowID, WM_MOUSEMOVE, event.motion.x, event.motion.y);
            case SDL_MOUSEBUTTONDOWN:
            case SDL_MOUSEBUTTONUP: return handleButton(event.button);
            case SDL_MOUSEWHEEL:
                return sendMouse(event.wheel.windowID, WM_MOUSEWHEEL, event.wheel.mouseX, event.wheel.mouseY,
                                 event.wheel.y * wheelStep);
            case SDL_KEYDOWN:
            case SDL_KEYUP: return handleKey(event.key);
            case SDL_TEXTINPUT: return handleText(event.text);
            case SDL_WINDOWEVENT: return handleWindow(event.window);
            case SDL_DISPLAYEVENT: return findMonitors();
            case SDL_SYSWMEVENT: return keysFromElsewhere_.Hear(event.syswm);
            case SDL_QUIT:
                // The hints in run() keep signals and the closing of the last window from sending
                // this event.
                if (!canPlace_) EndWithDisplay();  // Wayland has gone
                return;
        }
    }

    // For tasks_, waiting_, monitors_ and the setting of ended_. What only the display's thread
    // touches, such as screens_, does without.
    std::mutex lock_;
    std::deque<std::function<void()>> tasks_;
    // The newest picture of each window that hasn't been shown yet; its task holds the same frame.
    std::map<HWND, std::shared_ptr<Frame>> waiting_;
    // A map, because draw() and the hit test hold pointers to its entries while others come and
    // go.
    std::map<HWND, Screen> screens_;
    std::unique_ptr<SDL_Window, decltype(SDL_DestroyWindow)> hidden_{nullptr, SDL_DestroyWindow};
    std::unique_ptr<SDL_Cursor, decltype(SDL_FreeCursor)> cursor_{nullptr, SDL_FreeCursor};
    std::vector<Monitor> monitors_;
    double scale_ = 1;      // dots for each unit
    int pictureScale_ = 1;  // the same for pictures
    bool isOpen_ = false;
    bool canPlace_ = true;
    SDL_HitTestResult framePart_ = SDL_HITTEST_NORMAL;  // that the mouse holds
    POINT pressedAt_;
    KeysFromElsewhere keysFromElsewhere_;
    bool keyRepeats_ = false;  // the last one
    // Closed in programs that this one starts, and never blocking whoever writes to it.
    const Descriptor woken_{eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)};
    // Atomic because the loop reads it without the lock.
    std::atomic<bool> ended_ = false;
    std::thread thread_;
};

}  // namespace

// The plain C name lets the module's user look it up after loading. The first call starts the
// display and waits for it; later ones get the same display, or null again if it couldn't be
// opened.
extern "C" __attribute__((visibility("default"))) Display* OpenDisplay() {
    static Lasting<SdlDisplay> display;
    static const struct AtEnd {
        // Calls that come after this find ended_ set: post() refuses their tasks, and the
        // clipboard is empty.
        ~AtEnd() { display->close(); }
    } atEnd;
    return display->isOpen() ? &*display : nullptr;
}

}  // namespace desktop
