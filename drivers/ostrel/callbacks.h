// What dialogs call by name. Drivers of the family export these, beside their own:
//
//     const ModuleExport moduleExports[] = {KIT_EXPORTS, OSTREL_DIALOG_EXPORTS};
#pragma once

#include "drivers/ostrel/driver.h"
#include "kit/dialogs/button_functions.h"

// The cast isn't checked: the driver must be an OstrelDriverC, as it is in the dialogs of this
// family's drivers. With another kind the behaviour is undefined.
inline OstrelDriverC& Ostrel(SDKDriverBaseC* driver) {
    return static_cast<OstrelDriverC&>(*driver);
}

// DialogCallback is a function type, so these lines declare functions, and the table below takes
// their addresses. Its names have the form of 32-bit stdcall exports, with an underscore in front
// and the bytes of the arguments behind: @8 is two of four bytes, the driver and an LPARAM. They
// are plain text, so the compiler doesn't notice a misspelt one. Both dialogs share these three
// functions, which therefore can't take for granted which of the two is open.
DialogCallback SetupStart, SetupExit, SetupCancel;  // SETDIALOG and MOREDIALOG
// Exported as _DefaultFunc@8. Dialogs know the name in the table and not the C++ one, so the
// function may be renamed freely, but the text may not.
DialogCallback RestoreDefaults;
DialogCallback CopyPicture;  // to the other side, when the user agrees
DialogCallback ChooseSound;
// Only the exit has work of its own: the area dialog's start is NothingToDo and its cancel the
// common InnerCancel.
DialogCallback AreaExit;
// This dialog has its own start, exit and cancel, so a change to InnerExit or InnerCancel doesn't
// reach it by way of the table.
DialogCallback ImprinterStart, ImprinterExit, ImprinterCancel;
DialogCallback AboutStart;
// Each has an entry of its own in the table. The macro ends without a comma, so a driver that
// lists more exports after it has to write one.
DialogCallback ThresholdLighten, ThresholdNormal, ThresholdDarken;  // one of three usual brightnesses

// clang-format off
#define OSTREL_DIALOG_EXPORTS                                                                                          \
    {"_ABOUTDIALOG_start@8", 0, ExportedFunction(&AboutStart)},                                                        \
    {"_SETDIALOG_start@8", 0, ExportedFunction(&SetupStart)},                                                          \
    {"_SETDIALOG_exit@8", 0, ExportedFunction(&SetupExit)},                                                            \
    {"_SETDIALOG_exitcancel@8", 0, ExportedFunction(&SetupCancel)},                                                    \
    {"_MOREDIALOG_start@8", 0, ExportedFunction(&SetupStart)},                                                         \
    {"_MOREDIALOG_exit@8", 0, ExportedFunction(&SetupExit)},                                                           \
    {"_MOREDIALOG_exitcancel@8", 0, ExportedFunction(&SetupCancel)},                                                   \
    {"_ThresholdLighten@8", 0, ExportedFunction(&ThresholdLighten)},                                                   \
    {"_ThresholdNormal@8", 0, ExportedFunction(&ThresholdNormal)},                                                     \
    {"_ThresholdDarken@8", 0, ExportedFunction(&ThresholdDarken)},                                                     \
    {"_DefaultFunc@8", 0, ExportedFunction(&RestoreDefaults)},                                                         \
    {"_CopyWindow@8", 0, ExportedFunction(&CopyPicture)},                                                              \
    {"_GetSound@8", 0, ExportedFunction(&ChooseSound)},                                                                \
    {"_AREADIALOG_start@8", 0, ExportedFunction(&NothingToDo)},                                                        \
    {"_AREADIALOG_exit@8", 0, ExportedFunction(&AreaExit)},                                                            \
    {"_AREADIALOG_exitcancel@8", 0, ExportedFunction(&InnerCancel)},                                                   \
    {"_MOREDIALOGEX_exit@8", 0, ExportedFunction(&InnerExit)},                                                         \
    {"_MOREDIALOGEX_exitcancel@8", 0, ExportedFunction(&InnerCancel)},                                                 \
    {"_DLG_COLORDROPOUT_exit@8", 0, ExportedFunction(&InnerExit)},                                                     \
    {"_DLG_COLORDROPOUT_exitcancel@8", 0, ExportedFunction(&InnerCancel)},                                             \
    {"_DLG_PATCHBATCH_exit@8", 0, ExportedFunction(&InnerExit)},                                                       \
    {"_DLG_PATCHBATCH_exitcancel@8", 0, ExportedFunction(&InnerCancel)},                                               \
    {"_DLG_SCANNERCONTROL_start@8", 0, ExportedFunction(&NothingToDo)},                                                \
    {"_DLG_SCANNERCONTROL_exit@8", 0, ExportedFunction(&InnerExit)},                                                   \
    {"_DLG_SCANNERCONTROL_exitcancel@8", 0, ExportedFunction(&InnerCancel)},                                           \
    {"_DLG_IMPRINTER_start@8", 0, ExportedFunction(&ImprinterStart)},                                                  \
    {"_DLG_IMPRINTER_exit@8", 0, ExportedFunction(&ImprinterExit)},                                                    \
    {"_DLG_IMPRINTER_exitcancel@8", 0, ExportedFunction(&ImprinterCancel)}
// clang-format on
