// What harrier hands in: TK-86.
#pragma once

#include "drivers/ruvudaz/driver.h"

std::span<const ScannerModel> HarrierModels();  // models.cpp
