// Pages that a driver scans for itself: for its preview, for tests of the scanner.
#pragma once

#include "kit/driver/driver.h"

// Runs the driver's next pages into an open module. The application's own way for pages is as before when it ends.
ResultWord ScanInto(SDKDriverBaseC& driver, const ModuleRecord& target);
