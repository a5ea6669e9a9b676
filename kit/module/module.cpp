/*
 * Finds the library that this code is linked into and, from its file name, the section of the
 * settings file that belongs to the driver. Readers and writers of settings go through that name,
 * which is worked out once.
 */
#include "kit/module/module.h"

#include <cstdlib>

#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/resources.h"
#include "runtime/protocol.h"

HINSTANCE ThisModule() {
    // The address of a constant in this library leads to the library itself, not to the program
    // that loaded it.
    static const HINSTANCE module = ModuleFromAddress(settingsFile);
    return module;
}

const char* SDKKitVersion() {
    return "Lathewright Version 1.0.10509.1001";
}

const std::string& SDKGetModuleBaseName() {
    static const std::string name = [] {
        const std::string name = FileNameOf(ModulePath(ThisModule()));
        // A throw leaves the static unset, so the next call tries again.
        if (name.empty()) throw error::General;
        return name.substr(0, name.rfind('.'));
    }();
    return name;
}

std::optional<std::string> ModuleText(int number) {
    return FindString(ThisModule(), static_cast<UINT>(number));
}

std::vector<ModelName> ModelNames() {
    constexpr int first = 150, firstOfOldDrivers = 131;
    std::vector<ModelName> models;
    for (int number = first;; ++number) {
        auto name = ModuleText(number);
        if (!name && number == first) name = ModuleText(firstOfOldDrivers);
        // The first number without a text ends the list, so the models' numbers must follow each
        // other without a gap.
        if (!name) return models;
        models.push_back({number, *name});
    }
}

std::string ReadDriverSetting(const char* key, const std::string& fallback) {
    return ReadIniText(SDKGetModuleBaseName().c_str(), key, fallback, settingsFile);
}

int ReadDriverNumber(const char* key, int usual) {
    // The usual number stands in for a missing entry; an entry that isn't a number reads as 0.
    return std::atoi(ReadDriverSetting(key, std::to_string(usual)).c_str());
}

void WriteDriverSettings(const IniValues& values) {
    if (!WriteIniValues(SDKGetModuleBaseName().c_str(), values, settingsFile)) throw error::WriteFailed;
}

void WriteDriverSetting(const char* key, const std::string& value) {
    WriteDriverSettings({{key, value}});
}

ScannerChoice ChosenScanner() {
    return {ReadDriverSetting("Model"), ReadDriverSetting("Connection")};
}
