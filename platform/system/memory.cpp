#include "platform/system/memory.h"

#include <sys/mman.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <map>
#include <memory>
#include <mutex>

#include "platform/system/errors.h"
#include "platform/system/handles.h"
#include "platform/system/lasting.h"

namespace {

class MemoryBlock final : public HandleObject {
  public:
    MemoryBlock(std::size_t size, bool zero)
        : bytes_(zero ? std::calloc(1, std::max<std::size_t>(size, 1))
                      : std::malloc(std::max<std::size_t>(size, 1))),
          size_(size),
          capacity_(size) {}
    MemoryBlock(std::shared_ptr<void> lent, std::size_t size)
        : lent_(std::move(lent)), bytes_(lent_.get()), size_(size), capacity_(size) {}
    ~MemoryBlock() override {
        if (!lent_) std::free(bytes_);
    }

    bool IsThere() const { return bytes_ != nullptr; }

    bool Resize(std::size_t size, bool mayMove, bool zero) {
        const std::lock_guard guard(lock_);
        if (size > capacity_) {
            if (locks_ > 0 && !mayMove) return false;
            // Some room ahead, since pages grow line by line. Pages that nobody touches cost nothing.
            const std::size_t capacity = std::max(size, capacity_ + capacity_ / 2);
            void* const grown = std::realloc(lent_ ? nullptr : bytes_, capacity);
            if (!grown) return false;
            if (lent_) std::memcpy(grown, bytes_, size_);
            lent_.reset();
            bytes_ = grown;
            capacity_ = capacity;
        }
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

// Reserved ranges by their first byte.
struct Ranges {
    std::mutex lock;
    std::map<std::byte*, std::size_t> sizes;

    // The range that holds all of these bytes.
    auto Find(std::byte* address, std::size_t size) {
        auto range = sizes.upper_bound(address);
        if (range == sizes.begin()) return sizes.end();
        --range;
        const std::size_t offset = static_cast<std::size_t>(address - range->first);
        return offset < range->second && size <= range->second - offset ? range : sizes.end();
    }
};

Ranges& ReservedRanges() {
    static Lasting<Ranges> ranges;
    return *ranges;
}

std::byte* PageStart(void* address) {
    return reinterpret_cast<std::byte*>(reinterpret_cast<std::uintptr_t>(address) & ~std::uintptr_t{4095});
}

std::size_t WholePages(std::size_t size) {
    return (size + 4095) & ~std::size_t{4095};
}

int Protection(DWORD protection) {
    if (protection == PAGE_READWRITE) return PROT_READ | PROT_WRITE;
    return protection == PAGE_READONLY ? PROT_READ : PROT_NONE;
}

void* Refuse(DWORD error) {
    SetLastError(error);
    return nullptr;
}

BOOL IsUnusable(const void* address, std::size_t size, char right) {
    if (size == 0) return FALSE;
    auto next = reinterpret_cast<std::uintptr_t>(address);
    const std::uintptr_t last = next + size - 1;
    if (!address || last < next) return TRUE;
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> map(std::fopen("/proc/self/maps", "re"),
                                                              std::fclose);
    if (!map) return TRUE;
    char line[512];
    while (std::fgets(line, sizeof(line), map.get())) {
        std::uintptr_t start = 0, end = 0;
        char rights[5] = "";
        if (std::sscanf(line, "%lx-%lx %4s", &start, &end, rights) != 3 || next >= end) continue;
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
    return FindBlock(handle) && RemoveHandle(handle) ? 0 : handle;
}

void* VirtualAlloc(void* address, std::size_t size, DWORD type, DWORD protection) {
    if (size == 0 || !(type & (MEM_COMMIT | MEM_RESERVE))) return Refuse(ERROR_INVALID_PARAMETER);
    Ranges& ranges = ReservedRanges();
    const std::lock_guard guard(ranges.lock);
    const int rights = type & MEM_COMMIT ? Protection(protection) : PROT_NONE;
    if (!address) {
        void* const range =
            mmap(nullptr, WholePages(size), rights, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
        if (range == MAP_FAILED) return Refuse(ERROR_NOT_ENOUGH_MEMORY);
        ranges.sizes[static_cast<std::byte*>(range)] = WholePages(size);
        return range;
    }
    std::byte* const start = PageStart(address);
    const std::size_t length =
        WholePages(static_cast<std::size_t>(static_cast<std::byte*>(address) - start) + size);
    if (type & MEM_RESERVE || ranges.Find(start, length) == ranges.sizes.end())
        return Refuse(ERROR_INVALID_ADDRESS);
    return mprotect(start, length, rights) == 0 ? start : Refuse(ERROR_NOT_ENOUGH_MEMORY);
}

BOOL VirtualFree(void* address, std::size_t size, DWORD type) {
    Ranges& ranges = ReservedRanges();
    const std::lock_guard guard(ranges.lock);
    std::byte* start = PageStart(address);
    const auto range = ranges.Find(start, size);
    if (range == ranges.sizes.end()) return Fail(ERROR_INVALID_ADDRESS);
    const bool isWhole = size == 0 && start == range->first;
    if (type == MEM_RELEASE) {
        if (!isWhole) return Fail(ERROR_INVALID_PARAMETER);
        munmap(range->first, range->second);
        ranges.sizes.erase(range);
        return TRUE;
    }
    if (type != MEM_DECOMMIT || (size == 0 && !isWhole)) return Fail(ERROR_INVALID_PARAMETER);
    const std::size_t length =
        isWhole ? range->second
                : WholePages(static_cast<std::size_t>(static_cast<std::byte*>(address) - start) + size);
    const int flags = MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE | MAP_FIXED;
    return mmap(start, length, PROT_NONE, flags, -1, 0) != MAP_FAILED ? TRUE : Fail(ERROR_NOT_ENOUGH_MEMORY);
}

BOOL IsBadReadPtr(const void* address, std::size_t size) {
    return IsUnusable(address, size, 'r');
}

BOOL IsBadWritePtr(void* address, std::size_t size) {
    return IsUnusable(address, size, 'w');
}
