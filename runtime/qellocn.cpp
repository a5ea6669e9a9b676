// QELLOCN.DLL: texts in the user's language for those who look for them by name.
#include "platform/system/module.h"
#include "runtime/lw1.h"

const ModuleExport moduleExports[] = {
    {"LW1_SetLanguageId", 60, ExportedFunction(&LW1_SetLanguageId)},
    {"LW1_GetLanguageId", 61, ExportedFunction(&LW1_GetLanguageId)},
    {"LW1_LoadLocalization", 62, ExportedFunction(&LW1_LoadLocalization)},
    {"LW1_LookupString", 64, ExportedFunction(&LW1_LookupString)},
    {"LW1_CopyString", 67, ExportedFunction(&LW1_CopyString)},
    {"LW1_LocalizeWindow", 68, ExportedFunction(&LW1_LocalizeWindow)},
    {"LW1_SetActiveModule", 76, ExportedFunction(&LW1_SetActiveModule)},
};
const std::size_t moduleExportCount = std::size(moduleExports);
