// What X offers beyond SDL. For the display alone.
#pragma once

#include <SDL2/SDL_events.h>
#include <SDL2/SDL_video.h>
#include <cairo.h>

#include <array>
#include <string>
#include <vector>

#include "platform/types.h"

namespace desktop {

// False where the desktop is another one (Wayland). On X the display's thread alone speaks through SDL's connection: whoever
// uses it from another thread may name a window that has just gone, and SDL itself wakes who waits for events that way.
bool FindX();
// Sleeps until X has something to tell or `woken`, an eventfd, is written to.
void WaitForX(int woken);

// The keys that went down in another window and are still held. SDL takes what they repeat for new ones.
class KeysFromElsewhere {
  public:
    void Hear(const SDL_SysWMEvent& event);           // all that X tells, each before what SDL makes of it
    bool AreRepeated() const { return isRepeated_; }  // by what was heard last

  private:
    std::array<char, 32> held_{};  // a bit for each key, as X tells it to a window that gets the keys
    bool isRepeated_ = false;
};

// SDL would keep the picture in memory that every user of this computer may read.
void ShowOnX(SDL_Window* window, cairo_surface_t* picture);

// Dots for each unit of 96 to the inch, as the desktop wants it: 1, 1.25 and so on up to 4.
double DesktopScale();

// From now on an error on the calling thread only costs what was asked for. Left alone, X ends the program.
void SurviveDisplayErrors();
// Whoever logs out takes the display away. The program is asked to end then, and ends a minute later in any case. The thread
// that has noticed never comes back, and nothing may be asked of the display any more.
bool IsDisplayLost();
[[noreturn]] void EndWithDisplay();

// Where no window manager says which window gets the keys, as on a computer that does nothing but scan, the last one
// shown would have them, even a list, and nobody once it has gone.
void GiveKeysWithoutManager(SDL_Window* window);

// False when there is none.
bool CloseWindowsOfOthers(const std::string& title, const std::string& className);
bool SizeWindowsOf(const std::vector<DWORD>& processes, bool isLarge);

// The desktop moves or sizes the window with the mouse from here on, until its button is let go.
void LetDesktopDrag(SDL_Window* window, SDL_HitTestResult part);

}  // namespace desktop
