// Single registry values, with all that it takes to put them back.
#pragma once

#include <optional>
#include <string>
#include <tuple>

#include "installer/setup/packages/table.h"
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

// As columns of a table, from the one with that number on; nothing without them.
Texts AsColumns(const RegistryData& data);
std::optional<RegistryData> ReadData(const PackageRow& row, std::size_t column);

void CheckRegistry(LONG error);  // tells the user what the registry has answered
std::optional<RegistryData> ReadValue(const RegistryPlace& place);
// Nothing deletes the value. Throws std::runtime_error when the registry refuses.
void WriteValue(const RegistryPlace& place, const std::optional<RegistryData>& data);

Texts MissingKeys(const RegistryPlace& place);  // from the top down
std::string WholeKeyName(const RegistryPlace& place);
void DeleteEmptyKey(const std::string& root, const std::string& key);

}  // namespace installer
