// What programs find under the names LW1 and QELDFLTN, most of them by number.
#include "platform/system/module.h"
#include "runtime/lw1.h"

namespace {

// By number, one function opens both kinds of module.
ResultWord OpenModule(HWND owner, void* nameOrProcedure, ModuleRecord* module, int isProcedure) {
    if (isProcedure) return LW1_OpenModule(owner, reinterpret_cast<ModuleProcedure>(nameOrProcedure), module);
    return LW1_OpenModule(owner, static_cast<const char*>(nameOrProcedure), module);
}

}  // namespace

const ModuleExport moduleExports[] = {
    {"LW1_AllocTable", 1, ExportedFunction(&LW1_AllocTable)},
    {"LW1_AllocMemory", 2, ExportedFunction(&LW1_AllocMemory)},
    {"LW1_FreeTable", 3, ExportedFunction(&LW1_FreeTable)},
    {"LW1_FreeMemory", 4, ExportedFunction(&LW1_FreeMemory)},
    {"LW1_CloseFile", 8, ExportedFunction(&LW1_CloseFile)},
    {"LW1_OpenFile", 10, ExportedFunction(&LW1_OpenFile)},
    {"LW1_ReadFile", 11, ExportedFunction(&LW1_ReadFile)},
    {"LW1_SendMessage", 23, ExportedFunction(&LW1_SendMessage)},
    {"LW1_GetErrorText", 28, ExportedFunction(&LW1_GetErrorText)},
    {"QelDrvLoad", 29, ExportedFunction(&OpenModule)},
    {"LW1_CloseModule", 30, ExportedFunction(&LW1_CloseModule)},
    {"LW1_RunModule", 35, ExportedFunction(&LW1_RunModule)},
    {"QelDrvGetScanName", 40, ExportedFunction(&QelDrvGetScanName)},
    {"QelDrvSelectScanner", 41, ExportedFunction(&QelDrvSelectScanner)},
    {"LW1_InvertData", 53, ExportedFunction(&LW1_InvertData)},
    {"LW1_LinkModule", 70, ExportedFunction<ResultWord(ModuleRecord*, WPARAM, LPARAM)>(&LW1_LinkModule)},
    {"LW1_OpenModule", 71, ExportedFunction(&OpenModule)},
    {"LW1_ReleaseModule", 72, ExportedFunction(&LW1_ReleaseModule)},
    {"QeldfltInit", 73, ExportedFunction(&LW1_Attach)},
    {"LW1_Detach", 74, ExportedFunction(&LW1_Detach)},
    {"LW1_FindFirst", 77, ExportedFunction(&LW1_FindFirst)},
    {"LW1_FindNext", 78, ExportedFunction(&LW1_FindNext)},
    {"QelSettingsFolder", 86, ExportedFunction(&QelSettingsFolder)},
    {"QelRunStart", 88, ExportedFunction(&QelRunStart)},
    {"QelRunRound", 89, ExportedFunction(&QelRunRound)},
    {"QelRunEnd", 90, ExportedFunction(&QelRunEnd)},
    {"QelParseNumber", 112, ExportedFunction(&QelParseNumber)},
    {"QeldfltIdentify", 115, ExportedFunction(&QeldfltIdentify)},
    {"LW1_OpenPipe", 122, ExportedFunction(&LW1_OpenPipe)},
    {"LW1_ClosePipe", 123, ExportedFunction(&LW1_ClosePipe)},
    {"QelTransferTag", 126, ExportedFunction(&QelTransferTag)},
    {"LW1_FindClose", 127, ExportedFunction(&LW1_FindClose)},
    {"LW1_SetWindowHook", 129, ExportedFunction(&LW1_SetWindowHook)},
    {"LW1_SetLanguageId", 260, ExportedFunction(&LW1_SetLanguageId)},
    {"LW1_GetLanguageId", 261, ExportedFunction(&LW1_GetLanguageId)},
    {"LW1_LoadLocalization", 262, ExportedFunction(&LW1_LoadLocalization)},
    {"LW1_LookupString", 264, ExportedFunction(&LW1_LookupString)},
    {"LW1_CopyString", 267, ExportedFunction(&LW1_CopyString)},
    {"LW1_LocalizeWindow", 268, ExportedFunction(&LW1_LocalizeWindow)},
    {"LW1_SetActiveModule", 276, ExportedFunction(&LW1_SetActiveModule)},
    {"LW1_EndImageProcessing", 304, ExportedFunction(&LW1_EndImageProcessing)},
    {"LW1_BeginImageProcessing", 305, ExportedFunction(&LW1_BeginImageProcessing)},
    {"LW1_OpenPage", 310, ExportedFunction(&LW1_OpenPage)},
    {"LW1_ReleasePage", 311, ExportedFunction(&LW1_ReleasePage)},
    {"LW1_SetPageTag", 312, ExportedFunction(&LW1_SetPageTag)},
    {"LW1_GetPageTag", 313, ExportedFunction(&LW1_GetPageTag)},
    {"LW1_EndPage", 315, ExportedFunction(&LW1_EndPage)},
    {"LW1_AddPageData", 319, ExportedFunction(&LW1_AddPageData)},
    {"LW1_OpenTagSet", 320, ExportedFunction(&LW1_OpenTagSet)},
    {"LW1_ReleaseTagSet", 321, ExportedFunction(&LW1_ReleaseTagSet)},
    {"LW1_SetTagSetValue", 322, ExportedFunction(&LW1_SetTagSetValue)},
    {"LW1_PaintPage", 342, ExportedFunction(&LW1_PaintPage)},
};
const std::size_t moduleExportCount = std::size(moduleExports);
