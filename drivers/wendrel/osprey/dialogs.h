// What the files with functions for dialogs share. Each has the table of its own; dialogs.cpp exports them all.
#pragma once

#include "drivers/wendrel/dialogs.h"
#include "drivers/wendrel/osprey/driver.h"

inline OspreyDriverC& Osprey(SDKDriverBaseC* driver) {
    return static_cast<OspreyDriverC&>(*driver);
}

// Says why, and keeps the dialog open.
LRESULT KeepOpen(SDKDriverBaseC* driver, LPARAM dialog, const char* text);

ExportTable AdvancedDialogs();  // dialogs_advanced.cpp
ExportTable PresetDialogs();    // dialogs_presets.cpp

DialogCallback DefaultOspreyImprinter;
