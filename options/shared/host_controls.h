// Controls on the host's own pages, which a library keeps in step with its own. The host marks them by window properties.
#pragma once

#include <span>
#include <vector>

#include "options/shared/log.h"

struct HostControl {
    const char* property;  // "BRIGHT_NUM_F_SLID"
    const char* name;      // in the log
    bool isNeeded = true;
};

// In the table's order, from all that lies in the host's sheet. Without one that is needed there are none at all: then
// the library's pages work alone.
std::vector<HWND> FindHostControls(HWND sheet, std::span<const HostControl> table, ebvLog& log, DWORD kind);
