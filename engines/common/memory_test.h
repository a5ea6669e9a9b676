// Whether a scanner keeps what callers write into its memory. What was there before comes back, whatever happens.
#pragma once

#include <algorithm>
#include <initializer_list>
#include <span>
#include <vector>

#include "engines/common/engine_call.h"
#include "platform/system/time.h"

// `read` gives the whole memory, `write` puts a block there; both throw when they fail.
template <typename Read, typename Write>
bool KeepsMemory(Read read, Write write, std::initializer_list<std::span<const std::uint8_t>> patterns) {
    constexpr DWORD pause = 100;  // milliseconds: it takes its time to store them
    const std::vector<std::uint8_t> before = read();
    try {
        const bool isKept = std::ranges::all_of(patterns, [&](std::span<const std::uint8_t> pattern) {
            write(pattern);
            Sleep(pause);
            return std::ranges::equal(read(), pattern);
        });
        write(before);
        return isKept;
    } catch (const EngineError&) {
        write(before);
        throw;
    }
}
