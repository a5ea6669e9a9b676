// The state of keyboard and pointer. For platform/window alone.
#pragma once

#include <bitset>
#include <optional>
#include <string>
#include <string_view>

#include "platform/types.h"

void SetKeyDown(int key, bool down);

// Input waits until its thread has time, and by then other keys may be held: GetKeyState answers that thread
// as it was when the input came. No value: as it is now.
using HeldKeys = std::bitset<256>;
HeldKeys KeysHeldNow();
void SeeKeysAsOf(const std::optional<HeldKeys>& moment);

std::u32string Characters(std::string_view text);  // as WM_CHAR brings them

// In WM_KEYDOWN: the typed character comes on its own (a display knows the user's keyboard), so
// TranslateMessage makes none.
inline constexpr LPARAM textFollows = 1 << 25;
inline constexpr LPARAM altHeld = 1 << 29;
// In WM_KEYDOWN and the letters that come of it: it was down before, the user holds it.
inline constexpr LPARAM keyRepeats = 1 << 30;
