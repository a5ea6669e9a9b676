// Settings that users save under names, a registry key for each: "Software\...\Preference\Night shift".
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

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

}  // namespace brisca
