// The pointer's shapes.
#include <map>

#include "platform/system/lasting.h"
#include "platform/window/display.h"
#include "platform/window/input.h"
#include "platform/window/message_queue.h"

namespace {

// Hands out one shared handle for each pointer shape and keeps the current one in the message
// queue. The display hears of a shape only when the handle changes and a display is already open.
struct Cursor : HandleObject {
    explicit Cursor(int shape) : number(shape) {}
    int number;  // as in IDC_...
};

// The pointer itself carries the number, so it must never be read as text.
int NumberOf(const char* name) {
    return static_cast<int>(reinterpret_cast<std::uintptr_t>(name));
}

}  // namespace

HCURSOR LoadCursor(HINSTANCE module, const char* name) {
    static std::mutex lock;
    static Lasting<std::map<int, HCURSOR>> shared;
    // Any cursor from a module becomes the hand, whatever its name.
    const int number = NumberOf(module ? IDC_HAND : name);
    const std::lock_guard guard(lock);
    HCURSOR& cursor = (*shared)[number];
    if (!cursor) cursor = AddHandle(std::make_shared<Cursor>(number));
    return cursor;
}

HCURSOR SetCursor(HCURSOR cursor) {
    const HCURSOR before = std::exchange(MessageQueue::Current().cursor, cursor);
    if (Display* display = before != cursor ? Display::IfOpen() : nullptr) {
        const auto shape = FindHandle<Cursor>(cursor);
        // A handle that is no cursor, 0 included, gives shape 0.
        display->setCursor(shape ? shape->number : 0);
    }
    return before;
}
