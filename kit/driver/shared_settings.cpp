#include "kit/driver/shared_settings.h"

#include <optional>
#include <set>

#include "kit/driver/driver.h"

namespace {

IniValues TextsOf(SDKTagBaseC& tag) {
    IniValues texts;
    tag.WriteText([&](const std::string& key, const std::string& text) { texts.emplace_back(key, text); });
    return texts;
}

}  // namespace

void SharedSettings::ForAll(const SDKTagBaseC::Writer& write) {
    driver_.SaveSettings(write);
    for (SDKTagBaseC& tag : driver_.Tags())
        if (tag.CountsSheets()) tag.WriteText(write);
}

SharedSettings::Texts& SharedSettings::Unwritten() {
    return unwritten_[driver_.GetModuleScannerName()];
}

bool SharedSettings::Store(const IniValues& values) {
    if (!WriteIniValues(driver_.GetModuleScannerName().c_str(), values, settingsFile)) return false;
    for (const auto& [key, text] : values) {
        known_[key] = text;
        Unwritten().erase(key);
    }
    return true;
}

void SharedSettings::NoteRead() {
    RecallCounters();
    const std::lock_guard alone(lock_);
    driver_.SaveSettings([&](const std::string& key, const std::string& text) { known_[key] = text; });
}

// What nobody has changed is only written where it is missing. A driver that couldn't start hasn't heard of any number yet.
void SharedSettings::Write() {
    RecallCounters();
    const std::vector<std::string> keys = ReadIniKeys(driver_.GetModuleScannerName().c_str(), settingsFile);
    const std::set<std::string> written(keys.begin(), keys.end());
    IniValues changed;
    const std::lock_guard alone(lock_);
    ForAll([&](const std::string& key, const std::string& text) {
        const auto known = known_.find(key);
        const bool isOurs = known == known_.end() || known->second != text;
        if (isOurs || !written.contains(key)) changed.emplace_back(key, text);
    });
    if (!Store(changed)) throw error::WriteFailed;
}

void SharedSettings::Forget() {
    const std::lock_guard alone(lock_);
    known_.clear();
}

void SharedSettings::RecallCounters() {
    const std::lock_guard alone(lock_);
    for (SDKTagBaseC& counter : driver_.Tags()) {
        if (!counter.CountsSheets()) continue;
        std::map<std::string, std::string> counted;  // by others
        for (const auto& [key, text] : TextsOf(counter)) {
            std::string& known = known_.try_emplace(key, text).first->second;
            const auto unwritten = Unwritten().find(key);
            const std::string stored =
                unwritten != Unwritten().end()
                    ? unwritten->second
                    : ReadIniText(driver_.GetModuleScannerName().c_str(), key.c_str(), text, settingsFile);
            if (known == text && stored != text) counted[key] = known = stored;
        }
        if (counted.empty()) continue;
        counter.ReadText([&](const std::string& key) {
            const auto found = counted.find(key);
            return found == counted.end() ? std::nullopt : std::optional(found->second);
        });
        counter.KeepForAll();  // it isn't a change of the user's that Cancel could take back
    }
}

void SharedSettings::Keep(SDKTagBaseC& tag) {
    const IniValues texts = TextsOf(tag);
    const std::lock_guard alone(lock_);
    if (Store(texts)) return;
    for (const auto& [key, text] : texts) Unwritten()[key] = text;
}

void SharedSettings::EnsureKept() {
    const std::lock_guard alone(lock_);
    if (unwritten_.empty()) return;
    const Texts& unwritten = Unwritten();
    if (!unwritten.empty() && !Store({unwritten.begin(), unwritten.end()})) throw error::WriteFailed;
}
