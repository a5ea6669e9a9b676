// Sleeping on a word of memory until another thread, or another process, wakes it.
#pragma once

#include <linux/futex.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <climits>
#include <cstdint>
#include <ctime>

enum class FutexScope { Process = FUTEX_PRIVATE_FLAG, Machine = 0 };

// Until the word is no longer `expected`, somebody wakes it or the moment (of the steady clock, null: never)
// has come.
inline void FutexWait(std::atomic<std::uint32_t>& word, std::uint32_t expected, const timespec* until,
                      FutexScope scope) {
    syscall(SYS_futex, &word, FUTEX_WAIT_BITSET | static_cast<int>(scope), expected, until, nullptr,
            FUTEX_BITSET_MATCH_ANY);
}

inline void FutexWake(std::atomic<std::uint32_t>& word, FutexScope scope) {
    syscall(SYS_futex, &word, FUTEX_WAKE | static_cast<int>(scope), INT_MAX, nullptr, nullptr, 0);
}
