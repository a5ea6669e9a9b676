// QELMDLN.DLL: pages in memory for those who look for them by name.
#include "platform/system/module.h"
#include "runtime/lw1.h"

ExportTable ModuleExports() {
    return {
        {"QelmInitialize", LW1_Attach},          {"QelmDone", LW1_Detach},
        {"QelmPageNew", LW1_OpenPage},           {"QelmPageGet", LW1_GetPageTag},
        {"QelmPageFree", LW1_ReleasePage},       {"QelmSettingsNew", LW1_OpenTagSet},
        {"QelmSettingsSet", LW1_SetTagSetValue}, {"QelmSettingsFree", LW1_ReleaseTagSet},
        {"QelmRectPaint", LW1_PaintPage},
    };
}
