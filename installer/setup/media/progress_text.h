// How far a copy, an extraction or a download is, in words.
#pragma once

#include <algorithm>
#include <cstdint>
#include <string>

#include "installer/script/messages.h"

namespace installer {

// From 1 on, so that something shows from the start.
inline int PercentOf(std::int64_t done, std::int64_t total) {
    return static_cast<int>(std::min<std::int64_t>(done * 100 / std::max<std::int64_t>(total, 1) + 1, 100));
}

// "page.tif, 12% complete"
inline std::string ProgressText(const Messages& messages, const std::string& what, int percent) {
    return what + ", " + std::to_string(percent) + messages[Message::PercentComplete];
}

}  // namespace installer
