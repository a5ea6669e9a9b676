// What the scanner can be set to. settings.cpp lists all settings in the order in which applications see them; those
// that differ from the family's (drivers/ostrel/settings*.cpp) and from the kit's have their row there or in
// settings_service.cpp.
#pragma once

#include "drivers/ostrel/settings.h"

std::span<const Setting> GodwitSettings();

std::span<const Setting> GodwitServiceSettings();  // the imprinter and calibration

std::string UsualUnits(const OstrelDriverC& driver);  // "DefaultUnits" until the user chooses others
