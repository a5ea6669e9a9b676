// "marten.dll": sets up indexing by patch sheets. It works on the host's two index blocks (shared/index_blocks.h) and keeps
// a set-up for each of 16 modes.
//
//     Initmarten(&start);
//     SetDataPointers(control, parameters, nullptr);
//     if (DlgIndexControl() == IDOK) ...        // the blocks are changed
//
// Everything runs on the caller's thread.
#pragma once

#include "options/shared/log.h"
#include "options/shared/profile.h"

struct MartenStart {
    LONG reserved = 0;
    LONG language = 0;  // as for SetLang
    LONG displaySize = 0;
    char profile[260] = {};
    char section[260] = {};
    ebvLog* log = nullptr;  // the caller's, for what marten has to tell; null: its own
};

using InitmartenFunction = LONG(const MartenStart* start);  // 0 when it can't be read
// 88 bytes of actions, 144 of parameters; what can't be written is left out.
using SetDataPointersFunction = LONG(void* control, void* parameters, void* unused);
// The same, of a library that works here beside marten's host and may go before it: until then, or until the host gives
// blocks again. Initmarten without a log gives the host its own ones back, and its mode.
inline constexpr char lendDataPointers[] = "LendDataPointers";
using ModeFunction = LONG(LONG mode);  // 0 to 15; answers the mode from now on
// SelectMode leaves the blocks alone, ReadMode gets the mode's own, and SwitchMode keeps those of the mode before, too. Where
// it can't, it stays in that mode.
inline constexpr char switchMode[] = "SwitchMode", readMode[] = "ReadMode", selectMode[] = "SelectMode";
using DlgIndexControlFunction = LONG();                // IDOK, IDCANCEL; -1 without blocks
using IndexProfileFunction = LONG(CProfile* profile);  // SaveProfile, LoadProfile
// SaveMemory, LoadMemory: 2560 bytes; 0 when there is no room, or nothing to read.
using IndexMemoryFunction = LONG(void* block);
// SaveMemorySection, LoadMemorySection
using IndexSectionFunction = LONG(void* block, const char* begin, const char* end);
using LanguageFunction =
    LONG(LONG language);  // SetLang: 7 German, 9 English, 0 the user's own; answers what there is
