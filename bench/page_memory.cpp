// Where a page's bytes go (colour, 300 and 600 dots an inch): into memory from the heap, into memory that is kept for
// pages, and, to compare with, into a buffer that is always the same.
#include "platform/system/page_memory.h"

#include <benchmark/benchmark.h>

#include <cstring>

namespace {

constexpr std::size_t pageSize(std::int64_t dotsPerInch) {
    return static_cast<std::size_t>(dotsPerInch * dotsPerInch * 8 * 12 * 3);
}

template <typename NewBuffer>
void CopyPages(benchmark::State& state, NewBuffer newBuffer) {
    const std::size_t size = pageSize(state.range(0));
    const std::vector<std::uint8_t> page(size, 1);
    for (auto _ : state) {
        const auto buffer = newBuffer(size);
        std::memcpy(buffer.get(), page.data(), size);
        benchmark::ClobberMemory();
    }
}

void Heap(benchmark::State& state) {
    CopyPages(state, [](std::size_t size) { return std::make_unique_for_overwrite<std::uint8_t[]>(size); });
}
void PageMemory(benchmark::State& state) {
    CopyPages(state, NewPageBuffer);
}
void SameBuffer(benchmark::State& state) {
    const auto same = NewPageBuffer(pageSize(state.range(0)));
    CopyPages(state, [&](std::size_t) { return same; });
}
BENCHMARK(Heap)->Arg(300)->Arg(600)->Unit(benchmark::kMillisecond);
BENCHMARK(PageMemory)->Arg(300)->Arg(600)->Unit(benchmark::kMillisecond);
BENCHMARK(SameBuffer)->Arg(300)->Arg(600)->Unit(benchmark::kMillisecond);

}  // namespace
