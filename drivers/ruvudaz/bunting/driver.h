// What bunting hands in: TK-27.
#pragma once

#include "drivers/ruvudaz/driver.h"

std::span<const ScannerModel> BuntingModels();  // models.cpp
std::span<const Setting> BuntingSettings();     // settings.cpp
