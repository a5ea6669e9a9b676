#include "platform/scsi/sti.h"

#include "platform/system/module.h"

const ModuleExport moduleExports[] = {{"StiCreateInstanceW", 0, ExportedFunction(&StiCreateInstanceW)}};
const std::size_t moduleExportCount = std::size(moduleExports);
