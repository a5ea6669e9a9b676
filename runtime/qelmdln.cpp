// QELMDLN.DLL: pages in memory for those who look for them by name.
#include "platform/system/module.h"
#include "runtime/lw1.h"

const ModuleExport moduleExports[] = {
    {"QelmInitialize", 0, ExportedFunction(&LW1_Attach)},
    {"QelmDone", 0, ExportedFunction(&LW1_Detach)},
    {"QelmPageNew", 0, ExportedFunction(&LW1_OpenPage)},
    {"QelmPageGet", 0, ExportedFunction(&LW1_GetPageTag)},
    {"QelmPageFree", 0, ExportedFunction(&LW1_ReleasePage)},
    {"QelmSettingsNew", 0, ExportedFunction(&LW1_OpenTagSet)},
    {"QelmSettingsSet", 0, ExportedFunction(&LW1_SetTagSetValue)},
    {"QelmSettingsFree", 0, ExportedFunction(&LW1_ReleaseTagSet)},
    {"QelmRectPaint", 0, ExportedFunction(&LW1_PaintPage)},
};
const std::size_t moduleExportCount = std::size(moduleExports);
