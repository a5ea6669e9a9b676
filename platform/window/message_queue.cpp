#include "platform/window/message_queue.h"

#include <pthread.h>

#include <algorithm>
#include <map>

#include "platform/system/lasting.h"
#include "platform/system/threads.h"
#include "platform/system/time.h"

namespace {

constexpr std::size_t mostPosted = 10000;
constexpr DWORD shortestTimer = 10;

struct Queues {
    std::mutex lock;
    std::map<DWORD, std::shared_ptr<MessageQueue>> byThread;
};

Queues& AllQueues() {
    static Lasting<Queues> queues;
    return *queues;
}

LONG Until(DWORD due, DWORD now) {
    return static_cast<LONG>(due - now);
}

thread_local MessageQueue* currentQueue = nullptr;

// A forked child has but one thread, with another number.
const int renewed = pthread_atfork(nullptr, nullptr, [] {
    currentQueue = nullptr;
    std::construct_at(&AllQueues());
});

}  // namespace

// A call from another thread. It outlives an impatient caller.
struct MessageQueue::SentCall {
    std::function<LRESULT()> action;
    Event done{Event::Manual};
    std::optional<LRESULT> result;  // written before `done` is set
    std::atomic<bool> given_up = false;
};

bool MessageFilter::takes(HWND target, UINT message) const {
    if ((first || last) && (message < first || message > last)) return false;
    return !window || target == window || IsChild(window, target);
}

MessageQueue& MessageQueue::Current() {
    if (currentQueue) return *currentQueue;
    const auto queue = std::make_shared<MessageQueue>(GetCurrentThreadId());
    {
        const std::lock_guard guard(AllQueues().lock);
        AllQueues().byThread[queue->thread()] = queue;
    }
    AtThreadExit([queue] { queue->close(); });
    currentQueue = queue.get();
    return *currentQueue;
}

std::shared_ptr<MessageQueue> MessageQueue::OfThread(DWORD thread) {
    const std::lock_guard guard(AllQueues().lock);
    const auto found = AllQueues().byThread.find(thread);
    return found == AllQueues().byThread.end() ? nullptr : found->second;
}

// Windows end with their thread, without a word to their procedures: the module that holds those may be gone.
void MessageQueue::close() {
    {
        const std::lock_guard guard(AllQueues().lock);
        AllQueues().byThread.erase(thread_);
    }
    std::deque<std::shared_ptr<SentCall>> unanswered;
    {
        const std::lock_guard guard(lock_);
        closed_ = true;
        unanswered.swap(sent_);
        posted_.clear();
        timers_.clear();
    }
    for (const auto& call : unanswered) call->done.Set();
    DropWindowsOf(*this);
    currentQueue = nullptr;
}

// --- Posting ---

void MessageQueue::wake() {
    if (woken_) return;
    woken_ = true;
    newInput_.Set();
}

bool MessageQueue::post(const MSG& message) {
    const std::lock_guard guard(lock_);
    if (closed_ || posted_.size() >= mostPosted) return false;
    posted_.push_back(message);
    posted_.back().time = GetTickCount();
    wake();
    return true;
}

void MessageQueue::postInput(const InputEvent& event) {
    const std::lock_guard guard(lock_);
    if (closed_) return;
    const bool moving = event.kind == InputEvent::Mouse && event.message == WM_MOUSEMOVE;
    if (moving && !input_.empty() && input_.back().kind == event.kind &&
        input_.back().message == event.message)
        input_.back() = event;
    else
        input_.push_back(event);
    input_.back().held = KeysHeldNow();
    wake();
}

void MessageQueue::postQuit(int exitCode) {
    const std::lock_guard guard(lock_);
    quit_ = exitCode;
    wake();
}

void MessageQueue::wakeToPaint() {
    const std::lock_guard guard(lock_);
    if (paintDue_) return;
    paintDue_ = true;
    wake();
}

bool MessageQueue::isIdle() {
    const std::lock_guard guard(lock_);
    return posted_.empty() && input_.empty();
}

// --- Calls between threads ---

bool MessageQueue::addCall(const std::shared_ptr<SentCall>& call) {
    const std::lock_guard guard(lock_);
    if (closed_) return false;
    sent_.push_back(call);
    if (sent_.size() == 1) sentWaits_.Set();
    wake();
    return true;
}

std::optional<LRESULT> MessageQueue::call(std::function<LRESULT()> action, DWORD timeout, bool serve) {
    if (&Current() == this) return action();
    const auto call = std::make_shared<SentCall>();
    call->action = std::move(action);
    if (!addCall(call)) return std::nullopt;

    const bool answered = serve ? Current().waitServing(call->done, timeout)
                                : WaitForAny({&call->done}, timeout) == WAIT_OBJECT_0;
    if (answered) return call->result;
    call->given_up = true;
    return std::nullopt;
}

bool MessageQueue::waitServing(Waitable& answer, DWORD timeout) {
    const Deadline deadline(timeout);
    for (;;) {
        const DWORD ended = WaitForAny({&answer, &sentWaits_}, deadline.Left());
        if (ended != WAIT_OBJECT_0 + 1) return ended == WAIT_OBJECT_0;
        serveSent();
    }
}

void MessageQueue::callWithoutWaiting(std::function<LRESULT()> action) {
    const auto call = std::make_shared<SentCall>();
    call->action = std::move(action);
    addCall(call);
}

void MessageQueue::serveSent() {
    for (;;) {
        std::shared_ptr<SentCall> call;
        {
            const std::lock_guard guard(lock_);
            if (sent_.empty()) return;
            call = std::move(sent_.front());
            sent_.pop_front();
            if (sent_.empty()) sentWaits_.Reset();
        }
        if (call->given_up) continue;
        // Whatever happens in the window procedure, the caller is let go.
        struct Answer {
            MessageQueue& queue;
            SentCall& call;
            ~Answer() {
                --queue.servingSent;
                call.done.Set();
            }
        } answer{*this, *call};
        ++servingSent;
        call->result = call->action();
    }
}

// --- Fetching ---

bool MessageQueue::fetch(MSG& message, const MessageFilter& filter, bool remove) {
    {
        const std::lock_guard guard(lock_);
        // What comes from now on sets it again.
        if (woken_) newInput_.Reset();
        woken_ = false;
    }
    do {
        serveSent();
        if (fetchPosted(message, filter, remove)) return true;
    } while (translateInput());
    return fetchQuit(message, remove) || fetchPaint(message, filter) || fetchTimer(message, filter, remove);
}

bool MessageQueue::fetchPosted(MSG& message, const MessageFilter& filter, bool remove) {
    std::unique_lock guard(lock_);
    for (std::size_t i = 0; i < posted_.size(); ++i) {
        message = posted_[i];
        guard.unlock();  // the filter looks at windows; others only add to the end meanwhile
        const bool taken = filter.takes(message.hwnd, message.message);
        guard.lock();
        if (!taken) continue;
        if (remove) posted_.erase(posted_.begin() + static_cast<std::ptrdiff_t>(i));
        return true;
    }
    return false;
}

bool MessageQueue::translateInput() {
    InputEvent event;
    {
        const std::lock_guard guard(lock_);
        if (input_.empty()) {
            SeeKeysAsOf(std::nullopt);
            return false;
        }
        event = input_.front();
        input_.pop_front();
    }
    SeeKeysAsOf(event.held);
    TranslateInput(*this, event);
    return true;
}

bool MessageQueue::fetchQuit(MSG& message, bool remove) {
    const std::lock_guard guard(lock_);
    if (!quit_) return false;
    message = {.hwnd = 0, .message = WM_QUIT, .wParam = static_cast<WPARAM>(*quit_)};
    if (remove) quit_.reset();
    return true;
}

bool MessageQueue::fetchPaint(MSG& message, const MessageFilter& filter) {
    if (!filter.takes(filter.window, WM_PAINT)) return false;
    {
        const std::lock_guard guard(lock_);
        if (!paintDue_) return false;
        paintDue_ = false;  // what is invalidated from now on sets it again
    }
    const HWND window = NextToPaint(*this, filter.window);
    if (window || filter.window) {
        const std::lock_guard guard(lock_);
        paintDue_ = true;
    }
    if (window) message = {.hwnd = window, .message = WM_PAINT};
    return window != 0;
}

// --- Timers ---

MessageQueue::Timer* MessageQueue::findTimer(HWND window, UINT_PTR id) {
    const auto found =
        std::ranges::find_if(timers_, [&](const Timer& t) { return t.window == window && t.id == id; });
    return found == timers_.end() ? nullptr : &*found;
}

UINT_PTR MessageQueue::setTimer(HWND window, UINT_PTR id, UINT milliseconds, TIMERPROC callback) {
    const DWORD interval = std::max<DWORD>(milliseconds, shortestTimer);
    const std::lock_guard guard(lock_);
    Timer* timer = findTimer(window, id);
    if (!timer) {
        static std::atomic<UINT_PTR> lastNumber = 0x7000;
        timer = &timers_.emplace_back(Timer{window, window ? id : ++lastNumber, 0, 0, nullptr});
    }
    timer->interval = interval;
    timer->due = GetTickCount() + interval;
    timer->callback = callback;
    wake();
    return window ? 1 : timer->id;
}

bool MessageQueue::killTimer(HWND window, UINT_PTR id) {
    const std::lock_guard guard(lock_);
    return std::erase_if(timers_, [&](const Timer& t) { return t.window == window && t.id == id; }) > 0;
}

bool MessageQueue::hasTimer(HWND window, UINT_PTR id) {
    const std::lock_guard guard(lock_);
    return findTimer(window, id);
}

void MessageQueue::forgetWindow(HWND window) {
    const std::lock_guard guard(lock_);
    std::erase_if(timers_, [&](const Timer& t) { return t.window == window; });
    std::erase_if(posted_, [&](const MSG& message) { return message.hwnd == window; });
}

DWORD MessageQueue::untilNextTimer() {
    const std::lock_guard guard(lock_);
    const DWORD now = GetTickCount();
    DWORD left = INFINITE;
    for (const Timer& timer : timers_)
        left = std::min(left, static_cast<DWORD>(std::max<LONG>(Until(timer.due, now), 0)));
    return left;
}

bool MessageQueue::fetchTimer(MSG& message, const MessageFilter& filter, bool remove) {
    const DWORD now = GetTickCount();  // one for all: an order that changes while it is made is none
    const auto left = [now](const Timer& timer) { return Until(timer.due, now); };
    std::vector<Timer> due;
    {
        const std::lock_guard guard(lock_);
        std::ranges::copy_if(timers_, std::back_inserter(due), [&](const Timer& t) { return left(t) <= 0; });
    }
    std::ranges::sort(due, std::less(), left);
    const auto found =
        std::ranges::find_if(due, [&](const Timer& timer) { return filter.takes(timer.window, WM_TIMER); });
    if (found == due.end()) return false;
    message = {.hwnd = found->window,
               .message = WM_TIMER,
               .wParam = found->id,
               .lParam = reinterpret_cast<LPARAM>(found->callback),
               .time = GetTickCount()};
    const std::lock_guard guard(lock_);
    if (Timer* timer = remove ? findTimer(found->window, found->id) : nullptr)
        timer->due = GetTickCount() + timer->interval;
    return true;
}

void MessageQueue::wait(DWORD milliseconds) {
    PresentChanges();
    WaitForAny({&newInput_}, std::min(milliseconds, untilNextTimer()));
}
