// A scanner of the family has up to four cameras, and each makes pictures of its own of every sheet: a side gives one in
// colour or grey, one in black and white, or both. Settings are kept for a side's first and second picture, the values
// of "Window": 1 and 2 in front, -1 and -2 on the back.
#pragma once

#include <array>
#include <vector>

#include "kit/settings/setting_owner.h"

// Values of "CameraSelect".
enum Camera { FrontColour, FrontBitonal, BackColour, BackBitonal };

// Which picture each camera makes: the dialogs show cameras.
using CameraWindows = std::array<int, 4>;
inline constexpr CameraWindows usualCameraWindows{1, 2, -1, -2};

// Of the same side.
constexpr int OtherCamera(int camera) {
    return camera ^ 1;
}
constexpr int OtherPicture(int window) {
    return window % 2 ? 2 * window : window / 2;
}

// The pictures of a sheet, as "ScanType" and the counts of windows tell, in the order in which the kit asks for them.
std::vector<int> GetScannedWindows(SettingOwner& driver);

// Of one picture.
TagLong GetOfWindow(SettingOwner& driver, int window, std::string_view setting);
void SetOfWindow(SettingOwner& driver, int window, std::string_view setting, TagLong value);
inline bool IsBitonalWindow(SettingOwner& driver, int window) {
    return GetOfWindow(driver, window, "BitsPerSample") == 1;
}
