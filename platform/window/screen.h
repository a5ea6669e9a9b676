#pragma once

#include <string>
#include <vector>

#include "platform/types.h"

// Whether windows are seen. The display is that of DISPLAY or WAYLAND_DISPLAY, and it may refuse us, as a user's refuses
// root. SCANNING_DISPLAY=off keeps windows in memory.
bool HasScreen();

// Asks the windows of programs that aren't of this system to close, by parts of their title and class; an empty part fits all.
// False: there is none that could be asked.
bool CloseForeignWindows(const std::string& title, const std::string& className);

// Makes the windows of these programs as large as the screen, or minimises them. False: they have none that could be asked.
bool SizeForeignWindows(const std::vector<DWORD>& processes, bool isLarge);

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

// While one lives, GetActiveWindow answers this window on a thread that has none of its own open: what is asked there belongs
// to whoever the thread works for, and lies on top of his window.
class WorksFor {
  public:
    explicit WorksFor(HWND window);
    ~WorksFor();
    WorksFor(const WorksFor&) = delete;
    WorksFor& operator=(const WorksFor&) = delete;

  private:
    const HWND before_;
};
