#include "drivers/wendrel/osprey/callbacks.h"
#include "kit/entry.h"

std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    return std::make_unique<OspreyDriverC>();
}

// clang-format off
const ModuleExport moduleExports[] = {
    KIT_EXPORTS,
    {"SETDIALOG_start", 0, ExportedFunction(&SetupStart)},
    {"SETDIALOG_exit", 0, ExportedFunction(&SetupExit)},
    {"MOREDIALOG_start", 0, ExportedFunction(&MoreStart)},
    {"MOREDIALOG_exit", 0, ExportedFunction(&MoreExit)},
    {"MOREDIALOG_exitcancel", 0, ExportedFunction(&NothingToDo)},
    {"MOREDIALOGEX_start", 0, ExportedFunction(&AdvancedStart)},
    {"MOREDIALOGEX_exit", 0, ExportedFunction(&AdvancedExit)},
    {"MOREDIALOGEX_exitcancel", 0, ExportedFunction(&AdvancedCancel)},
    {"Default_MoreDialogExFunc", 0, ExportedFunction(&DefaultAdvanced)},
    {"Default_MoreDialogExFuncProcess", 0, ExportedFunction(&DefaultAdvancedOnce)},
    {"AREADIALOG_start", 0, ExportedFunction(&AreaStart)},
    {"AREADIALOG_exit", 0, ExportedFunction(&AreaEnd)},
    {"AREADIALOG_exitcancel", 0, ExportedFunction(&AreaEnd)},
    {"AreaDialogFunc", 0, ExportedFunction(&ShowArea)},
    {"SUBWINDOWDIALOG_start", 0, ExportedFunction(&PartsStart)},
    {"SUBWINDOWDIALOG_exit", 0, ExportedFunction(&PartsEnd)},
    {"SUBWINDOWDIALOG_exitcancel", 0, ExportedFunction(&PartsEnd)},
    {"SUBWINDOWAREA_start", 0, ExportedFunction(&NothingToDo)},
    {"SUBWINDOWAREA_exit", 0, ExportedFunction(&NothingToDo)},
    {"SUBWINDOWAREA_exitcancel", 0, ExportedFunction(&NothingToDo)},
    {"MULTISTREAMDLG_exit", 0, ExportedFunction(&SecondPictureExit)},
    {"AUTOCOLORDIALOG_exit", 0, ExportedFunction(&AutoColourExit)},
    {"Default_AutoColorFunc", 0, ExportedFunction(&DefaultAutoColour)},
    {"IMPRINTERDIALOG_start", 0, ExportedFunction(&NothingToDo)},
    {"IMPRINTERDIALOG_exit", 0, ExportedFunction(&OspreyImprinterExit)},
    {"Default_ImprinterFunc", 0, ExportedFunction(&DefaultOspreyImprinter)},
    {"STATUSDIALOG_start", 0, ExportedFunction(&StatusStart)},
    {"ClearCleanRollerWarning", 0, ExportedFunction(&ClearCleanRollerWarning)},
    {"ClearReplaceRollerWarning", 0, ExportedFunction(&ClearReplaceRollerWarning)},
    {"CONFIRMDIALOG_exit", 0, ExportedFunction(&Confirm)},
    {"WARNINGDIALOG2_exit", 0, ExportedFunction(&Confirm)},
    {"SAVEDIALOG_start", 0, ExportedFunction(&SavePresetStart)},
    {"SAVEDIALOG_exit", 0, ExportedFunction(&SavePresetExit)},
    {"DeleteFunc", 0, ExportedFunction(&DeletePreset)},
    {"DelUiPreferenceList", 0, ExportedFunction(&DeleteChosenPreset)},
    {"GammaDialogFunc", 0, ExportedFunction(&ShowGammaFiles)},
    {"CustomSizeFunc", 0, ExportedFunction(&EditSizes)},
    {"CustomGammaFunc", 0, ExportedFunction(&EditCurves)},
    {"MultiColorFunc", 0, ExportedFunction(&ChooseDropOuts)},
    {"_GammaReadFunc@8", 0, ExportedFunction(&ReadCurve<'M'>)},
    {"_GammaReadFuncMono@8", 0, ExportedFunction(&ReadCurve<'M'>)},
    {"_GammaReadFuncR@8", 0, ExportedFunction(&ReadCurve<'R'>)},
    {"_GammaReadFuncG@8", 0, ExportedFunction(&ReadCurve<'G'>)},
    {"_GammaReadFuncB@8", 0, ExportedFunction(&ReadCurve<'B'>)},
    {"_MyDitherAReadFunc@8", 0, ExportedFunction(&ReadHalftone)},
    {"UiSetFunc", 0, ExportedFunction(&SaveTagTest)},
    {"TestFunc", 0, ExportedFunction(&NothingToDo)},
    {"TestFunc2", 0, ExportedFunction(&NothingToDo)},
    {"SelectFileFolder", 0, ExportedFunction(&NothingToDo)},
};
// clang-format on
const std::size_t moduleExportCount = std::size(moduleExports);
