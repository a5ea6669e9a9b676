// The settings of the family's scanners. Each stands with its rules in one of the files below; settings.cpp says in which
// order they are listed and saved. The driver of other models names the rows that differ (kit/settings/variant.h).
#pragma once

#include "drivers/ruvudaz/driver.h"
#include "drivers/ruvudaz/scan_type.h"
#include "drivers/ruvudaz/settings_tone.h"
#include "kit/settings/rules.h"
#include "kit/settings/standard_settings.h"

std::span<const Setting> FamilySettings();
std::span<const Setting> OneToneSettings();  // of scanners with one tone table for both sides

// Its parts, a subject each.
std::span<const Setting> ScanSettings();        // settings_scan.cpp
std::span<const Setting> ImageSettings();       // settings_image.cpp
std::span<const Setting> PageSettings();        // settings_page.cpp
std::span<const Setting> ProcessingSettings();  // settings_processing.cpp
std::span<const Setting> ImprinterSettings();   // settings_imprinter.cpp
std::span<const Setting> DeviceSettings();      // settings_device.cpp

// ---- Rules that several of them share

namespace rules {

inline RuvudazDriverC& Driver(SDKTagBaseC& tag) {
    return DriverOf<RuvudazDriverC>(tag);
}

// What the chosen model alone can do: .visible = Model<&ScannerModel::hasFlatbed>
template <bool ScannerModel::*ability>
bool Model(SDKTagBaseC& tag) {
    return Driver(tag).Model().*ability;
}

// No dialog shows a preview or the image processing: what would change the page's shape waits until then.
bool IsPageFree(SDKTagBaseC& tag);
bool IsMoreDialogOpen(SDKTagBaseC& tag);
SDKRatC PageLength(SettingOwner& driver);  // of the chosen page size, inches

// ---- settings_image.cpp

inline constexpr int processedMode = 1025;  // of "UIMode": black and white that the host makes of grey
inline constexpr int advancedMode = 10;     // of "DTCSelection": the threshold of the second library

void FollowModeOfDialog(SettingOwner& driver);
bool IsHostIdle(SDKTagBaseC& tag);                         // the scanner itself makes black and white
TagLong FetchOwnGammaData(SDKTagBaseC& tag, int element);  // of scanners with one table
void StoreOwnGammaData(SDKTagBaseC& tag, int element, TagLong value);

// ---- settings_processing.cpp: black and white made by the host

template <int... modes>
bool IsDtcMode(SDKTagBaseC& tag) {
    return Driver(tag).IsDtcModeIn(((1u << modes) | ...));
}
bool HasProcessing(SDKTagBaseC& tag);
std::string DtcModeText(SDKTagBaseC& tag, TagLong mode);
TextItems DitherPatterns(int firstValue, bool withNone);

// ---- settings_page.cpp

bool HasFilters(SDKTagBaseC& tag);
SDKChoiceBaseC FilterDeskews(SDKTagBaseC& tag);

}  // namespace rules
