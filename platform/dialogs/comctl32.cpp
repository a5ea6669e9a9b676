// The library in which callers look for property sheets and image lists.
#include <iterator>

#include "platform/controls/common_controls.h"
#include "platform/dialogs/property_sheet.h"
#include "platform/system/module.h"

const ModuleExport moduleExports[] = {
    {"InitCommonControls", 17, ExportedFunction(&InitCommonControls)},
    {"InitCommonControlsEx", 0, ExportedFunction(&InitCommonControlsEx)},
    {"ImageList_Destroy", 0, ExportedFunction(&ImageList_Destroy)},
    {"ImageList_Draw", 0, ExportedFunction(&ImageList_Draw)},
    {"ImageList_LoadImageA", 0, ExportedFunction(&ImageList_LoadImage)},
    {"PropertySheetA", 0, ExportedFunction(&PropertySheet)},
};
const std::size_t moduleExportCount = std::size(moduleExports);
