// Finds the version record of a file, whatever made the file.
#pragma once

#include <istream>

#include "platform/system/resource_format.h"

// `size` bytes from `offset` on, fewer at the file's end.
Bytes ReadBytes(std::istream& file, std::uint64_t offset, std::size_t size);

// As PackVersion writes it; empty when the file has none.
Bytes ReadModuleVersion(std::istream& file);   // our own modules
Bytes ReadWindowsVersion(std::istream& file);  // programs and libraries for Windows
