/*
 * Finds the version record of a file and looks up values in it. Callers either go the Windows way,
 * asking for the size, then for a copy of the record, then for values in that copy, or get numbers
 * or a text in one call. Each call that takes a file name reads the file anew through ReadVersion.
 */
#include "platform/system/version.h"

#include <cstdio>
#include <fstream>

#include "platform/system/errors.h"
#include "platform/system/loaded_module.h"
#include "platform/system/paths.h"
#include "platform/system/version_record.h"

namespace {

Bytes ReadVersion(const std::string& fileName, const void* caller) {
    const std::string module = FindModuleFile(fileName, caller);
    // The file of a module that FindModuleFile knows comes before the path as given.
    std::ifstream file(module.empty() ? LinuxPath(fileName) : module, std::ios::binary);
    if (!file) {
        SetLastError(ERROR_FILE_NOT_FOUND);
        return {};
    }
    Bytes record = ReadModuleVersion(file);
    // Can use the same stream, because ReadBytes clears its state and seeks before each read.
    if (record.empty()) record = ReadWindowsVersion(file);
    if (record.empty()) SetLastError(ERROR_RESOURCE_TYPE_NOT_FOUND);
    return record;
}

std::optional<VS_FIXEDFILEINFO> ReadNumbers(const std::string& fileName, const void* caller) {
    const Bytes record = ReadVersion(fileName, caller);
    const auto value = FindVersionValue(record, "\\");
    VS_FIXEDFILEINFO info{};
    // A value shorter than the structure counts as none. It is copied out because bytes in a
    // record needn't be aligned for it.
    if (!value || value->size() < sizeof(info)) return std::nullopt;
    std::memcpy(&info, value->data(), sizeof(info));
    return info;
}

FileVersion VersionOf(DWORD high, DWORD low) {
    // 0x00040047 and 0x00020001 give 4, 71, 2, 1.
    return {HIWORD(high), LOWORD(high), HIWORD(low), LOWORD(low)};
}

// Callers hold the record behind its own length.
constexpr std::size_t LENGTH_SIZE = sizeof(DWORD);

}  // namespace

DWORD GetFileVersionInfoSize(const char* fileName, DWORD* handle) {
    if (handle) *handle = 0;
    // The return address is taken in each public function, since inside ReadVersion it would point
    // to this file and not to the caller.
    const Bytes record = ReadVersion(fileName, __builtin_return_address(0));
    return record.empty() ? 0 : static_cast<DWORD>(record.size() + LENGTH_SIZE);
}

BOOL GetFileVersionInfo(const char* fileName, DWORD, DWORD size, void* data) {
    const Bytes record = ReadVersion(fileName, __builtin_return_address(0));
    if (record.empty()) return FALSE;
    // Checked before anything is written, so a buffer that is too small stays as it was.
    if (size < record.size() + LENGTH_SIZE) return Fail(ERROR_INSUFFICIENT_BUFFER);
    const DWORD length = static_cast<DWORD>(record.size());
    std::memcpy(data, &length, LENGTH_SIZE);
    std::memcpy(static_cast<std::byte*>(data) + LENGTH_SIZE, record.data(), record.size());
    return TRUE;
}

BOOL VerQueryValue(const void* data, const char* path, void** value, UINT* size) {
    DWORD length = 0;
    // The caller passes no size, so the length that GetFileVersionInfo put in front tells where
    // the record ends.
    std::memcpy(&length, data, LENGTH_SIZE);
    const auto found = FindVersionValue({static_cast<const std::byte*>(data) + LENGTH_SIZE, length}, path);
    if (size) *size = found ? static_cast<UINT>(found->size()) : 0;
    if (!found) return Fail(ERROR_RESOURCE_TYPE_NOT_FOUND);
    *value = const_cast<std::byte*>(found->data());
    return TRUE;
}

std::optional<FileVersion> FindFileVersion(const std::string& fileName) {
    const auto info = ReadNumbers(fileName, __builtin_return_address(0));
    if (!info) return std::nullopt;
    return VersionOf(info->dwFileVersionMS, info->dwFileVersionLS);
}

std::optional<FileVersion> FindProductVersion(const std::string& fileName) {
    const auto info = ReadNumbers(fileName, __builtin_return_address(0));
    if (!info) return std::nullopt;
    return VersionOf(info->dwProductVersionMS, info->dwProductVersionLS);
}

std::string FindVersionText(const std::string& fileName, const std::string& name) {
    const Bytes record = ReadVersion(fileName, __builtin_return_address(0));
    const auto translation = FindVersionValue(record, "\\VarFileInfo\\Translation");
    // Takes the first pair only, two words of two bytes each.
    if (!translation || translation->size() < 4) return "";
    WORD language[2];
    std::memcpy(language, translation->data(), sizeof(language));
    // Eight hexadecimal digits and the closing zero: 0x0409 and 0x04B0 make "040904b0", the name
    // of the table that holds the texts.
    char table[9];
    std::snprintf(table, sizeof(table), "%04x%04x", language[0], language[1]);
    const auto text = FindVersionValue(record, std::string("\\StringFileInfo\\") + table + "\\" + name);
    // The size counts the closing zero, which the string doesn't need.
    return text ? std::string(reinterpret_cast<const char*>(text->data()), text->size() - 1) : "";
}
