// What dialogs call by name.
#pragma once

#include "drivers/brisca/plover/driver.h"
#include "kit/dialogs/dialog_engine.h"

// The cast isn't checked at run time, so the driver must really be a PloverDriverC. That holds as
// long as these callbacks are exported by this driver's own module and called with the driver that
// opened the dialog. Going through this one function keeps the assumption in a single place.
inline PloverDriverC& Plover(SDKDriverBaseC* driver) {
    return static_cast<PloverDriverC&>(*driver);
}

// dialogs.cpp
DialogCallback AboutStart, ExtendedStart, ExtendedAreaStart;
// DialogCallback is a function type, so each of these lines declares functions and fixes their
// parameters: the driver and one LPARAM. Dialogs find them by the texts in the table below, not by
// these C++ names, so a function can be renamed freely but its text can't. The texts with @8
// follow the 32-bit stdcall decoration, where 8 is the size in bytes of the two parameters;
// another parameter would need another number there.
DialogCallback ShowHelp, ScanPreviewAgain;

// dialogs_page_size.cpp
DialogCallback AddPageSize, DeletePageSize, PageSizeStart, PageSizeExit;

// dialogs_imprinter.cpp
DialogCallback ImprinterStart, ImprinterExit, InsertSpecial;

// gamma.cpp
DialogCallback EditTones, OpenToneFile;

// maintenance.cpp
DialogCallback AdjustScanner;

// clang-format off
#define PLOVER_DIALOG_EXPORTS                                                                                           \
    {"_ABOUTDIALOG_start@8", 0, ExportedFunction(&AboutStart)},                                                         \
    {"_EXTENDEDDIALOG_start@8", 0, ExportedFunction(&ExtendedStart)},                                                   \
    {"_EXTENDEDAREADIALOG_start@8", 0, ExportedFunction(&ExtendedAreaStart)},                                           \
    {"SDKHelpFunc", 0, ExportedFunction(&ShowHelp)},                                                                    \
    {"SDKRescanFunc", 0, ExportedFunction(&ScanPreviewAgain)},                                                          \
    {"SDKAddPageSize", 0, ExportedFunction(&AddPageSize)},                                                              \
    {"SDKDeletePageSize", 0, ExportedFunction(&DeletePageSize)},                                                        \
    {"_PAGESIZEDIALOG_start@8", 0, ExportedFunction(&PageSizeStart)},                                                   \
    {"_PAGESIZEDIALOG_exit@8", 0, ExportedFunction(&PageSizeExit)},                                                     \
    {"_ADDONDIALOG_start@8", 0, ExportedFunction(&ImprinterStart)},                                                     \
    {"_ADDONDIALOG_exit@8", 0, ExportedFunction(&ImprinterExit)},                                                       \
    {"SDKEndorserSpCharFunc", 0, ExportedFunction(&InsertSpecial)},                                                     \
    {"SDKGammaDlgFunc", 0, ExportedFunction(&EditTones)},                                                               \
    {"SDKOpenGammaFunc", 0, ExportedFunction(&OpenToneFile)},                                                           \
    {"SDKMaintenanceFunc", 0, ExportedFunction(&AdjustScanner)}
// clang-format on
