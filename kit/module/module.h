// The driver library that this copy of the kit is linked into: its name, its texts and its settings file.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/system/ini.h"
#include "platform/types.h"
#include "runtime/scanner_choice.h"

inline constexpr char settingsFile[] = "setscan.ini";

HINSTANCE ThisModule();
const char* SDKKitVersion();

// The library's file name without folder and extension: "kestrel". It names the settings section, the
// localisation file, the help file and the registry key.
const std::string& SDKGetModuleBaseName();

// A text of the driver's string table; error n has the text -n, the models have the texts from 150 upward.
std::optional<std::string> ModuleText(int number);

// The models that the driver knows, by the numbers of their texts. They name the sections of its capability
// table.
struct ModelName {
    int number;
    std::string name;
};
std::vector<ModelName> ModelNames();

// The driver's own section of setscan.ini.
std::string ReadDriverSetting(const char* key, const std::string& fallback = {});
int ReadDriverNumber(const char* key, int usual = 0);
void WriteDriverSetting(const char* key, const std::string& value);  // throws -4512
void WriteDriverSettings(const IniValues& values);                   // all of them or none
ScannerChoice ChosenScanner();                                       // by the user
