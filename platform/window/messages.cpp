// Sending, posting and fetching messages.
#include <algorithm>
#include <map>

#include "platform/system/errors.h"
#include "platform/system/lasting.h"
#include "platform/system/text.h"
#include "platform/system/threads.h"
#include "platform/system/time.h"
#include "platform/window/control_hooks.h"
#include "platform/window/input.h"
#include "platform/window/message_queue.h"
#include "platform/window/other_programs.h"

namespace {

constexpr DWORD ERROR_INVALID_THREAD_ID = 1444;
constexpr DWORD ERROR_NOT_ENOUGH_QUOTA = 1816;

LRESULT CallHook(std::size_t index, int code, WPARAM wParam, LPARAM lParam) {
    MessageQueue& queue = MessageQueue::Current();
    if (index >= queue.hooks.size()) return 0;
    const std::size_t before = std::exchange(queue.runningHook, index);
    const LRESULT answer = queue.hooks[index].second(code, wParam, lParam);
    queue.runningHook = before;
    return answer;
}

bool Fetch(MSG& message, const MessageFilter& filter, bool remove) {
    MessageQueue& queue = MessageQueue::Current();
    if (!queue.fetch(message, filter, remove)) return false;
    GetCursorPos(&message.pt);
    queue.messageTime = message.time;
    queue.messagePoint = message.pt;
    CallHook(0, HC_ACTION, remove ? PM_REMOVE : PM_NOREMOVE, reinterpret_cast<LPARAM>(&message));
    return true;
}

std::vector<HWND> TopLevelWindows() {
    std::vector<HWND> windows;
    const std::lock_guard guard(WindowLock());
    for (const auto& window : Desktop()->children) windows.push_back(window->handle);
    return windows;
}

}  // namespace

BOOL GetMessage(MSG* message, HWND window, UINT first, UINT last) {
    if (window && !IsWindow(window)) return -1;
    while (!Fetch(*message, {window, first, last}, true)) MessageQueue::Current().wait();
    return message->message != WM_QUIT;
}

bool GetInnerMessage(MSG& message) {
    if (GetMessage(&message, 0, 0, 0)) return true;
    PostQuitMessage(static_cast<int>(message.wParam));
    return false;
}

BOOL PeekMessage(MSG* message, HWND window, UINT first, UINT last, UINT remove) {
    if (Fetch(*message, {window, first, last}, remove & PM_REMOVE)) return TRUE;
    PresentChanges();
    return FALSE;
}

LRESULT DispatchMessage(const MSG* message) {
    if (message->message == WM_TIMER && message->lParam) {
        if (!MessageQueue::Current().hasTimer(message->hwnd, message->wParam)) return 0;
        reinterpret_cast<TIMERPROC>(message->lParam)(message->hwnd, WM_TIMER, message->wParam,
                                                     GetTickCount());
        return 0;
    }
    const auto window = message->hwnd ? FindOwnWindow(message->hwnd) : nullptr;
    return window ? CallProcedure(window, message->message, message->wParam, message->lParam) : 0;
}

// --- Sending ---

namespace {

// A caller that gives up takes its data away, so the window gets a copy.
std::function<LRESULT()> ProcedureCall(const WindowRef& window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message != WM_COPYDATA) return [=] { return CallProcedure(window, message, wParam, lParam); };
    const auto& data = *reinterpret_cast<const COPYDATASTRUCT*>(lParam);
    return [=, number = data.dwData,
            bytes = std::string(static_cast<const char*>(data.lpData), data.cbData)]() mutable {
        const COPYDATASTRUCT copy{number, static_cast<DWORD>(bytes.size()), bytes.data()};
        return CallProcedure(window, message, wParam, reinterpret_cast<LPARAM>(&copy));
    };
}

}  // namespace

LRESULT SendMessage(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    if (handle == HWND_BROADCAST) {
        for (const HWND window : TopLevelWindows()) SendMessage(window, message, wParam, lParam);
        return 1;
    }
    const auto window = FindHandle<Window>(handle);
    if (!window) return SendElsewhere(handle, message, wParam, lParam, INFINITE).value_or(0);
    if (!window->queue || window->queue.get() == &MessageQueue::Current())
        return CallProcedure(window, message, wParam, lParam);
    const auto call = [=] { return CallProcedure(window, message, wParam, lParam); };
    return window->queue->call(call).value_or(0);
}

LRESULT SendMessageTimeout(HWND handle, UINT message, WPARAM wParam, LPARAM lParam, UINT flags, UINT timeout,
                           DWORD_PTR* result) {
    std::optional<LRESULT> answer;
    if (const auto window = FindHandle<Window>(handle)) {
        const auto call = ProcedureCall(window, message, wParam, lParam);
        answer = window->queue ? window->queue->call(call, timeout, !(flags & SMTO_BLOCK)) : call();
        if (!answer) SetLastError(ERROR_TIMEOUT);
    } else {
        answer = SendElsewhere(handle, message, wParam, lParam, timeout);
    }
    if (!answer) return 0;
    if (result) *result = static_cast<DWORD_PTR>(*answer);
    return 1;
}

BOOL SendNotifyMessage(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    const auto window = FindHandle<Window>(handle);
    if (!window) return PostElsewhere(handle, message, wParam, lParam);
    if (!window->queue || window->queue.get() == &MessageQueue::Current())
        CallProcedure(window, message, wParam, lParam);
    else
        window->queue->callWithoutWaiting([=] { return CallProcedure(window, message, wParam, lParam); });
    return TRUE;
}

BOOL InSendMessage() {
    return MessageQueue::Current().servingSent > 0;
}

// --- Posting ---

BOOL PostMessage(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    if (handle == HWND_BROADCAST) {
        for (const HWND window : TopLevelWindows()) PostMessage(window, message, wParam, lParam);
        return TRUE;
    }
    const MSG posted{.hwnd = handle, .message = message, .wParam = wParam, .lParam = lParam};
    if (!handle) return MessageQueue::Current().post(posted);
    const auto window = FindHandle<Window>(handle);
    if (!window) return PostElsewhere(handle, message, wParam, lParam);
    if (!window->queue) return FALSE;
    if (window->queue->post(posted)) return TRUE;
    SetLastError(ERROR_NOT_ENOUGH_QUOTA);
    return FALSE;
}

BOOL PostThreadMessage(DWORD threadId, UINT message, WPARAM wParam, LPARAM lParam) {
    const auto queue = threadId == GetCurrentThreadId() ? MessageQueue::Current().shared_from_this()
                                                        : MessageQueue::OfThread(threadId);
    if (queue && queue->post({.message = message, .wParam = wParam, .lParam = lParam})) return TRUE;
    SetLastError(queue ? ERROR_NOT_ENOUGH_QUOTA : ERROR_INVALID_THREAD_ID);
    return FALSE;
}

void PostQuitMessage(int exitCode) {
    MessageQueue::Current().postQuit(exitCode);
}

UINT RegisterWindowMessage(const char* name) {
    static std::mutex lock;
    static Lasting<std::map<std::string, UINT, LessNoCase>> numbers;
    const std::lock_guard guard(lock);
    return numbers->try_emplace(name, static_cast<UINT>(0xC000 + numbers->size())).first->second;
}

DWORD GetMessageTime() {
    return MessageQueue::Current().messageTime;
}

// --- Timers and waits ---

UINT_PTR SetTimer(HWND handle, UINT_PTR timer, UINT milliseconds, TIMERPROC callback) {
    if (!handle) return MessageQueue::Current().setTimer(0, timer, milliseconds, callback);
    const auto window = FindWindowObject(handle);
    return window && window->queue ? window->queue->setTimer(handle, timer, milliseconds, callback) : 0;
}

BOOL KillTimer(HWND handle, UINT_PTR timer) {
    if (!handle) return MessageQueue::Current().killTimer(0, timer);
    const auto window = FindWindowObject(handle);
    return window && window->queue && window->queue->killTimer(handle, timer);
}

DWORD MsgWaitForMultipleObjects(DWORD count, const HANDLE* handles, BOOL all, DWORD milliseconds, DWORD) {
    MessageQueue& queue = MessageQueue::Current();
    const auto found = FindWaitables({handles, count});
    if (found.size() != count) return WAIT_FAILED;
    std::vector<Waitable*> objects;
    for (const auto& object : found) objects.push_back(object.get());
    objects.push_back(&queue.newInput());
    PresentChanges();
    const DWORD timer = queue.untilNextTimer();
    const DWORD ended = WaitForObjects(objects, all, std::min(milliseconds, timer));
    return ended == WAIT_TIMEOUT && timer < milliseconds ? WAIT_OBJECT_0 + count : ended;
}

// --- Calls to a thread ---

void SendCall(DWORD threadId, std::function<void()> call) {
    const auto queue = MessageQueue::OfThread(threadId);
    if (queue) queue->callWithoutWaiting([call = std::move(call)] { return call(), LRESULT(0); });
}

void WaitForAnswer(Waitable& answer) {
    MessageQueue::Current().waitServing(answer, INFINITE);
}

void WaitForAnswer(HANDLE object) {
    for (const auto& found : FindWaitables({&object, 1})) WaitForAnswer(*found);
}

// --- Hooks ---

HHOOK SetWindowsHookEx(int kind, HOOKPROC procedure, HINSTANCE, DWORD threadId) {
    if (kind != WH_GETMESSAGE || (threadId && threadId != GetCurrentThreadId())) {
        SetLastError(ERROR_NOT_SUPPORTED);
        return 0;
    }
    static std::atomic<HHOOK> last = 0;
    auto& hooks = MessageQueue::Current().hooks;
    hooks.insert(hooks.begin(), {++last, procedure});
    return hooks.front().first;
}

BOOL UnhookWindowsHookEx(HHOOK hook) {
    return std::erase_if(MessageQueue::Current().hooks,
                         [&](const auto& entry) { return entry.first == hook; }) > 0;
}

LRESULT CallNextHookEx(HHOOK, int code, WPARAM wParam, LPARAM lParam) {
    return CallHook(MessageQueue::Current().runningHook + 1, code, wParam, lParam);
}
