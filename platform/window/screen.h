#pragma once

// Whether windows are seen. The display is that of DISPLAY or WAYLAND_DISPLAY, and it may refuse us, as a user's refuses
// root. SCANNING_DISPLAY=off keeps windows in memory.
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
