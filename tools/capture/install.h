// What a setup does for its user, for programs that try things out.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "platform/com/types.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"

// Makes the classes of a module known to this user: "lynx" has the scan engine.
inline bool InstallClasses(const char* module) {
    const auto install = FindExport<HRESULT()>(LoadLibrary(module), "DllRegisterServer");
    return install && SUCCEEDED(install());
}

// Copies files that lie beside the modules into a folder of this user's computer ("C:\\Windows\\twain_32\\ostrel"), as a
// setup would.
inline void InstallFiles(const std::vector<std::string>& files, const std::string& folder) {
    namespace fs = std::filesystem;
    const fs::path target = LinuxPath(folder);
    fs::create_directories(target);
    for (const std::string& file : files) {
        for (const std::string& place : ModuleFolders()) {
            if (!fs::exists(fs::path(place) / file)) continue;
            fs::copy_file(fs::path(place) / file, target / file, fs::copy_options::overwrite_existing);
            break;
        }
    }
}
