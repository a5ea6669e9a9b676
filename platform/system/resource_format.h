// How compiled resources lie in a module: written by the resource compiler, read by resources.cpp and
// version.cpp.
//
// One record follows the other. Types and names are capitals or "#number". Numbers are little-endian, records
// begin at multiples of four.
#pragma once

#include <cstring>
#include <map>

#include "platform/system/resources.h"

using Bytes = std::vector<std::byte>;
using ByteView = std::span<const std::byte>;

struct ResourceRecord {
    std::string type;
    std::string name;
    WORD language = 0;
    ByteView data;
};

inline constexpr char RESOURCE_SECTION[] = ".resources";  // of the module's ELF file

// "SetDialog" -> "SETDIALOG", MAKEINTRESOURCE(128) -> "#128".
std::string ResourceKey(const char* name);

void AppendResource(Bytes& file, const ResourceRecord& record);
std::vector<ResourceRecord> ListResources(ByteView file);  // ends at the first damaged record

Bytes PackDialog(const DialogTemplate& dialog);
std::optional<DialogTemplate> UnpackDialog(ByteView data);

Bytes PackPicture(int width, int height, std::span<const std::uint32_t> pixels);
std::optional<Picture> UnpackPicture(ByteView data);

// A version record: values by their path ("\STRINGFILEINFO\040904B0\FILEVERSION"), as VerQueryValue walks
// them.
Bytes PackVersion(const std::map<std::string, Bytes>& values);
std::optional<ByteView> FindVersionValue(ByteView record, const std::string& path);
