/*
 * Chooses between the user's copy of a data file and the one beside the calling module; when
 * neither exists the user's path comes back, so the result may name nothing.
 */
#include "platform/system/runtime_file.h"

#include <filesystem>

#include "platform/system/module.h"
#include "platform/system/paths.h"

std::string FindRuntimeFile(const std::string& name) {
    const std::string own = WindowsFolder() + "\\ORRINLT\\" + name;
    const std::string installed = FolderOf(ModulePath(ModuleFromAddress(__builtin_return_address(0)))) + name;
    const auto exists = [](const std::string& file) {
        std::error_code ignored;
        return std::filesystem::exists(LinuxPath(file), ignored);
    };
    return !exists(own) && exists(installed) ? installed : own;
}
