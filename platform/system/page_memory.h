// Memory for the pages of a scan. The first touch of fresh memory costs more than all that is done with a page later, so
// large blocks lie in huge pages, where the kernel has them, and are kept for the next page. Small ones come from the heap.
//
//     PageBytes pixels(rowBytes * lines);        // neither is cleared
//     const auto buffer = NewPageBuffer(size);
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <new>
#include <vector>

void* TakePageMemory(std::size_t size);  // throws std::bad_alloc
void ReturnPageMemory(void* block, std::size_t size) noexcept;

template <typename Element>
struct PageAllocator {
    using value_type = Element;

    PageAllocator() = default;
    template <typename Other>
    PageAllocator(const PageAllocator<Other>&) {}

    Element* allocate(std::size_t count) {
        return static_cast<Element*>(TakePageMemory(count * sizeof(Element)));
    }
    void deallocate(Element* block, std::size_t count) noexcept {
        ReturnPageMemory(block, count * sizeof(Element));
    }
    template <typename Other>
    void construct(Other* place) noexcept {
        ::new (static_cast<void*>(place)) Other;
    }
    bool operator==(const PageAllocator&) const = default;
};

using PageBytes = std::vector<std::uint8_t, PageAllocator<std::uint8_t>>;

inline std::shared_ptr<std::uint8_t[]> NewPageBuffer(std::size_t size) {
    const auto giveBack = [size](std::uint8_t* block) { ReturnPageMemory(block, size); };
    return {static_cast<std::uint8_t*>(TakePageMemory(size)), giveBack};
}
