// What a dialog keeps besides its window. For platform/window alone.
#pragma once

#include "platform/drawing/gdi.h"
#include "platform/window/dialog.h"
#include "platform/window/window_object.h"

struct DialogState {
    DialogState() = default;
    ~DialogState() {
        if (ownsFont) DeleteObject(font);
    }
    DialogState(const DialogState&) = delete;
    DialogState& operator=(const DialogState&) = delete;

    HFONT font = 0;
    bool ownsFont = false;
    SIZE units{8, 16};      // four horizontal and eight vertical dialog units in pixels
    int defaultButton = 0;  // Enter presses it
    HWND shownDefault = 0;  // the button that looks like it
    HWND savedFocus = 0;    // while another window is active
    HWND disabledOwner = 0;
    bool ended = false;
    INT_PTR result = -1;
};

// Null for other windows and for dialogs of other threads.
std::shared_ptr<DialogState> FindDialogState(HWND dialog);

// As the keyboard moves it: an edit control selects all its text, a push button becomes the default one.
void MoveFocus(HWND dialog, HWND control);
// The focus may also have moved by mouse or program.
void UpdateDefaultButton(HWND dialog);
