// The state of keyboard and pointer. For platform/window alone.
#pragma once

#include "platform/types.h"

void SetKeyDown(int key, bool down);

// In WM_KEYDOWN: the typed character comes on its own (a display knows the user's keyboard), so
// TranslateMessage makes none.
inline constexpr LPARAM textFollows = 1 << 25;
inline constexpr LPARAM altHeld = 1 << 29;
