// Dialogs of the larger scanners: calibration and test pages.
#pragma once

#include "drivers/ostrel/feeder.h"
#include "kit/dialogs/button_functions.h"

inline OstrelFeederC& Feeder(SDKDriverBaseC* driver) {
    return static_cast<OstrelFeederC&>(*driver);
}

ExportTable CalibrationDialogs();  // what they call by name

// Shows a text in the scanner's name. Answers the button.
int Ask(SDKDriverBaseC& driver, int text, UINT buttons);

// Calibrates when the user has done what the text asks for. 0, or why not: error::Cancelled when he doesn't want to.
int CalibrateAfter(SDKDriverBaseC& driver, int question, std::string_view order);
