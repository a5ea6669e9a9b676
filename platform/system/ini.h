// Settings files: sections of "key=value" lines that people may edit as well.
//
// A bare file name means the Windows folder; sections, keys and file names are found without regard to letter
// case. Several processes may read and write one file at the same time: a write is there as a whole or not at
// all, and none gets lost. Comments and the order of lines stay as they are.
//
// Where a user's own file has no such key, what a setup of root has written for everybody counts.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "platform/types.h"

// The length copied. A null key gives the section's keys and a null section the file's sections, each closed
// by a zero and the list by another. The value comes without blanks around it and without one pair of quotes.
DWORD GetPrivateProfileString(const char* section, const char* key, const char* fallback, char* buffer,
                              DWORD size, const char* fileName);

// Whole number at the start of the value, also negative or 0x...; `fallback` when the key is missing or
// empty.
UINT GetPrivateProfileInt(const char* section, const char* key, INT fallback, const char* fileName);

// Makes file and section when missing. A null value removes the key, a null key the section. FALSE with
// GetLastError when the file can't be written.
BOOL WritePrivateProfileString(const char* section, const char* key, const char* value, const char* fileName);

// --- Without buffers ---

std::string ReadIniText(const char* section, const char* key, const std::string& fallback,
                        const char* fileName);
std::vector<std::string> ReadIniKeys(const char* section, const char* fileName);
std::vector<std::string> ReadIniSections(const char* fileName);

// The settings of all users for a file, there or not: a Linux path as well, beside the registry of all users. Empty for
// files outside of the root folder, which are the same for everybody.
std::string SharedIniFile(const std::string& linuxPath);

// Several keys of a section in one write: all of them are there then, or none. Their values are read as they were,
// with blanks and quotes around them.
using IniValues = std::vector<std::pair<std::string, std::string>>;
bool WriteIniValues(const char* section, const IniValues& values, const char* fileName);
