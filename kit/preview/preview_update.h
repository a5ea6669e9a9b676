// Previews after a change of the settings.
#pragma once

#include "kit/driver/driver.h"

// Shows the preview as the settings would make it now, for buttons and for who scans previews.
LRESULT SDKUpdatePreviewFunc(SDKDriverBaseC* driver, LPARAM window);
