// The library in which callers look for shared folders.

#include "platform/system/module.h"
#include "platform/system/net.h"

ExportTable ModuleExports() {
    return {
        {"NetShareAdd", NetShareAdd},
        {"NetShareDel", NetShareDel},
    };
}
