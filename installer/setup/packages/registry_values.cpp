#include "installer/setup/packages/registry_values.h"

#include <cstring>
#include <stdexcept>

#include "installer/script/machine.h"
#include "installer/script/messages.h"
#include "platform/system/errors.h"
#include "platform/system/registry.h"
#include "platform/system/registry_store.h"

namespace installer {

static HKEY RootKey(const std::string& root) {
    if (const HKEY key = FindRegistryRoot(root)) return key;
    throw std::runtime_error("The registry has no part \"" + root + "\".");
}

class OpenKey {
  public:
    OpenKey(const std::string& root, const std::string& path, DWORD access) {
        if (RegOpenKeyEx(RootKey(root), path.c_str(), 0, access, &key_) != ERROR_SUCCESS) key_ = 0;
    }
    ~OpenKey() {
        if (key_) RegCloseKey(key_);
    }
    OpenKey(const OpenKey&) = delete;
    OpenKey& operator=(const OpenKey&) = delete;
    operator HKEY() const { return key_; }

  private:
    HKEY key_ = 0;
};

RegistryData RegistryText(const std::string& text) {
    return {REG_SZ, text + '\0'};
}
RegistryData RegistryNumber(DWORD number) {
    RegistryData data{REG_DWORD, std::string(sizeof number, '\0')};
    std::memcpy(data.bytes.data(), &number, sizeof number);
    return data;
}

Texts AsColumns(const RegistryData& data) {
    std::string digits;
    for (const unsigned char byte : data.bytes)
        digits += {"0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]};
    return {std::to_string(data.type), digits};
}

std::optional<RegistryData> ReadData(const PackageRow& row, std::size_t column) {
    if (row[column].empty()) return std::nullopt;
    RegistryData data{static_cast<DWORD>(std::stoul(row[column])), ""};
    const std::string& digits = row[column + 1];
    for (std::size_t i = 0; i + 1 < digits.size(); i += 2)
        data.bytes += static_cast<char>(std::stoi(digits.substr(i, 2), nullptr, 16));
    return data;
}

std::optional<RegistryData> ReadValue(const RegistryPlace& place) {
    const OpenKey key(place.root, place.key, KEY_READ);
    DWORD size = 0;
    RegistryData data;
    if (!key ||
        RegQueryValueEx(key, place.name.c_str(), nullptr, &data.type, nullptr, &size) != ERROR_SUCCESS)
        return std::nullopt;
    data.bytes.resize(size);
    const auto buffer = reinterpret_cast<BYTE*>(data.bytes.data());
    if (RegQueryValueEx(key, place.name.c_str(), nullptr, &data.type, buffer, &size) != ERROR_SUCCESS)
        return std::nullopt;
    return data;
}

void CheckRegistry(LONG error) {
    if (static_cast<DWORD>(error) == ERROR_BADDB) throw Failure(Message::CannotRead, OwnRegistryFile());
    if (error != ERROR_SUCCESS) throw Failure(Message::RegistryRefused, "", static_cast<DWORD>(error));
}

void WriteValue(const RegistryPlace& place, const std::optional<RegistryData>& data) {
    if (!data) {
        const OpenKey key(place.root, place.key, KEY_WRITE);
        const LONG error = key ? RegDeleteValue(key, place.name.c_str()) : ERROR_FILE_NOT_FOUND;
        return CheckRegistry(error == ERROR_FILE_NOT_FOUND ? ERROR_SUCCESS : error);
    }
    HKEY created = 0;
    CheckRegistry(RegCreateKey(RootKey(place.root), place.key.c_str(), &created));
    const LONG error = RegSetValueEx(created, place.name.c_str(), 0, data->type,
                                     reinterpret_cast<const BYTE*>(data->bytes.data()),
                                     static_cast<DWORD>(data->bytes.size()));
    RegCloseKey(created);
    CheckRegistry(error);
}

std::string WholeKeyName(const RegistryPlace& place) {
    return ::WholeKeyName(RootKey(place.root), place.key);
}

Texts MissingKeys(const RegistryPlace& place) {
    Texts missing;
    for (std::size_t end = 0; end != place.key.npos;) {
        end = place.key.find('\\', end + 1);
        const std::string key = place.key.substr(0, end);
        if (!OpenKey(place.root, key, KEY_READ)) missing.push_back(key);
    }
    return missing;
}

void DeleteEmptyKey(const std::string& root, const std::string& path) {
    DWORD keys = 0, values = 0;
    {
        const OpenKey key(root, path, KEY_READ);
        if (!key || RegQueryInfoKey(key, nullptr, nullptr, nullptr, &keys, nullptr, nullptr, &values, nullptr,
                                    nullptr, nullptr, nullptr) != ERROR_SUCCESS)
            return;
    }
    if (keys == 0 && values == 0) RegDeleteKey(RootKey(root), path.c_str());
}

}  // namespace installer
