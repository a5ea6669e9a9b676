// Settings files: one section a driver, one key a setting.
//
//     [SPARROW]
//     XResolution=300/1
//     Tag 1814=C:\Images       settings without a name of their own
//     Tag 28672=C:\a.tif       a driver's private settings, from 0x7000 on
#pragma once

#include <functional>
#include <string>

#include "runtime/lw1.h"

inline constexpr int firstPrivateTag = 0x7000;
inline constexpr int lastPrivateTag = 0x73E8;
constexpr bool IsPrivateTag(int tag) {
    return tag >= firstPrivateTag && tag <= lastPrivateTag;
}

// Null procedures stand for the file itself, a null file for SETSCAN.INI.
struct SettingsFile {
    SettingsReader reader = nullptr;
    std::function<std::remove_pointer_t<SettingsSaver>> saver = nullptr;
    const char* path = nullptr;
};

// Missing settings keep their values; the first other failure ends the transfer.
RUNTIME_API ResultWord LoadAllSettings(const ModuleRecord& module, const SettingsFile& file);
RUNTIME_API ResultWord SaveAllSettings(const ModuleRecord& module, const SettingsFile& file);

std::string SettingsSection(
    const ModuleRecord& module);  // "SPARROW", or "KESTREL-" and the scanner's identifier
std::string SettingsKey(const ModuleRecord& module, int tag);  // "XResolution", "XResolution(2)" for window 2
