/*
 * Implements events and mutexes, with or without a name, and the waits on them by handle. Each
 * object has a SyncState that says when a wait may end and what taking it changes. Unnamed objects
 * keep it in this process under the wait lock; named ones keep it in a row of the shared table
 * under the table's lock, where other processes see it. The handle functions find the object, pass
 * a small function to its Change, and Change wakes the waiting threads when that succeeds.
 */
#include "platform/system/sync.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "platform/system/errors.h"
#include "platform/system/lasting.h"
#include "platform/system/shared_table.h"
#include "platform/system/threads.h"
#include "platform/system/waitable.h"

// --- What an object's state means ---

bool SyncState::IsSignalled(DWORD thread) const {
    // A mutex is also free for the thread that already owns it, so that thread can take it again
    // without blocking itself.
    return kind == Mutex ? owner == 0 || owner == thread : count > 0;
}

// Expects a signalled state. For a mutex the count is how often its owner has taken it, for an
// automatic event it falls from 1 to 0. True tells that the previous owner left without releasing
// the mutex, and only the first taker learns it.
bool SyncState::Take(DWORD thread) {
    if (kind == Mutex) {
        owner = thread;
        ++count;
        return std::exchange(abandoned, false);
    }
    if (!manualReset) --count;
    return false;
}

// With no owner the mutex counts as signalled, so a waiting thread can take it and is told by the
// flag.
void SyncState::Abandon() {
    abandoned = true;
    owner = 0;
    count = 0;
}

// --- Objects of this process ---

// The mutexes that are owned just now; under the wait lock.
static std::vector<SyncObject*>& OwnedMutexes() {
    static Lasting<std::vector<SyncObject*>> mutexes;
    return *mutexes;
}

SyncObject::SyncObject(const SyncState& state) : kind_(state.kind), own_(state), state_(own_) {
    // A mutex created as owned was taken in its plain state, before this object existed, so it
    // enters the list here and not in Take.
    if (own_.owner == 0) return;
    const WaitLock lock;
    OwnedMutexes().push_back(this);
}

// The list holds plain pointers, so a mutex destroyed while still owned must leave it.
SyncObject::~SyncObject() {
    if (Kind() != SyncState::Mutex) return;
    const WaitLock lock;
    std::erase(OwnedMutexes(), this);
}

// The given function returns 0 or an error number. After an error nobody is woken, so it must not
// have altered the state.
DWORD SyncObject::Change(const std::function<DWORD(SyncState&)>& change) {
    const WaitLock lock;
    const DWORD error = change(state_);
    if (error != 0) return error;
    if (Kind() == SyncState::Mutex && state_.owner == 0) std::erase(OwnedMutexes(), this);
    EndWaits();
    return 0;
}

// Takes no lock itself, so the caller must hold the wait lock. Only the first take, with count 1,
// enters the list; a second by the same thread makes it 2 and adds no duplicate.
bool SyncObject::Take(DWORD thread) {
    const bool abandoned = state_.Take(thread);
    if (Kind() == SyncState::Mutex && state_.count == 1) OwnedMutexes().push_back(this);
    return abandoned;
}

void SyncObject::AbandonMutexesOf(DWORD thread) {
    const WaitLock lock;
    // Collected first, because erasing from the list while walking through it would invalidate the
    // iterators.
    std::vector<SyncObject*> abandoned;
    std::ranges::copy_if(OwnedMutexes(), std::back_inserter(abandoned),
                         [&](const SyncObject* mutex) { return mutex->state_.owner == thread; });
    for (SyncObject* mutex : abandoned) {
        std::erase(OwnedMutexes(), mutex);
        mutex->state_.Abandon();
        mutex->EndWaits();
    }
}

Event::Event(Mode mode, bool signalled)
    : SyncObject({.kind = SyncState::Event, .manualReset = mode == Manual, .count = signalled}) {}

void Event::Set() {
    // The comma sets the count to 1 and returns 0, the sign for success. In Reset the assigned 0
    // is itself that result.
    Change([](SyncState& state) { return state.count = 1, 0; });
}

void Event::Reset() {
    Change([](SyncState& state) { return state.count = 0; });
}

// --- Objects with a name ---

namespace {

class NamedSyncObject final : public SyncObject {
  public:
    // The lock is passed on as proof that the caller holds it while the row is read and its use is
    // counted.
    NamedSyncObject(SharedTable::Row& row, const SharedTable::Lock& lock)
        : SyncObject(row.state.kind, &row.state), row_(row, lock) {}

    // Uses the table's lock in place of the wait lock, since threads of other processes change the
    // same row.
    DWORD Change(const std::function<DWORD(SyncState&)>& change) override {
        const SharedTable::Lock lock;
        const DWORD error = change(row_->state);
        if (error == 0) SharedTable::Get().WakeWaiters();
        return error;
    }

  private:
    bool IsShared() const override { return true; }
    bool Take(DWORD thread) override {
        row_->owner = SharedTable::Get().Process();  // first: whoever finds an owner finds its process
        return row_->state.Take(thread);
    }

    SharedRow row_;
};

HANDLE OpenNamed(const char* name, SyncState::Kind kind) {
    if (!name) return Fail(ERROR_INVALID_PARAMETER);
    if (!SharedTable::Open()) return 0;
    // Declared outside the block: giving up the object releases its row, which takes the table's
    // lock by itself, so that must not happen while the lock is held here.
    std::shared_ptr<SyncObject> object;
    {
        const SharedTable::Lock lock;
        SharedTable::Row* row = SharedTable::Get().Find(name);
        if (!row) return Fail(ERROR_FILE_NOT_FOUND);
        if (row->state.kind != kind) return Fail(ERROR_INVALID_HANDLE);
        object = std::make_shared<NamedSyncObject>(*row, lock);
    }
    return AddHandle(std::move(object));
}

HANDLE Create(const SyncState& state, const char* name) {
    // An existing name still gives a valid handle, and only the last error tells it apart from a
    // new object, so an old error must not remain.
    SetLastError(ERROR_SUCCESS);
    if (!name || !*name) return AddHandle(std::make_shared<SyncObject>(state));
    // The row's name has MAX_PATH bytes including the final zero.
    if (std::strlen(name) >= MAX_PATH) return Fail(ERROR_FILENAME_EXCED_RANGE);
    if (!SharedTable::Open()) return 0;

    std::shared_ptr<SyncObject> object;
    bool existed = false;
    {
        const SharedTable::Lock lock;
        auto& table = SharedTable::Get();
        SharedTable::Row* row = table.Find(name);
        existed = row != nullptr;
        if (existed && row->state.kind != state.kind) return Fail(ERROR_INVALID_HANDLE);
        if (!row) row = table.Add(name);
        if (!row) return Fail(ERROR_NO_SYSTEM_RESOURCES);
        // An existing object keeps its state and the given one is ignored: a mutex asked for as
        // owned is then not owned by the caller.
        if (!existed) {
            row->owner = table.Process();
            row->state = state;
        }
        object = std::make_shared<NamedSyncObject>(*row, lock);
    }
    const HANDLE handle = AddHandle(std::move(object));
    // Set after AddHandle, so that it is the last error the caller reads.
    if (existed) SetLastError(ERROR_ALREADY_EXISTS);
    return handle;
}

template <typename Function>
BOOL Change(HANDLE handle, SyncState::Kind kind, Function function) {
    // The shared pointer keeps the object alive during the change, even if another thread closes
    // the handle meanwhile.
    const auto object = FindHandle<SyncObject>(handle);
    if (!object || object->Kind() != kind) return Fail(ERROR_INVALID_HANDLE);
    const DWORD error = object->Change(function);
    return error == 0 ? TRUE : Fail(error);
}

std::shared_ptr<Waitable> FindWaitable(HANDLE handle) {
    auto object = FindHandle<Waitable>(handle);
    if (!object) SetLastError(ERROR_INVALID_HANDLE);
    return object;
}

}  // namespace

HANDLE CreateEvent(const SECURITY_ATTRIBUTES*, BOOL manualReset, BOOL signalled, const char* name) {
    return Create({.kind = SyncState::Event, .manualReset = manualReset != 0, .count = signalled != 0}, name);
}

BOOL SetEvent(HANDLE event) {
    return Change(event, SyncState::Event, [](SyncState& state) { return state.count = 1, 0; });
}

BOOL ResetEvent(HANDLE event) {
    return Change(event, SyncState::Event, [](SyncState& state) { return state.count = 0; });
}

HANDLE CreateMutex(const SECURITY_ATTRIBUTES*, BOOL owned, const char* name) {
    SyncState state = {.kind = SyncState::Mutex};
    // Gives the calling thread ownership with count 1 before anyone else can find the mutex.
    if (owned) state.Take(GetCurrentThreadId());
    return Create(state, name);
}

HANDLE OpenMutex(DWORD, BOOL, const char* name) {
    return OpenNamed(name, SyncState::Mutex);
}

BOOL ReleaseMutex(HANDLE mutex) {
    return Change(mutex, SyncState::Mutex, [thread = GetCurrentThreadId()](SyncState& state) -> DWORD {
        if (state.owner != thread) return ERROR_NOT_OWNER;
        // Each take needs its own release: after two takes the first release leaves count 1 and
        // the owner, the second frees the mutex.
        if (--state.count == 0) state.owner = 0;
        return 0;
    });
}

// --- Waits by handle ---

std::vector<std::shared_ptr<Waitable>> FindWaitables(std::span<const HANDLE> handles) {
    std::vector<std::shared_ptr<Waitable>> objects;
    for (const HANDLE handle : handles) {
        objects.push_back(FindWaitable(handle));
        // One unknown handle makes the whole result empty, with the last error already set by
        // FindWaitable.
        if (!objects.back()) return {};
    }
    return objects;
}

DWORD WaitForSingleObject(HANDLE handle, DWORD milliseconds) {
    const auto object = FindWaitable(handle);
    return object ? WaitForAny({object.get()}, milliseconds) : WAIT_FAILED;
}

DWORD WaitForMultipleObjects(DWORD count, const HANDLE* handles, BOOL all, DWORD milliseconds) {
    // Refusing a count of 0 here means that an empty result below can only come from a bad handle.
    if (count == 0 || count > MAXIMUM_WAIT_OBJECTS) return Fail(ERROR_INVALID_PARAMETER), WAIT_FAILED;
    const auto found = FindWaitables({handles, count});
    if (found.empty()) return WAIT_FAILED;
    // These are plain pointers in the order of the handles; `found` owns the objects and must last
    // until the wait is over.
    std::vector<Waitable*> objects;
    std::ranges::transform(found, std::back_inserter(objects), &std::shared_ptr<Waitable>::get);
    return WaitForObjects(objects, all, milliseconds);
}
