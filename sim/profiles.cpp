/*
 * Links each profile into a list as it is constructed and finds one by walking that list.
 */
#include "sim/profiles.h"

#include <utility>

namespace sim {

constinit const Profile* Profile::latest_ = nullptr;  // before the first profile is made

Profile::Profile(std::string_view name, Create* create)
    : name_(name), create_(create), next_(std::exchange(latest_, this)) {}

const Profile* Profile::Find(std::string_view name) {
    // The newest comes first, so it wins over an older one of the same name. Unknown names give
    // null.
    const Profile* profile = latest_;
    while (profile && profile->name_ != name) profile = profile->next_;
    return profile;
}

}  // namespace sim
