// Saves the scanner's settings in a file and takes them back: messages 838 to 841.
//
// Each saved setting has a key of its own in the section "kestrel-TK-36". What the file doesn't have, or
// nobody can read, leaves its setting as it is. Counters of sheets aren't in files that can be taken back later: no
// number is printed twice.
#pragma once

#include "platform/types.h"

class SDKDriverBaseC;

// Into and out of a settings file. Null: the section of the scanner, setscan.ini.
void WriteSettingsFile(SDKDriverBaseC& driver, const char* section, const char* file);
void ReadSettingsFile(SDKDriverBaseC& driver, const char* section, const char* file);

// The same through a caller who keeps the settings in a way of his own.
using SettingsWriteProcedure = int (*)(const char* section, const char* key, const char* value,
                                       const char* file);
using SettingsReadProcedure = int (*)(const char* section, const char* key, const char* fallback,
                                      char* buffer, DWORD size, const char* file);
void WriteSettingsThrough(SDKDriverBaseC& driver, SettingsWriteProcedure write, const char* section,
                          const char* file);
void ReadSettingsThrough(SDKDriverBaseC& driver, SettingsReadProcedure read, const char* section,
                         const char* file);
