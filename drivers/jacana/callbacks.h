// What dialogs call by name (dialogs.cpp).
#pragma once

#include "drivers/jacana/driver.h"
#include "kit/dialogs/button_functions.h"
#include "platform/window/window.h"

// The dialogs' own functions share one signature. PlaceExit stands in four entries of the table
// below, for exit and exitcancel of both the area and the section dialog, so a change to it has to
// suit all four.
DialogCallback MoreStart, AreaStart, SectionStart, PlaceExit;
// DiagnoseFunc has an entry of its own, while the other two are the start and the exit of
// DIAGWAITDIALOG.
DialogCallback DiagnoseFunc, DiagnoseStart, DiagnoseExit;  // the scanner's test of itself
// The last two are found under names without "@8". The names in the table must match what the
// dialogs ask for to the letter; "@8" is how 32-bit Windows marks a function that takes eight
// bytes of arguments.
DialogCallback EndorserExit, TestEndorser, ReplaceInk;

// It has a signature of its own, a window message with the driver and a number before it, and is
// listed as "LogoFunc". The table's last entry has no comma behind it, so whoever adds entries
// after JACANA_DIALOG_EXPORTS has to put one.
LRESULT ShowLogo(SDKDriverBaseC* driver, int number, HWND window, UINT message, WPARAM wParam, LPARAM lParam);

// clang-format off
#define JACANA_DIALOG_EXPORTS                                                                \
    {"_MOREDIALOG_start@8", 0, ExportedFunction(&MoreStart)},                                \
    {"_MOREDIALOG_exit@8", 0, ExportedFunction(&NothingToDo)},                               \
    {"_MOREDIALOG_exitcancel@8", 0, ExportedFunction(&NothingToDo)},                         \
    {"_AREADIALOG_start@8", 0, ExportedFunction(&AreaStart)},                                \
    {"_AREADIALOG_exit@8", 0, ExportedFunction(&PlaceExit)},                                 \
    {"_AREADIALOG_exitcancel@8", 0, ExportedFunction(&PlaceExit)},                           \
    {"_SECTIONDIALOG_start@8", 0, ExportedFunction(&SectionStart)},                          \
    {"_SECTIONDIALOG_exit@8", 0, ExportedFunction(&PlaceExit)},                              \
    {"_SECTIONDIALOG_exitcancel@8", 0, ExportedFunction(&PlaceExit)},                        \
    {"_DiagnoseFunc@8", 0, ExportedFunction(&DiagnoseFunc)},                                 \
    {"_DIAGWAITDIALOG_start@8", 0, ExportedFunction(&DiagnoseStart)},                        \
    {"_DIAGWAITDIALOG_exit@8", 0, ExportedFunction(&DiagnoseExit)},                          \
    {"_IMPRINTERDIALOG_exit@8", 0, ExportedFunction(&EndorserExit)},                         \
    {"StaticTestEndorserFunc", 0, ExportedFunction(&TestEndorser)},                          \
    {"StaticEndorserInkFunc", 0, ExportedFunction(&ReplaceInk)},                             \
    {"LogoFunc", 0, ExportedFunction(&ShowLogo)},                                            \
    {"_GammaRedFunc@8", 0, ExportedFunction(&SDKGammaReadFunc<1384, 1368>)},                 \
    {"_GammaGreenFunc@8", 0, ExportedFunction(&SDKGammaReadFunc<1385, 1369>)},               \
    {"_GammaBlueFunc@8", 0, ExportedFunction(&SDKGammaReadFunc<1386, 1370>)},                \
    {"_DitherAFunc@8", 0, ExportedFunction(&SDKDitherReadFunc<1352, 1304, 1336>)},           \
    {"_DitherBFunc@8", 0, ExportedFunction(&SDKDitherReadFunc<1353, 1305, 1337>)}
// clang-format on
