// The library in which callers look for property sheets and image lists.

#include "platform/controls/common_controls.h"
#include "platform/dialogs/property_sheet.h"
#include "platform/system/module.h"

ExportTable ModuleExports() {
    return {
        {"InitCommonControls", InitCommonControls, 17}, {"InitCommonControlsEx", InitCommonControlsEx},
        {"ImageList_Destroy", ImageList_Destroy},       {"ImageList_Draw", ImageList_Draw},
        {"ImageList_LoadImageA", ImageList_LoadImage},  {"PropertySheetA", PropertySheet},
    };
}
