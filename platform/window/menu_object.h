// What stands behind a menu's handle. For platform/window alone. A menu is used by one thread at a time.
#pragma once

#include <string>
#include <vector>

#include "platform/window/menu.h"
#include "platform/window/window_object.h"

struct MenuEntry {
    std::string text;
    UINT id = 0;
    UINT state = 0;  // MF_GRAYED, MF_CHECKED ...
    HMENU popUp = 0;
    HBITMAP picture = 0;
    bool separator = false;
};

struct Menu : HandleObject {
    std::vector<MenuEntry> entries;
};

// Shows the menu with its pop-ups until the user chooses; 0 when it is dismissed.
UINT ChooseFromMenu(HMENU menu, POINT corner, UINT flags, HWND owner);
