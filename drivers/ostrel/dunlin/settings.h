// What the scanners can be set to. settings.cpp lists all settings in the order in which applications see them; those
// that differ from the family's (drivers/ostrel/settings*.cpp) and from the kit's have their row in the file of their
// subject.
#pragma once

#include "drivers/ostrel/settings.h"

std::span<const Setting> DunlinSettings();

std::span<const Setting> DunlinFeedingSettings();  // settings_feeding.cpp
std::span<const Setting> DunlinPictureSettings();  // settings_pictures.cpp

namespace dunlin {

// Beside black paper nothing marks the edges of a page: areas are fixed before a white background.
inline constexpr Condition hasWhiteBackground = ostrel::rules::Has<&OstrelFeatures::hasWhiteBackground>;

// Along an axis of the delivered page, when so many dots are wanted: what the user wants is inside (window.cpp).
TagLong GetDotsToCome(SettingOwner& driver, Axis axis, TagLong wanted);

}  // namespace dunlin
