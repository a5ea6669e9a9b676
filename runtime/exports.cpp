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

ExportTable ModuleExports() {
    return {
        {"LW1_AllocTable", LW1_AllocTable, 1},
        {"LW1_AllocMemory", LW1_AllocMemory, 2},
        {"LW1_FreeTable", LW1_FreeTable, 3},
        {"LW1_FreeMemory", LW1_FreeMemory, 4},
        {"LW1_CloseFile", LW1_CloseFile, 8},
        {"LW1_OpenFile", LW1_OpenFile, 10},
        {"LW1_ReadFile", LW1_ReadFile, 11},
        {"LW1_SendMessage", LW1_SendMessage, 23},
        {"LW1_GetErrorText", LW1_GetErrorText, 28},
        {"QelDrvLoad", OpenModule, 29},
        {"LW1_CloseModule", LW1_CloseModule, 30},
        {"LW1_RunModule", LW1_RunModule, 35},
        {"QelDrvGetScanName", QelDrvGetScanName, 40},
        {"QelDrvSelectScanner", QelDrvSelectScanner, 41},
        {"LW1_InvertData", LW1_InvertData, 53},
        {"LW1_LinkModule", static_cast<ResultWord (*)(ModuleRecord*, WPARAM, LPARAM)>(LW1_LinkModule), 70},
        {"LW1_OpenModule", OpenModule, 71},
        {"LW1_ReleaseModule", LW1_ReleaseModule, 72},
        {"QeldfltInit", LW1_Attach, 73},
        {"LW1_Detach", LW1_Detach, 74},
        {"LW1_FindFirst", LW1_FindFirst, 77},
        {"LW1_FindNext", LW1_FindNext, 78},
        {"QelSettingsFolder", QelSettingsFolder, 86},
        {"QelRunStart", QelRunStart, 88},
        {"QelRunRound", QelRunRound, 89},
        {"QelRunEnd", QelRunEnd, 90},
        {"QelParseNumber", QelParseNumber, 112},
        {"QeldfltIdentify", QeldfltIdentify, 115},
        {"LW1_OpenPipe", LW1_OpenPipe, 122},
        {"LW1_ClosePipe", LW1_ClosePipe, 123},
        {"QelTransferTag", QelTransferTag, 126},
        {"LW1_FindClose", LW1_FindClose, 127},
        {"LW1_SetWindowHook", LW1_SetWindowHook, 129},
        {"LW1_SetLanguageId", LW1_SetLanguageId, 260},
        {"LW1_GetLanguageId", LW1_GetLanguageId, 261},
        {"LW1_LoadLocalization", LW1_LoadLocalization, 262},
        {"LW1_LookupString", LW1_LookupString, 264},
        {"LW1_CopyString", LW1_CopyString, 267},
        {"LW1_LocalizeWindow", LW1_LocalizeWindow, 268},
        {"LW1_SetActiveModule", LW1_SetActiveModule, 276},
        {"LW1_EndImageProcessing", LW1_EndImageProcessing, 304},
        {"LW1_BeginImageProcessing", LW1_BeginImageProcessing, 305},
        {"LW1_OpenPage", LW1_OpenPage, 310},
        {"LW1_ReleasePage", LW1_ReleasePage, 311},
        {"LW1_SetPageTag", LW1_SetPageTag, 312},
        {"LW1_GetPageTag", LW1_GetPageTag, 313},
        {"LW1_EndPage", LW1_EndPage, 315},
        {"LW1_AddPageData", LW1_AddPageData, 319},
        {"LW1_OpenTagSet", LW1_OpenTagSet, 320},
        {"LW1_ReleaseTagSet", LW1_ReleaseTagSet, 321},
        {"LW1_SetTagSetValue", LW1_SetTagSetValue, 322},
        {"LW1_PaintPage", LW1_PaintPage, 342},
    };
}
