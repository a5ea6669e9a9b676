// The settings of the scanner, a subject each, and the rules that they share. settings.cpp puts them into the order in
// which applications see them; what is said nowhere here is as in the family (drivers/wendrel/settings.h) or in the kit.
//
// With two pictures of each side, "Window" 2 and -2 are those in black and white, and 1 and -1 are grey or in colour.
#pragma once

#include "drivers/wendrel/osprey/driver.h"
#include "drivers/wendrel/settings.h"

std::span<const Setting> OspreySettings();  // settings.cpp

std::span<const Setting> SideSettings();       // settings_sides.cpp: sides, pictures of a side, their areas
std::span<const Setting> ModeSettings();       // settings_tone.cpp: kind of image, brightness, curves
std::span<const Setting> ProcessingChoices();  // settings_processing.cpp: what becomes of the pages
std::span<const Setting>
InterfaceSettings();  // settings_interface.cpp: presets, imprinter, what only dialogs show

namespace osprey::rules {

using namespace wendrel::rules;

inline OspreyDriverC& Osprey(const SDKTagBaseC& tag) {
    return DriverOf<OspreyDriverC>(tag);
}

// What counts for all sides can't be changed while one side is looked at.
inline bool IsSideLocked(SDKTagBaseC& tag) {
    return !Is<"MySide2", 1, 4>(tag);
}

inline bool HasTwoPictures(SDKTagBaseC& tag) {
    return Is<"WindowCountFront", 2>(tag);
}
inline bool ScansBothSides(SDKTagBaseC& tag) {
    return IsOn<"MyScanType">(tag);
}

// The picture in black and white that goes beside a grey or coloured one.
inline bool IsSecondPicture(SDKTagBaseC& tag) {
    return std::abs(tag.Other("Window").GetLong()) == 2;
}

inline bool HasColours(SDKTagBaseC& tag) {
    return !Osprey(tag).isMonochrome;
}
inline bool IsAutoColour(SDKTagBaseC& tag) {
    return IsOn<"AutoColor">(tag);
}

// The same value for both sides.
void ShareWithOtherSide(SDKTagBaseC& tag);
// ... while a dialog shows both pictures in black and white as one.
void ShareSecondPicture(SDKTagBaseC& tag);

// A setting of the user's presets has another value now.
void ForgetPreset(SDKTagBaseC& tag);

}  // namespace osprey::rules
