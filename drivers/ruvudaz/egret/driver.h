// What egret hands in: RM-93k and RM-84k.
#pragma once

#include "drivers/ruvudaz/driver.h"

std::span<const ScannerModel> EgretModels();  // models.cpp
std::span<const Setting> EgretSettings();     // settings.cpp
