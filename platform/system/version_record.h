// Finds the version record of a file, whatever made the file, and what else a module's file says without being loaded.
#pragma once

#include <istream>

#include "platform/system/resource_format.h"

// `size` bytes from `offset` on, fewer at the file's end.
Bytes ReadBytes(std::istream& file, std::uint64_t offset, std::size_t size);

Bytes ReadModuleResource(std::istream& file, const char* type);  // the first one; empty when there is none

// As PackVersion writes it; empty when the file has none.
Bytes ReadModuleVersion(std::istream& file);   // our own modules
Bytes ReadWindowsVersion(std::istream& file);  // programs and libraries for Windows
