#include "kit/driver/settings_file.h"

#include "kit/driver/driver.h"
#include "platform/system/debug.h"
#include "platform/system/ini.h"

namespace {

int ReadKey(const char* section, const char* key, const char* fallback, char* buffer, DWORD size,
            const char* file) {
    return static_cast<int>(GetPrivateProfileString(section, key, fallback, buffer, size, file));
}

struct Place {
    Place(SDKDriverBaseC& driver, const char* givenSection, const char* givenFile)
        : section(givenSection && *givenSection ? givenSection : driver.GetModuleScannerName()),
          file(givenFile && *givenFile ? givenFile : settingsFile) {}

    std::string section;
    std::string file;
};

// Readers fill what they are given; a full buffer may have been too small.
std::optional<std::string> ReadAll(SettingsReadProcedure read, const Place& place, const std::string& key) {
    constexpr std::string_view missing = "\x1A";
    for (std::string value(64, '\0');; value.resize(value.size() * 2)) {
        const int length = read(place.section.c_str(), key.c_str(), missing.data(), value.data(),
                                static_cast<DWORD>(value.size()), place.file.c_str());
        if (length < 0) throw length;
        if (static_cast<std::size_t>(length) < value.size() - 1) {
            value.resize(static_cast<std::size_t>(length));
            return value == missing ? std::nullopt : std::optional(value);
        }
        if (value.size() >= 1 << 20) throw error::InvalidFile;
    }
}

}  // namespace

void WriteSettingsThrough(SDKDriverBaseC& driver, SettingsWriteProcedure write, const char* section,
                          const char* file) {
    const Place place(driver, section, file);
    driver.SaveSettings([&](const std::string& key, const std::string& value) {
        const int result = write(place.section.c_str(), key.c_str(), value.c_str(), place.file.c_str());
        if (result < 0) throw result;
    });
}

void ReadSettingsThrough(SDKDriverBaseC& driver, SettingsReadProcedure read, const char* section,
                         const char* file) {
    const Place place(driver, section, file);
    for (const std::string& name :
         driver.LoadSettings([&](const std::string& key) { return ReadAll(read, place, key); })) {
        OutputDebugString((place.file + " [" + place.section + "]: the value of " + name +
                           " can't be read and is left out.\n")
                              .c_str());
    }
}

void WriteSettingsFile(SDKDriverBaseC& driver, const char* section, const char* file) {
    const Place place(driver, section, file);
    IniValues values;
    driver.SaveSettings(
        [&](const std::string& key, const std::string& value) { values.emplace_back(key, value); });
    if (!WriteIniValues(place.section.c_str(), values, place.file.c_str())) throw error::WriteFailed;
}

void ReadSettingsFile(SDKDriverBaseC& driver, const char* section, const char* file) {
    ReadSettingsThrough(driver, ReadKey, section, file);
}
