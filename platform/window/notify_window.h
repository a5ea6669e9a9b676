// A notification icon on the screen: a small window in the lower right corner, which desktops of all kinds
// can show. For platform/window alone.
#pragma once

#include "platform/window/desktop.h"

// After Shell_NotifyIcon has kept the change. `place` of a new window counts from the corner upwards.
void UpdateNotifyWindow(const NOTIFYICONDATA& change, int place);
HWND FindNotifyWindow(HWND owner, UINT id);
