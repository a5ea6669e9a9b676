// What the set-up dialog needs beside its settings: it shows brightness and contrast in percent.
#pragma once

#include "kit/driver/driver.h"

LRESULT SetupStart(SDKDriverBaseC* driver, LPARAM dialog);
LRESULT SetupExit(SDKDriverBaseC* driver, LPARAM dialog);
LRESULT SetToDefaults(SDKDriverBaseC* driver, LPARAM dialog);
