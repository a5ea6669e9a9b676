// What the scanner keeps without power, as callers hold it: the same fields as the scanner's block, in this machine's byte
// order.
#pragma once

#include <span>

#include "platform/types.h"

#pragma pack(push, 1)
struct MemoryRecord {
    DWORD counters[4];
    WORD words[14];  // from the seventh on: when it was made, month, day and year
    BYTE bytes[2];
    BYTE serial[24];
    WORD version;
};
#pragma pack(pop)
static_assert(sizeof(MemoryRecord) == 72);

inline constexpr std::size_t memoryBlock = 128;  // bytes
MemoryRecord ReadMemory(std::span<const BYTE> block);
void WriteMemory(const MemoryRecord& record, std::span<BYTE> block);
