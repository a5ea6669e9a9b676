/*
 * Gives devices numbers that last, by keeping a list in the user's registry for each group: the
 * value named "0" holds the first device, "1" the next, each as kind|place. LastingNumbers reads
 * the whole list, finds or makes an entry for each device, and writes back only entries that
 * change. An entry's position is its number, so entries are replaced or appended but never
 * removed.
 */
#include "platform/scsi/lasting_numbers.h"

#include <algorithm>

#include "platform/system/registry.h"

static std::string KeyOf(const char* group) {
    return std::string("Software\\Orrinlatt\\OSKA\\Devices\\") + group;
}

// Reads until the first number that is missing, so a gap would hide all that come after it.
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
    constexpr std::size_t most = 8;  // adapters that programs ask for
    if (devices.empty()) return {};
    // Cuts after the first bar: "A|1-2" gives "1-2", and a kind must contain no bar.
    const auto placeOf = [](const std::string& device) { return device.substr(device.find('|') + 1); };
    const auto hasGone = [&](const std::string& device) {
        return std::ranges::find(devices, placeOf(device), &NumberedDevice::place) == devices.end();
    };
    std::vector<std::string> known = KnownDevices(group);
    std::vector<int> numbers;
    for (const NumberedDevice& device : devices) {
        const auto hasMoved = [&](const std::string& other) {
            return other.starts_with(device.kind + "|") && hasGone(other);
        };
        auto place = std::ranges::find(known, device.place, placeOf);
        // The same place comes first, then a gone device of the same kind, and from 8 entries on
        // anybody who has gone. If nobody has, the list grows beyond 8.
        if (place == known.end()) place = std::ranges::find_if(known, hasMoved);
        if (place == known.end() && known.size() >= most) place = std::ranges::find_if(known, hasGone);
        if (place == known.end()) place = known.insert(place, "");
        const int number = static_cast<int>(place - known.begin());
        const std::string name = device.kind + "|" + device.place;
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
