// What merlin hands in: TK-72 and TK-74.
#pragma once

#include "drivers/ruvudaz/driver.h"

CapabilityTable MerlinCapabilities();       // models.cpp
std::span<const Setting> MerlinSettings();  // settings.cpp
