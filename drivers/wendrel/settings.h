// The settings that two or more drivers of the family have: the pool from which a driver's order takes them
// (kit/settings/variant.h).
#pragma once

#include "drivers/wendrel/driver.h"
#include "kit/settings/rules.h"
#include "kit/settings/standard_settings.h"
#include "kit/settings/variant.h"

std::span<const Setting> WendrelSettings();

// Its parts, a subject each.
std::span<const Setting> FeedingSettings();    // settings_scan.cpp
std::span<const Setting> PlaceSettings();      // settings_place.cpp
std::span<const Setting> ToneSettings();       // settings_image.cpp
std::span<const Setting> ImprinterSettings();  // settings_imprinter.cpp

namespace wendrel::rules {

// What the scanner can do: .enabled = Has<&Features::stopsAtSkew>
template <bool Features::*feature>
bool Has(SDKTagBaseC& tag) {
    return DriverOf<WendrelDriverC>(tag).GetFeatures().*feature;
}

inline bool HasImprinter(SDKTagBaseC& tag) {
    return AnyOf<Has<&Features::hasImprinterBefore>, Has<&Features::hasImprinterBehind>>(tag);
}

// A setting that is switched off keeps what it has.
inline SDKRatC OwnValue(SDKTagBaseC& tag) {
    return tag.GetCellLong();
}

// One of two settings that are the same for front and back, but shown apart.
template <SettingName name, int window>
TagLong FetchSide(SDKTagBaseC& tag, int element) {
    const KeyValue side(tag.Other("Window"), window);
    return tag.Other(name).GetLong(element);
}
template <SettingName name, int window>
void StoreSide(SDKTagBaseC& tag, int element, TagLong value) {
    const KeyValue side(tag.Other("Window"), window);
    tag.Other(name).SetLong(element, value);
}

// A table of the user's own is there as soon as somebody has written it: .afterStore = SwitchOn<"GammaDownloadedM">
template <SettingName name>
void SwitchOn(SDKTagBaseC& tag) {
    tag.Other(name).SetLong(0, 1);
}

bool CanDetectControlSheets(SDKTagBaseC& tag);
bool HasImageFilters(SDKTagBaseC& tag);
bool HasBarcodeEngine(SDKTagBaseC& tag);

}  // namespace wendrel::rules
