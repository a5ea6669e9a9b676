// Sounds for the operator. A machine without a player or sound card stays silent; nothing waits for it or
// fails.
#pragma once

#include "platform/types.h"

inline constexpr DWORD SND_SYNC = 0x0000;
inline constexpr DWORD SND_ASYNC = 0x0001;
inline constexpr DWORD SND_NODEFAULT = 0x0002;
inline constexpr DWORD SND_FILENAME = 0x00020000;

// A .wav file by name, through the program that SCANNING_PLAYER names or else the machine's own player. A
// null name stops the sound that plays. SND_SYNC waits for the end. A missing file beeps, or gives FALSE with
// SND_NODEFAULT.
BOOL PlaySound(const char* fileName, HMODULE module, DWORD flags);

BOOL MessageBeep(UINT type);
