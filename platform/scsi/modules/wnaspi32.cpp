#include "platform/scsi/aspi.h"
#include "platform/system/module.h"

const ModuleExport moduleExports[] = {
    {"GetASPI32SupportInfo", 1, ExportedFunction(&GetASPI32SupportInfo)},
    {"SendASPI32Command", 2, ExportedFunction(&SendASPI32Command)},
    {"GetASPI32Buffer", 0, ExportedFunction(&GetASPI32Buffer)},
    {"FreeASPI32Buffer", 0, ExportedFunction(&FreeASPI32Buffer)},
    {"TranslateASPI32Address", 0, ExportedFunction(&TranslateASPI32Address)},
};
const std::size_t moduleExportCount = std::size(moduleExports);
