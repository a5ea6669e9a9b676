// The index blocks in settings files and in blocks of memory. The fixed text may belong to this computer alone: then it
// stands in KVT.INI.
#pragma once

#include <span>

#include "options/shared/index_blocks.h"
#include "options/shared/log.h"
#include "options/shared/profile.h"

// The host's or working copies; either may be missing.
struct IndexBlocks {
    IndexControlBlock* control = nullptr;
    IndexParameterBlock* parameters = nullptr;
};

void SaveIndex(CProfile& profile, const IndexBlocks& blocks, bool isFixedTextLocal);
// False when the section holds no index set-up; then nothing is changed.
bool LoadIndex(const CProfile& profile, const IndexBlocks& blocks, bool& isFixedTextLocal);
bool HasLocalText(const CProfile& profile);

struct IndexMemory {
    std::span<char> block;
    std::string begin;
    std::string end;
};
inline constexpr std::size_t indexMemoryBytes = 2560;

// False when there is no room, or nothing that this version can read.
bool SaveIndex(const IndexMemory& memory, const IndexBlocks& blocks, bool isFixedTextLocal, ebvLog& log);
bool LoadIndex(const IndexMemory& memory, const IndexBlocks& blocks, bool& isFixedTextLocal, ebvLog& log);
