#include "sim/profiles.h"

#include "sim/profiles/basic.h"
#include "sim/profiles/kestrel.h"

namespace sim {

namespace {

template <typename Family>
std::shared_ptr<Scanner> Make(const std::string& section) {
    return std::make_shared<Family>(section);
}

constexpr Profile all[] = {
    {"basic", Make<BasicScanner>},
    {"kestrel", Make<KestrelScanner>},
};

}  // namespace

const std::span<const Profile> profiles = all;

}  // namespace sim
