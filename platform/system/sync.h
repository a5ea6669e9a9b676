// Events, mutexes, semaphores, critical sections and waits.
//
// Objects with a name are seen by all processes that use the same root folder. Such a name lives as long as
// somebody has a handle of it; a process that dies lets go of everything, and its mutexes come to the next
// waiter as abandoned. Letter case counts in names.
#pragma once

#include <atomic>
#include <mutex>

#include "platform/system/handles.h"
#include "platform/types.h"

inline constexpr DWORD INFINITE = 0xFFFFFFFF;
inline constexpr DWORD WAIT_OBJECT_0 = 0;
inline constexpr DWORD WAIT_ABANDONED = 0x80;
inline constexpr DWORD WAIT_ABANDONED_0 = 0x80;
inline constexpr DWORD WAIT_TIMEOUT = 258;
inline constexpr DWORD WAIT_FAILED = 0xFFFFFFFF;
inline constexpr DWORD MAXIMUM_WAIT_OBJECTS = 64;

// Access masks are accepted; whoever may open an object may use it fully.
inline constexpr DWORD SYNCHRONIZE = 0x00100000;
inline constexpr DWORD EVENT_MODIFY_STATE = 0x0002;
inline constexpr DWORD EVENT_ALL_ACCESS = 0x1F0003;
inline constexpr DWORD MUTEX_ALL_ACCESS = 0x1F0001;
inline constexpr DWORD SEMAPHORE_ALL_ACCESS = 0x1F0003;

// Create gives a handle to the existing object, with ERROR_ALREADY_EXISTS, when the name is taken. Open fails
// with ERROR_FILE_NOT_FOUND when nobody holds the name.
HANDLE CreateEvent(const SECURITY_ATTRIBUTES* security, BOOL manualReset, BOOL signalled, const char* name);
HANDLE OpenEvent(DWORD access, BOOL inherit, const char* name);
BOOL SetEvent(HANDLE event);
BOOL ResetEvent(HANDLE event);

// The owner is a thread, which may wait for its mutex again and releases it as often.
HANDLE CreateMutex(const SECURITY_ATTRIBUTES* security, BOOL owned, const char* name);
HANDLE OpenMutex(DWORD access, BOOL inherit, const char* name);
BOOL ReleaseMutex(HANDLE mutex);

HANDLE CreateSemaphore(const SECURITY_ATTRIBUTES* security, LONG count, LONG maximum, const char* name);
BOOL ReleaseSemaphore(HANDLE semaphore, LONG count, LONG* previous);

// Events, mutexes, semaphores, threads, processes, and whatever other rooms make waitable. An invalid handle
// answers WAIT_FAILED at once.
DWORD WaitForSingleObject(HANDLE object, DWORD milliseconds);
DWORD WaitForMultipleObjects(DWORD count, const HANDLE* objects, BOOL all, DWORD milliseconds);

void Sleep(DWORD milliseconds);

// Recursive for the thread that owns it.
using CRITICAL_SECTION = std::recursive_mutex;
inline void InitializeCriticalSection(CRITICAL_SECTION*) {}
inline void DeleteCriticalSection(CRITICAL_SECTION*) {}
inline void EnterCriticalSection(CRITICAL_SECTION* section) {
    section->lock();
}
inline void LeaveCriticalSection(CRITICAL_SECTION* section) {
    section->unlock();
}

// They answer the new value; Exchange the old one.
inline LONG InterlockedIncrement(LONG* value) {
    return std::atomic_ref(*value).fetch_add(1) + 1;
}
inline LONG InterlockedDecrement(LONG* value) {
    return std::atomic_ref(*value).fetch_sub(1) - 1;
}
inline LONG InterlockedExchange(LONG* value, LONG next) {
    return std::atomic_ref(*value).exchange(next);
}
