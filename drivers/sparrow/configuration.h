// What the set-up dialog shows, from the driver's settings or from what was kept for the user in the
// registry.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "drivers/sparrow/image_list.h"
#include "drivers/sparrow/tags.h"

inline constexpr std::size_t mostFiles = lastPrivateTag - firstPrivateTag;  // the last entry stays empty

struct Configuration {
    sparrow::Source source = sparrow::FromList;
    std::vector<std::string> files;
    std::string folder;
    bool withSubfolders = false;
    bool loops = false;
};

Configuration ReadConfiguration(const ImageList& images, const SDKHandleBlock& pipe);
void ApplyConfiguration(const Configuration& configuration, const SDKHandleBlock& pipe);

std::optional<Configuration> LoadConfiguration();            // nothing when none was kept by this version
bool SaveConfiguration(const Configuration& configuration);  // false: nothing was kept
