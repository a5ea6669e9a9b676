// The settings of a driver, and the controls by which somebody can change them now. check_driver uses each dialog as a
// person would, and sees whether it tells the truth.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "platform/types.h"

class SDKDriverBaseC;

struct ControlState {
    HWND window = 0;  // the one that is clicked or typed into
    std::string setting;
    std::string value;    // as it is shown
    std::string other;    // another one that is offered; "": there is none
    bool isKept = false;  // or it is for this dialog alone: which side is shown
};
std::vector<ControlState> ListControls(SDKDriverBaseC& driver);
std::vector<std::string> FindControlFaults(SDKDriverBaseC& driver);  // in the dialog that is open

// Values by names, one for each value of the key settings. Those that aren't kept tell what the scanner does, or are for
// dialogs alone.
std::map<std::string, std::string> ListSettings(SDKDriverBaseC& driver, bool onlyKept);
