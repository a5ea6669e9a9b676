// What buttons of a driver's dialogs can call: "SDKDefaultFunc,&Default". All drivers export these (KitExports).
#pragma once

#include "kit/dialogs/dialog_engine.h"

// Puts all settings back to their defaults, but for "UseOldAffects".
LRESULT SDKDefaultFunc(SDKDriverBaseC* driver, LPARAM window);

// ... those alone that the dialog shows.
LRESULT SDKDefaultChildrenFunc(SDKDriverBaseC* driver, LPARAM window);

// "Network...": lets the user manage scanners that computers share.
LRESULT SDKNetworkDialogFunc(SDKDriverBaseC* driver, LPARAM window);

// Its buttons: share the chosen scanner, and share the marked one no longer.
LRESULT SDKShareScannerFunc(SDKDriverBaseC* driver, LPARAM window);
LRESULT SDKStopSharingFunc(SDKDriverBaseC* driver, LPARAM window);
// ... and put the scanners of another computer into the list, or take them out.
LRESULT SDKAddComputerFunc(SDKDriverBaseC* driver, LPARAM window);
LRESULT SDKForgetComputerFunc(SDKDriverBaseC* driver, LPARAM window);
// ... and the "exit" of its pages: who types a name and presses OK means it.
LRESULT OtherComputersExit(SDKDriverBaseC* driver, LPARAM);
LRESULT ThisComputerExit(SDKDriverBaseC* driver, LPARAM);

// Opens any dialog of the driver by its name, or a page of a property sheet: for whoever wants to look at them.
LRESULT SDKShowDialogFunc(SDKDriverBaseC* driver, LPARAM name);

// For dialogs that others open, as their "exit" and "exitcancel": with Shift held, the outer dialog closes too.
LRESULT InnerExit(SDKDriverBaseC* driver, LPARAM dialog);
LRESULT InnerCancel(SDKDriverBaseC* driver, LPARAM dialog);

// For names that callers expect to be there.
LRESULT NothingToDo(SDKDriverBaseC* driver, LPARAM dialog);

// Let the user choose a file with a tone curve or a halftone pattern for these settings.
template <int data, int length>
LRESULT SDKGammaReadFunc(SDKDriverBaseC* driver, LPARAM window) {
    SDKTagBaseC* setting = driver->FindTag(data);
    if (setting) driver->LoadGammaFile(setting, driver->FindTag(length), static_cast<HWND>(window));
    return 0;
}
template <int data, int length, int width>
LRESULT SDKDitherReadFunc(SDKDriverBaseC* driver, LPARAM window) {
    SDKTagBaseC* setting = driver->FindTag(data);
    if (setting)
        driver->LoadDitherFile(setting, driver->FindTag(length), driver->FindTag(width),
                               static_cast<HWND>(window));
    return 0;
}
