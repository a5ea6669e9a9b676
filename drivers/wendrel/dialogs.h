// What dialogs call by name.
#pragma once

#include <functional>

#include "drivers/wendrel/driver.h"
#include "kit/dialogs/button_functions.h"

inline WendrelDriverC& Wendrel(SDKDriverBaseC* driver) {
    return static_cast<WendrelDriverC&>(*driver);
}

ExportTable WendrelDialogs();  // drivers of the family export these, and perhaps others of their own before

// ---- For tables of their own

DialogCallback DefaultImprinter, CurvesExit;

// A file that holds no table is told as such.
LRESULT LoadTable(SDKDriverBaseC* driver, LPARAM window, const std::function<void()>& load);

// From a file that the user chooses: 'M' for grey, or 'R', 'G' and 'B'.
template <char colour>
LRESULT ReadCurve(SDKDriverBaseC* driver, LPARAM window) {
    const auto tag = [&](std::string name) { return driver->FindTagByName(name + colour); };
    return LoadTable(driver, window, [&] {
        driver->LoadGammaFile(tag("GammaData"), tag("GammaLength"), static_cast<HWND>(window));
    });
}

DialogCallback ReadHalftone;
