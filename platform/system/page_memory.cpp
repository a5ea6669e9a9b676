/*
 * Hands out large blocks straight from the kernel and keeps returned ones for the next request,
 * while small ones go to the heap. Take prefers a kept block and maps a new one otherwise; Return
 * puts it back and unmaps the oldest above a limit. One lock guards both lists.
 */
#include "platform/system/page_memory.h"

#include <sys/mman.h>

#include <deque>
#include <mutex>
#include <new>
#include <unordered_map>

#include "platform/system/lasting.h"

namespace {

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
constexpr std::size_t smallest = SIZE_MAX;  // the sanitizers watch the heap
#else
constexpr std::size_t smallest = std::size_t{1} << 18;
#endif
constexpr std::size_t hugePage = std::size_t{2} << 20;
constexpr std::size_t piece = std::size_t{1} << 18;  // what is smaller than half a huge page lies in these
constexpr std::size_t mostKept = std::size_t{256} << 20;

struct Block {
    void* start;
    std::size_t size;
};

// 300 KiB becomes 512 KiB, two pieces; 1.5 MiB becomes one huge page of 2 MiB.
std::size_t Rounded(std::size_t size) {
    const std::size_t unit = size < hugePage / 2 ? piece : hugePage;
    return (size + unit - 1) / unit * unit;
}

Block Map(std::size_t size) {
    void* const mapped =
        mmap(nullptr, size + hugePage, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (mapped == MAP_FAILED) throw std::bad_alloc();
    auto* const bytes = static_cast<std::byte*>(mapped);
    // The distance to the next huge page boundary: 1.5 MiB for an address 0.5 MiB past one. That
    // much is cut off in front and the other 0.5 MiB behind, so the block starts on a boundary.
    const std::size_t before = -reinterpret_cast<std::uintptr_t>(bytes) % hugePage;
    if (before > 0) munmap(bytes, before);
    munmap(bytes + before + size, hugePage - before);
    madvise(bytes + before, size, MADV_HUGEPAGE);
    return {bytes + before, size};
}

class Store {
  public:
    void* Take(std::size_t size) {
        size = Rounded(size);
        const std::lock_guard guard(lock_);
        // The smallest that fits, unless most of it would lie idle.
        auto best = kept_.end();
        // For 2 MiB a kept block of 4 MiB will do, one of 6 MiB won't.
        for (auto block = kept_.begin(); block != kept_.end(); ++block)
            if (block->size >= size && block->size / 2 <= size &&
                (best == kept_.end() || block->size < best->size))
                best = block;
        Block block{};
        if (best != kept_.end()) {
            block = *best;
            kept_.erase(best);
            keptBytes_ -= block.size;
        } else {
            block = Map(size);
        }
        used_[block.start] = block.size;
        return block.start;
    }

    // The address must come from Take and be returned once; the search isn't checked.
    void Return(void* start) {
        const std::lock_guard guard(lock_);
        const auto used = used_.find(start);
        const Block block{start, used->second};
        used_.erase(used);
        // The kernel may have it when others need memory. Pieces of a page come back too often to tell it of each.
        if (block.size >= hugePage) madvise(start, block.size, MADV_FREE);
        kept_.push_back(block);
        keptBytes_ += block.size;
        // A block above the limit by itself pushes out the older ones and then goes, too.
        for (; keptBytes_ > mostKept; kept_.pop_front()) {
            munmap(kept_.front().start, kept_.front().size);
            keptBytes_ -= kept_.front().size;
        }
    }

  private:
    std::mutex lock_;
    std::unordered_map<void*, std::size_t> used_;
    std::deque<Block> kept_;  // the oldest first
    std::size_t keptBytes_ = 0;
};

Store& TheStore() {
    static Lasting<Store> store;
    return *store;
}

}  // namespace

void* TakePageMemory(std::size_t size) {
    if (size < smallest) return ::operator new(size);
    // Leaves room for rounding up and for the extra huge page in Map without overflow.
    if (size > SIZE_MAX / 2) throw std::bad_alloc();
    return TheStore().Take(size);
}

void ReturnPageMemory(void* block, std::size_t size) noexcept {
    // The size must lie on the same side of the limit as when the block was taken.
    size < smallest ? ::operator delete(block) : TheStore().Return(block);
}
