// What dialogs call by name. Drivers of the family export these, beside their own:
//
//     const ModuleExport moduleExports[] = {KIT_EXPORTS, WENDREL_DIALOG_EXPORTS};
#pragma once

#include <functional>

#include "drivers/wendrel/driver.h"
#include "kit/dialogs/button_functions.h"

inline WendrelDriverC& Wendrel(SDKDriverBaseC* driver) {
    return static_cast<WendrelDriverC&>(*driver);
}

DialogCallback StatusStart;                                         // STATUSDIALOG: how worn are the rollers?
DialogCallback ClearCleanRollerWarning, ClearReplaceRollerWarning;  // its buttons
DialogCallback ExtendedExit;                                        // a curve of the user's own must be there
DialogCallback ImprinterExit;                                       // ... and a text that can be printed
DialogCallback DefaultImprinter;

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

// ... into the tables that the chosen curve numbers, if there are any.
DialogCallback ReadChosenCurve;
DialogCallback ReadHalftone;

// clang-format off
#define WENDREL_DIALOG_EXPORTS                                                                                          \
    {"STATUSDIALOG_start", 0, ExportedFunction(&StatusStart)},                                                          \
    {"ClearCleanRollerWarning", 0, ExportedFunction(&ClearCleanRollerWarning)},                                         \
    {"ClearReplaceRollerWarning", 0, ExportedFunction(&ClearReplaceRollerWarning)},                                     \
    {"MOREDIALOGEX_exit", 0, ExportedFunction(&ExtendedExit)},                                                          \
    {"IMPRINTERDIALOG_start", 0, ExportedFunction(&NothingToDo)},                                                       \
    {"IMPRINTERDIALOG_exit", 0, ExportedFunction(&ImprinterExit)},                                                      \
    {"Default_ImprinterFunc", 0, ExportedFunction(&DefaultImprinter)},                                                  \
    {"_GammaReadFunc@8", 0, ExportedFunction(&ReadChosenCurve)},                                                        \
    {"_GammaReadFuncMono@8", 0, ExportedFunction(&ReadCurve<'M'>)}
// clang-format on
