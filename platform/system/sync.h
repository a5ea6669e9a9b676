// Events, mutexes and waits.
//
// Objects with a name are seen by all processes that use the same root folder. Such a name lives as long as
// somebody has a handle of it; a process that dies lets go of everything, and its mutexes come to the next
// waiter as abandoned. Letter case counts in names.
#pragma once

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

// Create gives a handle to the existing object, with ERROR_ALREADY_EXISTS, when the name is taken. Open fails
// with ERROR_FILE_NOT_FOUND when nobody holds the name.
HANDLE CreateEvent(const SECURITY_ATTRIBUTES* security, BOOL manualReset, BOOL signalled, const char* name);
BOOL SetEvent(HANDLE event);
BOOL ResetEvent(HANDLE event);

// The owner is a thread, which may wait for its mutex again and releases it as often.
HANDLE CreateMutex(const SECURITY_ATTRIBUTES* security, BOOL owned, const char* name);
HANDLE OpenMutex(DWORD access, BOOL inherit, const char* name);
BOOL ReleaseMutex(HANDLE mutex);

// Events, mutexes, threads, processes, and whatever other rooms make waitable. An invalid handle
// answers WAIT_FAILED at once.
DWORD WaitForSingleObject(HANDLE object, DWORD milliseconds);
DWORD WaitForMultipleObjects(DWORD count, const HANDLE* objects, BOOL all, DWORD milliseconds);

void Sleep(DWORD milliseconds);
