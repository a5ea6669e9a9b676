#include "kit/driver/shared_settings.h"

#include <algorithm>

#include "kit/driver/driver.h"
#include "platform/system/ini.h"
#include "platform/system/locale.h"
#include "runtime/double_feed.h"

void SharedSettings::NoteRead() {
    driver_.SaveSettings([&](const std::string& key, const std::string& text) { known_[key] = text; });
}

// Whether the scanner looks for double feeds, and stops. Programs have wishes of their own about that until the user has chosen.
std::set<std::string> SharedSettings::DoubleFeedKeys() const {
    using namespace double_feed;
    std::set<std::string> keys;
    for (const int id : {Detects, ByThickness, ByLength, Stops})
        if (SDKTagBaseC* const tag = driver_.FindTag(id)) keys.merge(tag->KeptNames());
    return keys;
}

// What nobody has changed is only written where it is missing. Services may not know the user's country: its paper and
// measures stay open then. So do double feeds, until one of their settings is changed.
void SharedSettings::Write() {
    const bool isSettled = GetUserCountry("LC_PAPER") != 0;
    const std::string section = driver_.GetModuleScannerName();
    const std::vector<std::string> keys = ReadIniKeys(section.c_str(), settingsFile);
    const std::set<std::string> written(keys.begin(), keys.end());
    const std::set<std::string> doubleFeeds = DoubleFeedKeys();
    IniValues changed;
    driver_.SaveSettings(
        [&](const std::string& key, const std::string& text) { changed.emplace_back(key, text); });
    const auto isOurs = [&](const auto& value) {
        const auto known = known_.find(value.first);
        return known == known_.end() || known->second != value.second;
    };
    const bool areChosen = std::ranges::any_of(
        changed, [&](const auto& value) { return doubleFeeds.contains(value.first) && isOurs(value); });
    std::erase_if(changed, [&](const auto& value) {
        const bool isOpen = doubleFeeds.contains(value.first) ? !areChosen : !isSettled;
        return !isOurs(value) && (isOpen || written.contains(value.first));
    });
    if (!WriteIniValues(section.c_str(), changed, settingsFile)) throw error::WriteFailed;
    for (const auto& [key, text] : changed) known_[key] = text;
    driver_.Numbers().WriteWishes();
}

void SharedSettings::Forget() {
    known_.clear();
}
