// The library in which callers look for version records.
#include "platform/system/version.h"

#include "platform/system/module.h"

ExportTable ModuleExports() {
    return {
        {"GetFileVersionInfoSizeA", GetFileVersionInfoSize},
        {"GetFileVersionInfoA", GetFileVersionInfo},
        {"VerQueryValueA", VerQueryValue},
    };
}
