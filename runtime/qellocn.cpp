// QELLOCN.DLL: texts in the user's language for those who look for them by name.
#include "platform/system/module.h"
#include "runtime/lw1.h"

ExportTable ModuleExports() {
    return {
        {"LW1_SetLanguageId", LW1_SetLanguageId, 60},
        {"LW1_GetLanguageId", LW1_GetLanguageId, 61},
        {"LW1_LoadLocalization", LW1_LoadLocalization, 62},
        {"LW1_LookupString", LW1_LookupString, 64},
        {"LW1_CopyString", LW1_CopyString, 67},
        {"LW1_LocalizeWindow", LW1_LocalizeWindow, 68},
        {"LW1_SetActiveModule", LW1_SetActiveModule, 76},
    };
}
