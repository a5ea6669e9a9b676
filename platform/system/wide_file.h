// Text files that editors have saved as "Unicode": UTF-16 behind its mark.
#pragma once

#include <optional>

#include "platform/system/text.h"

// No value when the file isn't one.
inline std::optional<std::string> ReadWideFile(std::string_view content) {
    if (!content.starts_with("\xFF\xFE")) return std::nullopt;
    std::u16string wide;
    for (std::size_t i = 2; i + 1 < content.size(); i += 2)
        wide += static_cast<WCHAR>(static_cast<BYTE>(content[i]) | static_cast<BYTE>(content[i + 1]) << 8);
    return Narrow(wide);
}
