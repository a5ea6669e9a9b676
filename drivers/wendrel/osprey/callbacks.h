// What dialogs call by name: when they open and close, and from their buttons.
#pragma once

#include "drivers/wendrel/callbacks.h"
#include "drivers/wendrel/osprey/driver.h"

inline OspreyDriverC& Osprey(SDKDriverBaseC* driver) {
    return static_cast<OspreyDriverC&>(*driver);
}

// Says why, and keeps the dialog open.
LRESULT KeepOpen(SDKDriverBaseC* driver, LPARAM dialog, const char* text);

// ---- dialogs.cpp

DialogCallback SetupStart, SetupExit;  // SETDIALOG
DialogCallback MoreStart, MoreExit;    // MOREDIALOG
DialogCallback AreaStart, AreaEnd;     // AREADIALOG
DialogCallback PartsStart, PartsEnd;   // SUBWINDOWDIALOG
DialogCallback SecondPictureExit;      // MULTISTREAMDLG
DialogCallback AutoColourExit;         // AUTOCOLORDIALOG
DialogCallback OspreyImprinterExit;    // IMPRINTERDIALOG
DialogCallback DefaultOspreyImprinter;
DialogCallback ShowArea, EditSizes, DefaultAutoColour, SaveTagTest;

// ---- dialogs_advanced.cpp

DialogCallback AdvancedStart, AdvancedExit, AdvancedCancel;  // MOREDIALOGEX
DialogCallback DefaultAdvanced, DefaultAdvancedOnce;
DialogCallback ShowGammaFiles, EditCurves, ChooseDropOuts;

// ---- dialogs_presets.cpp

DialogCallback SavePresetStart, SavePresetExit;  // SAVEDIALOG
DialogCallback Confirm;                          // CONFIRMDIALOG, WARNINGDIALOG2
DialogCallback DeletePreset;
LRESULT DeleteChosenPreset(SDKDriverBaseC* driver);
