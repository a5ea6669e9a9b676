// The window classes of the kit's controls.
#pragma once

#include <memory>
#include <string_view>

#include "kit/dialogs/control.h"

using ControlFactory = std::shared_ptr<SDKCustCtrlC> (*)(const ControlOrigin& origin);

template <typename Control>
std::shared_ptr<SDKCustCtrlC> MakeControl(const ControlOrigin& origin) {
    return std::make_shared<Control>(origin);
}

// Each is defined below its class.
extern const ControlFactory MakeCheckBox, MakeRadio, MakePushButton;  // value_buttons.cpp
extern const ControlFactory MakeStatic, MakeHotLink;                  // labels.cpp
extern const ControlFactory MakeIcon, MakeAnimate, MakeOwnerDraw;     // pictures.cpp
extern const ControlFactory MakeTimer;                                // device_timer.cpp
extern const ControlFactory MakeEdit, MakeEditSlider;                 // edit.cpp, edit_slider.cpp
extern const ControlFactory MakeHScroll, MakeVScroll, MakeHSlider;    // scroll_controls.cpp
extern const ControlFactory MakeComboBox, MakeListBox, MakeCheckList;
extern const ControlFactory MakePushDlg, MakePushFunc, MakePushProperties,
    MakePreviewButton;                                // action_buttons.cpp
extern const ControlFactory MakePreview, MakeUpdate;  // kit/preview/preview.cpp
// ... and the windows inside them (kit/preview/part.cpp)
LRESULT PreviewPartProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

struct SDKControlClass {
    const char* name;
    int background;  // COLOR_...
    ControlFactory make;
    UINT style = 0;
    WNDPROC procedure =
        SDKCustCtrlC::SubclassWndProc;  // windows inside a control have their own, and no factory
};

const SDKControlClass* FindControlClass(std::string_view name);
