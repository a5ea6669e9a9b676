// The settings that two or more drivers of the family have. A driver lists all of its own, in the order in which
// applications see them, and says only what differs:
//
//     static const Setting rows[] = {{.name = "CameraSelect"}, {.name = "DFAlarm", .choice = Range(0, 3)}, ...};
//     static const std::vector<Setting> settings = WithOstrel(rows);
#pragma once

#include "drivers/ostrel/driver.h"
#include "kit/settings/rules.h"
#include "kit/settings/standard_settings.h"
#include "kit/settings/variant.h"

// Dialogs of the family always show one picture ("Window"), and settings of the whole sheet can be changed there, too.
std::vector<Setting> WithOstrel(std::span<const Setting> rows);

std::span<const Setting> OstrelSettings();

// Its parts, a subject each.
std::span<const Setting> CameraSettings();  // settings_cameras.cpp

namespace ostrel::rules {

inline OstrelDriverC& Driver(SDKTagBaseC& tag) {
    return DriverOf<OstrelDriverC>(tag);
}

// What the scanner has: .enabled = Has<&OstrelFeatures::detectsColour>
template <bool OstrelFeatures::*feature>
bool Has(SDKTagBaseC& tag) {
    return Driver(tag).GetFeatures().*feature;
}

inline bool HasFlatbed(SDKTagBaseC& tag) {
    return Can(tag).feederWord & feeder::Flatbed;
}
inline bool HasBackSide(SDKTagBaseC& tag) {
    return Can(tag).feederWord & feeder::BackSide;
}

// The application wants nothing but black and white, and a dialog is open.
inline bool WantsBitonal(SDKTagBaseC& tag) {
    const DriverState& state = tag.GetDriver().State();
    return state.dialogRunning && state.dialogFlags & DialogBitonalOnly;
}

// A dialog is open, and its user changes settings one by one.
inline bool FollowsUser(SDKTagBaseC& tag) {
    return InDialog(tag) && !IsUnrestricted(tag);
}

}  // namespace ostrel::rules
