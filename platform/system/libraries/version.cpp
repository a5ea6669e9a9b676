// The library in which callers look for version records.
#include "platform/system/version.h"

#include <iterator>

#include "platform/system/module.h"

const ModuleExport moduleExports[] = {
    {"GetFileVersionInfoSizeA", 0, ExportedFunction(&GetFileVersionInfoSize)},
    {"GetFileVersionInfoA", 0, ExportedFunction(&GetFileVersionInfo)},
    {"VerQueryValueA", 0, ExportedFunction(&VerQueryValue)},
};
const std::size_t moduleExportCount = std::size(moduleExports);
