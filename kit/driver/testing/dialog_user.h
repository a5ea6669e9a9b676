// Somebody who uses the drivers' dialogs, for tests.
#pragma once

#include <gmock/gmock.h>

#include "platform/window/testing.h"
#include "platform/window/window.h"

// Works a dialog's controls by id with focus, clicks and keys, for test classes that derive from
// it.
class DialogUser {
  protected:
    static HWND Inner(HWND dialog, int id) {
        const HWND control = GetDlgItem(dialog, id), inner = GetWindow(control, GW_CHILD);
        return inner ? inner : control;
    }
    static void Click(HWND dialog, int id) { ClickControl(Inner(dialog, id)); }
    static std::string Text(HWND dialog, int id) { return WindowText(Inner(dialog, id)); }
    static void Type(HWND dialog, int id, const char* text) {
        SetFocus(GetDlgItem(dialog, id));
        PressKey(GetFocus(), VK_DELETE);  // what was there is selected
        TypeText(GetFocus(), text);
        PressKey(GetFocus(), VK_TAB);
    }
    static void Choose(HWND dialog, int id, const char* text) {
        const HWND list = Inner(dialog, id);
        SetFocus(list);
        PressKey(list, VK_HOME);
        // Starting from the first entry, 30 steps reach at most the 31st; a missing text then
        // fails the expectation instead of looping forever.
        for (int step = 0; step < 30 && WindowText(list) != text; ++step) PressKey(list, VK_DOWN);
        EXPECT_EQ(WindowText(list), text);
    }

    void OpenInner(HWND dialog, int button, std::function<void(HWND)> use) {
        // Registered before the click, since a modal dialog would hold up Click until it closes.
        user.onDialog([=](HWND inner) {
            use(inner);
            // The callback may have closed the dialog itself, so OK is clicked only if it still
            // shows.
            if (IsWindowVisible(inner)) Click(inner, IDOK);
        });
        Click(dialog, button);
    }

    ModalScript user;
};
