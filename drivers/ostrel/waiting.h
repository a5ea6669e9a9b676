// For long works that a dialog begins: the windows stay alive meanwhile. Scans wait otherwise (kit/scan/scan_hooks.h).
#pragma once

#include <initializer_list>

#include "kit/device/device.h"

// Serves the windows of this thread for so long.
void ServeWindows(int milliseconds);

// Does `work` again, every half a second, while it fails with one of these errors.
template <typename Work>
void KeepTryingAtRest(int milliseconds, std::initializer_list<int> errors, Work work) {
    constexpr int pause = 500;
    AskUntilReady({.sleeps = errors, .milliseconds = milliseconds}, work, [] { ServeWindows(pause); });
}
