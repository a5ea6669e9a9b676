// Makes the classes of a module known to this user: "lynx" has the scan engine.
#pragma once

#include "platform/com/types.h"
#include "platform/system/module.h"

inline bool InstallClasses(const char* module) {
    const auto install = FindExport<HRESULT()>(LoadLibrary(module), "DllRegisterServer");
    return install && SUCCEEDED(install());
}
