// The display on SDL: one thread owns all its windows, shows the pictures that it is given and posts what the
// user does. A module of its own, because only programs with a screen should load what SDL needs.
#include "platform/window/display.h"

#include <SDL2/SDL.h>

#include <algorithm>
#include <deque>
#include <functional>
#include <future>
#include <map>
#include <mutex>
#include <thread>

#include "platform/drawing/rectangles.h"
#include "platform/window/desktop.h"
#include "platform/window/input.h"
#include "platform/window/keyboard.h"
#include "platform/window/message_queue.h"

namespace {

constexpr int resizeBorder = 6;

struct KeyPair {
    SDL_Keycode code;
    int key;
};

constexpr KeyPair keyTable[] = {
    {SDLK_BACKSPACE, VK_BACK},   {SDLK_TAB, VK_TAB},
    {SDLK_RETURN, VK_RETURN},    {SDLK_KP_ENTER, VK_RETURN},
    {SDLK_LSHIFT, VK_SHIFT},     {SDLK_RSHIFT, VK_SHIFT},
    {SDLK_LCTRL, VK_CONTROL},    {SDLK_RCTRL, VK_CONTROL},
    {SDLK_LALT, VK_MENU},        {SDLK_RALT, VK_MENU},
    {SDLK_PAUSE, VK_PAUSE},      {SDLK_CAPSLOCK, VK_CAPITAL},
    {SDLK_ESCAPE, VK_ESCAPE},    {SDLK_SPACE, VK_SPACE},
    {SDLK_PAGEUP, VK_PRIOR},     {SDLK_PAGEDOWN, VK_NEXT},
    {SDLK_END, VK_END},          {SDLK_HOME, VK_HOME},
    {SDLK_LEFT, VK_LEFT},        {SDLK_UP, VK_UP},
    {SDLK_RIGHT, VK_RIGHT},      {SDLK_DOWN, VK_DOWN},
    {SDLK_INSERT, VK_INSERT},    {SDLK_DELETE, VK_DELETE},
    {SDLK_APPLICATION, VK_APPS}, {SDLK_KP_MULTIPLY, VK_MULTIPLY},
    {SDLK_KP_PLUS, VK_ADD},      {SDLK_KP_MINUS, VK_SUBTRACT},
    {SDLK_KP_DIVIDE, VK_DIVIDE},
};

int KeyOf(SDL_Keycode code) {
    if (code >= 'a' && code <= 'z') return code - 'a' + 'A';
    if (code >= '0' && code <= '9') return code;
    if (code >= SDLK_F1 && code <= SDLK_F12) return code - SDLK_F1 + VK_F1;
    if (code >= SDLK_KP_1 && code <= SDLK_KP_9) return code - SDLK_KP_1 + VK_NUMPAD0 + 1;
    const auto found = std::ranges::find(keyTable, code, &KeyPair::code);
    return found == std::end(keyTable) ? 0 : found->key;
}

struct CursorPair {
    const char* name;
    SDL_SystemCursor shape;
};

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

struct Screen {
    ShownWindow look;
    std::unique_ptr<SDL_Window, decltype(&SDL_DestroyWindow)> window{nullptr, SDL_DestroyWindow};
};

// By the caption a window is moved, by its border it is sized.
SDL_HitTestResult HitTest(SDL_Window*, const SDL_Point* point, void* data) {
    const ShownWindow& look = static_cast<const Screen*>(data)->look;
    if (look.sizable) {
        const bool left = point->x < resizeBorder;
        const bool right = point->x >= Width(look.place) - resizeBorder;
        const bool top = point->y < resizeBorder;
        const bool bottom = point->y >= Height(look.place) - resizeBorder;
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
    return Contains(look.caption, {point->x, point->y}) ? SDL_HITTEST_DRAGGABLE : SDL_HITTEST_NORMAL;
}

class SdlDisplay final : public Display {
  public:
    SdlDisplay() {
        std::promise<SIZE> size;
        thread_ = std::thread([&] { run(size); });
        size_ = size.get_future().get();
    }
    ~SdlDisplay() override {
        post([this] { ended_ = true; });
        thread_.join();
    }

    SIZE size() override { return size_; }

    void show(const ShownWindow& look, cairo_surface_t* picture) override {
        cairo_surface_flush(picture);
        const int width = cairo_image_surface_get_width(picture);
        const int height = cairo_image_surface_get_height(picture);
        const auto* rows = cairo_image_surface_get_data(picture);
        const auto pitch = static_cast<std::size_t>(cairo_image_surface_get_stride(picture));
        const auto pixels = std::make_shared<std::vector<unsigned char>>(
            rows, rows + pitch * static_cast<std::size_t>(height));
        post([=, this] { showNow(look, *pixels, width, height, static_cast<int>(pitch)); });
    }
    void remove(HWND window) override {
        post([=, this] { screens_.erase(window); });
    }
    void setCursor(int number) override {
        post([=, this] {
            cursor_.reset(SDL_CreateSystemCursor(ShapeOf(number)));
            SDL_SetCursor(cursor_.get());
        });
    }
    void setClipboard(const std::string& text) override {
        post([=] { SDL_SetClipboardText(text.c_str()); });
    }
    std::string clipboard() override {
        const auto text = std::make_shared<std::promise<std::string>>();
        auto answer = text->get_future();
        post([=] {
            const std::unique_ptr<char, decltype(&SDL_free)> copy(SDL_GetClipboardText(), SDL_free);
            text->set_value(copy ? copy.get() : "");
        });
        return answer.get();
    }

  private:
    // --- Any thread ---

    void post(std::function<void()> task) {
        {
            const std::lock_guard guard(lock_);
            tasks_.push_back(std::move(task));
        }
        SDL_Event wake{};
        wake.type = SDL_USEREVENT;
        SDL_PushEvent(&wake);
    }

    // --- The display's thread ---

    void run(std::promise<SIZE>& size) {
        SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
        SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
        SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");
        SDL_Rect screen{};
        const bool opened = SDL_Init(SDL_INIT_VIDEO) == 0 && SDL_GetDisplayUsableBounds(0, &screen) == 0;
        size.set_value({screen.w, screen.h});
        while (!ended_) {
            SDL_Event event;
            // Without a display tasks are still taken, until the owner of this object ends it.
            if (!opened)
                SDL_Delay(1);
            else if (SDL_WaitEvent(&event))
                handle(event);
            runTasks();
        }
        screens_.clear();
        cursor_.reset();
        SDL_Quit();
    }

    void runTasks() {
        std::deque<std::function<void()>> tasks;
        {
            const std::lock_guard guard(lock_);
            tasks.swap(tasks_);
        }
        for (const auto& task : tasks) task();
    }

    void open(Screen& screen) {
        const ShownWindow& look = screen.look;
        const Uint32 kind =
            look.popUp ? Uint32{SDL_WINDOW_POPUP_MENU | SDL_WINDOW_ALWAYS_ON_TOP | SDL_WINDOW_SKIP_TASKBAR}
            : look.sizable ? Uint32{SDL_WINDOW_RESIZABLE}
                           : 0U;
        screen.window.reset(SDL_CreateWindow(look.title.c_str(), look.place.left, look.place.top,
                                             Width(look.place), Height(look.place),
                                             SDL_WINDOW_BORDERLESS | kind));
        SDL_SetWindowHitTest(screen.window.get(), HitTest, &screen);
        const auto owner = screens_.find(look.owner);
        if (!look.popUp && owner != screens_.end())
            SDL_SetWindowModalFor(screen.window.get(), owner->second.window.get());
    }

    void showNow(const ShownWindow& look, std::vector<unsigned char>& pixels, int width, int height,
                 int pitch) {
        Screen& screen = screens_[look.window];
        const ShownWindow before = std::exchange(screen.look, look);
        if (!screen.window) open(screen);
        SDL_Window* window = screen.window.get();
        if (!window) return;
        if (look.title != before.title) SDL_SetWindowTitle(window, look.title.c_str());
        if (look.minimized != before.minimized)
            (look.minimized ? SDL_MinimizeWindow : SDL_RestoreWindow)(window);
        int x = 0;
        int y = 0;
        SDL_GetWindowPosition(window, &x, &y);
        if (x != look.place.left || y != look.place.top)
            SDL_SetWindowPosition(window, look.place.left, look.place.top);
        SDL_GetWindowSize(window, &x, &y);
        if (x != width || y != height) SDL_SetWindowSize(window, width, height);

        const std::unique_ptr<SDL_Surface, decltype(&SDL_FreeSurface)> picture(
            SDL_CreateRGBSurfaceWithFormatFrom(pixels.data(), width, height, 32, pitch,
                                               SDL_PIXELFORMAT_RGB888),
            SDL_FreeSurface);
        SDL_Surface* surface = SDL_GetWindowSurface(window);
        if (!surface || !picture) return;
        SDL_BlitSurface(picture.get(), nullptr, surface, nullptr);
        SDL_UpdateWindowSurface(window);
    }

    const Screen* screenOf(Uint32 id) const {
        for (const auto& [handle, screen] : screens_)
            if (screen.window && SDL_GetWindowID(screen.window.get()) == id) return &screen;
        return nullptr;
    }

    void send(Uint32 id, InputEvent event) const {
        const Screen* screen = screenOf(id);
        const auto window = screen ? FindHandle<Window>(screen->look.window) : nullptr;
        if (!window) return;
        event.window = screen->look.window;
        if (event.kind == InputEvent::Mouse)
            event.point = {event.point.x + screen->look.place.left, event.point.y + screen->look.place.top};
        window->queue->postInput(event);
    }

    void sendMouse(Uint32 id, UINT message, int x, int y, int wheel = 0) const {
        send(id, {.kind = InputEvent::Mouse,
                  .message = message,
                  .point = {x, y},
                  .value = static_cast<WPARAM>(wheel) & 0xFFFF});
    }

    void handleButton(const SDL_MouseButtonEvent& button) const {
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
        SetKeyDown(key, down);
        sendMouse(button.windowID, message, button.x, button.y);
    }

    void handleKey(const SDL_KeyboardEvent& key) const {
        const int number = KeyOf(key.keysym.sym);
        if (!number) return;
        const bool down = key.type == SDL_KEYDOWN;
        SetKeyDown(number, down);
        send(key.windowID, {.kind = down ? InputEvent::KeyDown : InputEvent::KeyUp,
                            .point = {},
                            .value = static_cast<WPARAM>(number)});
    }

    void handleText(const SDL_TextInputEvent& text) const {
        for (const char16_t unit : Widen(text.text))
            send(text.windowID, {.kind = InputEvent::Text, .point = {}, .value = unit});
    }

    void handleWindow(const SDL_WindowEvent& change) const {
        const POINT point{change.data1, change.data2};
        const Screen* screen = screenOf(change.windowID);
        if (!screen) return;
        const RECT& place = screen->look.place;
        switch (change.event) {
            case SDL_WINDOWEVENT_CLOSE:
                return send(change.windowID, {.kind = InputEvent::Close, .point = {}});
            case SDL_WINDOWEVENT_FOCUS_GAINED:
                return send(change.windowID, {.kind = InputEvent::Activate, .point = {}});
            case SDL_WINDOWEVENT_LEAVE: return sendMouse(change.windowID, WM_MOUSELEAVE, 0, 0);
            case SDL_WINDOWEVENT_MOVED:
                if (point != POINT{place.left, place.top})
                    send(change.windowID, {.kind = InputEvent::Moved, .point = point});
                return;
            case SDL_WINDOWEVENT_SIZE_CHANGED:
                if (point != POINT{Width(place), Height(place)})
                    send(change.windowID, {.kind = InputEvent::Resized, .point = point});
                return;
            case SDL_WINDOWEVENT_EXPOSED: SDL_UpdateWindowSurface(screen->window.get()); return;
        }
    }

    void handle(const SDL_Event& event) const {
        constexpr int wheelStep = 120;
        switch (event.type) {
            case SDL_MOUSEMOTION:
                return sendMouse(event.motion.windowID, WM_MOUSEMOVE, event.motion.x, event.motion.y);
            case SDL_MOUSEBUTTONDOWN:
            case SDL_MOUSEBUTTONUP: return handleButton(event.button);
            case SDL_MOUSEWHEEL:
                return sendMouse(event.wheel.windowID, WM_MOUSEWHEEL, event.wheel.mouseX, event.wheel.mouseY,
                                 event.wheel.y * wheelStep);
            case SDL_KEYDOWN:
            case SDL_KEYUP: return handleKey(event.key);
            case SDL_DROPFILE: {
                const std::unique_ptr<char, decltype(&SDL_free)> file(event.drop.file, SDL_free);
                if (const Screen* screen = screenOf(event.drop.windowID))
                    DropFiles(screen->look.window, {file.get()});
                return;
            }
            case SDL_TEXTINPUT: return handleText(event.text);
            case SDL_WINDOWEVENT: return handleWindow(event.window);
        }
    }

    std::mutex lock_;
    std::deque<std::function<void()>> tasks_;
    std::map<HWND, Screen> screens_;
    std::unique_ptr<SDL_Cursor, decltype(&SDL_FreeCursor)> cursor_{nullptr, SDL_FreeCursor};
    SIZE size_;
    bool ended_ = false;
    std::thread thread_;
};

}  // namespace

extern "C" __attribute__((visibility("default"))) Display* OpenDisplay() {
    static SdlDisplay display;
    return display.size().cx > 0 ? &display : nullptr;
}
