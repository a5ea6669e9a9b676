/*
 * Keeps a list of named profiles in memory and in one file, in step with each other. The
 * constructor parses the file; after that, changes go through Replace, which gets an edited copy
 * of the list, writes it out and then adopts it. Profiles are addressed by their place, so a
 * number from Find may be stale once the list has changed.
 */
#include "drivers/kestrel/profiles.h"

#include <algorithm>

#include "kit/driver/module.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "runtime/protocol.h"

static std::vector<Profile> ParseProfiles(std::string_view text) {
    const auto take = [&] {
        // Without a zero byte the rest of the text is the part. The min below then keeps
        // remove_prefix in range: with "abc" left it takes 3, not 4.
        const std::string part(text.substr(0, text.find('\0')));
        text.remove_prefix(std::min(part.size() + 1, text.size()));
        return part;
    };
    std::vector<Profile> profiles;
    while (!text.empty()) {
        // Braces evaluate their initializers from left to right, so the three calls read the parts
        // in file order.
        Profile profile{.name = take(), .description = take(), .settings = take()};
        if (!profile.name.empty()) profiles.push_back(std::move(profile));
        if (text.starts_with('\0')) text.remove_prefix(1);
    }
    return profiles;
}

ProfileListC::ProfileListC()
    : file_(ReadDriverSetting("ProfileFile", WindowsFolder() + "\\" + SDKGetModuleBaseName() + ".profiles")),
      profiles_(ParseProfiles(ReadWholeFile(file_).value_or(""))) {}

int ProfileListC::Find(std::string_view name) const {
    const auto profile = std::ranges::find(profiles_, name, &Profile::name);
    return profile == profiles_.end() ? -1 : static_cast<int>(profile - profiles_.begin());
}

void ProfileListC::AddProfile(Profile profile) {
    std::vector<Profile> profiles = profiles_;
    const int same = Find(profile.name);
    (same < 0 ? profiles.emplace_back() : profiles[same]) = std::move(profile);
    Replace(std::move(profiles));
}

int ProfileListC::DeleteProfile(int profile) {
    if (!Has(profile)) return -1;
    std::vector<Profile> profiles = profiles_;
    profiles.erase(profiles.begin() + profile);
    Replace(std::move(profiles));
    return 0;
}

int ProfileListC::MoveProfile(int profile, Direction direction) {
    // Up from 0 gives -1 and down from the last place gives size(); Has refuses both.
    const int place = direction == Up ? profile - 1 : profile + 1;
    if (!Has(profile) || !Has(place)) return -1;
    std::vector<Profile> profiles = profiles_;
    std::swap(profiles[profile], profiles[place]);
    Replace(std::move(profiles));
    return 0;
}

void ProfileListC::Replace(std::vector<Profile> profiles) {
    std::string text;
    for (const Profile& profile : profiles) {
        for (const std::string* part : {&profile.name, &profile.description, &profile.settings})
            (text += *part) += '\0';
        text += '\0';
    }
    // Comes before the assignment: when this throws, profiles_ is still the old list.
    if (!WriteWholeFile(file_, text)) throw error::WriteFailed;
    profiles_ = std::move(profiles);
}
