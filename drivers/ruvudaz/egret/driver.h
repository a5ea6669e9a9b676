// What egret hands in: RM-93k and RM-84k.
#pragma once

#include "drivers/ruvudaz/driver.h"

CapabilityTable EgretCapabilities();       // models.cpp
std::span<const Setting> EgretSettings();  // settings.cpp
