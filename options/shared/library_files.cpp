#include "options/shared/library_files.h"

#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/version.h"

HINSTANCE ThisLibrary() {
    static const char place = 0;  // this code is linked into each library
    return ModuleFromAddress(&place);
}

std::string LibraryPath() {
    return ModulePath(ThisLibrary());
}

std::string LibraryName() {
    const std::string name = FileNameOf(LibraryPath());
    return name.substr(0, name.find_last_of('.'));
}

std::string LibraryBuild() {
    return std::to_string(FindFileVersion(LibraryPath()).value_or(FileVersion{})[3]);
}

std::string HostFolder() {
    return ReadIniText("ebv-kvt", "KvtDrvs", "", "WIN.INI");
}

std::string HostSettingsFile() {
    return JoinPath(HostFolder(), "KVT.INI");
}

CProfile OwnSettings() {
    return CProfile(HostSettingsFile(), LibraryName());
}

std::string JoinPath(std::string folder, std::string_view name) {
    while (folder.size() > 1 && folder.ends_with('\\')) folder.pop_back();
    while (name.size() > 1 && name.starts_with('\\')) name.remove_prefix(1);
    if (!folder.empty() && !name.empty() && folder != "\\" && name != "\\") folder += '\\';
    return folder.append(name);
}

std::string WithExtension(const std::string& path, const std::string& extension) {
    const std::size_t dot = path.find_last_of("./\\");
    const bool hasOne = dot != std::string::npos && path[dot] == '.';
    return (hasOne ? path.substr(0, dot) : path) + extension;
}
