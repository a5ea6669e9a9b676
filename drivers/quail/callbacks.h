// What the set-up dialog calls by name: it shows brightness and contrast in percent.
#pragma once

#include "kit/dialogs/dialog_engine.h"

DialogCallback SetupStart, SetupExit, SetToDefaults;  // dialogs.cpp
