/*
 * Keeps a queue of tasks and a thread with a COM apartment that empties it. Posting a task sets
 * `wake`; the loop in Run then serves window messages and takes tasks until none is left. Await
 * wraps a task so that its end and its exception get back to the waiting caller. The queue and
 * events lie in a Work that owner and thread share, so the thread can outlive its owner.
 */
#include "scanengine/lynx/task_thread.h"

#include <atomic>
#include <deque>
#include <exception>
#include <mutex>
#include <system_error>

#include "platform/com/objects.h"
#include "platform/com/proxy.h"
#include "platform/system/threads.h"
#include "platform/system/waitable.h"
#include "scanengine/lynx/exception.h"
#include "scanengine/lynx/message_loop.h"

struct TaskThread::Work {
    ~Work() { CloseHandle(wake); }
    void Run();
    Task TakeTask();
    bool IsEnding();
    void End(bool dropsTasks);

    const HANDLE wake = CreateEvent(nullptr, FALSE, FALSE, nullptr);
    Event ready{Event::Manual};
    Event ended{Event::Manual};
    DWORD threadId = 0;

    std::mutex lock;  // the rest
    std::deque<Task> tasks;
    bool isEnding = false;
};

TaskThread::TaskThread() : work_(std::make_shared<Work>()) {
    try {
        thread_ = std::thread([work = work_] {
            ++moduleObjects;  // the module stays while its code runs here
            work->Run();
            --moduleObjects;
        });
    } catch (const std::system_error& error) {
        throw CWkException(EngineCode(TEXT_NO_THREAD), error.what());
    }
    WaitForAnswer(work_->ready);
}

TaskThread::~TaskThread() {
    // True during a call sent from another thread, which may be this very one. It would then be
    // blocked until we return, and waiting for it would never end.
    const bool mayBeCalling = InSendMessage();
    work_->End(mayBeCalling);
    if (mayBeCalling) {
        thread_.detach();
    } else {
        // Serves calls from the thread while it finishes, which a bare join wouldn't do.
        WaitForAnswer(work_->ended);
        thread_.join();
    }
}

void TaskThread::Work::End(bool dropsTasks) {
    // Destroyed after the lock is released, since what a task has captured may run code of its own
    // when it goes.
    std::deque<Task> dropped;
    {
        const std::lock_guard guard(lock);
        isEnding = true;
        if (dropsTasks) dropped.swap(tasks);
    }
    SetEvent(wake);
}

void TaskThread::Post(Task task) {
    {
        const std::lock_guard guard(work_->lock);
        work_->tasks.push_back(std::move(task));
    }
    SetEvent(work_->wake);
}

void TaskThread::PostNext(Task task) {
    // Sets no `wake`: a task that calls this is in a round that goes on until the queue is empty.
    // The last one posted runs first.
    const std::lock_guard guard(work_->lock);
    work_->tasks.push_front(std::move(task));
}

TaskThread::Task TaskThread::Work::TakeTask() {
    const std::lock_guard guard(lock);
    if (tasks.empty()) return nullptr;
    Task task = std::move(tasks.front());
    tasks.pop_front();
    return task;
}

bool TaskThread::Work::IsEnding() {
    const std::lock_guard guard(lock);
    return isEnding;
}

void TaskThread::Work::Run() {
    {
        const ApartmentScope apartment;
        threadId = GetCurrentThreadId();
        DispatchWaitingMessages();  // from here on, others can send
        // The constructor waits for this, so `threadId` is written before others read it.
        ready.Set();
        for (bool isLast = false; !isLast;) {
            MsgWaitForMultipleObjects(1, &wake, FALSE, INFINITE, QS_ALLINPUT);
            DispatchWaitingMessages();
            // Read before the queue is emptied, so whatever was queued before the end still runs.
            // An end that comes later sets `wake` for another round.
            isLast = IsEnding();
            while (const Task task = TakeTask()) task();
        }
    }
    ended.Set();
}

void TaskThread::Await(const Task& task, Order order, Waiting waiting) {
    std::exception_ptr failure;
    const auto done = std::make_shared<Event>(Event::Manual);
    const auto isDecided = std::make_shared<std::atomic<bool>>(false);  // it runs, or it never will
    // `task` and `failure` belong to the waiting caller. Once he has given up, `isDecided` keeps a
    // late run from touching them; the other two are shared because this may outlive him.
    const auto run = [&task, &failure, done, isDecided] {
        if (isDecided->exchange(true)) return;
        try {
            task();
        } catch (...) {
            failure = std::current_exception();
        }
        done->Set();
    };
    // A sent call gets in whenever the thread serves messages, even in the middle of a task; a
    // posted one waits its turn.
    order == InTurn ? Post(run) : SendCall(work_->threadId, run);
    if (waiting == KeepMessages) {
        WaitForAnswer(*done);
    } else {
        const HANDLE handle = AddHandle(done);
        WaitWithMessages(handle, [&] {
            // Whoever sets this first decides. A task that hasn't begun never will, and `done` is
            // set in its place.
            if (isDecided->exchange(true))
                PostThreadMessage(work_->threadId, WM_QUIT, 0, 0);  // ends its dialogs
            else
                done->Set();
        });
        CloseHandle(handle);
    }
    if (failure) std::rethrow_exception(failure);
}
