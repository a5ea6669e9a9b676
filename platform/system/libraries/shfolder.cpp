// The library in which callers look for the user's folders.
#include <iterator>

#include "platform/system/module.h"
#include "platform/system/shell.h"

const ModuleExport moduleExports[] = {{"SHGetFolderPathA", 0, ExportedFunction(&SHGetFolderPath)}};
const std::size_t moduleExportCount = std::size(moduleExports);
