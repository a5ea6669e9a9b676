#include "kit/driver/shared_settings.h"

#include <set>

#include "kit/driver/driver.h"
#include "platform/system/ini.h"
#include "platform/system/locale.h"

void SharedSettings::NoteRead() {
    driver_.SaveSettings([&](const std::string& key, const std::string& text) { known_[key] = text; });
}

// What nobody has changed is only written where it is missing. Services may not know the user's country: its paper and
// measures stay open then.
void SharedSettings::Write() {
    const bool isSettled = GetUserCountry("LC_PAPER") != 0;
    const std::string section = driver_.GetModuleScannerName();
    const std::vector<std::string> keys = ReadIniKeys(section.c_str(), settingsFile);
    const std::set<std::string> written(keys.begin(), keys.end());
    IniValues changed;
    driver_.SaveSettings([&](const std::string& key, const std::string& text) {
        const auto known = known_.find(key);
        const bool isOurs = known == known_.end() || known->second != text;
        if (isOurs || (isSettled && !written.contains(key))) changed.emplace_back(key, text);
    });
    if (!WriteIniValues(section.c_str(), changed, settingsFile)) throw error::WriteFailed;
    for (const auto& [key, text] : changed) known_[key] = text;
    driver_.Numbers().WriteWishes();
}

void SharedSettings::Forget() {
    known_.clear();
}
