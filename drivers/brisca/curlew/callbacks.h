// What dialogs call by name.
#pragma once

#include "drivers/brisca/curlew/driver.h"
#include "kit/dialogs/dialog_engine.h"

DialogCallback AboutStart, ExtendedStart, ExtendedAreaStart, ShowHelp;  // dialogs.cpp
DialogCallback OpenToneFile;                                            // gamma.cpp
