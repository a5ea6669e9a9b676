// Threads with handles and a say at their end.
#pragma once

#include <functional>

#include "platform/system/handles.h"
#include "platform/types.h"

inline constexpr DWORD STILL_ACTIVE = 259;
inline constexpr DWORD CREATE_SUSPENDED = 0x0004;

using ThreadFunction = DWORD (*)(void* parameter);

// The handle can be waited for. A thread ends by returning; closing its handle doesn't end it.
HANDLE CreateThread(const SECURITY_ATTRIBUTES* security, std::size_t stackSize, ThreadFunction function,
                    void* parameter, DWORD flags, DWORD* threadId);

// The number of times that the thread was suspended before the call. Only a thread that was created suspended
// and hasn't started can be resumed.
DWORD ResumeThread(HANDLE thread);

HANDLE GetCurrentThread();   // a pseudo handle that means the calling thread
DWORD GetCurrentThreadId();  // never 0, and unlike that of any other thread of any process

// Runs on the calling thread when it ends, before its handle is signalled; the last registered runs first.
// Works on every thread, also on those that other means have started.
void AtThreadExit(std::function<void()> action);
