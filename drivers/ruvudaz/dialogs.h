// What the driver knows of its dialogs, what the user has saved in them, and what they call by name.
#pragma once

#include <optional>

#include "drivers/ruvudaz/profiles.h"
#include "platform/system/module.h"
#include "platform/types.h"

class RuvudazDriverC;
class SDKDriverBaseC;

// Bits of DriverState::openDialogs: rules ask for them, and a scan sees those that were open when it started.
enum OwnDialog : unsigned {
    MoreDialog = 1,
    PreviewDialog = 2,  // ... or image processing
};

struct OpenDialogs {
    HWND preview = 0;                  // the window of PreviewDialog
    INT_PTR outerPreviewCallback = 0;  // what "PreviewCallback" was before the preview opened
    // Image processing that the preview doesn't show yet (settings_processing.cpp).
    unsigned pendingChanges = 0;

    ProfileListC& Profiles() {  // read when somebody asks for them
        if (!profiles_) profiles_.emplace();
        return *profiles_;
    }

  private:
    std::optional<ProfileListC> profiles_;
};

// ---- Functions for the start and end of a dialog, and for its buttons. Each file has the table of its own

ExportTable RuvudazDialogs();     // all of them, for every driver of the family
ExportTable ImprinterDialogs();   // dialogs_imprinter.cpp
ExportTable ProcessingDialogs();  // dialogs_processing.cpp
ExportTable ProfileDialogs();     // dialogs_profiles.cpp
ExportTable JpegDialogs();        // jpeg_table.cpp

LRESULT PreviewStart(SDKDriverBaseC* driver, LPARAM dialog);
// Exported as "PreviewReset" by drivers that always have a method.
LRESULT ProcessingReset(SDKDriverBaseC* driver, LPARAM dialog);

// Brings the settings that only dialogs show in line with the others.
void ShowSettingsInDialog(RuvudazDriverC& driver);
// A dialog or a group whose last line a model doesn't have, in dialog units.
void Shorten(HWND window, int units);
