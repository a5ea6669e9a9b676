/*
 * Starts detached threads behind handles that can be waited for, identifies each thread by its
 * kernel id, and runs what was registered for a thread's end. A new thread stores its id, then
 * waits to be resumed before it calls its function. Afterwards it runs the registered actions,
 * gives up its mutexes and only then becomes signalled, so whoever waited for it finds that done.
 */
#include "platform/system/threads.h"

#include <pthread.h>
#include <unistd.h>

#include <memory>
#include <utility>
#include <vector>

#include "platform/system/errors.h"
#include "platform/system/shared_table.h"
#include "platform/system/waitable.h"

namespace {

constexpr HANDLE currentThread = 0xFFFFFFFE;

// 0 until the thread first asks for its id, and again in the child after a fork, where the kernel
// id is a different one.
thread_local DWORD threadId = 0;
thread_local bool hasEnded = false;  // the program's end and other libraries still run on it

// What is to be done when the thread ends; also on threads that we didn't start.
struct ThreadEnd {
    std::vector<std::function<void()>> actions;

    // Serves threads that Thread::Run doesn't. On the others it is the second run and finds only
    // what was added since the first.
    ~ThreadEnd() {
        Run();
        hasEnded = true;
    }
    void Run() {
        while (!actions.empty()) {
            // Taken off the list before it runs, so an action may register another one: the vector
            // can grow meanwhile, and the loop takes the new one next.
            const auto action = std::move(actions.back());
            actions.pop_back();
            action();
        }
        SyncObject::AbandonMutexesOf(threadId);
        if (!SharedTable::IsOpen()) return;
        const SharedTable::Lock lock;
        SharedTable::Get().AbandonMutexesOf(threadId);
    }
};
thread_local ThreadEnd threadEnd;

class Thread final : public Waitable {
  public:
    explicit Thread(std::function<DWORD()> function) : function_(std::move(function)) {}

    void Run() {
        id_ = GetCurrentThreadId();
        started_.Set();
        WaitForAny({&resumed_}, INFINITE);
        // The callable is destroyed at the end of this statement, so what it captured is gone
        // before the end actions run, however long handles keep this object.
        std::exchange(function_, nullptr)();
        // Not left to the destructor of threadEnd, which runs only after this method has returned
        // and the handle is signalled.
        threadEnd.Run();
        const WaitLock lock;
        ended_ = true;
        EndWaits();
    }
    DWORD WaitForId() {
        WaitForAny({&started_}, INFINITE);
        return id_;
    }
    DWORD Resume() {
        const DWORD suspended = suspended_.exchange(0);
        resumed_.Set();
        return suspended;
    }

  private:
    bool IsSignalled(DWORD) const override { return ended_; }

    std::function<DWORD()> function_;
    Event started_{Event::Manual};
    Event resumed_{Event::Manual};
    // Starts at 1 for every thread, since Start resumes the ordinary ones itself. The first Resume
    // returns 1, later ones return 0 and change nothing.
    std::atomic<DWORD> suspended_ = 1;
    DWORD id_ = 0;
    bool ended_ = false;
};

bool Launch(std::shared_ptr<Thread> thread, std::size_t stackSize) {
    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    pthread_attr_setdetachstate(&attributes, PTHREAD_CREATE_DETACHED);
    // Smaller ones than usual were measured for another machine.
    std::size_t usual = 0;
    pthread_attr_getstacksize(&attributes, &usual);
    if (stackSize > usual) pthread_attr_setstacksize(&attributes, stackSize);

    // Carries a share of the ownership through the void pointer, so the Thread outlives a closed
    // handle. If pthread_create fails, it is freed here.
    auto argument = std::make_unique<std::shared_ptr<Thread>>(std::move(thread));
    const auto run = [](void* argument) -> void* {
        const std::unique_ptr<std::shared_ptr<Thread>> self(static_cast<std::shared_ptr<Thread>*>(argument));
        (*self)->Run();
        return nullptr;
    };
    pthread_t id;
    const int error = pthread_create(&id, &attributes, run, argument.get());
    pthread_attr_destroy(&attributes);
    if (error != 0) return FailWithErrno(error);
    argument.release();  // the thread's own now
    return true;
}

HANDLE Start(std::function<DWORD()> function, std::size_t stackSize, DWORD flags, DWORD* id) {
    auto thread = std::make_shared<Thread>(std::move(function));
    if (!Launch(thread, stackSize)) return 0;
    // Written before the thread is resumed, so its function can already read it.
    if (id) *id = thread->WaitForId();
    if (!(flags & CREATE_SUSPENDED)) thread->Resume();
    return AddHandle(std::move(thread));
}

std::shared_ptr<Thread> FindThread(HANDLE handle) {
    auto thread = FindHandle<Thread>(handle);
    if (!thread) SetLastError(ERROR_INVALID_HANDLE);
    return thread;
}

}  // namespace

HANDLE CreateThread(const SECURITY_ATTRIBUTES*, std::size_t stackSize, ThreadFunction function,
                    void* parameter, DWORD flags, DWORD* threadId) {
    return Start([=] { return function(parameter); }, stackSize, flags, threadId);
}

DWORD ResumeThread(HANDLE handle) {
    const auto thread = FindThread(handle);
    return thread ? thread->Resume() : 0xFFFFFFFF;
}

HANDLE GetCurrentThread() {
    return currentThread;
}

DWORD GetCurrentThreadId() {
    if (threadId == 0) {
        static const int renewed = pthread_atfork(nullptr, nullptr, [] { threadId = 0; });
        static_cast<void>(renewed);
        threadId = static_cast<DWORD>(gettid());
        threadEnd.actions.reserve(1);  // wakes the object whose end we need
    }
    return threadId;
}

void AtThreadExit(std::function<void()> action) {
    // Called for its effect: the end of the thread needs threadId to give up the right mutexes.
    GetCurrentThreadId();
    // After the end the vector is destroyed, so a late action is dropped.
    if (!hasEnded) threadEnd.actions.push_back(std::move(action));
}
