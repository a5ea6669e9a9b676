// Threads with handles, exit codes and a say at their end.
#pragma once

#include <functional>

#include "platform/system/handles.h"
#include "platform/types.h"

inline constexpr DWORD STILL_ACTIVE = 259;
inline constexpr DWORD CREATE_SUSPENDED = 0x0004;

inline constexpr int THREAD_PRIORITY_IDLE = -15;
inline constexpr int THREAD_PRIORITY_LOWEST = -2;
inline constexpr int THREAD_PRIORITY_BELOW_NORMAL = -1;
inline constexpr int THREAD_PRIORITY_NORMAL = 0;
inline constexpr int THREAD_PRIORITY_ABOVE_NORMAL = 1;
inline constexpr int THREAD_PRIORITY_HIGHEST = 2;
inline constexpr int THREAD_PRIORITY_TIME_CRITICAL = 15;
inline constexpr int THREAD_PRIORITY_ERROR_RETURN = 0x7FFFFFFF;

using ThreadFunction = DWORD (*)(void* parameter);

// The handle can be waited for. A thread ends by returning; closing its handle doesn't end it.
HANDLE CreateThread(const SECURITY_ATTRIBUTES* security, std::size_t stackSize, ThreadFunction function,
                    void* parameter, DWORD flags, DWORD* threadId);

// The number of times that the thread was suspended before the call. Only a thread that was created suspended
// and hasn't started can be resumed.
DWORD ResumeThread(HANDLE thread);

// STILL_ACTIVE while it runs or hasn't been started.
BOOL GetExitCodeThread(HANDLE thread, DWORD* exitCode);

// A thread is never killed, since its locks would stay shut for ever: the call is refused with
// ERROR_NOT_SUPPORTED. Ask the thread to end, and wait for it.
BOOL TerminateThread(HANDLE thread, DWORD exitCode);

HANDLE GetCurrentThread();   // a pseudo handle that means the calling thread
DWORD GetCurrentThreadId();  // never 0, and unlike that of any other thread of any process

// Runs on the calling thread when it ends, before its handle is signalled; the last registered runs first.
// Works on every thread, also on those that other means have started.
void AtThreadExit(std::function<void()> action);
