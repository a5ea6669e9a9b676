/*
 * Fills one shared Settings from the INI file beside the library and hands it out by reference.
 * DllMain reads the file when the library is attached; accuracy lines that are missing or invalid
 * keep their defaults. After that the settings are only read, so calls running side by side need
 * no lock.
 */
#include "imaging/leveret/settings.h"

#include <algorithm>
#include <cstdio>
#include <string>

#include "platform/system/ini.h"
#include "platform/system/module.h"

namespace {

constexpr char section[] = "Common";

Accuracy ParseAccuracy(const std::string& text, const Accuracy& fallback) {
    Accuracy a{};
    char more;
    // The eighth conversion catches text after the seventh number. One bad or missing number
    // rejects the whole line: 25,1,1,1,10,100 gives a count of 6 and so the fallback.
    const int count = std::sscanf(text.c_str(), "%hu,%hu,%hu,%hu,%hu,%hu,%hu %c", &a.samplePercent,
                                  &a.runMode, &a.refineEdges, &a.searchPercent, &a.minSupportPercent,
                                  &a.axisLineWeight, &a.minSidePercent, &more);
    const bool valid = count == 7 && a.samplePercent >= 1 && a.runMode <= 2 && a.refineEdges <= 1 &&
                       std::max({a.samplePercent, a.searchPercent, a.minSupportPercent, a.axisLineWeight,
                                 a.minSidePercent}) <= 100;
    return valid ? a : fallback;
}

Settings ReadSettings(HINSTANCE library) {
    std::string file = ModulePath(library);
    file.replace(file.size() - std::min<std::size_t>(file.size(), 3), 3, "INI");

    Settings settings;
    // Compared unsigned, so a level above 3 counts as 3.
    settings.level = static_cast<WORD>(
        std::min<UINT>(GetPrivateProfileInt(section, "BorderDetectionAcc", settings.level, file.c_str()), 3));
    settings.threshold = static_cast<WORD>(
        GetPrivateProfileInt(section, "BlackBkThreshold", settings.threshold, file.c_str()));
    for (std::size_t i = 0; i < settings.levels.size(); i++) {
        const std::string key = "CropAccParams" + std::to_string(i);
        settings.levels[i] =
            ParseAccuracy(ReadIniText(section, key.c_str(), "0", file.c_str()), settings.levels[i]);
    }
    return settings;
}

Settings current;

}  // namespace

const Settings& GetSettings() {
    return current;
}

BOOL DllMain(HINSTANCE instance, DWORD reason, void*) {
    if (reason == DLL_PROCESS_ATTACH) current = ReadSettings(instance);
    return TRUE;
}
