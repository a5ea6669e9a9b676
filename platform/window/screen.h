#pragma once

// Whether windows would be seen: SCANNING_DISPLAY=off keeps them in memory, =on insists; otherwise DISPLAY or
// WAYLAND_DISPLAY decide.
bool HasScreen();

// While one lives nobody is asked anything on its thread: dialogs that it opens are cancelled unseen, as on a computer
// without a display.
class NobodyThere {
  public:
    NobodyThere();
    ~NobodyThere();
    NobodyThere(const NobodyThere&) = delete;
    NobodyThere& operator=(const NobodyThere&) = delete;

    static bool Holds();
};
