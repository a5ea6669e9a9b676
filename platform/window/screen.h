#pragma once

// Whether windows would be seen: SCANNING_DISPLAY=off keeps them in memory, =on insists; otherwise DISPLAY or
// WAYLAND_DISPLAY decide.
bool HasScreen();
