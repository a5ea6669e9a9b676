// Ours and a yardstick in turns, so that a busy computer slows both.
#pragma once

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <ctime>
#include <functional>
#include <limits>

// The time that is told is ours. The best of both are compared: "ours/theirs" by the clock on the wall, which what else the
// computer does can double, and "work/theirs" by what all threads have done together. What `prepare` does isn't counted.
template <typename Ours, typename Theirs>
void InTurns(
    benchmark::State& state, Ours ours, Theirs theirs, const std::function<void()>& prepare = [] {}) {
    struct Effort {
        double seconds = std::numeric_limits<double>::infinity(), work = seconds;
    };
    const auto measure = [](auto& work, Effort& best) {
        const auto start = std::chrono::steady_clock::now();
        const std::clock_t before = std::clock();
        work();
        const double seconds =
            std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
        best.seconds = std::min(best.seconds, seconds);
        best.work = std::min(best.work, static_cast<double>(std::clock() - before) / CLOCKS_PER_SEC);
        return seconds;
    };
    Effort our, their;
    for (auto _ : state) {
        prepare();
        state.SetIterationTime(measure(ours, our));
        measure(theirs, their);
    }
    state.counters["ours/theirs"] = our.seconds / their.seconds;
    state.counters["work/theirs"] = our.work / their.work;
}
