#include "platform/scsi/lasting_numbers.h"

#include <algorithm>

#include "platform/system/registry.h"

static std::string KeyOf(const char* group) {
    return std::string("Software\\Orrinlatt\\OSKA\\Devices\\") + group;
}

static std::vector<std::string> KnownDevices(const char* group) {
    std::vector<std::string> known;
    for (;;) {
        const std::string number = std::to_string(known.size());
        const auto device = ReadRegistryText(HKEY_CURRENT_USER, KeyOf(group).c_str(), number.c_str());
        if (!device) return known;
        known.push_back(*device);
    }
}

std::vector<int> LastingNumbers(const char* group, const std::vector<NumberedDevice>& devices) {
    if (devices.empty()) return {};
    const auto nameOf = [](const NumberedDevice& device) { return device.kind + "|" + device.place; };
    const auto isThere = [&](const std::string& name) {
        return std::ranges::find(devices, name, nameOf) != devices.end();
    };
    std::vector<std::string> known = KnownDevices(group);
    std::vector<int> numbers;
    for (const NumberedDevice& device : devices) {
        const std::string name = nameOf(device);
        auto place = std::ranges::find(known, name);
        if (place == known.end())
            place = std::ranges::find_if(known, [&](const std::string& other) {
                return other.starts_with(device.kind + "|") && !isThere(other);
            });
        if (place == known.end()) place = known.insert(place, "");
        const int number = static_cast<int>(place - known.begin());
        if (*place != name) {
            *place = name;
            WriteRegistryText(HKEY_CURRENT_USER, KeyOf(group).c_str(), std::to_string(number).c_str(), name);
        }
        numbers.push_back(number);
    }
    return numbers;
}

int CountLastingNumbers(const char* group) {
    return static_cast<int>(KnownDevices(group).size());
}
