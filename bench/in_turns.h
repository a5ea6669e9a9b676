// Ours and a yardstick in turns, so that a busy computer slows both.
#pragma once

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <functional>
#include <limits>

// The time that is told is ours; "ours/theirs" compares the best of both. What `prepare` does isn't counted.
template <typename Ours, typename Theirs>
void InTurns(
    benchmark::State& state, Ours ours, Theirs theirs, const std::function<void()>& prepare = [] {}) {
    const auto time = [](auto& work) {
        const auto start = std::chrono::steady_clock::now();
        work();
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    };
    double best = std::numeric_limits<double>::infinity(), theirBest = best;
    for (auto _ : state) {
        prepare();
        const double seconds = time(ours);
        state.SetIterationTime(seconds);
        best = std::min(best, seconds);
        theirBest = std::min(theirBest, time(theirs));
    }
    state.counters["ours/theirs"] = best / theirBest;
}
