/*
 * Offers StiCreateInstanceP, by its name, to programs that load the module.
 */
#include "platform/scsi/sti.h"
#include "platform/system/module.h"

const ModuleExport moduleExports[] = {{"StiCreateInstanceP", 0, ExportedFunction(&StiCreateInstanceP)}};
const std::size_t moduleExportCount = std::size(moduleExports);
