// The library in which callers look for shared folders.
#include <iterator>

#include "platform/system/module.h"
#include "platform/system/net.h"

const ModuleExport moduleExports[] = {
    {"NetShareAdd", 0, ExportedFunction(&NetShareAdd)},
    {"NetShareDel", 0, ExportedFunction(&NetShareDel)},
};
const std::size_t moduleExportCount = std::size(moduleExports);
