// What merlin hands in: TK-72 and TK-74.
#pragma once

#include "drivers/ruvudaz/driver.h"

inline constexpr int wideModel = 150;          // TK-74
std::span<const ScannerModel> MerlinModels();  // models.cpp
std::span<const Setting> MerlinSettings();     // settings.cpp
