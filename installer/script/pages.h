// What "Display Dialog" and the wizard loop tell each other.
#pragma once

#include <string>

#include "platform/types.h"

namespace installer {

struct WizardPages {
    enum Direction { Back = -1, Leave = 0, Next = 1 };

    bool inLoop = false;
    bool wasShown = false;  // the last page of the loop, rather than passed over
    Direction direction = Next;
    std::string pageToRelease;  // still writes variables
    HWND window = 0;            // of the page that stays while the script goes on
};

}  // namespace installer
