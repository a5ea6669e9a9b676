// What dialogs of the larger scanners call by name, beside what all of the family have (callbacks.h): calibration and test
// pages.
#pragma once

#include "drivers/ostrel/callbacks.h"
#include "drivers/ostrel/feeder.h"

inline OstrelFeederC& Feeder(SDKDriverBaseC* driver) {
    return static_cast<OstrelFeederC&>(*driver);
}

DialogCallback CalibrationStart, CalibrationExit, CalibrateDevice, TestPrinter;

// Shows a text in the scanner's name. Answers the button.
int Ask(SDKDriverBaseC& driver, int text, UINT buttons);

// Calibrates when the user has done what the text asks for. 0, or why not: error::Cancelled when he doesn't want to.
int CalibrateAfter(SDKDriverBaseC& driver, int question, std::string_view order);

// clang-format off
#define FEEDER_DIALOG_EXPORTS                                                       \
    {"_DLG_CALIBRATE_start@8", 0, ExportedFunction(&CalibrationStart)},             \
    {"_DLG_CALIBRATE_exit@8", 0, ExportedFunction(&CalibrationExit)},               \
    {"_DLG_CALIBRATE_exitcancel@8", 0, ExportedFunction(&NothingToDo)},             \
    {"_CalibrateDevice@8", 0, ExportedFunction(&CalibrateDevice)},                  \
    {"_PrinterTest@8", 0, ExportedFunction(&TestPrinter)}
// clang-format on
