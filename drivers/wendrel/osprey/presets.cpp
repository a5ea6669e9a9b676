#include "drivers/wendrel/osprey/presets.h"

#include <algorithm>
#include <cstdio>

#include "kit/driver/settings_file.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "runtime/protocol.h"

static constexpr char section[] = "Settings", nameKey[] = "PresetName";

std::string PresetList::FileOf(int number) const {
    char name[16];
    std::snprintf(name, sizeof(name), "UI_%04d.ini", number);
    return folder_ + name;
}

void PresetList::Open(const std::string& folder) {
    folder_ = folder;
    names_.clear();
    while (std::ssize(names_) < mostPresets) {
        const std::string file = FileOf(static_cast<int>(names_.size()) + 1);
        const std::string name = ReadIniText(section, nameKey, "", file.c_str());
        if (name.empty()) return;
        names_.push_back(name);
    }
}

int PresetList::Find(std::string_view name) const {
    const auto found = std::ranges::find(names_, name);
    return found == names_.end() ? 0 : static_cast<int>(found - names_.begin()) + 1;
}

int PresetList::Save(SDKDriverBaseC& driver, const std::string& name) {
    const int known = Find(name);
    const int number = known ? known : static_cast<int>(names_.size()) + 1;
    const std::string file = FileOf(number);
    WriteSettingsFile(driver, section, file.c_str());
    if (!WritePrivateProfileString(section, nameKey, name.c_str(), file.c_str())) throw error::WriteFailed;
    if (!known) names_.push_back(name);
    return number;
}

void PresetList::Load(SDKDriverBaseC& driver, int number) const {
    ReadSettingsFile(driver, section, FileOf(number).c_str());
}

void PresetList::Delete(int number) {
    if (!DeleteFile(FileOf(number).c_str())) throw error::WriteFailed;
    const int last = static_cast<int>(names_.size());
    names_.erase(names_.begin() + number - 1);
    for (int next = number + 1; next <= last; ++next)
        if (!MoveFile(FileOf(next).c_str(), FileOf(next - 1).c_str())) throw error::WriteFailed;
}
