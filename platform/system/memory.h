// Memory blocks with handles, and tests of foreign addresses.
#pragma once

#include <cstdlib>
#include <memory>

#include "platform/types.h"

inline constexpr UINT GMEM_MOVEABLE = 0x0002;
inline constexpr UINT GMEM_ZEROINIT = 0x0040;
inline constexpr UINT GHND = GMEM_MOVEABLE | GMEM_ZEROINIT;

// The handle is never the address, not even for fixed blocks. Any module of the process may lock and free
// what another has allocated. 0 when there is no memory.
HGLOBAL GlobalAlloc(UINT flags, std::size_t size);
// A block of memory that is there already, so that nobody copies it. The block holds it for as long as it needs it.
HGLOBAL LendToGlobal(std::shared_ptr<void> bytes, std::size_t size);
// Keeps the content and the handle. A locked block stays where it is or the call fails; a failure leaves the
// block as it was. Growing step by step is cheap.
HGLOBAL GlobalReAlloc(HGLOBAL block, std::size_t size, UINT flags);
void* GlobalLock(HGLOBAL block);
BOOL GlobalUnlock(HGLOBAL block);  // TRUE while locks remain
std::size_t GlobalSize(HGLOBAL block);
HGLOBAL GlobalFree(HGLOBAL block);  // 0 when it's freed

// For texts and lists that the system has made for a caller.
inline void* LocalFree(void* block) {
    std::free(block);
    return nullptr;
}

// TRUE when the range can't be read (written). Looks into the process's memory map and touches nothing.
BOOL IsBadReadPtr(const void* address, std::size_t size);
BOOL IsBadWritePtr(void* address, std::size_t size);
