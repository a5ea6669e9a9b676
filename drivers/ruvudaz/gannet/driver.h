// What gannet hands in: TK-36 and TK-39.
#pragma once

#include "drivers/ruvudaz/driver.h"

std::span<const ScannerModel> GannetModels();  // models.cpp
