// What dialogs call by name, beside what all larger scanners have (drivers/ostrel/calibration.h).
#pragma once

#include "drivers/godwit/driver.h"
#include "drivers/ostrel/calibration.h"

DialogCallback CalibrateImageChain;  // calibration.cpp
