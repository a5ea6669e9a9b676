// The version record of a file: four numbers and named texts.
//
// Read from our own modules, where the resource script's VERSIONINFO has it, without loading them, and from
// Windows programs and libraries. A file without one has size 0.
#pragma once

#include <array>
#include <optional>
#include <string>

#include "platform/types.h"

struct VS_FIXEDFILEINFO {
    DWORD dwSignature;  // 0xFEEF04BD
    DWORD dwStrucVersion;
    DWORD dwFileVersionMS;  // 4.71 is 0x00040047
    DWORD dwFileVersionLS;
    DWORD dwProductVersionMS;
    DWORD dwProductVersionLS;
    DWORD dwFileFlagsMask;
    DWORD dwFileFlags;
    DWORD dwFileOS;
    DWORD dwFileType;
    DWORD dwFileSubtype;
    DWORD dwFileDateMS;
    DWORD dwFileDateLS;
};

DWORD GetFileVersionInfoSize(const char* fileName, DWORD* handle);
BOOL GetFileVersionInfo(const char* fileName, DWORD handle, DWORD size, void* data);

// `path` is "\" (VS_FIXEDFILEINFO), "\VarFileInfo\Translation" (pairs of language and code page) or
// "\StringFileInfo\040904b0\FileVersion", without regard to letter case. `size` counts a text's closing zero.
BOOL VerQueryValue(const void* data, const char* path, void** value, UINT* size);

// --- The same in one call ---

using FileVersion = std::array<WORD, 4>;
std::optional<FileVersion> FindFileVersion(const std::string& fileName);
std::optional<FileVersion> FindProductVersion(const std::string& fileName);

// A text such as "FileVersion" or "ProductVersion" in the file's first language; empty when there is none.
std::string FindVersionText(const std::string& fileName, const std::string& name);
