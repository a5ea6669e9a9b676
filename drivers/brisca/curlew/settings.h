// What a KT-57 can be set to. Each setting stands with its rules in one of the files below; settings.cpp says in which order
// they are listed and saved.
#pragma once

#include "drivers/brisca/curlew/driver.h"
#include "drivers/brisca/settings.h"
#include "kit/settings/rules.h"
#include "kit/settings/standard_settings.h"

std::span<const Setting> ScanSettings();        // settings_scan.cpp
std::span<const Setting> PageSettings();        // settings_page.cpp
std::span<const Setting> ImageSettings();       // settings_image.cpp
std::span<const Setting> PreferenceSettings();  // preferences.cpp

bool IsKeptInPreferences(std::string_view setting);  // preferences.cpp

// ---- Rules that several of them share

namespace rules {

inline CurlewDriverC& Driver(const SDKTagBaseC& tag) {
    return DriverOf<CurlewDriverC>(tag);
}

void Changed(SDKTagBaseC& tag);    // settings_scan.cpp
bool FindsSize(SDKTagBaseC& tag);  // settings_page.cpp

}  // namespace rules
