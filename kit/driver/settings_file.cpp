#include "kit/driver/settings_file.h"

#include "kit/driver/driver.h"
#include "kit/driver/shared_settings.h"
#include "platform/system/debug.h"
#include "platform/system/ini.h"
#include "platform/system/text.h"

namespace {

struct Place {
    Place(SDKDriverBaseC& driver, const char* givenSection, const char* givenFile)
        : section(givenSection && *givenSection ? givenSection : driver.GetModuleScannerName()),
          file(givenFile && *givenFile ? givenFile : settingsFile),
          isShared(section == driver.GetModuleScannerName() && EqualNoCase(file, settingsFile)) {}

    std::string section;
    std::string file;
    bool isShared;  // by all programs of the user
};

// Readers fill what they are given; a full buffer may have been too small. They answer nothing for what they don't have.
std::optional<std::string> ReadAll(SettingsReadProcedure read, const Place& place, const std::string& key) {
    for (std::string value(64, '\0');; value.resize(value.size() * 2)) {
        const int length = read(place.section.c_str(), key.c_str(), "", value.data(),
                                static_cast<DWORD>(value.size()), place.file.c_str());
        if (length < 0) throw length;
        if (static_cast<std::size_t>(length) < value.size() - 1) {
            value.resize(static_cast<std::size_t>(length));
            return value.empty() ? std::nullopt : std::optional(value);
        }
        if (value.size() >= 1 << 20) throw error::InvalidFile;
    }
}

void Load(SDKDriverBaseC& driver, const Place& place, const SDKTagBaseC::Reader& read) {
    for (const std::string& name : driver.LoadSettings(read)) {
        OutputDebugString((place.file + " [" + place.section + "]: the value of " + name +
                           " can't be read and is left out.\n")
                              .c_str());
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
    Load(driver, place, [&](const std::string& key) { return ReadAll(read, place, key); });
}

void WriteSettingsFile(SDKDriverBaseC& driver, const char* section, const char* file) {
    const Place place(driver, section, file);
    if (place.isShared) return driver.Shared().Write();
    IniValues values;
    driver.SaveSettings(
        [&](const std::string& key, const std::string& value) { values.emplace_back(key, value); });
    if (!WriteIniValues(place.section.c_str(), values, place.file.c_str())) throw error::WriteFailed;
}

void ReadSettingsFile(SDKDriverBaseC& driver, const char* section, const char* file) {
    const Place place(driver, section, file);
    Load(driver, place, [&](const std::string& key) -> std::optional<std::string> {
        constexpr char missing[] = "\x1A";
        const std::string text = ReadIniText(place.section.c_str(), key.c_str(), missing, place.file.c_str());
        return text == missing ? std::nullopt : std::optional(text);
    });
    if (place.isShared) driver.Shared().NoteRead();
}
