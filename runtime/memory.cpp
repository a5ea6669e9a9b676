#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "runtime/lw1.h"

void* LW1_AllocMemory(UINT size, UINT zeroed) {
    return zeroed ? std::calloc(std::max(size, 1u), 1) : std::malloc(std::max(size, 1u));
}

void LW1_FreeMemory(void* memory) {
    std::free(memory);
}

void* LW1_AllocTable(UINT size, UINT zeroed) {
    return LW1_AllocMemory(size, zeroed);
}

void LW1_FreeTable(void* table) {
    std::free(table);
}

void LW1_InvertData(const void* source, void* destination, UINT length) {
    const auto* from = static_cast<const BYTE*>(source);
    auto* to = static_cast<BYTE*>(destination);
    if (!from || !to) return;
    for (UINT i = 0; i < length; ++i) to[i] = static_cast<BYTE>(~from[i]);
}
