#include "drivers/ostrel/driver.h"

#include <algorithm>

#include "kit/settings/rules.h"
#include "kit/settings/standard_settings.h"
#include "platform/system/ini.h"

int ReadSimulated(const char* key, int fallback) {
    constexpr char section[] = "Simulate";
    const auto plain = static_cast<int>(GetPrivateProfileInt(section, key, fallback, settingsFile));
    const std::string ownKey = SDKGetModuleBaseName() + "." + key;
    return static_cast<int>(GetPrivateProfileInt(section, ownKey.c_str(), plain, settingsFile));
}

OstrelDriverC::OstrelDriverC(const OstrelTables& tables) : tables_(tables), device_(tables.device) {
    AddTags(tables.settings);
}

void OstrelDriverC::OnConnected() {
    features_ = Identify();
    cameraWindows = usualCameraWindows;
    const auto isOfModel = [&](const ColourTableFolder& folder) { return folder.model == State().model; };
    const auto folder = std::ranges::find_if(tables_.colourTables, isOfModel);
    if (folder != tables_.colourTables.end()) colourTables_.Load(*folder, tables_.skipsDamagedTables);
}

ResultWord OstrelDriverC::MessageProc(UINT message, WPARAM param1, LPARAM param2) {
    if (LOWORD(message) == message::RawCommand) {
        if (!param2) throw error::BadParameter;
        return ToResult(device_.SendRawCommand(reinterpret_cast<std::uint8_t*>(param2)));
    }
    const ResultWord result = SDKDriverBaseC::MessageProc(message, param1, param2);
    if (LOWORD(message) == message::ResetTags && LOWORD(param1) == 0) cameraWindows = usualCameraWindows;
    return result;
}

// A flatbed and a feeder take paper of different sizes.
Extent<SDKRatC> OstrelDriverC::GetAreaMaximum(Axis axis) {
    Extent<SDKRatC> area = SDKDriverBaseC::GetAreaMaximum(axis);
    if (GetTagLong(tag::ScanType) != scan_type::Flatbed) return area;
    const SDKRatC most =
        (axis == Horizontal) != IsQuarterTurned(*this) ? features_.flatbedWidth : features_.flatbedLength;
    if (most.numerator != 0) area.maximum = std::min(area.maximum, most);
    area.minimum = std::min(area.minimum, area.maximum);
    return area;
}
