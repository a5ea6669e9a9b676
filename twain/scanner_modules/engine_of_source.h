// The engine that drives the scanner is named in ostrel32.ini, which lies beside the modules.
#pragma once

#include <string>

#include "engines/engine_api.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"

namespace twain {

inline std::string FileBeside(const void* code, const char* name) {
    return FolderOf(ModulePath(ModuleFromAddress(code))) + name;
}

// What is the user's own lies where the data source keeps his settings.
inline std::string UserFile(const char* name) {
    const auto find = FindExport<const char*()>(GetModuleHandle("ostrel.ds"), "GetSettingsFile");
    return FolderOf(find ? find() : "") + name;
}

inline std::string EngineOfSource(const std::string& privateFile) {
    return ReadIniText("DS", "ENGINE", "shrew.dll", privateFile.c_str());
}

// What the image module says of its work, for the other one.
struct ScanState {
    bool scansBothSides = false;
    bool isOn = false;  // the back of a sheet waits
    bool hasFailed = false;
    int engineStatus = 0;  // what it was
};
inline constexpr char scanStateName[] = "GetScanState";

}  // namespace twain
