// What the VM-46 can be set to. Each setting stands with its rules in one of the files below; settings.cpp says in which order
// they are listed and saved.
#pragma once

#include "drivers/brisca/plover/driver.h"
#include "drivers/brisca/settings.h"
#include "kit/settings/rules.h"
#include "kit/settings/standard_settings.h"

std::span<const Setting> FeedingSettings();    // settings_feeding.cpp
std::span<const Setting> PageSettings();       // settings_page.cpp
std::span<const Setting> ImageSettings();      // settings_image.cpp
std::span<const Setting> ChequeSettings();     // settings_cheque.cpp
std::span<const Setting> ImprinterSettings();  // settings_imprinter.cpp
std::span<const Setting> PanelSettings();      // settings_panel.cpp

inline constexpr int mostPages = INT32_MAX;

// ---- Rules that several of them share

namespace rules {

inline PloverDriverC& Driver(const SDKTagBaseC& tag) {
    return DriverOf<PloverDriverC>(tag);
}

bool ScansBack(SDKTagBaseC& tag);            // settings_feeding.cpp
void ShowImprinterState(SDKTagBaseC& isOn);  // in the dialog: the text can be typed while it is on
std::string MillimetreText(SDKTagBaseC& tag, TagLong millimetres);
// The chosen preference is no longer what is set, and the scan panel has something new to show.
void Changed(SDKTagBaseC& tag);

}  // namespace rules
