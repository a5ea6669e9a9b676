// The library in which callers look for the user's folders.

#include "platform/system/module.h"
#include "platform/system/shell.h"

ExportTable ModuleExports() {
    return {{"SHGetFolderPathA", SHGetFolderPath}};
}
