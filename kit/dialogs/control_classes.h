// The window classes of the kit's controls.
#pragma once

#include <memory>
#include <string_view>

#include "kit/dialogs/control.h"

using ControlFactory = std::shared_ptr<SDKCustCtrlC>(const ControlOrigin& origin);

struct SDKControlClass {
    const char* name;
    int background;  // COLOR_...
    ControlFactory* make;
    UINT style = 0;
    WNDPROC procedure =
        SDKCustCtrlC::SubclassWndProc;  // windows inside a control have their own, and no factory
};

const SDKControlClass* FindControlClass(std::string_view name);
