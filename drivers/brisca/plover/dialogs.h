// What the files with functions for dialogs share. Each has the table of its own; dialogs.cpp exports them all.
#pragma once

#include "drivers/brisca/plover/driver.h"
#include "kit/dialogs/dialog_engine.h"

inline PloverDriverC& Plover(SDKDriverBaseC* driver) {
    return static_cast<PloverDriverC&>(*driver);
}

ExportTable PageSizeDialogs();     // dialogs_page_size.cpp
ExportTable ImprinterDialogs();    // dialogs_imprinter.cpp
ExportTable ToneDialogs();         // gamma.cpp
ExportTable MaintenanceDialogs();  // maintenance.cpp

DialogCallback ShowHelp;
