/*
 * Cuts a text at dots and commas into the parts of a FileVersion, taking 0 for a part that is no
 * number and ignoring what follows the last part.
 */
#include "installer/statements/versions.h"

#include <algorithm>

#include "installer/script/texts.h"

namespace installer {

FileVersion ParseVersion(std::string_view text) {
    constexpr std::int64_t largest = 0xFFFF;
    FileVersion version{};
    for (WORD& part : version) {
        const std::size_t end = std::min(text.find_first_of(".,"), text.size());
        const std::int64_t number = ParseNumber(text.substr(0, end)).value_or(0);
        // Each part has 16 bits: "70000" becomes 65535, and a negative number 0.
        part = static_cast<WORD>(std::clamp<std::int64_t>(number, 0, largest));
        // Without another separator this leaves an empty text, from which the remaining parts
        // become 0.
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return version;
}

}  // namespace installer
