// What the driver knows of its dialogs, and what the user has saved in them.
#pragma once

#include <optional>

#include "drivers/ruvudaz/profiles.h"
#include "platform/types.h"

// Bits of DriverState::openDialogs: rules ask for them, and a scan sees those that were open when it started.
enum OwnDialog : unsigned {
    MoreDialog = 1,
    PreviewDialog = 2,  // ... or image processing
};

struct OpenDialogs {
    HWND preview = 0;                  // the window of PreviewDialog
    INT_PTR outerPreviewCallback = 0;  // what "PreviewCallback" was before the preview opened
    unsigned pendingChanges = 0;       // image processing that the preview doesn't show yet (rules::Change)

    ProfileListC& Profiles() {  // read when somebody asks for them
        if (!profiles_) profiles_.emplace();
        return *profiles_;
    }

  private:
    std::optional<ProfileListC> profiles_;
};
