// What dialogs call by name, beside what all larger scanners have (drivers/ostrel/calibration.h).
#pragma once

#include "drivers/ostrel/calibration.h"
#include "drivers/ostrel/godwit/driver.h"

DialogCallback CalibrateImageChain;  // calibration.cpp
