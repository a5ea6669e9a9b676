// What dialogs call by name: functions for the start and end of a dialog, and for its buttons. Every driver of the family
// exports them:
//
//     const ModuleExport moduleExports[] = {KIT_EXPORTS, KESTREL_DIALOG_EXPORTS};
//
// With Shift held, OK and Cancel in an inner dialog close the one around it too.
#pragma once

#include "drivers/kestrel/driver.h"

using DialogCallback = LRESULT(SDKDriverBaseC* driver, LPARAM dialog);

// ---- dialogs.cpp

DialogCallback SetupStart, SetupExit, SetupCancel;     // the scanner's settings
// DialogCallback is a function type, so these lines declare functions, not pointers to them. A
// definition can't use the alias and has to spell out the result and both parameters.
DialogCallback MoreStart, MoreExit, MoreCancel;        // ... those that an application doesn't show itself
// The names here are free to change together with the macro below, but the quoted ones there are
// what dialogs ask for. Those have to stay as the dialogs spell them, here "_MOREDIALOGEX_start@8"
// and its two companions.
DialogCallback MoreExStart, MoreExExit, MoreExCancel;  // ... those that are seldom changed
// The area and JPEG dialogs export these two directly; custom colour, gamma and image processing
// reach them through DialogEnd, and the imprinter's dialog uses InnerCancel beside an exit of its
// own. A change here is felt in all of these.
DialogCallback InnerExit, InnerCancel;                 // dialogs without a task of their own
// The first is exported under its plain name, the second as "_CustomGammaDefault@8". That is how
// 32-bit Windows decorates a stdcall function with 8 bytes of parameters. The table gives the
// names as text, so nothing adds or removes the decoration by itself.
DialogCallback MyDefaultFunc, CustomGammaDefault;
// Not a callback: it takes the driver by its own type and isn't in the export table, so code calls
// it directly and dialogs can't call it by name.
void ShowSettingsInDialog(KestrelDriverC& driver);  // brings those that only dialogs show in line with the others

// Dialogs that others need to know of while they are open.
template <HWND OpenDialogs::*window>
LRESULT DialogStart(SDKDriverBaseC* driver, LPARAM dialog) {
    // The cast isn't checked, so the driver handed in has to be a KestrelDriverC. The second
    // parameter carries the dialog's window, which stays in the chosen member until DialogEnd
    // clears it. HWND has to be a number on this platform, as static_cast wouldn't turn an LPARAM
    // into a pointer.
    static_cast<KestrelDriverC*>(driver)->dialogs.*window = static_cast<HWND>(dialog);
    return 0;
}
// Member and ending are template arguments, so each pair makes a plain function with an address of
// its own that fits into the export table. The same member has to be named at the start and at
// both ends, or a closed dialog would still look open.
template <HWND OpenDialogs::*window, DialogCallback end>
LRESULT DialogEnd(SDKDriverBaseC* driver, LPARAM dialog) {
    // Cleared before the ending runs, so that code called from there already finds the dialog
    // closed.
    static_cast<KestrelDriverC*>(driver)->dialogs.*window = 0;
    return end(driver, dialog);
}

// ---- The others

DialogCallback ImprinterExit;       // dialogs_imprinter.cpp
// Exported for the start of the help dialog only; the table has no exit or cancel for that one.
DialogCallback ImprinterHelpStart;  // imprinter.cpp
// Called by a button and not by a dialog's start or end, but with the same two parameters.
DialogCallback DownloadQTable;      // jpeg_table.cpp
// Image processing has a start of its own but ends through DialogEnd with OpenDialogs::preview, so
// it shares that member with the preview. UpdatePreview is exported under another name,
// "SDKUpdatePreviewFuncPush".
DialogCallback ProcessingStart, PreviewStart, PreviewExit, PreviewCancel, UpdatePreview, PreviewReset;  // dialogs_processing.cpp
// ProfilesStart and ProfileSaveExit belong to two dialogs, so they aren't a pair. The other four
// are exported with decorated names, these two with plain ones.
DialogCallback ProfilesStart, ProfileSaveExit, ProfileUse, ProfileDelete, ProfileMoveUp, ProfileMoveDown;  // dialogs_profiles.cpp

// clang-format off
#define KESTREL_DIALOG_EXPORTS                                                                                          \
    {"_SETDIALOG_start@8", 0, ExportedFunction(&SetupStart)},                                                           \
    {"_SETDIALOG_exit@8", 0, ExportedFunction(&SetupExit)},                                                             \
    {"_SETDIALOG_exitcancel@8", 0, ExportedFunction(&SetupCancel)},                                                     \
    {"_MOREDIALOG_start@8", 0, ExportedFunction(&MoreStart)},                                                           \
    {"_MOREDIALOG_exit@8", 0, ExportedFunction(&MoreExit)},                                                             \
    {"_MOREDIALOG_exitcancel@8", 0, ExportedFunction(&MoreCancel)},                                                     \
    {"_MOREDIALOGEX_start@8", 0, ExportedFunction(&MoreExStart)},                                                       \
    {"_MOREDIALOGEX_exit@8", 0, ExportedFunction(&MoreExExit)},                                                         \
    {"_MOREDIALOGEX_exitcancel@8", 0, ExportedFunction(&MoreExCancel)},                                                 \
    {"_AREADIALOG_exit@8", 0, ExportedFunction(&InnerExit)},                                                            \
    {"_AREADIALOG_exitcancel@8", 0, ExportedFunction(&InnerCancel)},                                                    \
    {"_DLG_JPEG_exit@8", 0, ExportedFunction(&InnerExit)},                                                              \
    {"_DLG_JPEG_exitcancel@8", 0, ExportedFunction(&InnerCancel)},                                                      \
    {"_DownloadQTable@8", 0, ExportedFunction(&DownloadQTable)},                                                        \
    {"_ENDORSERDIALOG_exit@8", 0, ExportedFunction(&ImprinterExit)},                                                    \
    {"_ENDORSERDIALOG_exitcancel@8", 0, ExportedFunction(&InnerCancel)},                                                \
    {"_ENDORSERDIALOGHELP_start@8", 0, ExportedFunction(&ImprinterHelpStart)},                                          \
    {"_DLG_CUSTOMCOLOR_start@8", 0, ExportedFunction(&DialogStart<&OpenDialogs::customColour>)},                        \
    {"_DLG_CUSTOMCOLOR_exit@8", 0, ExportedFunction(&DialogEnd<&OpenDialogs::customColour, InnerExit>)},                \
    {"_DLG_CUSTOMCOLOR_exitcancel@8", 0, ExportedFunction(&DialogEnd<&OpenDialogs::customColour, InnerCancel>)},        \
    {"_CustomGammaDefault@8", 0, ExportedFunction(&CustomGammaDefault)},                                                \
    {"_GAMMADIALOG_start@8", 0, ExportedFunction(&DialogStart<&OpenDialogs::gamma>)},                                   \
    {"_GAMMADIALOG_exit@8", 0, ExportedFunction(&DialogEnd<&OpenDialogs::gamma, InnerExit>)},                           \
    {"_GAMMADIALOG_exitcancel@8", 0, ExportedFunction(&DialogEnd<&OpenDialogs::gamma, InnerCancel>)},                   \
    {"_DLG_RUREZEV_start@8", 0, ExportedFunction(&ProcessingStart)},                                                    \
    {"_DLG_RUREZEV_exit@8", 0, ExportedFunction(&DialogEnd<&OpenDialogs::preview, InnerExit>)},                         \
    {"_DLG_RUREZEV_exitcancel@8", 0, ExportedFunction(&DialogEnd<&OpenDialogs::preview, InnerCancel>)},                 \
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
