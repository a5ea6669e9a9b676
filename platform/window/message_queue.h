// The message queue of one thread. For platform/window alone.
#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "platform/system/waitable.h"
#include "platform/window/keyboard.h"
#include "platform/window/message.h"
#include "platform/window/window_object.h"

// What a display or a test's hand has done; the window's thread makes messages of it (input_events.cpp).
struct InputEvent {
    enum Kind {
        Mouse,
        KeyDown,
        KeyUp,
        Text,
        Close,
        Activate,
        Deactivate,
        Restored,
        Moved,
        Resized
    } kind = Mouse;
    HWND window = 0;   // top-level
    UINT message = 0;  // Mouse: WM_MOUSEMOVE, WM_LBUTTONDOWN ...
    POINT point;       // Mouse and Moved: on the screen; Resized: width and height
    WPARAM value = 0;  // Mouse: wheel movement; keys: VK_...; Text: a character
    HeldKeys held{};   // when it was posted
    bool repeats = false;  // KeyDown and Text: the key is held
};

struct MessageFilter {
    HWND window = 0;  // and its children
    UINT first = 0;
    UINT last = 0;

    bool takes(HWND target, UINT message) const;
};

class MessageQueue : public std::enable_shared_from_this<MessageQueue> {
  public:
    // Made when the thread asks for the first time; closed when the thread ends.
    static MessageQueue& Current();
    static std::shared_ptr<MessageQueue> OfThread(DWORD thread);  // null when it has none

    explicit MessageQueue(DWORD thread) : thread_(thread) {}
    DWORD thread() const { return thread_; }

    // --- Any thread ---

    bool post(const MSG& message);  // false when the queue is full or its thread has ended
    void postInput(const InputEvent& event);
    void postQuit(int exitCode);
    void wakeToPaint();
    // Runs the call on the queue's thread and waits for it. No value when the time runs out or the thread
    // ends.
    std::optional<LRESULT> call(std::function<LRESULT()> action, DWORD timeout = INFINITE, bool serve = true);
    void callWithoutWaiting(std::function<LRESULT()> action);
    bool isIdle();  // nothing posted and no input waits

    UINT_PTR setTimer(HWND window, UINT_PTR id, UINT milliseconds, TIMERPROC callback);
    bool killTimer(HWND window, UINT_PTR id);
    bool hasTimer(HWND window, UINT_PTR id);
    void forgetWindow(HWND window);  // its messages and timers

    // --- The queue's own thread ---

    bool fetch(MSG& message, const MessageFilter& filter, bool remove);
    void wait(DWORD milliseconds = INFINITE);  // until something new has come or a timer is due
    void serveSent();
    bool waitServing(Waitable& answer, DWORD timeout);  // serves what others send meanwhile
    Event& newInput() { return newInput_; }
    DWORD untilNextTimer();

    // Focus and mouse belong to a thread, as windows do.
    HWND focus = 0;
    HWND active = 0;
    HWND capture = 0;
    HCURSOR cursor = 0;
    int servingSent = 0;
    DWORD messageTime = 0;
    POINT messagePoint;
    std::vector<std::pair<HHOOK, HOOKPROC>> hooks;  // the newest first
    std::size_t runningHook = 0;

  private:
    struct SentCall;
    struct Timer {
        HWND window;
        UINT_PTR id;
        DWORD interval;
        DWORD due;  // GetTickCount, which wraps
        TIMERPROC callback;
    };

    void close();  // at the thread's end
    void wake();   // under the lock
    bool addCall(const std::shared_ptr<SentCall>& call);
    bool fetchPosted(MSG& message, const MessageFilter& filter, bool remove);
    bool fetchQuit(MSG& message, bool remove);
    bool fetchPaint(MSG& message, const MessageFilter& filter);
    bool fetchTimer(MSG& message, const MessageFilter& filter, bool remove);
    bool translateInput();
    Timer* findTimer(HWND window, UINT_PTR id);  // under the lock

    const DWORD thread_;
    std::mutex lock_;
    bool closed_ = false;
    bool woken_ = false;
    std::deque<MSG> posted_;
    std::deque<InputEvent> input_;
    std::deque<std::shared_ptr<SentCall>> sent_;
    std::vector<Timer> timers_;
    std::optional<int> quit_;
    bool paintDue_ = false;
    Event newInput_{Event::Manual};
    Event sentWaits_{Event::Manual};
};

// Turns an event into a posted message, or deals with it at once.
void TranslateInput(MessageQueue& queue, const InputEvent& event);
