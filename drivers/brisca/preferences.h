// Settings that users save under names, a registry key for each: "Software\...\Preference\Night shift".
//
// A driver with them derives from PreferenceUser, has the three settings below, the last one at the end of its table (what
// it restores takes the chosen name away, and this brings it back), and exports PreferenceDialogs():
//
//     {.name = "AddUserPreferenceEnabled", .choice = List({0, 1}), .enabled = CanAddPreference},
//     {.name = "UserPreferenceEnabled", .choice = List({0, 1}), .enabled = HasPreference},
//     {.name = "UserPreference", .type = TypeAscii, .choice = Preferences, .store = ApplyPreference},
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "kit/driver/driver.h"
#include "platform/system/module.h"
#include "platform/system/registry.h"

namespace brisca {

// The names of the keys below a key; none where that doesn't exist.
std::vector<std::string> ListKeys(const std::string& path);

class PreferenceStore {
  public:
    // `path` lies below the current user.
    PreferenceStore(std::string path, std::size_t most, std::size_t longestName = 255)
        : path_(std::move(path)), most_(most), longestName_(longestName) {}

    std::vector<std::string> Names() const;
    bool Has(const std::string& name) const;
    std::size_t Most() const { return most_; }
    std::string KeyOf(const std::string& name) const { return path_ + "\\" + name; }

    // Asks before it takes the place of another one, and tells what went wrong. `write` gets the key's path and answers
    // 0 or an error of the system. False: nothing was saved.
    using Work = std::function<LONG(const std::string& key)>;
    bool SaveAs(HWND owner, const std::string& name, const Work& write) const;
    bool Delete(HWND owner, const std::string& name) const;

  private:
    const std::string path_;
    const std::size_t most_, longestName_;
};

class PreferenceUser {
  public:
    virtual PreferenceStore PreferencesOfUser() = 0;
    virtual LONG WritePreference(const std::string& key) = 0;  // 0, or an error of the system
    virtual void ReadPreference(const std::string& key) = 0;

  protected:
    ~PreferenceUser() = default;
};

// ---- Rules

SDKChoiceBaseC Preferences(SDKTagBaseC& tag);
void ApplyPreference(SDKTagBaseC& tag, const std::string& name);
bool CanAddPreference(SDKTagBaseC& tag);
bool HasPreference(SDKTagBaseC& tag);     // one is chosen
void ForgetPreference(SDKTagBaseC& tag);  // it is no longer what is set

// A driver's table, whose rows that preferences keep call `changed` when they have another value.
std::vector<Setting> Noticed(std::vector<Setting> rows, bool (*isKept)(const Setting& row), Action changed);

// ---- PREFERENCEDIALOG (preference.rc), and a button that deletes the chosen one

ExportTable PreferenceDialogs();

}  // namespace brisca
