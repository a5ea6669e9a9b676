// What dialogs call by name.
#pragma once

#include "drivers/brisca/curlew/driver.h"

using DialogCallback = LRESULT(SDKDriverBaseC* driver, LPARAM dialog);

DialogCallback AboutStart, ExtendedStart, ExtendedAreaStart, ShowHelp;  // dialogs.cpp
DialogCallback OpenToneFile;                                            // gamma.cpp
