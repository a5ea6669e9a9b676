// For long works that a dialog begins: the windows stay alive meanwhile. Scans wait otherwise (kit/scan/scan_hooks.h).
#pragma once

#include <algorithm>
#include <initializer_list>

#include "platform/system/time.h"

// Serves the windows of this thread for so long.
void ServeWindows(int milliseconds);

// Does `work` again, every half a second, while it fails with one of these errors.
template <typename Work>
void KeepTryingAtRest(int milliseconds, std::initializer_list<int> errors, Work work) {
    constexpr int pause = 500;
    for (const Deadline deadline(static_cast<DWORD>(milliseconds));; ServeWindows(pause)) {
        try {
            return work();
        } catch (int code) {
            if (std::ranges::find(errors, code) == errors.end() || deadline.Passed()) throw;
        }
    }
}
