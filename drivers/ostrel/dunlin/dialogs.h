// What dialogs call by name, beside what all larger scanners have (drivers/ostrel/calibration.h).
#pragma once

#include "drivers/ostrel/calibration.h"
#include "drivers/ostrel/dunlin/driver.h"

inline DunlinDriverC& Dunlin(SDKDriverBaseC* driver) {
    return static_cast<DunlinDriverC&>(*driver);
}

ExportTable CalibrationButtons();  // calibration.cpp
ExportTable OperatorLogDialog();   // operator_log.cpp
ExportTable LearningDialog();      // learning.cpp
