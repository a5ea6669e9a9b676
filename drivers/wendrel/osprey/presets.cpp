/*
 * Keeps the presets of one folder as numbered INI files and mirrors them in two parallel vectors,
 * names and file numbers, so that a preset's number is its index in both plus one. Open fills them
 * from the files that hold a name. Save, Load and Delete each build a Change, which takes the lock
 * and runs Open again, so a number from before may by then mean another preset.
 */
#include "drivers/wendrel/osprey/presets.h"

#include <algorithm>
#include <cstdio>

#include "kit/driver/settings_file.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/paths.h"
#include "runtime/protocol.h"

static constexpr char section[] = "Settings", nameKey[] = "PresetName";

std::string PresetList::PathOf(int file) const {
    char name[16];
    std::snprintf(name, sizeof(name), "UI_%04d.ini", file);
    return folder_ + name;
}

std::string PresetList::FileOf(int number) const {
    return PathOf(files_.at(static_cast<std::size_t>(number - 1)));
}

void PresetList::Open(const std::string& folder) {
    folder_ = folder;
    names_.clear();
    files_.clear();
    constexpr int last = 2 * mostPresets;  // there may be gaps
    for (int file = 1; file <= last; ++file) {
        const std::string name = ReadIniText(section, nameKey, "", PathOf(file).c_str());
        if (name.empty()) continue;
        names_.push_back(name);
        files_.push_back(file);
    }
    CloseGaps();
}

// Needs files_ in ascending order. With files 1, 3 and 4, 3 becomes 2 and then 4 becomes 3. Where
// a move fails, the file keeps its number and those after it close up behind it.
void PresetList::CloseGaps() {
    int last = 0;
    for (int& file : files_) {
        if (file > last + 1 && MoveFile(PathOf(file).c_str(), PathOf(last + 1).c_str())) file = last + 1;
        last = file;
    }
}

int PresetList::Find(std::string_view name) const {
    const auto found = std::ranges::find(names_, name);
    return found == names_.end() ? 0 : static_cast<int>(found - names_.begin()) + 1;
}

// Another program may have saved or deleted some meanwhile.
PresetList::Change::Change(PresetList& list) : lock_(LinuxPath(list.folder_ + "presets")) {
    list.Open(list.folder_);
}

int PresetList::Save(SDKDriverBaseC& driver, const std::string& name) {
    if (folder_.empty()) throw error::WriteFailed;  // no scanner has told its name
    const Change change(*this);
    const int known = Find(name);
    // One behind the highest file, not the count plus one: a gap that couldn't be closed would
    // make the count point at a file in use.
    const int next = files_.empty() ? 1 : files_.back() + 1;
    const std::string file = known ? FileOf(known) : PathOf(next);
    WriteSettingsFile(driver, section, file.c_str());
    if (!WritePrivateProfileString(section, nameKey, name.c_str(), file.c_str())) throw error::WriteFailed;
    if (known) return known;
    names_.push_back(name);
    files_.push_back(next);
    return static_cast<int>(names_.size());
}

int PresetList::Load(SDKDriverBaseC& driver, int number) {
    // A copy, taken before Change empties and refills names_; at() throws for a number outside the
    // list.
    const std::string name = names_.at(static_cast<std::size_t>(number - 1));
    const Change change(*this);
    const int now = Find(name);
    if (now) ReadSettingsFile(driver, section, FileOf(now).c_str());
    return now;
}

void PresetList::Delete(int number) {
    const std::string name = names_.at(static_cast<std::size_t>(number - 1));
    const Change change(*this);
    number = Find(name);
    if (number == 0) return;
    if (!DeleteFile(FileOf(number).c_str())) throw error::WriteFailed;
    names_.erase(names_.begin() + number - 1);
    files_.erase(files_.begin() + number - 1);
    CloseGaps();
}
