/*
 * Gives out memory blocks by handle and tests whether address ranges can be used. The Global
 * functions look up the MemoryBlock behind a handle and let it work under its own lock; the shared
 * pointer they hold keeps the block alive until the call is over. A block has bytes from the heap
 * or holds lent ones, which it swaps for its own when it must grow. The address tests are apart
 * from this and read the process's memory map.
 */
#include "platform/system/memory.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <mutex>

#include "platform/system/errors.h"
#include "platform/system/handles.h"

namespace {

class MemoryBlock final : public HandleObject {
  public:
    // At least one byte is asked for, since malloc(0) may return null, which IsThere would take
    // for a lack of memory. The size told stays 0.
    MemoryBlock(std::size_t size, bool zero)
        : bytes_(zero ? std::calloc(1, std::max<std::size_t>(size, 1))
                      : std::malloc(std::max<std::size_t>(size, 1))),
          size_(size),
          capacity_(size) {}
    // `bytes_` reads from `lent_`, so `lent_` must stay declared before it.
    MemoryBlock(std::shared_ptr<void> lent, std::size_t size)
        : lent_(std::move(lent)), bytes_(lent_.get()), size_(size), capacity_(size) {}
    ~MemoryBlock() override {
        if (!lent_) std::free(bytes_);
    }

    bool IsThere() const { return bytes_ != nullptr; }

    bool Resize(std::size_t size, bool mayMove, bool zero) {
        const std::lock_guard guard(lock_);
        // Within the capacity nothing moves, so even a locked block can grow there.
        if (size > capacity_) {
            if (locks_ > 0 && !mayMove) return false;
            // Some room ahead, since pages grow line by line. Pages that nobody touches cost nothing.
            const std::size_t capacity = std::max(size, capacity_ + capacity_ / 2);
            // With a capacity of 100, asking for 101 gives 150, and asking for 400 gives 400. Lent
            // bytes don't belong to realloc: null makes it allocate afresh, and the content is
            // copied below before the loan is let go.
            void* const grown = std::realloc(lent_ ? nullptr : bytes_, capacity);
            // realloc leaves the old bytes alone when it fails, and no field has changed yet.
            if (!grown) return false;
            if (lent_) std::memcpy(grown, bytes_, size_);
            lent_.reset();
            bytes_ = grown;
            capacity_ = capacity;
        }
        // Clears from the old size on, including bytes left over from before a shrink, so `size_`
        // may change only afterwards.
        if (zero && size > size_) std::memset(static_cast<std::byte*>(bytes_) + size_, 0, size - size_);
        size_ = size;
        return true;
    }
    void* Lock() {
        const std::lock_guard guard(lock_);
        ++locks_;
        return bytes_;
    }
    BOOL Unlock() {
        const std::lock_guard guard(lock_);
        // FALSE comes back both when the last lock goes and when there was none; the last error, 0
        // or ERROR_NOT_LOCKED, tells which.
        SetLastError(locks_ == 0 ? ERROR_NOT_LOCKED : 0);
        if (locks_ > 0) --locks_;
        return locks_ > 0;
    }
    std::size_t Size() {
        const std::lock_guard guard(lock_);
        return size_;
    }

  private:
    std::mutex lock_;
    std::shared_ptr<void> lent_;  // null: the block's own bytes come from the heap
    void* bytes_;
    std::size_t size_;
    std::size_t capacity_;
    unsigned locks_ = 0;
};

std::shared_ptr<MemoryBlock> FindBlock(HGLOBAL handle) {
    auto block = FindHandle<MemoryBlock>(handle);
    if (!block) SetLastError(ERROR_INVALID_HANDLE);
    return block;
}

// Walks the map in rising order; `next` is the first address not yet covered. For 0x1000 to 0x2FFF
// over two adjoining entries of 0x1000 bytes, the first moves `next` to 0x2000 and the second
// covers the end.
BOOL IsUnusable(const void* address, std::size_t size, char right) {
    if (size == 0) return FALSE;
    auto next = reinterpret_cast<std::uintptr_t>(address);
    const std::uintptr_t last = next + size - 1;
    // `last` below `next` means that the range wraps around the end of the address space.
    if (!address || last < next) return TRUE;
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> map(std::fopen("/proc/self/maps", "re"),
                                                              std::fclose);
    if (!map) return TRUE;
    char line[512];
    while (std::fgets(line, sizeof(line), map.get())) {
        std::uintptr_t start = 0, end = 0;
        char rights[5] = "";
        if (std::sscanf(line, "%lx-%lx %4s", &start, &end, rights) != 3 || next >= end) continue;
        // A gap before `next` or an entry without the right spoils the whole range.
        if (next < start || !std::strchr(rights, right)) return TRUE;
        if (last < end) return FALSE;
        next = end;
    }
    return TRUE;
}

}  // namespace

HGLOBAL GlobalAlloc(UINT flags, std::size_t size) {
    auto block = std::make_shared<MemoryBlock>(size, flags & GMEM_ZEROINIT);
    return block->IsThere() ? AddHandle(std::move(block)) : Fail(ERROR_NOT_ENOUGH_MEMORY);
}

HGLOBAL LendToGlobal(std::shared_ptr<void> bytes, std::size_t size) {
    return AddHandle(std::make_shared<MemoryBlock>(std::move(bytes), size));
}

HGLOBAL GlobalReAlloc(HGLOBAL handle, std::size_t size, UINT flags) {
    const auto block = FindBlock(handle);
    if (!block) return 0;
    return block->Resize(size, flags & GMEM_MOVEABLE, flags & GMEM_ZEROINIT) ? handle
                                                                             : Fail(ERROR_NOT_ENOUGH_MEMORY);
}

void* GlobalLock(HGLOBAL handle) {
    const auto block = FindBlock(handle);
    return block ? block->Lock() : nullptr;
}

BOOL GlobalUnlock(HGLOBAL handle) {
    const auto block = FindBlock(handle);
    return block ? block->Unlock() : FALSE;
}

std::size_t GlobalSize(HGLOBAL handle) {
    const auto block = FindBlock(handle);
    return block ? block->Size() : 0;
}

HGLOBAL GlobalFree(HGLOBAL handle) {
    // The handle comes back as the sign of failure.
    return FindBlock(handle) && RemoveHandle(handle) ? 0 : handle;
}

BOOL IsBadReadPtr(const void* address, std::size_t size) {
    return IsUnusable(address, size, 'r');
}

BOOL IsBadWritePtr(void* address, std::size_t size) {
    return IsUnusable(address, size, 'w');
}
