// Where a library is, and what belongs to it. The host's folder stands in WIN.INI; its KVT.INI has a section for each
// library, by its name.
#pragma once

#include <string>

#include "options/shared/profile.h"
#include "platform/types.h"

HINSTANCE ThisLibrary();
std::string LibraryPath();   // "C:\Scanning\marten.dll"
std::string LibraryName();   // "marten"
std::string LibraryBuild();  // the last part of its version

std::string HostFolder();        // empty when there is none
std::string HostSettingsFile();  // "C:\Kvt\KVT.INI"
CProfile OwnSettings();          // the library's section of it

// With exactly one backslash between them.
std::string JoinPath(std::string folder, std::string_view name);
std::string WithExtension(const std::string& path, const std::string& extension);  // ".LOG"
