/*
 * Keeps the saved profiles in a file and a copy of them in memory. Changes go through Edit, which
 * locks the file, reads it afresh, lets the caller's function alter the parsed list and writes it
 * back, so that what another driver has saved meanwhile isn't lost. The copy in memory is replaced
 * only when that has worked. Refresh also keeps the order it found, to which UndoMoves returns.
 */
#include "drivers/ruvudaz/profiles.h"

#include <algorithm>

#include "kit/module/module.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "runtime/protocol.h"

static std::vector<Profile> ParseProfiles(std::string_view text) {
    // Takes the text up to the next zero byte, or all the rest if there is none; the minimum then
    // keeps the removal within the text.
    const auto take = [&] {
        const std::string part(text.substr(0, text.find('\0')));
        text.remove_prefix(std::min(part.size() + 1, text.size()));
        return part;
    };
    std::vector<Profile> profiles;
    while (!text.empty()) {
        // Braces evaluate their items from left to right, so the three calls follow the order in
        // the file.
        Profile profile{.name = take(), .description = take(), .settings = take()};
        if (!profile.name.empty()) profiles.push_back(std::move(profile));
        if (text.starts_with('\0')) text.remove_prefix(1);
    }
    return profiles;
}

static std::string FormatProfiles(const std::vector<Profile>& profiles) {
    std::string text;
    for (const Profile& profile : profiles) {
        for (const std::string* part : {&profile.name, &profile.description, &profile.settings})
            (text += *part) += '\0';
        text += '\0';
    }
    return text;
}

ProfileListC::ProfileListC()
    : file_(ReadDriverSetting("ProfileFile", WindowsFolder() + "\\" + SDKGetModuleBaseName() + ".profiles")) {
    Refresh();
}

void ProfileListC::Refresh() {
    // An unreadable file counts as empty here, where nothing is written. Edit must be stricter.
    before_ = profiles_ = ParseProfiles(ReadWholeFile(file_).value_or(""));
}

void ProfileListC::UndoMoves() {
    // A name that isn't in the old list gets its size as place. From A, B, C, the list C, New, A
    // has the places 2, 3, 0 and becomes A, C, New.
    const auto place = [&](const Profile& profile) {  // new ones stay behind the others
        return std::ranges::find(before_, profile.name, &Profile::name) - before_.begin();
    };
    Edit([&](Profiles& profiles) {
        if (std::ranges::is_sorted(profiles, {}, place)) return false;
        std::ranges::stable_sort(profiles, {}, place);
        return true;
    });
}

const Profile* ProfileListC::Find(std::string_view name) const {
    const auto profile = std::ranges::find(profiles_, name, &Profile::name);
    return profile == profiles_.end() ? nullptr : &*profile;
}

int ProfileListC::Edit(const std::function<bool(Profiles& profiles)>& change) {
    // Held until the function returns, so that nobody who takes the lock can write between reading
    // and writing.
    const FileLock file(file_);
    const auto text = ReadWholeFile(file_);
    if (!text && FileExists(file_)) throw error::ReadFailed;  // what it holds would be lost
    Profiles profiles = ParseProfiles(text.value_or(""));
    // Nothing to write, but the copy still takes over what others have changed.
    if (!change(profiles)) {
        profiles_ = std::move(profiles);
        return -1;
    }
    if (!file.Write(FormatProfiles(profiles))) throw error::WriteFailed;
    profiles_ = std::move(profiles);
    return 0;
}

void ProfileListC::AddProfile(Profile profile) {
    Edit([&](Profiles& profiles) {
        // A profile of that name is overwritten where it stands and keeps its place; a new one
        // goes to the end.
        const auto same = std::ranges::find(profiles, profile.name, &Profile::name);
        (same == profiles.end() ? profiles.emplace_back() : *same) = std::move(profile);
        return true;
    });
}

int ProfileListC::DeleteProfile(std::string_view name) {
    return Edit([&](Profiles& profiles) {
        return std::erase_if(profiles, [&](const Profile& profile) { return profile.name == name; }) > 0;
    });
}

int ProfileListC::MoveProfile(std::string_view name, Direction direction) {
    return Edit([&](Profiles& profiles) {
        const auto profile = std::ranges::find(profiles, name, &Profile::name);
        if (profile == profiles.end()) return false;
        // The list has at least the profile just found, so there is a last element.
        if (profile == (direction == Up ? profiles.begin() : profiles.end() - 1)) return false;
        std::iter_swap(profile, direction == Up ? profile - 1 : profile + 1);
        return true;
    });
}
