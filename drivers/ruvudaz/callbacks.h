// What dialogs call by name: functions for the start and end of a dialog, and for its buttons. Every driver
// of the family exports them:
//
//     const ModuleExport moduleExports[] = {KIT_EXPORTS, RUVUDAZ_DIALOG_EXPORTS};
//
// With Shift held, OK and Cancel in an inner dialog close the one around it too.
#pragma once

#include "drivers/ruvudaz/driver.h"
#include "drivers/ruvudaz/settings_tone.h"
#include "kit/dialogs/button_functions.h"

// ---- dialogs.cpp

DialogCallback SetupStart, SetupExit;            // the scanner's settings
// Cancelling here runs a function of its own, whereas several inner dialogs in the table below
// share InnerCancel. Whoever changes InnerCancel therefore doesn't change this dialog, nor those
// for the area, the processing and the preview.
DialogCallback MoreStart, MoreExit, MoreCancel;  // ... those that an application doesn't show itself
// There is no cancel function to declare for this one: its row, _MOREDIALOGEX_exitcancel@8, points
// at InnerCancel. A special one would need both a declaration here and a change of that row.
DialogCallback MoreExStart, MoreExExit;          // ... those that are seldom changed
// Exported under its bare name. A dialog finds a function by the string in the table, so a C++
// function can be renamed freely but its string can't. Strings such as _SETDIALOG_start@8 have the
// form of 32-bit Windows stdcall names, where the number counts the bytes of the arguments: 8 is
// two of four bytes.
DialogCallback MyDefaultFunc;
// Brings the settings that only dialogs show in line with the others.
void ShowSettingsInDialog(RuvudazDriverC& driver);
// A dialog or a group whose last line a model doesn't have, in dialog units.
void Shorten(HWND window, int units);

// Lets a callback reach the family's members through the kit's general pointer. The cast isn't
// checked at run time: the pointer must not be null and must point to a driver derived from
// RuvudazDriverC, or the behaviour is undefined. The reference doesn't own the driver, so it
// mustn't be kept beyond the driver's life.
inline RuvudazDriverC& Ruvudaz(SDKDriverBaseC* driver) {
    return static_cast<RuvudazDriverC&>(*driver);
}

// ---- The others

DialogCallback ImprinterStart, ImprinterExit;  // dialogs_imprinter.cpp
// Only the start has a function: the table has no exit or cancel row for _ENDORSERDIALOGHELP.
DialogCallback ImprinterHelpStart;             // imprinter.cpp
// Belongs to a button, not to the start or end of a dialog. The rows for _DLG_JPEG beside it use
// the shared InnerExit and InnerCancel.
DialogCallback DownloadQTable;                 // jpeg_table.cpp
// dialogs_processing.cpp
DialogCallback ProcessingStart, ProcessingExit, ProcessingCancel;
// The strings for these five don't follow one pattern: the start and the reset are decorated with
// @8, the exit and the cancel are plain, and UpdatePreview goes out as SDKUpdatePreviewFuncPush.
// Copy them from the table instead of deriving them from the function's name.
DialogCallback PreviewStart, PreviewExit, PreviewCancel, UpdatePreview, PreviewReset;
// It has no row of its own in the macro below, where _PreviewReset@8 stands for PreviewReset. The
// TK-27's driver shows how to use it: its entry comes before RuvudazDialogs() in the export list.
DialogCallback ProcessingReset;  // exported as PreviewReset by drivers that always have a method
// All three are the dialog's own, so what happens on OK or Cancel is decided there and not in
// InnerExit or InnerCancel.
DialogCallback AreaStart, AreaExit, AreaCancel;
// dialogs_profiles.cpp
DialogCallback ProfilesStart, ProfileSaveExit, ProfileUse, ProfileDelete, ProfileMoveUp, ProfileMoveDown;

// clang-format off
#define RUVUDAZ_DIALOG_EXPORTS                                                                                          \
    {"_SETDIALOG_start@8", 0, ExportedFunction(&SetupStart)},                                                           \
    {"_SETDIALOG_exit@8", 0, ExportedFunction(&SetupExit)},                                                             \
    {"_MOREDIALOG_start@8", 0, ExportedFunction(&MoreStart)},                                                           \
    {"_MOREDIALOG_exit@8", 0, ExportedFunction(&MoreExit)},                                                             \
    {"_MOREDIALOG_exitcancel@8", 0, ExportedFunction(&MoreCancel)},                                                     \
    {"_MOREDIALOGEX_start@8", 0, ExportedFunction(&MoreExStart)},                                                       \
    {"_MOREDIALOGEX_exit@8", 0, ExportedFunction(&MoreExExit)},                                                         \
    {"_MOREDIALOGEX_exitcancel@8", 0, ExportedFunction(&InnerCancel)},                                                  \
    {"_AREADIALOG_start@8", 0, ExportedFunction(&AreaStart)},                                                           \
    {"_AREADIALOG_exit@8", 0, ExportedFunction(&AreaExit)},                                                             \
    {"_AREADIALOG_exitcancel@8", 0, ExportedFunction(&AreaCancel)},                                                     \
    {"_DLG_JPEG_exit@8", 0, ExportedFunction(&InnerExit)},                                                              \
    {"_DLG_JPEG_exitcancel@8", 0, ExportedFunction(&InnerCancel)},                                                      \
    {"_DownloadQTable@8", 0, ExportedFunction(&DownloadQTable)},                                                        \
    {"_ENDORSERDIALOG_start@8", 0, ExportedFunction(&ImprinterStart)},                                                  \
    {"_ENDORSERDIALOG_exit@8", 0, ExportedFunction(&ImprinterExit)},                                                    \
    {"_ENDORSERDIALOG_exitcancel@8", 0, ExportedFunction(&InnerCancel)},                                                \
    {"_ENDORSERDIALOGHELP_start@8", 0, ExportedFunction(&ImprinterHelpStart)},                                          \
    {"_DLG_CUSTOMCOLOR_exit@8", 0, ExportedFunction(&InnerExit)},                                                       \
    {"_DLG_CUSTOMCOLOR_exitcancel@8", 0, ExportedFunction(&InnerCancel)},                                               \
    {"_CustomGammaDefault@8", 0, ExportedFunction(&CustomGammaDefault)},                                                \
    {"_DLG_DROPOUT_exit@8", 0, ExportedFunction(&InnerExit)},                                                           \
    {"_DLG_DROPOUT_exitcancel@8", 0, ExportedFunction(&InnerCancel)},                                                   \
    {"_GAMMADIALOG_exit@8", 0, ExportedFunction(&InnerExit)},                                                           \
    {"_GAMMADIALOG_exitcancel@8", 0, ExportedFunction(&InnerCancel)},                                                   \
    {"_DLG_RUREZEV_start@8", 0, ExportedFunction(&ProcessingStart)},                                                    \
    {"_DLG_RUREZEV_exit@8", 0, ExportedFunction(&ProcessingExit)},                                                      \
    {"_DLG_RUREZEV_exitcancel@8", 0, ExportedFunction(&ProcessingCancel)},                                              \
    {"_DLG_PREVIEW_start@8", 0, ExportedFunction(&PreviewStart)},                                                       \
    {"DLG_PREVIEW_exit", 0, ExportedFunction(&PreviewExit)},                                                            \
    {"DLG_PREVIEW_exitcancel", 0, ExportedFunction(&PreviewCancel)},                                                    \
    {"SDKUpdatePreviewFuncPush", 0, ExportedFunction(&UpdatePreview)},                                                  \
    {"_PreviewReset@8", 0, ExportedFunction(&PreviewReset)},                                                            \
    {"DLG_PROFILES_start", 0, ExportedFunction(&ProfilesStart)},                                                        \
    {"DLG_PROFILESAVE_exit", 0, ExportedFunction(&ProfileSaveExit)},                                                    \
    {"_ProfileUse@8", 0, ExportedFunction(&ProfileUse)},                                                                \
    {"_ProfileDelete@8", 0, ExportedFunction(&ProfileDelete)},                                                          \
    {"_ProfileMoveUp@8", 0, ExportedFunction(&ProfileMoveUp)},                                                          \
    {"_ProfileMoveDown@8", 0, ExportedFunction(&ProfileMoveDown)},                                                      \
    {"MyDefaultFunc", 0, ExportedFunction(&MyDefaultFunc)}
// clang-format on
