// Single registry values, with all that it takes to put them back.
#pragma once

#include <optional>
#include <string>
#include <tuple>

#include "installer/script/script.h"
#include "platform/system/text.h"
#include "platform/types.h"

namespace installer {

struct RegistryPlace {
    std::string root;  // "HKLM", "HKCU", "HKCR" or "HKU"
    std::string key, name;
};
struct ByPlace {  // by its three names, in any letter case
    template <typename Place>
    bool operator()(const Place& first, const Place& second) const {
        const auto upper = [](const Place& place) {
            const auto& [outer, middle, inner] = place;
            return std::tuple(ToUpper(outer), ToUpper(middle), ToUpper(inner));
        };
        return upper(first) < upper(second);
    }
};

struct RegistryData {
    DWORD type = 0;
    std::string bytes;
    bool operator==(const RegistryData&) const = default;
};
RegistryData RegistryText(const std::string& text);
RegistryData RegistryNumber(DWORD number);

std::optional<RegistryData> ReadValue(const RegistryPlace& place);
// Nothing deletes the value. Throws std::runtime_error when the registry refuses.
void WriteValue(const RegistryPlace& place, const std::optional<RegistryData>& data);

Texts MissingKeys(const RegistryPlace& place);  // from the top down
void DeleteEmptyKey(const std::string& root, const std::string& key);

}  // namespace installer
