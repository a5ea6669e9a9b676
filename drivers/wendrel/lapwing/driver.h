// The drivers of two scanners that are alike: lapwing has the MWF 3577, kittiwake the MWF 3599. They are built of the
// same sources, but for the one that says which scanner is their own.
#pragma once

#include "drivers/wendrel/driver.h"

extern const char ownScanner[];
extern const SideOrder ownSides;

std::span<const ScannerModel> LapwingModels();  // models.cpp
CapabilityTable LapwingCapabilities();
std::span<const Setting> LapwingSettings();  // settings.cpp
