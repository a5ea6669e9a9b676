// What bunting hands in: TK-27.
#pragma once

#include "drivers/ruvudaz/driver.h"

CapabilityTable BuntingCapabilities();       // models.cpp
std::span<const Setting> BuntingSettings();  // settings.cpp
