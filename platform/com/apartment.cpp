#include "platform/com/apartment.h"

#include <pthread.h>
#include <unistd.h>

#include <chrono>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <system_error>
#include <thread>

#include "platform/com/objects.h"
#include "platform/com/proxy.h"
#include "platform/system/lasting.h"
#include "platform/system/sync.h"
#include "platform/system/text.h"
#include "platform/system/threads.h"
#include "platform/system/time.h"
#include "platform/system/waitable.h"
#include "platform/window/message.h"

namespace {

// This thread's apartment and how often it was joined.
struct Membership {
    Apartment* apartment = nullptr;
    int count = 0;
    bool isWatched = false;
    const Apartment* lost = nullptr;  // that of the parent, in a forked child
};
thread_local Membership own;

// One thread. Calls wait in a list of the apartment's own, so that none is lost when it ends.
class SingleApartment final : public Apartment {
  public:
    SingleApartment() : Apartment(true), thread_(GetCurrentThreadId()) {
        MSG message;
        PeekMessage(&message, 0, 0, 0, PM_NOREMOVE);  // makes the thread's queue
    }

    bool Call(const std::function<void()>& action) override {
        if (own.apartment == this) return action(), true;
        if (IsOfParent()) return false;
        const auto job = std::make_shared<Job>(action);
        if (!Add(job)) return false;
        WaitForAnswer(job->done);
        return job->hasRun;
    }

    bool Post(const std::function<void()>& action) override {
        if (own.apartment == this) return action(), true;
        return IsOfParent() || Add(std::make_shared<Job>(action, true));
    }

    void End() override {
        std::deque<std::shared_ptr<Job>> left;
        {
            const std::lock_guard guard(lock_);
            hasEnded_ = true;
            left.swap(jobs_);
        }
        for (const auto& job : left) {
            if (job->isPosted) job->action();
            job->done.Set();
        }
        ObjectProxy::Disconnect(*this);
    }

  private:
    struct Job {
        explicit Job(std::function<void()> work, bool posted = false)
            : action(std::move(work)), isPosted(posted) {}

        const std::function<void()> action;
        const bool isPosted;
        bool hasRun = false;  // written before `done` is set
        Event done{Event::Manual};
    };

    // A forked child has neither the thread nor a say in what lives there.
    bool IsOfParent() const { return process_ != getpid(); }

    bool Add(const std::shared_ptr<Job>& job) {
        {
            const std::lock_guard guard(lock_);
            if (hasEnded_) return false;
            jobs_.push_back(job);
        }
        SendCall(thread_, [this, alive = shared_from_this()] { ServeNext(); });
        return true;
    }

    void ServeNext() {
        std::shared_ptr<Job> job;
        {
            const std::lock_guard guard(lock_);
            if (jobs_.empty()) return;
            job = std::move(jobs_.front());
            jobs_.pop_front();
        }
        job->action();
        job->hasRun = true;
        job->done.Set();
    }

    const pid_t process_ = getpid();
    const DWORD thread_;
    std::mutex lock_;
    bool hasEnded_ = false;
    std::deque<std::shared_ptr<Job>> jobs_;
};

// All free threads. A thread from elsewhere can't enter: its call gets a thread of its own, while the caller
// goes on serving its apartment.
class FreeApartment final : public Apartment {
  public:
    FreeApartment() : Apartment(false) {}
    bool Call(const std::function<void()>& action) override;
    bool Post(const std::function<void()>& action) override { return Call(action); }
    void End() override { ObjectProxy::Disconnect(*this); }
};

// A single-threaded apartment of the system's own, for classes that need one when no thread of the program
// offers it.
class HostThread {
  public:
    HostThread() : thread_([this] { Run(); }) { WaitForAny({&ready_}, INFINITE); }
    ~HostThread() {
        PostThreadMessage(threadId_, WM_QUIT, 0, 0);
        thread_.join();
    }
    const std::shared_ptr<Apartment>& Home() const { return apartment_; }

  private:
    void Run() {
        threadId_ = GetCurrentThreadId();
        apartment_ = std::make_shared<SingleApartment>();
        own = {.apartment = apartment_.get(), .count = 1, .isWatched = true};
        ready_.Set();
        MSG message;
        while (GetMessage(&message, 0, 0, 0)) DispatchMessage(&message);
        apartment_->End();
        own = {};
    }

    std::shared_ptr<Apartment> apartment_;
    DWORD threadId_ = 0;
    Event ready_{Event::Manual};
    std::thread thread_;
};

struct Apartments {
    std::mutex lock;
    std::vector<std::shared_ptr<Apartment>>
        single;  // the first one is home to classes without a threading model
    std::shared_ptr<Apartment> free;
    int freeThreads = 0;
    int freeCalls = 0;  // those of them that only carry a call from elsewhere
    std::condition_variable callEnded;
    bool keepsFree = false;  // classes live there though no thread has asked for it
    std::unique_ptr<HostThread> host;
};
Lasting<Apartments> apartments;

void EnterFree() {  // under the lock
    if (!apartments->free) apartments->free = std::make_shared<FreeApartment>();
    ++apartments->freeThreads;
    own.apartment = apartments->free.get();
}

// The last one out ends it.
void LeaveFree(std::unique_lock<std::mutex>& guard) {
    if (--apartments->freeThreads) return;
    const auto ending = std::exchange(apartments->free, nullptr);
    guard.unlock();
    ending->End();
    guard.lock();
}

// The computer may have no thread to give for a moment.
std::thread StartPatiently(const std::function<void()>& work) {
    constexpr int patience = 10'000, pause = 20;  // milliseconds
    for (const Deadline limit(patience); !limit.Passed(); Sleep(pause)) {
        try {
            return std::thread(work);
        } catch (const std::system_error&) {
        }
    }
    return {};
}

bool FreeApartment::Call(const std::function<void()>& action) {
    if (Current().get() == this) return action(), true;
    {
        const std::lock_guard guard(apartments->lock);
        if (apartments->free.get() != this) return false;
        ++apartments->freeThreads;  // stays until the call is done
        ++apartments->freeCalls;
    }
    Event done{Event::Manual};
    std::thread worker = StartPatiently([&] {
        own = {.apartment = this, .count = 1, .isWatched = true};
        action();
        own = {};
        done.Set();
    });
    const bool isCalled = worker.joinable();
    if (isCalled) {
        WaitForAnswer(done);
        worker.join();
    }
    std::unique_lock guard(apartments->lock);
    LeaveFree(guard);
    --apartments->freeCalls;
    apartments->callEnded.notify_all();
    return isCalled;
}

std::shared_ptr<Apartment> HostApartment() {
    const std::lock_guard guard(apartments->lock);
    if (!apartments->host) {
        apartments->host = std::make_unique<HostThread>();
        apartments->single.push_back(apartments->host->Home());
    }
    return apartments->host->Home();
}

std::shared_ptr<Apartment> FirstApartment() {
    {
        const std::lock_guard guard(apartments->lock);
        if (!apartments->single.empty()) return apartments->single.front();
    }
    return HostApartment();
}

std::shared_ptr<Apartment> KeptFreeApartment() {
    const std::lock_guard guard(apartments->lock);
    if (!apartments->free) {
        apartments->free = std::make_shared<FreeApartment>();
        apartments->keepsFree = true;
        ++apartments->freeThreads;
    }
    return apartments->free;
}

bool IsProgramInside() {  // under the lock
    const int ownThreads = apartments->freeCalls + (apartments->keepsFree ? 1 : 0);
    return apartments->single.size() > (apartments->host ? 1 : 0) || apartments->freeThreads > ownThreads;
}

// When the program's last thread has left, the system's own apartments end too. The event that has told the program that all
// is done may still be on its way back; one that waits for the program itself is not waited for.
void EndOwnApartments(std::unique_lock<std::mutex>& guard) {
    constexpr std::chrono::seconds patience(10);
    if (IsProgramInside()) return;
    const bool isQuiet =
        apartments->callEnded.wait_for(guard, patience, [] { return apartments->freeCalls == 0; });
    if (!isQuiet || IsProgramInside()) return;
    if (std::exchange(apartments->keepsFree, false)) LeaveFree(guard);
    if (auto host = std::move(apartments->host)) {
        std::erase(apartments->single, host->Home());
        guard.unlock();
        host.reset();
    } else {
        guard.unlock();
    }
    CoFreeUnusedLibraries();
}

void LeaveApartment() {
    const auto leaving = own.apartment->shared_from_this();
    if (leaving->isSingle) leaving->End();  // still as its thread
    std::unique_lock guard(apartments->lock);
    if (leaving->isSingle)
        std::erase(apartments->single, leaving);
    else
        LeaveFree(guard);
    own.apartment = nullptr;
    EndOwnApartments(guard);
}

// A forked child has none of its parent's other threads. Most start another program at once, so no more is done here.
const int renewed = pthread_atfork(nullptr, nullptr, [] {
    std::construct_at(&*apartments);
    own.lost = std::exchange(own.apartment, nullptr);
});

// Its one thread is alone in a new apartment of the same kind.
void ReturnAfterFork() {
    if (!own.lost) return;
    const bool isSingle = std::exchange(own.lost, nullptr)->isSingle;
    const int count = std::exchange(own.count, 0);
    if (!count) return;
    CoInitializeEx(nullptr, isSingle ? COINIT_APARTMENTTHREADED : COINIT_MULTITHREADED);
    own.count = count;
}

}  // namespace

std::shared_ptr<Apartment> Apartment::Current() {
    ReturnAfterFork();
    if (own.apartment) return own.apartment->shared_from_this();
    const std::lock_guard guard(apartments->lock);
    return apartments->free;  // threads that never asked belong there as soon as there is one
}

std::shared_ptr<Apartment> Apartment::ForModel(const char* threadingModel) {
    const std::string model = threadingModel ? threadingModel : "";
    const auto current = Current();
    if (EqualNoCase(model, "Both")) return current;
    if (EqualNoCase(model, "Free")) return current && !current->isSingle ? current : KeptFreeApartment();
    if (EqualNoCase(model, "Apartment")) return current && current->isSingle ? current : HostApartment();
    return FirstApartment();
}

HRESULT CoInitializeEx(void*, DWORD kind) {
    ReturnAfterFork();
    const bool single = kind & COINIT_APARTMENTTHREADED;
    if (own.count) {
        if (own.apartment->isSingle != single) return RPC_E_CHANGED_MODE;
        ++own.count;
        return S_FALSE;
    }
    if (single) {
        const auto apartment = std::make_shared<SingleApartment>();
        const std::lock_guard guard(apartments->lock);
        apartments->single.push_back(apartment);
        own.apartment = apartment.get();
    } else {
        const std::lock_guard guard(apartments->lock);
        EnterFree();
    }
    own.count = 1;
    if (!std::exchange(own.isWatched, true)) {
        AtThreadExit([] {
            own.isWatched = false;
            if (std::exchange(own.count, 0) && own.apartment) LeaveApartment();
        });
    }
    return S_OK;
}

HRESULT CoInitialize(void* reserved) {
    return CoInitializeEx(reserved, COINIT_APARTMENTTHREADED);
}

void CoUninitialize() {
    ReturnAfterFork();
    if (own.count && !--own.count) LeaveApartment();
}

HRESULT OleInitialize(void* reserved) {
    return CoInitialize(reserved);
}

void OleUninitialize() {
    CoUninitialize();
}
