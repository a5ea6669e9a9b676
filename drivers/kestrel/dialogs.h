// What the driver knows of its dialogs: which are open, and what the user has saved in them.
#pragma once

#include <optional>

#include "drivers/kestrel/profiles.h"
#include "platform/types.h"

struct OpenDialogs {
    // Their windows; 0 while they are closed.
    HWND setup = 0;
    HWND more = 0;
    HWND moreEx = 0;
    HWND customColour = 0;
    HWND gamma = 0;
    HWND preview = 0;  // ... or image processing

    INT_PTR outerPreviewCallback = 0;  // what "PreviewCallback" was before the preview opened

    unsigned pendingChanges = 0;  // image processing that the preview doesn't show yet (rules::Change)

    ProfileListC& Profiles() {  // read when somebody asks for them
        if (!profiles_) profiles_.emplace();
        return *profiles_;
    }

  private:
    std::optional<ProfileListC> profiles_;
};
