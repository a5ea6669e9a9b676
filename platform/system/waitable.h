// What a thread can wait for, and how waits work. Callers of the system use sync.h; this header is for rooms
// that bring waitable things of their own, above all a thread's message queue.
//
// One lock guards the state of everything waitable in the process. Whoever changes an object (Event::Set)
// goes, still under that lock, through the threads that wait for it, first come first served. A wait that can
// end now is ended there and then: it takes what it waited for, and its thread wakes with the answer in hand.
// So nobody wakes in vain, and of several signalled objects only the one with the lowest index is used up.
//
// A message queue shows itself to waits as events:
//
//     struct Queue {
//         Event input{Event::Manual};  // set while there is anything to fetch, sent messages included
//         Event sent{Event::Manual};   // set while messages sent by other threads wait for their answer
//     };
//
//     GetMessage          while (nothing to fetch) WaitForAny({&queue.input}, INFINITE);
//     MsgWaitFor...       auto found = FindWaitables(handles);  append &queue.input;  WaitForObjects(...)
//     SendMessage         put it into the other thread's queue, Set its `sent` and `input`, then serve one's
//                         own callers while waiting, or two threads that send to each other would hang:
//                         while (WaitForAny({&reply, &own.sent}, INFINITE) == WAIT_OBJECT_0 + 1) ServeSent();
//
// The owner changes the queue under the queue's own lock and sets or resets the event before letting go of
// it. Set and Reset may be called under any lock: they never call back. AtThreadExit (threads.h) tells when a
// thread and its queue end.
#pragma once

#include <functional>
#include <initializer_list>
#include <memory>
#include <span>
#include <vector>

#include "platform/system/handles.h"
#include "platform/system/sync.h"

class Wait;

class Waitable : public KernelObject {
  protected:
    friend class Wait;

    // Both are called under the wait lock with the thread that waits, which need not be the calling one.
    virtual bool IsSignalled(DWORD thread) const = 0;
    // Uses up what the wait asked for, if the kind has something to use up. True: its last owner died with
    // it.
    virtual bool Take(DWORD thread);

    // Ends the waits that can end now; call it under the wait lock after a change (see WaitLock).
    void EndWaits();

    // Shared with other processes. They can't end a wait of this one; they wake it to look again.
    virtual bool IsShared() const { return false; }

  private:
    std::vector<Wait*> waits_;  // first come, first served
};

// Held while the state of a waitable object changes. The threads whose waits have ended wake after it.
class WaitLock {
  public:
    WaitLock();
    ~WaitLock();
    WaitLock(const WaitLock&) = delete;
    WaitLock& operator=(const WaitLock&) = delete;
};

// What an event or a mutex is; for named ones it lies in memory that all processes see.
struct SyncState {
    enum Kind : std::uint32_t { None, Event, Mutex };

    Kind kind = None;
    bool manualReset = false;  // events: stay signalled until they are reset
    bool abandoned = false;    // mutexes: the last owner ended without releasing it
    LONG count = 0;            // 1 for a signalled event, the depth of an owned mutex
    DWORD owner = 0;

    bool IsSignalled(DWORD thread) const;
    bool Take(DWORD thread);
    void Abandon();
};

class SyncObject : public Waitable {
  public:
    explicit SyncObject(const SyncState& state);
    ~SyncObject() override;

    SyncState::Kind Kind() const { return kind_; }
    // Changes the state by a function that answers an error number, 0 when it went well.
    virtual DWORD Change(const std::function<DWORD(SyncState&)>& change);

    // For a thread that ends: its mutexes go to the next in line.
    static void AbandonMutexesOf(DWORD thread);

  protected:
    // For states that lie elsewhere.
    SyncObject(SyncState::Kind kind, SyncState* state) : kind_(kind), state_(*state) {}

    bool IsSignalled(DWORD thread) const override { return state_.IsSignalled(thread); }
    bool Take(DWORD thread) override;

  private:
    const SyncState::Kind kind_;
    SyncState own_;
    SyncState& state_;
};

class Event final : public SyncObject {
  public:
    enum Mode { Auto, Manual };  // Auto: lets one wait go and is reset by it

    explicit Event(Mode mode, bool signalled = false);
    void Set();
    void Reset();
};

// WAIT_OBJECT_0 + index, WAIT_ABANDONED_0 + index or WAIT_TIMEOUT. The caller keeps the objects alive.
DWORD WaitForObjects(std::span<Waitable* const> objects, bool all, DWORD milliseconds);
DWORD WaitForAny(std::initializer_list<Waitable*> objects, DWORD milliseconds);

// The objects behind handles; empty with ERROR_INVALID_HANDLE when one of them can't be waited for.
std::vector<std::shared_ptr<Waitable>> FindWaitables(std::span<const HANDLE> handles);
